#pragma once

#include <memory>
#include <set>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

class Window;

/// Tells the windows of one Frame that want mouse moves when the mouse comes over them and when it leaves.
/// Whoever is told may destroy any of them, or close the editor.
class FrameHover {
 public:
  void setMouseInside(bool inside) { m_mouseInside = inside; }
  /// A mouse event begins: the first update in it counts, however many windows are offered the event.
  void beginEvent() { m_updateWanted = m_mouseInside; }
  /// `windows` are the top-level ones. Without a point the mouse is over none of them.
  void update(const std::vector<Window*>& windows, const checked_value<Point>& framePoint);
  void mouseExited();

  /// The window leaves the Frame.
  void forget(Window* window);

 private:
  /// Those under the mouse, and those of them that know of it.
  std::set<Window*> m_under;
  std::set<Window*> m_told;
  bool m_mouseInside = false;
  bool m_updateWanted = false;
  std::shared_ptr<const void> m_lifetime = std::make_shared<char>();
};

}  // namespace UI
