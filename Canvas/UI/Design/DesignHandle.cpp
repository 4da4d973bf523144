#include "Canvas/UI/Design/DesignHandle.h"

#include <algorithm>
#include <cstdlib>

namespace UI {

namespace {

/// How close an edge has to be before it snaps.
constexpr int kSnapReach = 5;

/// The first pixel and the extent of a span on one axis.
struct Span {
  int64_t first;
  int64_t size;
};

/// What the handle does to the span of one axis.
struct SpanEdit {
  bool resizes;
  bool movesFirst;
};

Span fitSpan(int64_t first, int64_t last, SpanEdit edit, int64_t origin, int64_t extent) {
  // An edge that was pulled over the other one stays beside it.
  if (first > last) {
    if (edit.resizes && edit.movesFirst)
      first = last;
    else
      last = first;
  }
  extent = std::max<int64_t>(extent, 1);
  const int64_t end = origin + extent;
  const int64_t size = last + 1 - first;
  if (!edit.resizes) {
    const int64_t fitting = std::min(size, extent);
    return {std::max(std::min(first, end - fitting), origin), fitting};
  }
  const int64_t start = std::max(std::min(first, end - 1), origin);
  // The edge that the mouse doesn't hold stays where it is.
  return {start, std::clamp<int64_t>(edit.movesFirst ? last + 1 - start : size, 1, end - start)};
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

int snapDelta(int delta, const SnapSpan& span, const SnapTargets& targets) {
  const int center = span.first + (span.last + 1 - span.first) / 2;
  // The centre moves half as far as an edge.
  const int factor = span.resizes ? 2 : 1;
  for (const int target : targets.center)
    if (std::abs(delta + (center - target) * factor) <= kSnapReach) delta = (target - center) * factor;
  if (!span.movesFirst || !span.resizes) {
    for (const int target : targets.last)
      if (std::abs(delta + span.last - target) <= kSnapReach) delta = target - span.last;
  }
  if (!span.movesLast || !span.resizes) {
    for (const int target : targets.first)
      if (std::abs(delta + span.first - target) <= kSnapReach) delta = target - span.first;
  }
  return delta;
}

int roundDeltaToTens(int delta, int size) {
  return delta - (size + delta + 5) % 10 + 5;
}

Rect fitIntoBounds(const DesignCorners& corners, uint32_t handle, const DesignBounds& bounds) {
  const bool resizes = handle != kMoveHandle;
  const auto& [topLeft, bottomRight] = corners;
  const Span x =
      fitSpan(topLeft.x, bottomRight.x, {resizes, movesLeftEdge(handle)}, bounds.origin.x, bounds.size.width);
  const Span y =
      fitSpan(topLeft.y, bottomRight.y, {resizes, movesTopEdge(handle)}, bounds.origin.y, bounds.size.height);
  return Rect::fromSize(static_cast<int>(x.first), static_cast<int>(y.first), static_cast<int>(x.size),
                        static_cast<int>(y.size));
}

}  // namespace UI
