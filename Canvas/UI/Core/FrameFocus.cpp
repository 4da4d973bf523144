#include <algorithm>

#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/AccessibilityServerRoot.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/FocusIndicator.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/Window.h"
#include "qBBase/Util/Clock.h"

namespace UI {

namespace {

uint32_t clockNow() {
  return static_cast<uint32_t>(Util::GetMonotonicMs());
}

bool canTakeFocus(const Window* window) {
  return window->isVisibleUpTo(nullptr) && window->isEnabledUpTo(nullptr);
}

Window* proxyOf(Window* window) {
  Window* const proxy = window ? window->getFocusProxy() : nullptr;
  return proxy ? proxy : window;
}

}  // namespace

void Frame::setFocus(Window* window) {
  Window* const target = proxyOf(window);
  if (target == m_focusWindow) {
    // Whoever takes the focus away takes away a claim to it as well.
    if (!target) m_pendingFocus = nullptr;
    return;
  }
  if (m_canvas->allowsHostWindowActivation() && !Native::PlatformSupport::isViewInKeyWindow(m_nativeView)) {
    if (Window* const old = m_focusWindow) {
      old->setFocused(false);
      if (m_focusWindow != old) return;
    }
    m_pendingFocus = containsWindow(target) ? target : nullptr;
    m_focusWindow = nullptr;
    if (m_focusIndicator) m_focusIndicator->hide();
    return;
  }
  moveFocusTo(target);
}

/// The handlers of both windows may move the focus elsewhere; their choice stands.
void Frame::moveFocusTo(Window* target) {
  Window* const old = m_focusWindow;
  m_pendingFocus = nullptr;
  m_focusWindow = target;
  if (target && m_accessibilityRoot) m_accessibilityRoot->focusChanged(target);
  if (old) old->setFocused(false);
  if (m_focusWindow != target) return;
  if (target) target->setFocused(true);
  if (m_focusWindow == target) updateFocusIndicator(false);
}

void Frame::setTabOrder(const std::vector<Window*>& windows) {
  m_tabOrder.clear();
  for (Window* window : windows) m_tabOrder.push_back(proxyOf(window));
  if (m_focusWindow && !m_focusWindow->isVisibleUpTo(nullptr)) setFocus(nullptr);
}

void Frame::focusFirstInTabOrder() {
  if (m_tabOrder.empty()) return;
  setFocus(canTakeFocus(m_tabOrder.front()) ? m_tabOrder.front() : nullptr);
  if (!m_indicatorShownSince) return;
  m_indicatorShownSince = clockNow();
  updateFocusIndicator(false);
}

void Frame::moveFocus(bool forward) {
  if (m_tabOrder.empty()) return;
  if (!m_indicatorShownSince && m_focusWindow) {
    showFocusIndicator();
    return;
  }
  const size_t count = m_tabOrder.size();
  const auto next = [&](size_t index) { return forward ? (index + 1) % count : (count + index - 1) % count; };
  const auto focused = std::find(m_tabOrder.begin(), m_tabOrder.end(), m_focusWindow);
  const size_t start = focused != m_tabOrder.end() ? static_cast<size_t>(focused - m_tabOrder.begin())
                       : forward                   ? count - 1
                                                   : 0;
  size_t candidate = next(start);
  while (candidate != start && !canTakeFocus(m_tabOrder[candidate])) candidate = next(candidate);
  if (canTakeFocus(m_tabOrder[candidate])) setFocus(m_tabOrder[candidate]);
  showFocusIndicator();
}

// The indicator -------------------------------------------------------------------------------------------

void Frame::updateFocusIndicator(bool animate) {
  if (!m_focusIndicator) return;
  if (!m_indicatorShownSince || !m_focusWindow) {
    m_focusIndicator->hide();
    return;
  }
  Rect target = m_focusWindow->getFocusRect();
  m_focusIndicator->adjustRect(target);
  const unsigned style = m_focusWindow->getFocusIndicatorStyle();
  if (m_focusIndicator->isVisible()) {
    m_focusIndicator->moveTo(target, style, !animate);
    return;
  }
  m_focusIndicator->setStyle(style);
  m_focusIndicator->stopAnimation();
  m_focusIndicator->setRect(target);
  m_focusIndicator->show();
}

void Frame::showFocusIndicator() {
  const bool wasShown = m_indicatorShownSince.has_value();
  m_indicatorShownSince = clockNow();
  if (!wasShown && m_focusWindow) m_focusWindow->focusIndicatorChanged();
  updateFocusIndicator(false);
}

void Frame::setFocusIndicatorTimeout(const checked_value<unsigned>& timeout) {
  if (timeout == m_indicatorTimeout) return;
  m_indicatorTimeout = timeout;
  if (!timeout) showFocusIndicator();
}

/// Once a screen reader has asked for the windows, the indicator stays.
void Frame::expireFocusIndicator(uint32_t now) {
  if (!m_indicatorShownSince || !m_indicatorTimeout || m_accessibilityRoot) return;
  if (now - *m_indicatorShownSince < *m_indicatorTimeout) return;
  m_indicatorShownSince.reset();
  if (m_focusWindow) m_focusWindow->focusIndicatorChanged();
  updateFocusIndicator(false);
}

}  // namespace UI
