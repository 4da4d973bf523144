#include "Canvas/UI/Drawing/RasterKernels.h"

#include <algorithm>
#include <limits>

#include "Canvas/UI/Drawing/PixelBlending.h"
#include "qBBase/Util/Random.h"

namespace UI {

using namespace Blending;

namespace {

uint32_t* rowAt(uint32_t* pixels, int32_t stride, int32_t x, int32_t y) {
  return pixels + ptrdiff_t{stride} * y + x;
}
const uint32_t* rowAt(const uint32_t* pixels, int32_t stride, int32_t x, int32_t y) {
  return pixels + ptrdiff_t{stride} * y + x;
}

// Rectangles ----------------------------------------------------------------------------------------------

template <typename Function>
void transformRect(uint32_t* pixels, int32_t stride, const Rect& rect, Function function) {
  for (int32_t y = rect.top; y <= rect.bottom; ++y)
    transformRow(rowAt(pixels, stride, rect.left, y), rect.width(), function);
}

/// How much of the pixel stays below a colour of this strength. Together they reach 256, so that a light
/// colour over a light pixel doesn't darken it.
uint32_t remainingWeight(uint32_t alpha) {
  return alpha == 0 ? 255 : 256 - alpha;
}

void blendRect(uint32_t* pixels, int32_t stride, const Rect& rect, uint32_t color, uint32_t alpha) {
  const auto part = [&](int shift) { return (color >> shift & 0xFF) * alpha / 255 << shift; };
  const Pixels added = broadcast(kOpaque | part(16) | part(8) | part(0));
  const uint32_t weight = remainingWeight(alpha);
  if (weight == 255) {
    transformRect(pixels, stride, rect, [=](Pixels pixel) { return addSaturated(pixel, added); });
    return;
  }
  // Rounded up, this is precise enough to divide every product of the weight and a byte by 255.
  const Channels factor = weights(broadcast((weight * 65536 + 254) / 255));
  transformRect(pixels, stride, rect, [=](Pixels pixel) {
    const Channels redBlue = multiplyHigh(redBlueOf(pixel), factor);
    const Channels green = multiplyHigh(greenAlphaOf(pixel), factor);
    return addSaturated(reinterpret_cast<Pixels>(redBlue) | reinterpret_cast<Pixels>(green) << 8, added);
  });
}

// Pictures ------------------------------------------------------------------------------------------------

/// A blit whose rectangles have been cut to both buffers.
struct Blit {
  const uint32_t* source = nullptr;
  int32_t sourceStride;
  uint32_t* destination = nullptr;
  int32_t destinationStride;
  int32_t width = 0;
  int32_t height = 0;

  Blit(const uint32_t* sourcePixels, int32_t sourceStride, Rect sourceRect, uint32_t* destinationPixels,
       int32_t destinationStride, const Point& point)
      : sourceStride(sourceStride), destinationStride(destinationStride) {
    constexpr int32_t kAnyHeight = std::numeric_limits<int32_t>::max();
    Rect destinationRect = Rect::fromSize(point.x, point.y, sourceRect.width(), sourceRect.height());
    clipBlitRects(sourceRect, destinationRect, {sourceStride, kAnyHeight}, {destinationStride, kAnyHeight},
                  {});
    if (sourceRect.isEmpty()) return;
    source = rowAt(sourcePixels, sourceStride, sourceRect.left, sourceRect.top);
    destination = rowAt(destinationPixels, destinationStride, destinationRect.left, destinationRect.top);
    width = sourceRect.width();
    height = sourceRect.height();
  }

  template <typename Function>
  void forEachRow(Function function) const {
    for (int32_t y = 0; y < height; ++y)
      function(rowAt(source, sourceStride, 0, y), rowAt(destination, destinationStride, 0, y));
  }

  void copy() const {
    forEachRow([this](const uint32_t* from, uint32_t* to) { std::copy_n(from, width, to); });
  }

