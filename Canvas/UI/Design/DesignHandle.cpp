#include "Canvas/UI/Design/DesignHandle.h"

#include <algorithm>
#include <cstdlib>

namespace UI {

namespace {

/// How close an edge has to be before it snaps.
constexpr int kSnapReach = 5;

/// The pixels from `first` to `last`, as far as they fit into the extent that begins at `origin`.
DesignSpan fitSpan(int64_t first, int64_t last, const EdgeMoves& moves, int64_t origin, int64_t extent) {
  const bool pullsFirst = moves.resize && moves.first;
  // An edge that was pulled over the other one stays beside it.
  if (first > last) (pullsFirst ? first : last) = pullsFirst ? last : first;
  const int64_t end = origin + std::max<int64_t>(extent, 1);
  int64_t size = last + 1 - first;
  if (moves.resize) {
    first = std::max(std::min(first, end - 1), origin);
    // The edge that the mouse doesn't hold stays where it is.
    if (moves.first) size = last + 1 - first;
    size = std::clamp<int64_t>(size, 1, end - first);
  } else {
    size = std::min(size, end - origin);
    first = std::max(std::min(first, end - size), origin);
  }
  return {static_cast<int>(first), static_cast<int>(first + size - 1)};
}

}  // namespace

bool movesLeftEdge(uint32_t handle) {
  return handle == kMoveHandle || (handle >= kTopLeftHandle && handle <= kBottomLeftHandle);
}
bool movesRightEdge(uint32_t handle) {
  return handle == kMoveHandle || (handle >= kBottomRightHandle && handle <= kTopRightHandle);
}
bool movesTopEdge(uint32_t handle) {
  return handle == kMoveHandle || handle == kTopLeftHandle || handle == kTopRightHandle ||
         handle == kTopHandle;
}
bool movesBottomEdge(uint32_t handle) {
  return handle == kMoveHandle || (handle >= kBottomLeftHandle && handle <= kBottomRightHandle);
}

uint32_t findHandle(const Rect& rect, const Point& point, bool fixedWidth, bool fixedHeight) {
  constexpr int kDepth = 5;
  const bool left = point.x >= rect.left && point.x < rect.left + kDepth;
  const bool right = point.x <= rect.right && point.x > rect.right - kDepth;
  const bool top = point.y >= rect.top && point.y < rect.top + kDepth;
  const bool bottom = point.y <= rect.bottom && point.y > rect.bottom - kDepth;
  if (!fixedWidth || !fixedHeight) {
    if (left && top) return kTopLeftHandle;
    if (left && bottom) return kBottomLeftHandle;
    if (right && bottom) return kBottomRightHandle;
    if (right && top) return kTopRightHandle;
  }
  const bool besides = point.y >= rect.top && point.y <= rect.bottom + 1;
  if (!fixedWidth && besides && left) return kLeftHandle;
  if (!fixedWidth && besides && right) return kRightHandle;
  const bool between = point.x >= rect.left && point.x <= rect.right + 1;
  if (!fixedHeight && between && top) return kTopHandle;
  if (!fixedHeight && between && bottom) return kBottomHandle;
  return kMoveHandle;
}

DesignCorners dragCorners(const DesignCorners& corners, uint32_t handle, const Point& delta) {
  DesignCorners moved = corners;
  if (movesLeftEdge(handle)) moved.topLeft.x += delta.x;
  if (movesTopEdge(handle)) moved.topLeft.y += delta.y;
  if (movesRightEdge(handle)) moved.bottomRight.x += delta.x;
  if (movesBottomEdge(handle)) moved.bottomRight.y += delta.y;
  return moved;
}

int snapDelta(int delta, const DesignSpan& start, const EdgeMoves& moves, const SnapTargets& targets) {
  // When an edge is pulled, the centre moves half as far.
  const int factor = moves.resize ? 2 : 1;
  for (const int target : targets.center)
    if (std::abs(delta + (start.center() - target) * factor) <= kSnapReach)
      delta = (target - start.center()) * factor;
  if (!moves.resize || !moves.first) {
    for (const int target : targets.last)
      if (std::abs(delta + start.last - target) <= kSnapReach) delta = target - start.last;
  }
  if (!moves.resize || !moves.last) {
    for (const int target : targets.first)
      if (std::abs(delta + start.first - target) <= kSnapReach) delta = target - start.first;
  }
  return delta;
}

int roundDeltaToTens(int delta, int size) {
  return delta - (size + delta + 5) % 10 + 5;
}

Rect fitIntoBounds(const DesignCorners& corners, uint32_t handle, const DesignBounds& bounds) {
  const auto& [topLeft, bottomRight] = corners;
  const bool resizes = handle != kMoveHandle;
  const DesignSpan x =
      fitSpan(topLeft.x, bottomRight.x, {movesLeftEdge(handle), movesRightEdge(handle), resizes},
              bounds.origin.x, bounds.size.width);
  const DesignSpan y =
      fitSpan(topLeft.y, bottomRight.y, {movesTopEdge(handle), movesBottomEdge(handle), resizes},
              bounds.origin.y, bounds.size.height);
  return {x.first, x.last, y.first, y.last};
}

}  // namespace UI
