#include "Canvas/UI/Drawing/RoundedShapes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "Canvas/UI/Drawing/PixelBlending.h"
#include "Canvas/UI/Drawing/RasterKernels.h"

namespace UI {

using namespace Blending;

namespace {

/// A buffer with the clip, colour and strength of one shape.
struct Brush {
  uint32_t* pixels;
  int32_t stride;
  Rect clip;
  uint32_t color;
  uint32_t alpha;

  void fill(const Rect& rect) const { fillRectPixels(pixels, stride, clip, rect, color, alpha); }
  /// Null outside of the clip.
  uint32_t* at(int32_t x, int32_t y) const {
    return clip.contains({x, y}) ? pixels + ptrdiff_t{stride} * y + x : nullptr;
  }
  /// A pixel on the edge of a shape, which may end up on a translucent one.
  void soften(int32_t x, int32_t y, uint32_t strength) const {
    if (uint32_t* const pixel = at(x, y)) blendOver(*pixel, color, strength);
  }
};

/// A corner of a rectangle. Places in it are counted from its centre towards the corner.
struct Corner {
  Point center;
  int32_t directionX, directionY;

  Point at(int32_t x, int32_t y) const { return {center.x + x * directionX, center.y + y * directionY}; }
  /// Both places included; empty when they are out of order.
  Rect between(int32_t x1, int32_t x2, int32_t y1, int32_t y2) const {
    if (x2 < x1 || y2 < y1) return {};
    const Point a = at(x1, y1), b = at(x2, y2);
    return {std::min(a.x, b.x), std::max(a.x, b.x), std::min(a.y, b.y), std::max(a.y, b.y)};
  }
};

/// Calls the function for each corner; the centres lie `inset` pixels inside of both edges.
template <typename Function>
void forEachCorner(const Rect& rect, int32_t inset, Function function) {
  const int32_t left = rect.left + inset, right = rect.right - inset;
  const int32_t top = rect.top + inset, bottom = rect.bottom - inset;
  for (const Corner& corner : {Corner{{left, top}, -1, -1}, Corner{{right, top}, 1, -1},
                               Corner{{left, bottom}, -1, 1}, Corner{{right, bottom}, 1, 1}})
    function(corner);
}

/// What the clip leaves of the areas as wide as the radius along each edge.
struct Bands {
  int32_t left, right, top, bottom;

  Bands(const Rect& clip, const Rect& rect, int32_t radius)
      : left(remaining(radius, clip.left - rect.left)),
        right(remaining(radius, rect.right - clip.right)),
        top(remaining(radius, clip.top - rect.top)),
        bottom(remaining(radius, rect.bottom - clip.bottom)) {}

  bool leaveRows(const Rect& visible) const { return top + bottom < visible.height(); }
  bool leaveColumns(const Rect& visible) const { return left + right < visible.width(); }

