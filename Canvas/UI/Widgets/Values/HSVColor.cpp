#include "Canvas/UI/Widgets/Values/HSVColor.h"

#include <algorithm>
#include <cmath>

namespace UI::HSV {

Color toRGB(const Color& hsv) {
  const auto [hue, saturation, value] = hsv;
  const double sector = std::floor(6.0 * hue);
  const double fraction = 6.0 * hue - sector;
  const double low = (1.0 - saturation) * value;
  const double falling = (1.0 - saturation * fraction) * value;
  const double rising = (1.0 - (1.0 - fraction) * saturation) * value;
  const Color sectors[] = {{value, rising, low},  {falling, value, low}, {low, value, rising},
                           {low, falling, value}, {rising, low, value},  {value, low, falling}};
  Color rgb = sectors[static_cast<uint32_t>(static_cast<int64_t>(sector)) % 6];
  for (double& channel : rgb) channel = std::clamp(channel * 255.0, 0.0, 255.0);
  return rgb;
}

Color fromARGB(uint32_t color) {
  const double red = (color >> 16 & 0xFF) / 255.0;
  const double green = (color >> 8 & 0xFF) / 255.0;
  const double blue = (color & 0xFF) / 255.0;
  const double highest = std::max({red, green, blue});
  const double extent = highest - std::min({red, green, blue});
  if (extent == 0.0) return {0.0, 0.0, highest};
  const double sixths = highest == red     ? (green - blue) / extent + (green < blue ? 6.0 : 0.0)
                        : highest == green ? (blue - red) / extent + 2.0
                                           : (red - green) / extent + 4.0;
  return {sixths / 6.0, extent / highest, highest};
}

}  // namespace UI::HSV
