#pragma once

#include "Canvas/UI/Basics/Geometry.h"

namespace UI {

/// What a rectangle covers on one axis: its first and last pixel there.
struct DesignSpan {
  int first;
  int last;

  int size() const { return last + 1 - first; }
  int center() const { return first + size() / 2; }
  bool contains(int position) const { return position >= first && position <= last; }
  bool meets(const DesignSpan& other) const { return first <= other.last && other.first <= last; }
};

/// The axis 0 is that of x, 1 that of y.
inline DesignSpan spanOf(const Rect& rect, unsigned axis) {
  return axis == 0 ? DesignSpan{rect.left, rect.right} : DesignSpan{rect.top, rect.bottom};
}

inline bool isInside(const Rect& inner, const Rect& outer) {
  return Rect::unite(outer, inner) == outer;
}

}  // namespace UI
