#pragma once

#include <cstdint>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "Canvas/UI/Core/Cursor.h"
#include "qBBase/Util/array_ref.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

/// The picture of a mouse cursor.
struct CursorImage {
  Size size;
  /// The pixel that points, from the upper left corner.
  Point hotSpot;
  /// Words 0xAARRGGBB with straight alpha, row after row from the top.
  std::vector<uint32_t> pixels;
};

/// The picture that we carry for a kind; absent when there is none. `variant` is 0, or 1 or 2 for a plus or
/// a minus sign, which pictures without a place for it don't show.
checked_value<CursorImage> getCursorImage(CursorKind kind, uint32_t variant);

/// Makes a picture of black and white pixels from two bit planes, see `Cursor`. Absent when the width is no
/// multiple of 8 or a plane is too short.
checked_value<CursorImage> makeCursorImage(const Size& size, const Point& hotSpot,
                                           array_ref<const uint8_t> transparentPlane,
                                           array_ref<const uint8_t> whitePlane);

}  // namespace UI
