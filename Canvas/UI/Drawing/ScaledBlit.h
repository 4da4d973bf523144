#pragma once

#include <cstdint>
#include <memory>

#include "Canvas/UI/Basics/Geometry.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "qBBase/Util/checked_value.h"

/// Pictures drawn at another size. Buffers, alpha and exactness are those of RasterKernels.h.
namespace UI {

enum StretchFilter : uint32_t {
  /// Averages what falls into a pixel; enlarges without smoothing.
  kStretchAverage = 0,
  kStretchBilinear = 1,
};

/// Maps a rectangle of the source, which lies inside it, onto one of the destination.
///
/// With `blend` 0 the resampled pixels are stored, with 1 they are composited at the strength `alpha`. The
/// clip must lie inside the destination's buffer; without one the destination rectangle must.
void stretchPixels(const uint32_t* source, int32_t sourceStride, const Rect& sourceRect,
                   uint32_t* destination, int32_t destinationStride, const Rect& destinationRect,
                   const checked_value<Rect>& clip, uint8_t blend, uint32_t alpha, uint32_t filter);

inline void stretchPixelsBlend(const uint32_t* source, int32_t sourceStride, const Rect& sourceRect,
                               uint32_t* destination, int32_t destinationStride, const Rect& destinationRect,
                               const checked_value<Rect>& clip, uint32_t alpha, uint32_t filter) {
  stretchPixels(source, sourceStride, sourceRect, destination, destinationStride, destinationRect, clip, 1,
                alpha, filter);
}

inline void stretchPixelsCopy(const uint32_t* source, int32_t sourceStride, const Rect& sourceRect,
                              uint32_t* destination, int32_t destinationStride, const Rect& destinationRect,
                              uint32_t filter) {
  stretchPixels(source, sourceStride, sourceRect, destination, destinationStride, destinationRect, {}, 0, 255,
                filter);
}

/// Resamples a part of one bitmap into a part of another, which also gets its transparent flag. What lies
/// outside of the bitmaps is cut off; missing bitmaps do nothing.
void scaleDIBits(const std::shared_ptr<DIBits>& source, const Rect& sourceRect,
                 const std::shared_ptr<DIBits>& destination, const Rect& destinationRect, uint32_t filter);

}  // namespace UI
