#include "Canvas/UI/Core/FrameHover.h"

#include <algorithm>

#include "Canvas/UI/Core/Window.h"

namespace UI {

namespace {

/// At any depth.
void collectHovered(Window* window, const Point& point, std::set<Window*>& hovered) {
  if (!window->isVisible() || !window->isEnabled() || !window->getFrameRect().contains(point)) return;
  if (window->wantsMouseMoves()) hovered.insert(window);
  for (Window* child : window->getChildren()) collectHovered(child, point, hovered);
}

/// Null when all of `windows` are among the others.
Window* firstNotIn(const std::set<Window*>& others, const std::set<Window*>& windows) {
  const auto found =
      std::find_if(windows.begin(), windows.end(), [&](Window* window) { return others.count(window) == 0; });
  return found == windows.end() ? nullptr : *found;
}

}  // namespace

void FrameHover::update(const std::vector<Window*>& windows, const checked_value<Point>& framePoint) {
  if (!m_updateWanted) return;
  m_updateWanted = false;
  m_under.clear();
  if (framePoint)
    for (Window* window : windows) collectHovered(window, *framePoint, m_under);

  const std::weak_ptr<const void> alive = m_lifetime;
  while (Window* const left = firstNotIn(m_under, m_told)) {
    m_told.erase(left);
    left->mouseLeave();
    if (alive.expired()) return;
  }
  while (Window* const entered = firstNotIn(m_told, m_under)) {
    m_told.insert(entered);
    entered->mouseEnter();
    if (alive.expired()) return;
  }
}

void FrameHover::mouseExited() {
  m_updateWanted = true;
  const std::weak_ptr<const void> alive = m_lifetime;
  update({}, {});
  if (!alive.expired()) m_mouseInside = false;
}

void FrameHover::forget(Window* window) {
  m_under.erase(window);
  m_told.erase(window);
}

}  // namespace UI
