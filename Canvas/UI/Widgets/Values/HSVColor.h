#pragma once

#include <array>
#include <cstdint>

/// Colours as the colour picker works on them: hue, saturation and value, each from 0 to 1.
namespace UI::HSV {

enum Component : uint32_t { kHue, kSaturation, kValue };

using Color = std::array<double, 3>;

/// Red, green and blue from 0 to 255, not rounded. The hues 0 and 1 are the same.
Color toRGB(const Color& hsv);
/// The alpha of the colour 0xAARRGGBB doesn't count. Greys have the hue 0.
Color fromARGB(uint32_t color);

/// The two components other than this one, in the order of the enumeration.
constexpr Component firstOther(uint32_t component) {
  return component == kHue ? kSaturation : kHue;
}
constexpr Component secondOther(uint32_t component) {
  return component == kValue ? kSaturation : kValue;
}

}  // namespace UI::HSV
