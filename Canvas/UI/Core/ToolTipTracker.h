#pragma once

#include <cstdint>
#include <memory>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

class Canvas;
class Frame;
class ToolTip;
class Window;
namespace Native {
class HostWindow;
}

/// Decides when the tool tip of a Canvas shows, for which window and where. It sees every mouse event of
/// every Frame and is asked again with each tick.
///
/// The tip appears when the mouse has rested over a window that has one, without a delay when another was
/// there just before. It goes when the mouse leaves the window or does anything but move. The machinery
/// sleeps until somebody has asked for the host Frame and installed a tip in it.
class ToolTipTracker : public noncopyable {
 public:
  explicit ToolTipTracker(Canvas& canvas);
  ~ToolTipTracker();

  /// The Frame that the tip must be made in; its host window is made when first asked for.
  Frame* getHostFrame();
  /// Replaces the tip and starts afresh. Does nothing before the host Frame exists.
  void setToolTip(ToolTip* toolTip);
  void windowRemoved(Window* window);

  void trackMouseEvent(Frame* frame, unsigned kind, const Point& framePoint);
  void update();
  void hide();
  /// Also ends the showing that a slot of `Window::ToolTipSignal` was told of.
  void cancel();

  void getDelays(unsigned& showDelayMs, unsigned& quickReshowMs) const;
  void setDelays(unsigned showDelayMs, unsigned quickReshowMs);

  /// The window whose tip would show at the point, or one that wants none there; null for neither.
  Window* findWindow(const Frame& frame, const Point& framePoint) const;

 private:
  /// What the tracker knows of the mouse. Times are in milliseconds and may wrap.
  struct State {
    /// The window whose tip is shown.
    Window* shown = nullptr;
    /// The window whose tip was shown last: it gets no new one while the mouse stays over it.
    Window* last = nullptr;
    checked_value<uint32_t> restStart;
    checked_value<uint32_t> lastHide;
    checked_value<uint32_t> lastLeaveCheck;
    checked_value<Point> lastPosition;
  };

  bool isReady() const { return m_toolTip && m_hostWindow; }
  void showForRestingMouse();
  void hideAfterLeaving(uint32_t now);
  void showFor(Window* window);
  void placeAtMouse();
  Window* findIn(Window* window, const Point& framePoint) const;

  Canvas& m_canvas;
  ToolTip* m_toolTip = nullptr;
  std::unique_ptr<Native::HostWindow> m_hostWindow;
  State m_state;
  uint32_t m_showDelay = 750;
  uint32_t m_quickReshow = 1000;
  /// The window whose signal tells that its tip is about to show.
  Window* m_announced = nullptr;
};

}  // namespace UI
