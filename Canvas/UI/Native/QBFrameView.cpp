#include "Canvas/UI/Native/QBFrameView.h"

#include <cmath>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/AccessibilityServerRoot.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/InputEvents.h"
#include "Canvas/UI/Core/KeyboardMessageHandler.h"
#include "Canvas/UI/Native/HostWindowCocoa.h"
#include "Platform/Desktop/DesktopEvent.h"

namespace UI::Native {

using Platform::DesktopEvent;
using Platform::DesktopView;
using Platform::MouseButton;

namespace {

unsigned modifierFlags(const DesktopEvent& event) {
  return (event.modifiers & Platform::kControl ? kControlFlag : 0u) |
         (event.modifiers & Platform::kShift ? kShiftFlag : 0u) |
         (event.modifiers & Platform::kCommand ? kCommandFlag : 0u);
}

unsigned mouseFlags(const DesktopEvent& event) {
  const unsigned button = event.button == MouseButton::Right    ? kRightButtonFlag
                          : event.button == MouseButton::Middle ? kMiddleButtonFlag
                                                                : 0u;
  return button | modifierFlags(event);
}

/// Of an event that the left button caused, as if the right one had.
unsigned asRightButton(unsigned flags) {
  return (flags & ~(kButtonFlag | kRightButtonFlag)) | kRightButtonFlag;
}

bool isDoubleClick(const DesktopEvent& event) {
  return event.clickCount > 0 && event.clickCount % 2 == 0;
}

/// A notch of a wheel counts the same, whichever way it turns; what scrolls smoothly counts its points.
double wheelDelta(const DesktopEvent& event) {
  const double delta = event.deltaY != 0 ? event.deltaY : event.deltaX;
  if (event.isPrecise) return delta;
  return delta > 0 ? kWheelNotch : delta < 0 ? -kWheelNotch : 0;
}

}  // namespace

HeldFrame::HeldFrame(const QBFrameView& view)
    : m_viewLifetime(view.m_lifetime),
      m_token(view.m_pDelegate ? view.m_pDelegate->getCodeToken() : nullptr),
      m_frame(viewExists() && view.m_pDelegate ? view.m_pDelegate->getFrame() : nullptr) {}

// Making and removing the view ------------------------------------------------------------------------------

std::unique_ptr<QBFrameView> QBFrameView::embed(void* parentView, const Platform::Rect& rect) {
  std::unique_ptr<QBFrameView> view(new QBFrameView);
  view->m_view = DesktopView::embed(parentView, rect, view.get());
  return view->m_view ? std::move(view) : nullptr;
}

std::unique_ptr<QBFrameView> QBFrameView::fill(Platform::DesktopWindow& window) {
  std::unique_ptr<QBFrameView> view(new QBFrameView);
  view->m_view = DesktopView::fill(window, view.get());
  return view->m_view ? std::move(view) : nullptr;
}

QBFrameView::~QBFrameView() {
  setDelegate(nullptr);
}

void QBFrameView::setDelegate(QBFrameViewDelegate* delegate) {
  if (delegate == m_pDelegate) return;
  if (!delegate) {
    const HeldFrame frame = getFrame();
    if (frame && frame->hasAccessibilityRoot()) frame->getAccessibilityRoot()->viewDetached();
  }
  m_pDelegate = delegate;
}

// Mouse -----------------------------------------------------------------------------------------------------

Point QBFrameView::canvasPointForMouseEvent(const DesktopEvent& event) const {
  return {static_cast<int>(event.location.x),
          static_cast<int>(m_view->bounds().height - event.location.y - 1.0)};
}

void QBFrameView::sendMouseEvent(unsigned kind, const DesktopEvent& event, unsigned flags, int delta) {
  const Point point = canvasPointForMouseEvent(event);
  if (const HeldFrame frame = getFrame()) frame->mouseEvent(kind, point, flags, delta);
}

void QBFrameView::mouseEvent(DesktopView&, const DesktopEvent& event) {
  switch (event.kind) {
    case DesktopEvent::Kind::MouseDown:
      return mouseDown(event);
    case DesktopEvent::Kind::MouseUp:
      return mouseUp(event);
    case DesktopEvent::Kind::MouseMove:
      return mouseMoved(event);
    case DesktopEvent::Kind::MouseEnter:
      return mouseEntered();
    case DesktopEvent::Kind::MouseExit:
      return mouseExited();
    case DesktopEvent::Kind::CursorUpdate:
      return sendMouseEvent(kCursorUpdate, event, mouseFlags(event));
    case DesktopEvent::Kind::Wheel:
      return scrollWheel(event);
    default:
      return;
  }
}

/// The middle button is nobody's.
void QBFrameView::mouseDown(const DesktopEvent& event) {
  if (event.button == MouseButton::Middle) return;
  const bool isLeft = event.button == MouseButton::Left;
  if (isLeft) m_bConvertCtrlClick = (event.modifiers & Platform::kControl) != 0;
  const unsigned flags = mouseFlags(event);
  if (isLeft && !m_bConvertCtrlClick)
    return sendMouseEvent(isDoubleClick(event) ? kLeftMouseDoubleClick : kLeftMouseDown, event, flags);
  sendMouseEvent(isDoubleClick(event) ? kRightMouseDoubleClick : kRightMouseDown, event,
                 asRightButton(flags));
}

void QBFrameView::mouseUp(const DesktopEvent& event) {
  if (event.button == MouseButton::Middle) return;
  const bool isRight = event.button == MouseButton::Right || std::exchange(m_bConvertCtrlClick, false);
  const unsigned flags = mouseFlags(event);
  sendMouseEvent(isRight ? kRightMouseUp : kLeftMouseUp, event, isRight ? asRightButton(flags) : flags);
}

void QBFrameView::mouseMoved(const DesktopEvent& event) {
  if (event.button == MouseButton::Middle) return;
  const unsigned flags = mouseFlags(event);
  const bool isConverted = m_bConvertCtrlClick && event.isDragging && event.button == MouseButton::Left;
  sendMouseEvent(kMouseMove, event, isConverted ? asRightButton(flags) : flags);
}

void QBFrameView::scrollWheel(const DesktopEvent& event) {
  // What rolls on after the fingers have left would run away from the value that the user has set.
  if (event.isMomentum && (event.deltaX != 0 || event.deltaY != 0)) return;
  sendMouseEvent(kMouseWheel, event, mouseFlags(event), static_cast<int>(std::round(wheelDelta(event))));
}

void QBFrameView::mouseEntered() {
  if (isMouseInside()) return;
  m_bMouseInside = true;
  if (const HeldFrame frame = getFrame()) frame->mouseEntered();
}

void QBFrameView::mouseExited() {
  if (!isMouseInside()) return;
  m_bMouseInside = false;
  if (const HeldFrame frame = getFrame()) frame->mouseExited();
}

// Keys ------------------------------------------------------------------------------------------------------

bool QBFrameView::keyEvent(DesktopView&, const DesktopEvent& event) {
  const std::weak_ptr<const void> alive = m_lifetime;
  const HeldCodeToken token(m_pDelegate ? m_pDelegate->getCodeToken() : nullptr);
  const unsigned kind = event.kind == DesktopEvent::Kind::KeyDown ? kKeyPress : kKeyRelease;
  const unsigned key =
      event.character <= 0xFFFF ? TranslateMacKey(static_cast<uint16_t>(event.character)) : 0;
  const char character = static_cast<char>(key);
  const unsigned flags = modifierFlags(event);
  bool swallow = false;

  // Each of those who are asked may close the editor, or give it another Frame.
  const auto isOver = [&](bool handled) { return handled || swallow || alive.expired() || !m_pDelegate; };
  const auto ask = [&](KeyboardMessageHandler* HostWindow::*handler, KeyboardMessageHandler::Stage stage) {
    HostWindow* const hostWindow = m_pDelegate->getHostWindow();
    return hostWindow && hostWindow->*handler &&
           (hostWindow->*handler)
               ->handleKeyMessage(stage, kind, key, character, flags, event.isRepeat, swallow);
  };
  if (isOver(false)) return false;
  bool handled = ask(&HostWindow::keyPreHandler, KeyboardMessageHandler::kBeforeFrame);
  if (isOver(handled)) return handled;
  if (Frame* const frame = m_pDelegate->getFrame())
    handled = frame->keyEvent(kind, key, character, flags, event.isRepeat);
  if (isOver(handled)) return handled;
  return ask(&HostWindow::keyPostHandler, KeyboardMessageHandler::kAfterFrame);
}

/// Only for the keyboard's coming and going between the host's window and others. A text field over the view
/// has it without anybody having left.
void QBFrameView::focusChanged(DesktopView& view, bool hasFocus) {
  if (!view.isEmbedded()) return;
  const HeldFrame frame = getFrame();
  if (!frame) return;
  if (hasFocus) {
    frame->hostWindowActivated();
  } else if (!PlatformSupport::isViewInKeyWindow(&view)) {
    frame->hostWindowDeactivated();
  }
}

// Events of one's own ---------------------------------------------------------------------------------------

int64_t QBFrameView::customEvent(uint32_t id, void* data) {
  const HeldFrame frame = getFrame();
  HostWindowCocoa* const hostWindow =
      frame.viewExists() && m_pDelegate ? m_pDelegate->getHostWindow() : nullptr;
  return hostWindow ? hostWindow->handleCustomEvent(id, data) : 0;
}

}  // namespace UI::Native
