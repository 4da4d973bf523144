#pragma once

#include <cstdint>
#include <memory>

#include "Canvas/UI/Basics/Geometry.h"

namespace UI {

class DrawContext;
class Image;

/// A bar of any length made of three pictures: both ends, and a middle that is repeated between them, never
/// stretched. Missing pictures draw nothing.
struct ImageStrip {
  std::shared_ptr<Image> start;
  std::shared_ptr<Image> middle;
  std::shared_ptr<Image> end;

  /// Runs to the right or, when vertical, down. In a bar that is too short the end covers the start.
  void draw(DrawContext& context, const Point& origin, int length, bool vertical, uint32_t alpha) const;
  /// Of both ends together.
  int getMinimumLength(bool vertical) const;
};

}  // namespace UI
