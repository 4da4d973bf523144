#pragma once

#include "Canvas/UI/Core/Orientation.h"
#include "Canvas/UI/Core/Window.h"

namespace UI {

/// A thin bar between two windows that the user drags. It tells where it should go and never moves itself:
/// its owner does, such as the scroll view that it stands in.
class Splitter : public Window {
 public:
  /// A horizontal splitter moves to the left and right. A live one reports all the while it is dragged,
  /// others when it is released.
  Splitter(Frame* frame, Window* parent, const String& name, Orientation orientation, bool live);

  /// The place for the left or upper edge, in the parent's coordinates.
  Signal<Splitter*, int> moved;
  Signal<> repositioned;

  void draw(DrawContext& context) override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseUp(const Point& point, unsigned flags) override;
  bool mouseMove(const Point& point, unsigned flags) override;

 private:
  void report(const Point& point);
  int along(const Point& point) const;

  const Orientation m_orientation;
  const bool m_live;
  int m_grab = 0;
  bool m_dragging = false;
};

}  // namespace UI
