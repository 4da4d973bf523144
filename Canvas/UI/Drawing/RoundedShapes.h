#pragma once

#include <cstdint>

#include "Canvas/UI/Basics/Geometry.h"

/// Rounded rectangles and lines. Pixels, clip, colour and alpha are those of RasterKernels.h.
namespace UI {

/// A band as wide as the radius along the edges, with rounded corners; and what is inside it when `fill` is
/// set.
void roundRectPixels(uint32_t* pixels, int32_t stride, const Rect& clip, const Rect& rect, uint32_t radius,
                     bool fill, uint32_t color, uint32_t alpha);

/// Straight edges of the given thickness that quarter circles join, one pixel wide. Nothing with the radius
/// 0.
void frameRoundRectPixels(uint32_t* pixels, int32_t stride, const Rect& clip, const Rect& rect,
                          int32_t radius, int32_t thickness, uint32_t color, uint32_t alpha);

/// Both end points are drawn.
void drawLinePixels(uint32_t* pixels, int32_t stride, const Rect& clip, int32_t x1, int32_t y1, int32_t x2,
                    int32_t y2, uint32_t color, uint32_t alpha);
void drawLineAntiAliasedPixels(uint32_t* pixels, int32_t stride, const Rect& clip, int32_t x1, int32_t y1,
                               int32_t x2, int32_t y2, uint32_t color, uint32_t alpha);

}  // namespace UI
