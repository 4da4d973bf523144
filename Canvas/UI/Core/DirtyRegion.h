#pragma once

#include <utility>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"

namespace UI {

/// The areas of a Frame that wait to be painted. A new area is merged into those it touches when that wastes
/// little; distant ones stay apart.
class DirtyRegion {
 public:
  void add(const Rect& rect);
  /// Without merging.
  void append(const Rect& rect) { m_rects.push_back(rect); }
  /// Replaces everything.
  void reset(const Rect& rect) { m_rects.assign(1, rect); }
  std::vector<Rect> take() { return std::exchange(m_rects, {}); }

  bool isEmpty() const { return m_rects.empty(); }
  const std::vector<Rect>& rects() const { return m_rects; }

 private:
  std::vector<Rect> m_rects;
};

}  // namespace UI
