#pragma once

#include "Canvas/UI/Basics/PlatformSupportFactoryImpl.h"

namespace UI::Native {

/// Lets the user interface stand on the desktop of `Platform/`. To be called once, before the first Canvas is
/// made; more calls do nothing.
void installPlatformSupport();

/// Never less than a fifth, which the user would lose from sight; 255 is opaque.
void setWindowOpacity(void* nativeView, uint8_t alpha);

/// The services of the desktop of `Platform/`, which is modelled on Cocoa and stands on X11 too. A native
/// view is one of its `DesktopView`s.
class PlatformSupportFactoryCocoa : public PlatformSupportFactoryImpl {
 public:
  HostWindow* createHostWindow(Canvas* canvas, const String& name, Frame* frame,
                               Util::ConfigFile* configFile) override;
  void makePopupPanel(HostWindow* hostWindow) override;
  Rect frameRectForContentRect(const Rect& rect, bool hasMenu, const HostWindowStyle& style,
                               const String& title) override;
  Rect contentRectForFrameRect(const Rect& rect, bool hasMenu, const HostWindowStyle& style,
                               const String& title) override;
  bool isViewInKeyWindow(void* nativeView) override;
  void makeViewWindowKey(void* nativeView) override;
  Point getMouseLocationInView(Frame* frame) override;
  Point viewOriginToScreen(Frame* frame) override;
  Menu* createMenu() override;
  PopupMenu* createPopupMenu() override;
  /// Nothing: views draw their buffer themselves.
  void blitToNativeSurface(const std::shared_ptr<DIBSection>&, void*, void*, const Point&, const Rect&,
                           const Point&, const Rect&) override {}
  bool runInlineTextEditor(Frame* frame, const Point& center, String& text, const checked_value<int>& width,
                           const std::vector<char>& refused, bool flag, uint32_t alignment) override;
  bool waitForKeyEvent(Frame* frame, uint64_t word, bool& control, bool& shift, bool& option, bool& command,
                       uint32_t& keyCode, uint64_t extraWord, void* extraPointer) override;
  void postCustomEvent(void* nativeView, uint64_t windowWord, uint32_t messageCode, uint32_t eventId,
                       void* data) override;
  int64_t sendCustomEvent(void* nativeView, uint32_t messageCode, uint32_t eventId, void* data) override;
  Rect convertRectToScreen(void* nativeView) override;
  void* getWindowUnderScreenPoint(const Point& point) override;
  void* getMainWindowContentView() override;
  bool isControlKeyDown() override;
  bool isShiftKeyDown() override;
  bool isShiftKeyDownNow() override;
  bool isOptionKeyDown() override;
  bool isCommandKeyDown() override;
  bool isCapsLockOn() override;
  bool isAuxiliaryModifierDown() override { return false; }
};

}  // namespace UI::Native
