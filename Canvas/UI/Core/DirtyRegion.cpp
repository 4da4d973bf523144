#include "Canvas/UI/Core/DirtyRegion.h"

#include <cstdint>

namespace UI {

namespace {

uint32_t area(const Rect& rect) {
  const int width = rect.right + 1 - rect.left;
  const int height = rect.bottom + 1 - rect.top;
  return width < 0 || height < 0 ? 0 : static_cast<uint32_t>(width) * static_cast<uint32_t>(height);
}

/// They overlap, share an edge or meet at a corner, and a common rectangle paints less than twice as much as
/// both.
bool worthMerging(const Rect& a, const Rect& b) {
  const Rect grown{a.left - 1, a.right + 1, a.top - 1, a.bottom + 1};
  return area(Rect::intersect(grown, b)) > 0 && area(Rect::unite(a, b)) < 2 * (area(a) + area(b));
}

}  // namespace

void DirtyRegion::add(const Rect& rect) {
  Rect* merged = nullptr;
  // The first that is worth it takes the new area in; the others are tested against the new area alone.
  const auto isSwallowed = [&](Rect& old) {
    if (!worthMerging(old, rect)) return false;
    if (!merged) {
      merged = &old;
      old = Rect::unite(old, rect);
      return false;
    }
    *merged = Rect::unite(*merged, old);
    return true;
  };
  // The rectangles before the first removed one stay where they are, `merged` among them.
  size_t kept = 0;
  for (size_t index = 0; index < m_rects.size(); ++index) {
    if (isSwallowed(m_rects[index])) continue;
    if (kept != index) m_rects[kept] = m_rects[index];
    ++kept;
  }
  m_rects.resize(kept);
  if (!merged) m_rects.push_back(rect);
}

}  // namespace UI
