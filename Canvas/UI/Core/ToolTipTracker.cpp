#include "Canvas/UI/Core/ToolTipTracker.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "Canvas/UI/Basics/DisplayQueries.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Cursor.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Core/ModalDialog.h"
#include "Canvas/UI/Core/ToolTip.h"
#include "qBBase/Util/Clock.h"

namespace UI {

namespace {

constexpr uint32_t kLeaveCheckInterval = 1000;
/// From the mouse pointer to the upper edge of the tip.
constexpr int kDistanceBelowMouse = 20;

/// Whether an open dialog lies over the window at this point.
bool isCoveredByDialog(const Window* window, const Point& framePoint) {
  for (const Window* level = window; level; level = level->getParent()) {
    const std::vector<Window*>& siblings =
        level->getParent() ? level->getParent()->getChildren() : level->getFrame()->getWindows();
    const auto place = std::find(siblings.begin(), siblings.end(), level);
    if (place == siblings.end()) return true;
    const bool covered = std::any_of(place + 1, siblings.end(), [&](const Window* above) {
      return dynamic_cast<const ModalDialog*>(above) && above->isVisibleUpTo(nullptr) &&
             above->getFrameRect().contains(framePoint);
    });
    if (covered) return true;
  }
  return false;
}

}  // namespace

ToolTipTracker::ToolTipTracker(Canvas& canvas) : m_canvas(canvas) {}

ToolTipTracker::~ToolTipTracker() = default;

Frame* ToolTipTracker::getHostFrame() {
  if (!m_hostWindow) {
    const String name = "ToolTip HostWindow";
    m_hostWindow.reset(Native::PlatformSupport::createHostWindow(&m_canvas, name, nullptr, nullptr));
    m_hostWindow->getFrame()->setDrawingEnabled(true);
    m_hostWindow->getFrame()->setRuntimeDesignPrevented(true);
    m_hostWindow->setAccessible(false);
    m_hostWindow->create(nullptr, nullptr, name, Rect{0, 0, 0, 0}, false, false,
                         HostWindowStyle{.borderless = true}, false);
  }
  return m_hostWindow->getFrame();
}

void ToolTipTracker::setToolTip(ToolTip* toolTip) {
  if (!m_hostWindow) return;
  m_toolTip = toolTip;
  m_state = {};
  m_hostWindow->getFrame()->setMainWindow(nullptr);
  m_hostWindow->getFrame()->setMainWindow(toolTip);
}

void ToolTipTracker::windowRemoved(Window* window) {
  if (m_announced == window) m_announced = nullptr;
  if (m_state.last == window) m_state.last = nullptr;
  if (m_state.shown == window) hide();
  if (m_toolTip == window) setToolTip(nullptr);
}

// Events and the clock ----------------------------------------------------------------------------------

void ToolTipTracker::trackMouseEvent(Frame* frame, unsigned kind, const Point& framePoint) {
  if (!m_hostWindow || frame == m_hostWindow->getFrame()) return;
  const bool isMove = kind == kMouseMove;
  if (m_state.last && !m_state.last->getFrameRect().contains(framePoint)) m_state.last = nullptr;
  if (m_state.shown && !(isMove && m_state.shown->getFrameRect().contains(framePoint))) hide();
  if (!isMove) m_state.lastHide = {};
  const bool rests = isMove && m_state.lastPosition == checked_value<Point>(framePoint);
  if (!m_state.shown && !rests) m_state.restStart = Util::GetMonotonicMs32();
  m_state.lastPosition = framePoint;
}

void ToolTipTracker::update() {
  if (!isReady()) return;
  const uint32_t now = Util::GetMonotonicMs32();
  const bool isQuick = m_state.lastHide && now - *m_state.lastHide <= m_quickReshow;
  if (m_state.restStart && now - *m_state.restStart >= (isQuick ? 0 : m_showDelay)) showForRestingMouse();
  if (m_state.shown) hideAfterLeaving(now);
}

void ToolTipTracker::showForRestingMouse() {
  m_state.restStart = {};
  void* const view = m_canvas.getNativeWindowAt(GetMouseScreenLocation());
  const std::list<Frame*>& frames = m_canvas.getFrames();
  const auto found = std::find_if(frames.begin(), frames.end(),
                                  [&](const Frame* frame) { return view && frame->getNativeView() == view; });
  if (found == frames.end() || (*found)->isDesignActive()) return;
  Window* const window = findWindow(**found, (*found)->getMouseLocation());
  if (window && !window->catchesToolTipSearch()) showFor(window);
}

/// The mouse may have left the window without an event, such as into another program's window.
void ToolTipTracker::hideAfterLeaving(uint32_t now) {
  if (m_state.lastLeaveCheck && now - *m_state.lastLeaveCheck < kLeaveCheckInterval) return;
  m_state.lastLeaveCheck = now;
  const Point mouse = GetMouseScreenLocation();
  const Point origin = m_state.shown->getFrame()->getScreenOrigin();
  if (m_state.shown->getFrameRect().contains(Point{mouse.x - origin.x, mouse.y - origin.y})) return;
  hide();
  m_state.restStart = now;
  m_state.last = nullptr;
}

// Showing and hiding ------------------------------------------------------------------------------------

void ToolTipTracker::showFor(Window* window) {
  m_announced = window;
  window->ToolTipSignal(window);
  // A slot may have cancelled the tip, or destroyed the window.
  if (!std::exchange(m_announced, nullptr) || !isReady()) return;

  m_state.shown = window;
  m_state.last = window;
  const String text = window->getToolTipText();
  if (text.IsEmpty()) {
    m_toolTip->hide();
    return;
  }
  m_toolTip->setText(text);
  m_toolTip->show();
  placeAtMouse();
}

void ToolTipTracker::placeAtMouse() {
  const Point mouse = GetMouseScreenLocation();
  const int top = mouse.y + kDistanceBelowMouse;
  const Rect place = ConstrainRectToScreen(Rect::fromSize(
      mouse.x, top, static_cast<int>(m_toolTip->getWidth()), static_cast<int>(m_toolTip->getHeight())));
  m_hostWindow->setFrameRect(place.left, place.top, place.width(), place.height());
  m_hostWindow->bringToFront(true, false);
}

void ToolTipTracker::hide() {
  if (!isReady()) return;
  m_announced = nullptr;
  if (m_hostWindow->isVisible()) {
    m_hostWindow->hide();
    m_state.lastHide = Util::GetMonotonicMs32();
  }
  m_state.shown = nullptr;
  m_state.restStart = {};
  m_state.lastPosition = {};
}

void ToolTipTracker::cancel() {
  m_announced = nullptr;
  hide();
}

void ToolTipTracker::getDelays(unsigned& showDelayMs, unsigned& quickReshowMs) const {
  showDelayMs = m_showDelay;
  quickReshowMs = m_quickReshow;
}

void ToolTipTracker::setDelays(unsigned showDelayMs, unsigned quickReshowMs) {
  m_showDelay = showDelayMs;
  m_quickReshow = quickReshowMs;
}

// Search ------------------------------------------------------------------------------------------------

Window* ToolTipTracker::findWindow(const Frame& frame, const Point& framePoint) const {
  const std::vector<Window*>& windows = frame.getWindows();
  // The focus indicator, always the topmost, is never meant.
  for (size_t index = windows.size() - (frame.getFocusIndicator() ? 1 : 0); index-- > 0;) {
    Window* const found = windows[index]->isVisible() ? findIn(windows[index], framePoint) : nullptr;
    if (found) return found;
  }
  return nullptr;
}

Window* ToolTipTracker::findIn(Window* window, const Point& framePoint) const {
  if (!window->getFrameRect().contains(framePoint)) return nullptr;
  const std::vector<Window*>& children = window->getChildren();
  for (size_t index = children.size(); index-- > 0;) {
    Window* const found = children[index]->isVisible() ? findIn(children[index], framePoint) : nullptr;
    if (found) return found;
  }
  if (window->catchesToolTipSearch()) return window;
  const bool isWanted = Canvas::windowHasToolTip(window) && window != m_state.last;
  return isWanted && !isCoveredByDialog(window, framePoint) ? window : nullptr;
}

}  // namespace UI