  template <typename Function>
  void forEachPixel(Function function) const {
    forEachRow([&](const uint32_t* from, uint32_t* to) {
      for (int32_t x = 0; x < width; ++x) function(from[x], to[x]);
    });
  }
};

/// Below the full strength all blits do the same: the source's alpha counts, whatever the mode.
void blendAtAlpha(const Blit& blit, uint32_t alpha) {
  blit.forEachRow([&](const uint32_t* from, uint32_t* to) { drawFadedRow(from, to, blit.width, alpha); });
}

void blendWithDither(const Blit& blit) {
  constexpr float kUnit = 1.0f / 32767;
  Util::RandomGenerator generator(1);
  blit.forEachPixel([&](uint32_t source, uint32_t& destination) {
    const uint32_t alpha = source >> 24;
    if (alpha == 0) return;
    if (alpha == 255) {
      destination = source;
      return;
    }
    const auto first = static_cast<int32_t>(generator.Next());
    const auto second = static_cast<int32_t>(generator.Next());
    const auto noise = static_cast<int8_t>(roundToEven(static_cast<float>(first - second) * 128 * kUnit));
    const auto blend = [&](int shift) {
      const uint32_t sum = (source >> shift & 0xFF) * alpha + (destination >> shift & 0xFF) * (255 - alpha);
      return (sum + static_cast<uint32_t>(noise + 128)) >> 8 << shift;
    };
    destination = kOpaque | blend(16) | blend(8) | blend(0);
  });
}

}  // namespace

void fillRectPixels(uint32_t* pixels, int32_t stride, const Rect& clip, const Rect& rect, uint32_t color,
                    uint32_t alpha) {
  if (alpha == 255) {
    fillRectOpaquePixels(pixels, stride, clip, rect, color);
    return;
  }
  const Rect visible = Rect::intersect(clip, rect);
  if (!visible.isEmpty()) blendRect(pixels, stride, visible, color, alpha);
}

void fillRectOpaquePixels(uint32_t* pixels, int32_t stride, const Rect& clip, const Rect& rect,
                          uint32_t color) {
  const Rect visible = Rect::intersect(clip, rect);
  if (visible.isEmpty()) return;
  for (int32_t y = visible.top; y <= visible.bottom; ++y)
    fillRow(rowAt(pixels, stride, visible.left, y), visible.width(), color);
}

void frameRectPixels(uint32_t* pixels, int32_t stride, const Rect& clip, const Rect& rect, uint32_t color,
                     uint32_t alpha) {
  const Rect visible = Rect::intersect(clip, rect);
  if (visible.isEmpty() || alpha == 0) return;
  const auto draw = [&](const Rect& edge) {
    if (alpha == 255) {
      fillRectOpaquePixels(pixels, stride, edge, edge, color);
      return;
    }
    const Channels pixelWeight = weights(broadcast(remainingWeight(alpha)));
    const Channels colorWeight = weights(broadcast(alpha));
    transformRect(pixels, stride, edge, [=](Pixels pixel) {
      return mix(pixel, broadcast(color), pixelWeight, colorWeight) | kOpaque;
    });
  };

  const bool hasTop = rect.top >= clip.top, hasBottom = rect.bottom <= clip.bottom;
  if (hasTop) draw({visible.left, visible.right, visible.top, visible.top});
  if (hasBottom) draw({visible.left, visible.right, visible.bottom, visible.bottom});
  // The corners belong to the rows: where colours blend, they must not do it twice.
  const Rect sides{visible.left, visible.right, visible.top + hasTop, visible.bottom - hasBottom};
  if (rect.left >= clip.left) draw({visible.left, visible.left, sides.top, sides.bottom});
  if (rect.right <= clip.right) draw({visible.right, visible.right, sides.top, sides.bottom});
}

void blendPixels(uint8_t mode, const uint32_t* source, int32_t sourceStride, const Rect& sourceRect,
                 uint32_t* destination, int32_t destinationStride, const Point& point, uint32_t alpha) {
  const Blit blit(source, sourceStride, sourceRect, destination, destinationStride, point);
  if (alpha != 255) {
    blendAtAlpha(blit, alpha);
  } else if (mode == kBlitOpaque) {
    blit.copy();
  } else {
    blit.forEachRow([&](const uint32_t* from, uint32_t* to) {
      drawRow(from, to, blit.width, copyPicture,
              [](Pixels picture, Pixels below) { return blendOpaque(below, picture, picture >> 24); });
    });
  }
}

void blendPixelsMaxAlpha(uint8_t mode, const uint32_t* source, int32_t sourceStride, const Rect& sourceRect,
                         uint32_t* destination, int32_t destinationStride, const Point& point,
                         uint32_t alpha) {
  const Blit blit(source, sourceStride, sourceRect, destination, destinationStride, point);
  if (alpha != 255) {
    blendAtAlpha(blit, alpha);
  } else if (mode == kBlitOpaque) {
    blit.copy();
  } else {
    blit.forEachPixel([](uint32_t from, uint32_t& to) { blendMaxAlpha(to, from, from >> 24); });
  }
}

void blendPixelsDithered(uint8_t mode, const uint32_t* source, int32_t sourceStride, const Rect& sourceRect,
                         uint32_t* destination, int32_t destinationStride, const Point& point,
                         uint32_t alpha) {
  const Blit blit(source, sourceStride, sourceRect, destination, destinationStride, point);
  if (mode == kBlitOpaque && (alpha == 0 || alpha == 255))
    blit.copy();
  else if (alpha == 0)
    blendWithDither(blit);
  else
    blendAtAlpha(blit, alpha);
}

void composePixelsOver(const uint32_t* source, int32_t sourceStride, const Rect& sourceRect,
                       uint32_t* destination, int32_t destinationStride, const Point& point) {
  const Blit blit(source, sourceStride, sourceRect, destination, destinationStride, point);
  blit.forEachRow([&](const uint32_t* from, uint32_t* to) {
    drawRow(from, to, blit.width, copyPicture,
            [](Pixels picture, Pixels below) { return blendOver(below, picture, picture >> 24); });
  });
}

// Whole bitmaps -------------------------------------------------------------------------------------------

namespace {

Size sizeOf(const Native::DIBSection& bitmap) {
  return bitmap.getSize();
}
Size sizeOf(const DIBits& bitmap) {
  return {bitmap.getWidth(), bitmap.getHeight()};
}

template <typename Kernel, typename Source, typename Destination>
void blitClipped(Kernel kernel, const Source& source, Rect sourceRect, Destination& destination,
                 const Point& point, uint8_t mode, uint32_t alpha, const Clip& clip) {
  Rect target = Rect::fromSize(point.x, point.y, sourceRect.width(), sourceRect.height());
  clipBlitRects(sourceRect, target, sizeOf(source), sizeOf(destination), clip);
  if (sourceRect.isEmpty()) return;
  kernel(mode, source.getPixels(), static_cast<int32_t>(source.getStride()), sourceRect,
         destination.getPixels(), static_cast<int32_t>(destination.getStride()), {target.left, target.top},
         alpha);
}

}  // namespace

void blitDIBSection(const Native::DIBSection& source, const Point& position, const Size& size,
                    const std::shared_ptr<Native::DIBSection>& destination, const Point& point, uint8_t mode,
                    uint32_t alpha, const Clip& clip) {
  blitClipped(blendPixels, source, Rect::fromSize(position.x, position.y, size.width, size.height),
              *destination, point, mode, alpha, clip);
}

void blitDIBSectionMaxAlpha(const Native::DIBSection& source, const Point& position, const Size& size,
                            const std::shared_ptr<Native::DIBSection>& destination, const Point& point,
                            uint8_t mode, uint32_t alpha, const Clip& clip) {
  blitClipped(blendPixelsMaxAlpha, source, Rect::fromSize(position.x, position.y, size.width, size.height),
              *destination, point, mode, alpha, clip);
}

void blitDIBSectionToDIBits(const std::shared_ptr<Native::DIBSection>& source, const Rect& sourceRect,
                            const std::shared_ptr<DIBits>& destination, const Point& point, uint8_t mode,
                            uint32_t alpha, const Clip& clip) {
  blitClipped(blendPixels, *source, sourceRect, *destination, point, mode, alpha, clip);
}

void blitDIBitsToDIBSection(const std::shared_ptr<DIBits>& source, const Rect& sourceRect,
                            const std::shared_ptr<Native::DIBSection>& destination, const Point& point,
                            uint32_t alpha, const Clip& clip) {
  drawDIBitsToDIBSection(*source, sourceRect, *destination, point, alpha, clip);
}

void drawDIBitsToDIBSection(const DIBits& source, const Rect& sourceRect, Native::DIBSection& destination,
                            const Point& point, uint32_t alpha, const Clip& clip) {
  blitClipped(blendPixels, source, sourceRect, destination, point, source.isTransparent(), alpha, clip);
}

void blitDIBits(const std::shared_ptr<DIBits>& source, const Rect& sourceRect,
                const std::shared_ptr<DIBits>& destination, const Point& point, uint32_t alpha,
                const Clip& clip) {
  blitClipped(blendPixels, *source, sourceRect, *destination, point, source->isTransparent(), alpha, clip);
}

void drawDIBitsDitheredToDIBSection(const DIBits& source, const Rect& sourceRect,
                                    Native::DIBSection& destination, const Point& point, uint32_t alpha,
                                    const Clip& clip) {
  blitClipped(blendPixelsDithered, source, sourceRect, destination, point, source.isTransparent(), alpha,
              clip);
}

void clipBlitRects(Rect& sourceRect, Rect& destinationRect, const Size& sourceSize,
                   const Size& destinationSize, const Clip& clip) {
  const Point offset{destinationRect.left - sourceRect.left, destinationRect.top - sourceRect.top};
  const Rect source = Rect::intersect(sourceRect, Rect::fromSize(0, 0, sourceSize.width, sourceSize.height));
  Rect target = Rect::intersect(source.movedBy(offset.x, offset.y),
                                Rect::fromSize(0, 0, destinationSize.width, destinationSize.height));
  if (clip) target = Rect::intersect(target, *clip);
  destinationRect = target;
  sourceRect = target.movedBy(-offset.x, -offset.y);
}

}  // namespace UI
