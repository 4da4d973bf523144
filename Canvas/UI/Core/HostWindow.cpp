#include "Canvas/UI/Core/HostWindow.h"

#include <algorithm>
#include <utility>

#include "Canvas/UI/Basics/DisplayQueries.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Basics/SimpleTimer.h"
#include "Canvas/UI/Core/Application.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/Menu.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "qBBase/Util/ConfigFile.h"

namespace UI::Native {

namespace {

/// What the display can show at twice the size. A larger saved rectangle is damaged.
constexpr int kMaximumSavedExtent = 16383;

/// `size` within those limits that are set, the upper one last.
int clampTo(int size, const checked_value<int>& minimum, const checked_value<int>& maximum) {
  if (minimum) size = std::max(size, *minimum);
  if (maximum) size = std::min(size, *maximum);
  return size;
}

checked_value<Rect> parseSavedRect(const String& text) {
  bool valid = false;
  const Rect rect = Rect::fromString(text, &valid);
  const auto isSane = [](int extent) { return extent > 0 && extent <= kMaximumSavedExtent; };
  return valid && isSane(rect.width()) && isSane(rect.height()) ? checked_value<Rect>(rect)
                                                                : checked_value<Rect>();
}

}  // namespace

HostWindow::HostWindow(Canvas* canvas, const String& name, Frame* frame, Util::ConfigFile* configFile)
    : Object(name),
      canvas(canvas),
      configFile(configFile),
      codeToken(canvas->getUICodeToken()),
      frame(frame ? frame
                  : new Frame(canvas, nullptr, nullptr, Point{0, 0}, String("%1 Frame").Arg(name),
                              Rect{0, -1, 0, -1})) {
  if (!configFile && Application::instance()) this->configFile = Application::instance()->getConfigFile();
  this->frame->setHostWindow(this);
}

/// The derived class is gone, so the windows that die now must not reach it any more.
HostWindow::~HostWindow() {
  if (frame) frame->setHostWindow(nullptr);
}

void HostWindow::setFrame(Frame* newFrame) {
  if (newFrame == frame.get()) return;
  frame.reset(newFrame);
  if (!frame) return;
  frame->setHostWindow(this);
  frame->attachHost(nativeView, drawContext.get());
  if (nativeView) setContentSize();
}

// Making and removing the native side -------------------------------------------------------------------

void HostWindow::create(void* ownerView, void* parentView, const String& title, const Rect& rect,
                        bool maximized, bool show, const HostWindowStyle& style, bool constrainToScreen) {
  if (!frame || nativeView) return;
  frameRect = !parentView && constrainToScreen ? ConstrainRectToScreen(rect) : rect;
  this->maximized = maximized;
  this->style = style;
  this->title = title;
  createNative(ownerView, parentView, title);
  frame->attachHost(nativeView, drawContext.get());
  if (show && ownsNativeWindow) this->show(true);
  setContentSize();
}

void HostWindow::restoreGeometry(void* ownerView, void* parentView, const String& title, const Rect& rect,
                                 bool maximized, bool show, const HostWindowStyle& style, bool positionOnly,
                                 bool constrainToScreen) {
  if (!frame || !configFile || nativeView) return;
  frameRect = rect;
  if (const checked_value<Rect> saved =
          parseSavedRect(configFile->GetString(geometryKey("Geometry"), String()))) {
    frameRect = positionOnly ? Rect::fromSize(saved->left, saved->top, rect.width(), rect.height()) : *saved;
  }
  if (!parentView && constrainToScreen) frameRect = ConstrainRectToScreen(frameRect);
  this->style = style;
  this->title = title;
  limitFrameRect();
  this->maximized = positionOnly ? maximized : configFile->GetBool(geometryKey("Maximized"), maximized);
  createNative(ownerView, parentView, title);
  setContentSize();
  frame->attachHost(nativeView, drawContext.get());
  geometryManaged = true;
  if (show) this->show(true);
}

void HostWindow::saveGeometry() {
  aboutToDestroyNative(this);
  if (configFile) {
    const bool fullScreen = isFullScreen();
    if (geometryManaged && !fullScreen) {
      configFile->SetString(geometryKey("Geometry"), Rect::toString(getStoredRect()));
      configFile->SetBool(geometryKey("Maximized"), isMaximized());
    }
    configFile->SetBool(geometryKey("FullScreen"), fullScreen);
  }
  timer.reset();
  releaseNativeResources();
  Application* const application = Application::instance();
  if (application && nativeView && application->getMainNativeWindow() == nativeView) application->stop();
  visible = false;
  maximized = false;
  closing = false;
  if (frame) frame->attachHost(nullptr, nullptr);
}

String HostWindow::geometryKey(const char* what) const {
  return "HostWindowGeometry/" + GetName() + "." + what;
}

// Ticks -------------------------------------------------------------------------------------------------

void HostWindow::setTimerInterval(unsigned milliseconds) {
  if (!frame) return;
  timerInterval = milliseconds;
  if (!timer) startTimer();
}

void HostWindow::restartTimer(unsigned milliseconds) {
  timerInterval = milliseconds;
  startTimer();
}

void HostWindow::startTimer() {
  if (!timerInterval) return;
  timer = std::make_unique<SimpleTimer>([this] { onTimer(); }, *timerInterval, SimpleTimer::kWaitForSection,
                                        codeToken);
}

void HostWindow::onTimer() {
  if (inIdleCallback) return;
  if (idleCallback && idleContext) {
    // The callback may pump the run loop, and whoever is called there may destroy this window.
    const std::weak_ptr<const void> alive = lifetime;
    inIdleCallback = true;
    idleCallback(idleContext);
    if (alive.expired()) return;
    inIdleCallback = false;
  }
  canvas->tick();
}

void HostWindow::setCodeToken(std::shared_ptr<CanvasUICodeToken> token) {
  codeToken = std::move(token);
  if (timer) timer->setToken(codeToken);
}

// Size --------------------------------------------------------------------------------------------------

Rect HostWindow::limitSize(const Rect& content) const {
  return Rect::fromSize(content.left, content.top, clampTo(content.width(), minWidth, maxWidth),
                        clampTo(content.height(), minHeight, maxHeight));
}

/// The same for the rectangle of the whole window.
void HostWindow::limitFrameRect() {
  const Rect content = PlatformSupport::contentRectForFrameRect(frameRect, hasMenu(), style, title);
  const Rect limited = limitSize(content);
  if (limited == content) return;
  frameRect = PlatformSupport::frameRectForContentRect(limited, hasMenu(), style, title);
}

void HostWindow::applyMinimumSize() {
  const Rect limited = limitSize(contentRect);
  if (inApplyMinimumSize || limited == contentRect) return;
  const Rect outer = PlatformSupport::frameRectForContentRect(limited, hasMenu(), style, getTitle());
  // Who hears of the new size may destroy this window.
  const std::weak_ptr<const void> alive = lifetime;
  inApplyMinimumSize = true;
  setFrameRect(frameRect.left, frameRect.top, outer.width(), outer.height());
  if (!alive.expired()) inApplyMinimumSize = false;
}

void HostWindow::setSize(const Size& size) {
  if (!nativeView || (size.width == contentRect.width() && size.height == contentRect.height())) return;
  const Rect content = Rect::fromSize(contentRect.left, contentRect.top, size.width, size.height);
  const Rect outer = PlatformSupport::frameRectForContentRect(content, hasMenu(), style, title);
  setFrameRect(outer.left, outer.top, outer.width(), outer.height());
}

// Everything else ---------------------------------------------------------------------------------------

void HostWindow::setVisible(bool show, bool recordOnly) {
  if (recordOnly) {
    visible = show;
  } else if (show) {
    this->show(true);
  } else {
    hide();
  }
}

bool HostWindow::isMouseInside() {
  if (!frame) return false;
  const Point mouse = frame->getMouseLocation();
  const Point origin = frame->getScreenOrigin();
  return nativeView && PlatformSupport::getWindowUnderScreenPoint(
                           Point{mouse.x + origin.x, mouse.y + origin.y}) == nativeView;
}

Menu* HostWindow::getMenu() {
  if (!frame) return nullptr;
  if (!menu) {
    menu.reset(PlatformSupport::createMenu());
    if (menu) menu->setHostWindow(this);
  }
  return menu.get();
}

void HostWindow::setNativeWindowValue(uint32_t value, bool /*reserved*/) {
  nativeWindowValue = value;
}

void HostWindow::setKeyForwardView(void* view, bool /*reserved*/) {
  keyForwardView = view;
}

}  // namespace UI::Native
