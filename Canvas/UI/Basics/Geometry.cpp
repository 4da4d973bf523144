#include "Canvas/UI/Basics/Geometry.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace UI {

namespace {

int32_t roundAwayFromZero(float value) {
  return static_cast<int32_t>(value >= 0 ? value + 0.5f : value - 0.5f);
}

}  // namespace

Rect Rect::intersect(const Rect& a, const Rect& b) {
  const int32_t left = std::max(a.left, b.left);
  const int32_t top = std::max(a.top, b.top);
  return {left, std::max(std::min(a.right, b.right), left - 1), top,
          std::max(std::min(a.bottom, b.bottom), top - 1)};
}

Rect Rect::unite(const Rect& a, const Rect& b) {
  if (a.isEmpty()) return b;
  if (b.isEmpty()) return a;
  return {std::min(a.left, b.left), std::max(a.right, b.right), std::min(a.top, b.top),
          std::max(a.bottom, b.bottom)};
}

Rect Rect::scale(const Rect& rect, float factor) {
  if (factor == 1.0f) return rect;
  const auto scaled = [&](int32_t value) { return static_cast<float>(value) * factor; };
  if (factor > 1.0f)
    return fromSize(roundAwayFromZero(scaled(rect.left)), roundAwayFromZero(scaled(rect.top)),
                    roundAwayFromZero(scaled(rect.width())), roundAwayFromZero(scaled(rect.height())));
  const auto [left, right] = std::minmax({static_cast<int32_t>(std::floor(scaled(rect.left))),
                                          static_cast<int32_t>(std::ceil(scaled(rect.right + 1)))});
  const auto [top, bottom] = std::minmax({static_cast<int32_t>(std::floor(scaled(rect.top))),
                                          static_cast<int32_t>(std::ceil(scaled(rect.bottom + 1)))});
  return {left, right - 1, top, bottom - 1};
}

String Rect::toString(const Rect& rect) {
  return String("[(%1,%2)-(%3,%4) %5x%6]")
      .Arg(rect.left)
      .Arg(rect.top)
      .Arg(rect.right)
      .Arg(rect.bottom)
      .Arg(rect.width())
      .Arg(rect.height());
}

Rect Rect::fromString(const String& text, bool* success) {
  Rect rect;
  int width = 0;
  int height = 0;
  const int read = std::sscanf(text.CStr(), "[(%d,%d)-(%d,%d) %dx%d]", &rect.left, &rect.top, &rect.right,
                               &rect.bottom, &width, &height);
  const bool sound = read == 6 && int64_t{rect.right} + 1 - rect.left == width &&
                     int64_t{rect.bottom} + 1 - rect.top == height;
  if (success) *success = sound;
  return sound ? rect : Rect();
}

Rect Rect::fromShortRect(uint64_t packed) {
  const auto edge = [&](int shift) { return int32_t{static_cast<int16_t>(packed >> shift)}; };
  return {edge(16), edge(48) - 1, edge(0), edge(32) - 1};
}

uint64_t Rect::toShortRect(const Rect& rect) {
  const auto edge = [](int32_t value, int shift) { return uint64_t{static_cast<uint16_t>(value)} << shift; };
  return edge(rect.top, 0) | edge(rect.left, 16) | edge(rect.bottom + 1, 32) | edge(rect.right + 1, 48);
}

float distance(const Point& a, const Point& b) {
  return std::sqrt(distanceSquared(a, b));
}

float distanceSquared(const Point& a, const Point& b) {
  const float dx = static_cast<float>(b.x - a.x);
  const float dy = static_cast<float>(b.y - a.y);
  return dx * dx + dy * dy;
}

}  // namespace UI
