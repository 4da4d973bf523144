#pragma once

#include <cstdint>

#include "Canvas/UI/Drawing/PNGCodec.h"
#include "qBBase/Math/KMeansPP/KMeans.h"

namespace UI {

/// The number of different colours, whatever their alpha; `limit` + 1 when there are more than `limit`.
unsigned countDistinctColors(const PNG::Bitmap& bitmap, unsigned limit);

/// Finds a palette of up to `k` colours for a picture and gives every pixel one of them, in the bitmap too.
/// The same picture always gives the same result.
///
/// With an alpha plane, pixels are opaque or fully transparent afterwards; the latter get the index `k` - 1,
/// which then is no colour of the palette. `dither` is how strongly the error of a pixel moves its
/// neighbours; 0 leaves them. `exponent` and `progress` are those of `KMeans::clusterPlusPlus`.
///
/// `paletteOut` receives three bytes for each colour, red first, `indicesOut` a byte for each pixel and
/// `countOut` the number of colours. Each may be null.
void quantizeColors(PNG::Bitmap& bitmap, unsigned k, uint8_t* paletteOut, uint8_t* indicesOut,
                    unsigned* countOut, int exponent, KMeans::Progress progress, void* context, float dither);

}  // namespace UI
