#pragma once

#include <cstdint>

namespace Platform {

/// The desktop's own measure: points, at backing scale 2 two pixels each, counted from the lower left corner
/// upwards. On the screen that is the corner of the primary screen, inside a view the view's own.
struct Point {
  double x = 0;
  double y = 0;
  bool operator==(const Point&) const = default;
};

struct Size {
  double width = 0;
  double height = 0;
  bool operator==(const Size&) const = default;
};

/// `x`, `y` is the lower left corner.
struct Rect {
  double x = 0;
  double y = 0;
  double width = 0;
  double height = 0;
  bool operator==(const Rect&) const = default;

  Size size() const { return {width, height}; }
  double top() const { return y + height; }
  double right() const { return x + width; }
  bool isEmpty() const { return !(width > 0 && height > 0); }
  bool contains(Point point) const {
    return point.x >= x && point.x < right() && point.y >= y && point.y < top();
  }
};

/// Pixels on their way to the screen: words 0x..RRGGBB, row after row from the top. The memory stays the
/// caller's.
struct PixelBuffer {
  const uint32_t* pixels = nullptr;
  int width = 0;
  int height = 0;
  /// Pixels from one row to the next.
  int stride = 0;
};

}  // namespace Platform