 private:
  static int32_t remaining(int32_t radius, int32_t cut) { return std::max(0, radius - std::max(0, cut)); }
};

/// A quarter disc. Rows make up the part near the centre, columns the rest, so that no pixel is drawn twice.
void fillCorner(const Brush& brush, const Corner& corner, int32_t radius) {
  const auto r = static_cast<float>(radius);
  const auto rows = static_cast<int32_t>(std::ceil(0.75f * r));
  for (int32_t i = 0; i < rows; ++i) {
    const float place = static_cast<float>(i) + 0.5f;
    const float length = std::sqrt(r * r - place * place);
    const auto whole = static_cast<int32_t>(length);
    const auto strength = static_cast<uint32_t>(
        roundToEven((length - static_cast<float>(whole)) * static_cast<float>(brush.alpha)));

    brush.fill(corner.between(0, whole - 1, i, i));
    const Point rowEnd = corner.at(whole, i);
    brush.soften(rowEnd.x, rowEnd.y, strength);
    if (whole >= rows) {
      brush.fill(corner.between(i, i, rows, whole - 1));
      const Point columnEnd = corner.at(i, whole);
      brush.soften(columnEnd.x, columnEnd.y, strength);
    }
  }
}

/// A quarter circle one pixel wide, of which each place takes two pixels.
void strokeCorner(const Brush& brush, const Corner& corner, int32_t radius) {
  const auto soften = [&](int32_t x, int32_t y, int share) {
    const auto strength = static_cast<uint32_t>(
        roundToEven(static_cast<float>(brush.alpha * static_cast<uint32_t>(share)) / 255.0f));
    const Point point = corner.at(x, y), mirrored = corner.at(y, x);
    brush.soften(point.x, point.y, strength);
    brush.soften(mirrored.x, mirrored.y, strength);
  };
  int lastInner = 0;
  for (int32_t x = 0, y = radius; x < y; ++x) {
    const float exact = std::sqrt(static_cast<float>(radius * radius - x * x));
    const double gap = std::ceil(double{exact}) - double{exact};
    const int inner = static_cast<int>(gap * 255 + 0.5);
    if (inner < lastInner) --y;
    if (inner > 0) soften(x, y - 1, inner);
    if (inner < 255) soften(x, y, 255 - inner);
    lastInner = inner;
  }
}

int32_t signOf(int32_t value) {
  return (value > 0) - (value < 0);
}

}  // namespace

void roundRectPixels(uint32_t* pixels, int32_t stride, const Rect& clip, const Rect& rect, uint32_t radius,
                     bool fill, uint32_t color, uint32_t alpha) {
  const Rect visible = Rect::intersect(clip, rect);
  if (visible.isEmpty()) return;
  const Brush brush{pixels, stride, visible, color, alpha};
  const auto r = static_cast<int32_t>(radius);
  if (r > 0) {
    const Bands bands(clip, rect, r);
    if (bands.leaveRows(visible)) {
      const int32_t top = visible.top + bands.top, bottom = visible.bottom - bands.bottom;
      brush.fill({visible.left, visible.left + bands.left - 1, top, bottom});
      brush.fill({visible.right + 1 - bands.right, visible.right, top, bottom});
    }
    if (bands.leaveColumns(visible)) {
      const int32_t left = visible.left + bands.left, right = visible.right - bands.right;
      brush.fill({left, right, visible.top, visible.top + bands.top - 1});
      brush.fill({left, right, visible.bottom + 1 - bands.bottom, visible.bottom});
    }
    forEachCorner(rect, r - 1, [&](const Corner& corner) { fillCorner(brush, corner, r); });
  }
  if (fill) brush.fill({rect.left + r, rect.right - r, rect.top + r, rect.bottom - r});
}

void frameRoundRectPixels(uint32_t* pixels, int32_t stride, const Rect& clip, const Rect& rect,
                          int32_t radius, int32_t thickness, uint32_t color, uint32_t alpha) {
  const Rect visible = Rect::intersect(clip, rect);
  if (visible.isEmpty() || radius <= 0) return;
  const Brush brush{pixels, stride, visible, color, alpha};
  const Bands bands(clip, rect, radius);
  if (bands.leaveRows(visible)) {
    const int32_t top = visible.top + bands.top, bottom = visible.bottom - bands.bottom;
    brush.fill({rect.left, rect.left + thickness - 1, top, bottom});
    brush.fill({rect.right + 1 - thickness, rect.right, top, bottom});
  }
  if (bands.leaveColumns(visible)) {
    const int32_t left = visible.left + bands.left, right = visible.right - bands.right;
    brush.fill({left, right, rect.top, rect.top + thickness - 1});
    brush.fill({left, right, rect.bottom + 1 - thickness, rect.bottom});
  }
  forEachCorner(rect, radius, [&](const Corner& corner) { strokeCorner(brush, corner, radius); });
}

void drawLinePixels(uint32_t* pixels, int32_t stride, const Rect& clip, int32_t x1, int32_t y1, int32_t x2,
                    int32_t y2, uint32_t color, uint32_t alpha) {
  const Brush brush{pixels, stride, clip, color, alpha};
  if (x1 == x2 || y1 == y2) {
    brush.fill({std::min(x1, x2), std::max(x1, x2), std::min(y1, y2), std::max(y1, y2)});
    return;
  }
  // Unlike a straight line, a sloped one is drawn in full at alpha 0.
  const uint32_t strength = alpha == 0 ? 255 : alpha;
  const int32_t width = std::abs(x2 - x1), height = std::abs(y2 - y1), steps = std::max(width, height);
  int32_t x = x1, y = y1, errorX = steps / 2, errorY = steps / 2;
  for (int32_t i = 0; i <= steps; ++i) {
    if (uint32_t* const pixel = brush.at(x, y)) blendOpaque(*pixel, color, strength);
    errorX += width;
    errorY += height;
    if (errorX >= steps) {
      errorX -= steps;
      x += signOf(x2 - x1);
    }
    if (errorY >= steps) {
      errorY -= steps;
      y += signOf(y2 - y1);
    }
  }
}

void drawLineAntiAliasedPixels(uint32_t* pixels, int32_t stride, const Rect& clip, int32_t x1, int32_t y1,
                               int32_t x2, int32_t y2, uint32_t color, uint32_t alpha) {
  const Brush brush{pixels, stride, clip, color, alpha};
  const int32_t width = std::abs(x2 - x1), height = std::abs(y2 - y1);
  const bool isFlat = width >= height;
  const int32_t major = std::max(width, height), minor = std::min(width, height);
  const auto orAhead = [](int32_t direction) { return direction == 0 ? 1 : direction; };
  const Point along = isFlat ? Point{signOf(x2 - x1), 0} : Point{0, signOf(y2 - y1)};
  const Point across = isFlat ? Point{0, orAhead(signOf(y2 - y1))} : Point{orAhead(signOf(x2 - x1)), 0};

  const auto intensify = [&](int32_t x, int32_t y, float distance) {
    uint32_t* const pixel = brush.at(x, y);
    if (!pixel) return;
    const float reach = distance * 0.6666667f;
    const auto faded = static_cast<uint32_t>(static_cast<float>(alpha) * (reach * reach)) + 255 - alpha;
    if (faded < 256) blendOpaque(*pixel, color, 255 - faded);
  };

  // The distance of a pixel's centre from the line is `offset` times `unit`.
  const float length = std::sqrt(static_cast<float>(major) * static_cast<float>(major) +
                                 static_cast<float>(minor) * static_cast<float>(minor));
  const float unit = length < 0.001f ? 499.99997f : 1.0f / (2.0f * length);
  const float neighbour = static_cast<float>(2 * major) * unit;
  int32_t decision = 2 * minor - major, offset = 0;
  Point place{x1, y1};
  for (int32_t i = 0; i <= major; ++i) {
    const float distance = static_cast<float>(offset) * unit;
    intensify(place.x, place.y, distance);
    intensify(place.x + across.x, place.y + across.y, neighbour - distance);
    intensify(place.x - across.x, place.y - across.y, neighbour + distance);
    if (decision < 0) {
      offset = decision + major;
      decision += 2 * minor;
    } else {
      offset = decision - major;
      decision += 2 * (minor - major);
      place.x += across.x;
      place.y += across.y;
    }
    place.x += along.x;
    place.y += along.y;
  }
}

}  // namespace UI
