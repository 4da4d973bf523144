#pragma once

#include "Canvas/UI/Basics/PlatformSupport.h"

namespace UI::Native {

/// One window system. Its operations are those of `UI::Native::PlatformSupport`, where they are described.
class PlatformSupportFactoryImpl {
 public:
  virtual ~PlatformSupportFactoryImpl() = default;

  virtual HostWindow* createHostWindow(Canvas* canvas, const String& name, Frame* frame,
                                       Util::ConfigFile* configFile) = 0;
  virtual void makePopupPanel(HostWindow* hostWindow) = 0;
  virtual Rect frameRectForContentRect(const Rect& rect, bool hasMenu, const HostWindowStyle& style,
                                       const String& title) = 0;
  virtual Rect contentRectForFrameRect(const Rect& rect, bool hasMenu, const HostWindowStyle& style,
                                       const String& title) = 0;
  virtual bool isViewInKeyWindow(void* nativeView) = 0;
  virtual void makeViewWindowKey(void* nativeView) = 0;
  virtual Point getMouseLocationInView(Frame* frame) = 0;
  virtual Point viewOriginToScreen(Frame* frame) = 0;
  virtual Menu* createMenu() = 0;
  virtual PopupMenu* createPopupMenu() = 0;
  virtual void blitToNativeSurface(const std::shared_ptr<DIBSection>& bitmap, void* nativeView,
                                   void* nativeContext, const Point& viewOffset, const Rect& rect,
                                   const Point& destination, const Rect& auxRect) = 0;
  virtual bool runInlineTextEditor(Frame* frame, const Point& center, String& text,
                                   const checked_value<int>& width, const std::vector<char>& refused,
                                   bool flag, uint32_t alignment) = 0;
  virtual bool waitForKeyEvent(Frame* frame, uint64_t word, bool& control, bool& shift, bool& option,
                               bool& command, uint32_t& keyCode, uint64_t extraWord, void* extraPointer) = 0;
  virtual void postCustomEvent(void* nativeView, uint64_t windowWord, uint32_t messageCode, uint32_t eventId,
                               void* data) = 0;
  virtual int64_t sendCustomEvent(void* nativeView, uint32_t messageCode, uint32_t eventId, void* data) = 0;
  virtual Rect convertRectToScreen(void* nativeView) = 0;
  virtual void* getWindowUnderScreenPoint(const Point& point) = 0;
  virtual void* getMainWindowContentView() = 0;
  virtual bool isControlKeyDown() = 0;
  virtual bool isShiftKeyDown() = 0;
  virtual bool isShiftKeyDownNow() = 0;
  virtual bool isOptionKeyDown() = 0;
  virtual bool isCommandKeyDown() = 0;
  virtual bool isCapsLockOn() = 0;
  virtual bool isAuxiliaryModifierDown() = 0;
};

}  // namespace UI::Native
