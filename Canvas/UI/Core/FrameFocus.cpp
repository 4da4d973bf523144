#include "Canvas/UI/Core/FrameFocus.h"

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

bool canTakeFocus(const Window* window) {
  return window->isVisibleUpTo(nullptr) && window->isEnabledUpTo(nullptr);
}

Window* proxyOf(Window* window) {
  Window* const proxy = window ? window->getFocusProxy() : nullptr;
  return proxy ? proxy : window;
}

}  // namespace

// The focus -----------------------------------------------------------------------------------------------

void FrameFocus::set(Window* window) {
  Window* const target = proxyOf(window);
  if (target == m_window) {
    // Whoever takes the focus away takes away a claim to it as well.
    if (!target) m_waiting = nullptr;
    return;
  }
  if (!m_frame.getCanvas()->allowsHostWindowActivation() ||
      Native::PlatformSupport::isViewInKeyWindow(m_frame.getNativeView())) {
    giveTo(target);
    return;
  }
  const std::weak_ptr<const void> alive = m_lifetime;
  if (Window* const old = m_window) {
    old->setFocused(false);
    if (alive.expired() || m_window != old) return;
  }
  m_waiting = m_frame.containsWindow(target) ? target : nullptr;
  m_window = nullptr;
  if (m_indicator) m_indicator->hide();
}

void FrameFocus::giveTo(Window* target) {
  const std::weak_ptr<const void> alive = m_lifetime;
  Window* const old = m_window;
  m_waiting = nullptr;
  m_window = target;
  if (target && m_frame.hasAccessibilityRoot()) m_frame.getAccessibilityRoot()->focusChanged(target);
  if (old) old->setFocused(false);
  if (alive.expired() || m_window != target) return;
  if (target) target->setFocused(true);
  if (!alive.expired() && m_window == target) updateIndicator(false);
}

void FrameFocus::hostWindowActivated() {
  if (m_waiting) set(m_waiting);
}

void FrameFocus::hostWindowDeactivated() {
  const std::weak_ptr<const void> alive = m_lifetime;
  Window* const old = m_window;
  set(nullptr);
  if (alive.expired()) return;
  // A handler may have chosen another window meanwhile, or the window may be gone.
  m_waiting = m_window ? m_window : m_frame.containsWindow(old) ? old : nullptr;
  m_window = nullptr;
}

void FrameFocus::forget(Window* window, bool gone) {
  if (m_window == window) {
    window->setFocused(false);
    if (m_window == window) m_window = nullptr;
  }
  if (m_waiting == window) m_waiting = nullptr;
  if (m_indicator == window) m_indicator = nullptr;
  if (gone) std::erase(m_tabOrder, window);
}

// The way of the Tab key ----------------------------------------------------------------------------------

void FrameFocus::setTabOrder(const std::vector<Window*>& windows) {
  m_tabOrder.clear();
  for (Window* window : windows) m_tabOrder.push_back(proxyOf(window));
  if (m_window && !m_window->isVisibleUpTo(nullptr)) set(nullptr);
}

void FrameFocus::setFirst() {
  if (m_tabOrder.empty()) return;
  const std::weak_ptr<const void> alive = m_lifetime;
  set(canTakeFocus(m_tabOrder.front()) ? m_tabOrder.front() : nullptr);
  if (alive.expired() || !m_shownSince) return;
  m_shownSince = Util::GetMonotonicMs32();
  updateIndicator(false);
}

void FrameFocus::move(bool forward) {
  if (m_tabOrder.empty()) return;
  if (!m_shownSince && m_window) {
    showIndicator();
    return;
  }
  const size_t count = m_tabOrder.size();
  const auto next = [&](size_t index) { return forward ? (index + 1) % count : (count + index - 1) % count; };
  const auto focused = std::find(m_tabOrder.begin(), m_tabOrder.end(), m_window);
  const size_t start = focused != m_tabOrder.end() ? static_cast<size_t>(focused - m_tabOrder.begin())
                       : forward                   ? count - 1
                                                   : 0;
  size_t candidate = next(start);
  while (candidate != start && !canTakeFocus(m_tabOrder[candidate])) candidate = next(candidate);
  const std::weak_ptr<const void> alive = m_lifetime;
  if (canTakeFocus(m_tabOrder[candidate])) set(m_tabOrder[candidate]);
  if (!alive.expired()) showIndicator();
}

// The indicator -------------------------------------------------------------------------------------------

void FrameFocus::setIndicator(FocusIndicator* indicator) {
  m_indicator = indicator;
  if (m_indicator) m_indicator->hide();
}

void FrameFocus::updateIndicator(bool animate) {
  if (!m_indicator) return;
  if (!m_shownSince || !m_window) {
    m_indicator->hide();
    return;
  }
  Rect target = m_window->getFocusRect();
  m_indicator->adjustRect(target);
  const unsigned style = m_window->getFocusIndicatorStyle();
  if (m_indicator->isVisible()) {
    m_indicator->moveTo(target, style, !animate);
    return;
  }
  m_indicator->setStyle(style);
  m_indicator->stopAnimation();
  m_indicator->setRect(target);
  m_indicator->show();
}

void FrameFocus::showIndicator() {
  const bool wasShown = m_shownSince.has_value();
  m_shownSince = Util::GetMonotonicMs32();
  if (!wasShown && m_window) m_window->focusIndicatorChanged();
  updateIndicator(false);
}

void FrameFocus::setIndicatorTimeout(const checked_value<unsigned>& timeout) {
  if (timeout == m_timeout) return;
  m_timeout = timeout;
  if (!timeout) showIndicator();
}

/// Once a screen reader has asked for the windows, the indicator stays.
void FrameFocus::expireIndicator(uint32_t now) {
  if (!m_shownSince || !m_timeout || m_frame.hasAccessibilityRoot()) return;
  if (now - *m_shownSince < *m_timeout) return;
  m_shownSince.reset();
  if (m_window) m_window->focusIndicatorChanged();
  updateIndicator(false);
}

}  // namespace UI
