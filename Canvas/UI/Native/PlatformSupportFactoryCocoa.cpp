#include "Canvas/UI/Native/PlatformSupportFactoryCocoa.h"

#include <algorithm>
#include <memory>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Native/DesktopCoordinates.h"
#include "Canvas/UI/Native/HostWindowCocoa.h"
#include "Canvas/UI/Native/InlineTextEditor.h"
#include "Canvas/UI/Native/MessageBox.h"
#include "Canvas/UI/Native/NativeMenu.h"
#include "Canvas/UI/Native/PopupMenu.h"
#include "Canvas/UI/Native/QBApplicationDelegate.h"
#include "Canvas/UI/Native/QBFrameView.h"
#include "Platform/Desktop/DesktopEvent.h"
#include "Platform/RunLoop.h"
#include "qBBase/Util/Clock.h"

namespace UI::Native {

using Platform::DesktopEvent;
using Platform::DesktopView;
using Platform::DesktopWindow;
using Platform::EventFilter;

namespace {

DesktopView* viewOf(Frame* frame) {
  return frame ? DesktopView::find(frame->getNativeView()) : nullptr;
}

DesktopWindow* windowOf(void* nativeView) {
  const DesktopView* const view = DesktopView::find(nativeView);
  return view ? view->window() : nullptr;
}

int64_t deliverCustomEvent(void* nativeView, uint32_t eventId, void* data) {
  const HostWindowCocoa* const hostWindow = HostWindowCocoa::findByView(nativeView);
  return hostWindow ? hostWindow->getFrameView()->customEvent(eventId, data) : 0;
}

/// Held when the current event happened; outside of one those of now.
bool isHeld(Platform::Modifier modifier) {
  const DesktopEvent* const event = Platform::currentEvent();
  return (event ? event->modifiers : Platform::currentModifiers()) & modifier;
}

}  // namespace

void installPlatformSupport() {
  PlatformSupport::setDefaultFactory([]() -> std::unique_ptr<PlatformSupportFactoryImpl> {
    return std::make_unique<PlatformSupportFactoryCocoa>();
  });
  createApplicationDelegate = []() -> std::unique_ptr<ApplicationDelegate> {
    return std::make_unique<QBApplicationDelegate>();
  };
  Util::SetTocAlert([](const String& message) { showMessageBox(String(), message, kNoticeStyle); });
}

void setWindowOpacity(void* nativeView, uint8_t alpha) {
  constexpr uint8_t kLeast = 51;
  if (getWindowSystem() != 2) return;
  if (DesktopWindow* const window = windowOf(nativeView))
    window->setAlpha(alpha < kLeast ? 0.2f : static_cast<float>(alpha) / 255.0f);
}

// Host windows ----------------------------------------------------------------------------------------------

HostWindow* PlatformSupportFactoryCocoa::createHostWindow(Canvas* canvas, const String& name, Frame* frame,
                                                          Util::ConfigFile* configFile) {
  return new HostWindowCocoa(canvas, name, frame, configFile);
}

void PlatformSupportFactoryCocoa::makePopupPanel(HostWindow* hostWindow) {
  const HostWindowCocoa* const own = HostWindowCocoa::findByView(hostWindow->getNativeView());
  DesktopWindow* const window = own ? windowOf(own->getNativeView()) : nullptr;
  if (!window) return;
  window->setCanBecomeKey(true);
  window->setLevel(Platform::kPopUpMenuLevel);
  window->setWorksWhenModal(true);
  own->getFrameView()->setPopup(true);
}

Rect PlatformSupportFactoryCocoa::frameRectForContentRect(const Rect& rect, bool,
                                                          const HostWindowStyle& style, const String&) {
  return fromUnflipped(
      DesktopWindow::frameRectForContentRect(toUnflipped(rect), styleMaskForWindowStyle(style)));
}

Rect PlatformSupportFactoryCocoa::contentRectForFrameRect(const Rect& rect, bool,
                                                          const HostWindowStyle& style, const String&) {
  return fromUnflipped(
      DesktopWindow::contentRectForFrameRect(toUnflipped(rect), styleMaskForWindowStyle(style)));
}

// Views -----------------------------------------------------------------------------------------------------

bool PlatformSupportFactoryCocoa::isViewInKeyWindow(void* nativeView) {
  const DesktopWindow* const window = windowOf(nativeView);
  return window && window->isKey();
}

/// In a host's window the keys go to the embedded view, not to whatever the host keeps there.
void PlatformSupportFactoryCocoa::makeViewWindowKey(void* nativeView) {
  DesktopView* const view = DesktopView::find(nativeView);
  DesktopWindow* const window = windowOf(nativeView);
  if (!window) return;
  window->makeKeyAndOrderFront();
  if (view != window->contentView()) view->takeFocus();
}

Point PlatformSupportFactoryCocoa::getMouseLocationInView(Frame* frame) {
  const DesktopView* const view = viewOf(frame);
  if (!view) return {0, 0};
  const Platform::Point mouse = view->mouseLocation();
  return {static_cast<int>(mouse.x), static_cast<int>(view->bounds().height - (mouse.y + 1))};
}

Point PlatformSupportFactoryCocoa::viewOriginToScreen(Frame* frame) {
  const DesktopView* const view = viewOf(frame);
  if (!view) return {0, 0};
  const Rect rect = fromScreen(view->screenRect());
  return {rect.left, rect.top};
}

Rect PlatformSupportFactoryCocoa::convertRectToScreen(void* nativeView) {
  const DesktopView* const view = DesktopView::find(nativeView);
  return view ? fromScreen(view->screenRect()) : Rect();
}

void* PlatformSupportFactoryCocoa::getWindowUnderScreenPoint(const Point& point) {
  const Platform::Point corner = toScreen(point);
  const uint32_t number = DesktopWindow::numberAtScreenPoint(corner);
  return HostWindowCocoa::findByWindowNumber(number) ? DesktopView::findUnderScreenPoint(corner) : nullptr;
}

void* PlatformSupportFactoryCocoa::getMainWindowContentView() {
  const DesktopWindow* const window = DesktopWindow::mainWindow();
  return window ? window->contentView() : nullptr;
}

// Menus and text fields -------------------------------------------------------------------------------------

Menu* PlatformSupportFactoryCocoa::createMenu() {
  return new MenuCocoa;
}

PopupMenu* PlatformSupportFactoryCocoa::createPopupMenu() {
  return new PopupMenuCocoa;
}

bool PlatformSupportFactoryCocoa::runInlineTextEditor(Frame* frame, const Point& center, String& text,
                                                      const checked_value<int>& width,
                                                      const std::vector<char>& refused, bool flag,
                                                      uint32_t alignment) {
  return RunInlineTextEditor(frame, center, text, width, refused, flag, alignment);
}

/// Other input meanwhile is lost; a press of the mouse waits and acts afterwards.
bool PlatformSupportFactoryCocoa::waitForKeyEvent(Frame* frame, uint64_t, bool& control, bool& shift,
                                                  bool& option, bool& command, uint32_t& keyCode, uint64_t,
                                                  void*) {
  const DesktopView* const view = viewOf(frame);
  if (!view) return false;
  bool isPressed = false;
  bool isOver = false;
  const EventFilter filter([&](DesktopView&, const DesktopEvent& event) {
    if (isOver) return EventFilter::Verdict::PutBack;
    if (event.kind == DesktopEvent::Kind::MouseDown && event.button != Platform::MouseButton::Middle) {
      isOver = true;
      return EventFilter::Verdict::PutBack;
    }
    if (event.kind != DesktopEvent::Kind::KeyDown || event.character == 0 || event.character > 0xFFFF)
      return EventFilter::Verdict::Drop;
    control = event.modifiers & Platform::kControl;
    shift = event.modifiers & Platform::kShift;
    option = event.modifiers & Platform::kOption;
    command = event.modifiers & Platform::kCommand;
    keyCode = TranslateMacKey(static_cast<uint16_t>(event.character));
    isOver = isPressed = keyCode != 0;
    return EventFilter::Verdict::Drop;
  });
  Platform::RunLoop::main().runUntil([&] { return isOver || !DesktopView::find(view) || !view->exists(); });
  return isPressed;
}

// Events of one's own ---------------------------------------------------------------------------------------

void PlatformSupportFactoryCocoa::postCustomEvent(void* nativeView, uint64_t, uint32_t, uint32_t eventId,
                                                  void* data) {
  Platform::RunLoop::main().post([=] { deliverCustomEvent(nativeView, eventId, data); });
}

int64_t PlatformSupportFactoryCocoa::sendCustomEvent(void* nativeView, uint32_t, uint32_t eventId,
                                                     void* data) {
  int64_t result = 0;
  Platform::RunLoop::main().callAndWait([&] { result = deliverCustomEvent(nativeView, eventId, data); });
  return result;
}

// Modifier keys ---------------------------------------------------------------------------------------------

bool PlatformSupportFactoryCocoa::isControlKeyDown() {
  return isHeld(Platform::kControl);
}
bool PlatformSupportFactoryCocoa::isShiftKeyDown() {
  return isHeld(Platform::kShift);
}
bool PlatformSupportFactoryCocoa::isShiftKeyDownNow() {
  return Platform::currentModifiers() & Platform::kShift;
}
bool PlatformSupportFactoryCocoa::isOptionKeyDown() {
  return isHeld(Platform::kOption);
}
bool PlatformSupportFactoryCocoa::isCommandKeyDown() {
  return isHeld(Platform::kCommand);
}
bool PlatformSupportFactoryCocoa::isCapsLockOn() {
  return isHeld(Platform::kCapsLock);
}

}  // namespace UI::Native
