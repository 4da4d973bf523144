#pragma once

#include <cstddef>
#include <cstdint>

#include "Canvas/UI/Basics/DIBSection.h"
#include "Canvas/UI/Basics/Geometry.h"
#include "Canvas/UI/Drawing/DIBits.h"

namespace UI {

/// Rows of pixels 0xAARRGGBB that text goes into.
struct TextTarget {
  explicit TextTarget(Native::DIBSection& section)
      : pixels(section.getPixels()), stride(section.getStride()), bounds(section.getRect()) {}
  explicit TextTarget(DIBits& bits)
      : pixels(bits.getPixels()), stride(bits.getStride()), bounds(bits.getRect()) {}

  uint32_t* at(int x, int y) const { return pixels + y * stride + x; }

  uint32_t* pixels;
  std::ptrdiff_t stride;
  Rect bounds;
};

/// Where a line of text goes, in device pixels. On each axis it begins at the point with the alignment 0 and
/// ends there with 2. With 1 it is centred in `rect`, whose coordinates the point moves, or on the point when
/// that is empty.
struct TextPlacement {
  Point point;
  uint32_t horizontalAlignment = 0;
  uint32_t verticalAlignment = 0;
  Rect rect;

  /// The rectangle of a line of this size.
  Rect apply(const Size& size) const;
};

/// How bright the pixels of an area are, from 0 to 255. The area must lie within the target and have pixels.
unsigned getBrightness(const TextTarget& target, const Rect& area);

}  // namespace UI
