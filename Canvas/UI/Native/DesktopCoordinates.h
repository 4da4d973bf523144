#pragma once

#include "Canvas/UI/Basics/Geometry.h"
#include "Platform/Desktop/DesktopGeometry.h"

// The desktop counts upwards from the lower left corner of its primary screen, in fractions; the user
// interface downwards from the upper left one, in whole pixels. Fractions are cut off.

namespace UI::Native {

/// 0 without a display.
double primaryScreenHeight();

Rect fromScreen(const Platform::Rect& rect);
/// The corner where that pixel meets those above and left of it.
Platform::Point toScreen(const Point& point);

/// These keep the direction in which y is counted.
Rect fromUnflipped(const Platform::Rect& rect);
Platform::Rect toUnflipped(const Rect& rect);

}  // namespace UI::Native
