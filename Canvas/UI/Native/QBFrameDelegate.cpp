#include "Canvas/UI/Native/QBFrameDelegate.h"

#include <algorithm>

#include "Canvas/UI/Core/Frame.h"

namespace UI::Native {

using Platform::DesktopView;
using Platform::DesktopWindow;

namespace {

double limit(double size, const checked_value<int>& minimum, const checked_value<int>& maximum) {
  if (minimum) size = std::max<double>(size, *minimum);
  return maximum ? std::min<double>(size, *maximum) : size;
}

}  // namespace

// The view --------------------------------------------------------------------------------------------------

void QBFrameDelegate::qbFrameViewWillDeallocate(QBFrameView&) {
  const auto self = shared_from_this();
  if (!m_pHostWindow) return;
  m_pHostWindow->closing = true;
  m_pHostWindow->destroyNative(false);
}

void QBFrameDelegate::qbFrameViewDidResize(QBFrameView&) {
  if (m_pHostWindow) m_pHostWindow->updateFrameRectFromNative();
}

// The window ------------------------------------------------------------------------------------------------

bool QBWindowDelegate::shouldClose(DesktopWindow&) {
  const auto self = shared_from_this();
  const HeldCodeToken token(getCodeToken());
  if (!getHostWindow()) return false;
  getHostWindow()->closeCancelled = false;
  getHostWindow()->closeRequested();
  if (!getHostWindow() || getHostWindow()->closeCancelled) return false;
  getHostWindow()->closing = true;
  getHostWindow()->willClose(getHostWindow());
  return getHostWindow() && getHostWindow()->getNativeView();
}

void QBWindowDelegate::willClose(DesktopWindow&) {
  const auto self = shared_from_this();
  const HeldCodeToken token(getCodeToken());
  if (!getHostWindow()) return;
  getHostWindow()->closing = true;
  getHostWindow()->destroyNative(false);
}

Platform::Size QBWindowDelegate::willResize(DesktopWindow& window, Platform::Size wanted) {
  const auto self = shared_from_this();
  const HeldCodeToken token(getCodeToken());
  const HostWindowCocoa* const hostWindow = getHostWindow();
  if (!hostWindow) return wanted;
  if (!hostWindow->getStyle().resizable) {
    const Rect& current = hostWindow->frameRect;
    return {static_cast<double>(current.width()), static_cast<double>(current.height())};
  }
  Platform::Rect content =
      DesktopWindow::contentRectForFrameRect({0, 0, wanted.width, wanted.height}, window.style());
  content.width = limit(content.width, hostWindow->minWidth, hostWindow->maxWidth);
  content.height = limit(content.height, hostWindow->minHeight, hostWindow->maxHeight);
  return DesktopWindow::frameRectForContentRect(content, window.style()).size();
}

void QBWindowDelegate::resized(DesktopWindow&) {
  const auto self = shared_from_this();
  const HeldCodeToken token(getCodeToken());
  if (getHostWindow()) getHostWindow()->updateFrameRectFromNative();
}

void QBWindowDelegate::moved(DesktopWindow&) {
  const auto self = shared_from_this();
  const HeldCodeToken token(getCodeToken());
  if (getHostWindow()) getHostWindow()->updateFrameRectFromNative();
  if (getHostWindow()) getHostWindow()->moved();
}

/// The Frame first: slots may want to set the focus themselves.
void QBWindowDelegate::becameKey(DesktopWindow&) {
  const auto self = shared_from_this();
  const HeldCodeToken token(getCodeToken());
  if (Frame* const frame = getFrame()) frame->hostWindowActivated();
  if (getHostWindow()) getHostWindow()->becameKey();
}

void QBWindowDelegate::resignedKey(DesktopWindow&) {
  const auto self = shared_from_this();
  const HeldCodeToken token(getCodeToken());
  if (Frame* const frame = getFrame()) frame->hostWindowDeactivated();
  if (getHostWindow()) getHostWindow()->resignedKey();
}

/// The mouse is inside, wherever it was.
void QBWindowDelegate::enteredFullScreen(DesktopWindow&) {
  const auto self = shared_from_this();
  const HeldCodeToken token(getCodeToken());
  if (Frame* const frame = getFrame()) frame->mouseEntered();
  if (getHostWindow()) getHostWindow()->fullScreenChanged();
}

void QBWindowDelegate::leftFullScreen(DesktopWindow&) {
  const auto self = shared_from_this();
  const HeldCodeToken token(getCodeToken());
  if (getHostWindow()) getHostWindow()->fullScreenChanged();
}

bool QBWindowDelegate::keyEvent(DesktopWindow& window, const Platform::DesktopEvent& event) {
  const auto self = shared_from_this();
  const HeldCodeToken token(getCodeToken());
  DesktopView* const target = getHostWindow() ? DesktopView::find(getHostWindow()->keyForwardView) : nullptr;
  const DesktopWindow* const targetWindow = target ? target->window() : nullptr;
  if (!targetWindow || targetWindow->number() == window.number()) return false;
  target->sendKey(event);
  return true;
}

}  // namespace UI::Native
