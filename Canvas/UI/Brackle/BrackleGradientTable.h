#pragma once

#include <cstdint>
#include <vector>

namespace UI {
class DrawContext;
struct Size;
}  // namespace UI

/// A vertical gradient as a short list of opaque colours, the top one first, which are drawn as equal bands.
namespace UI::Brackle {

using GradientTable = std::vector<uint32_t>;

/// One band for each row, but no more than 100. Hue, saturation and value run evenly from one colour to the
/// other; the hue never leads over the end of its range, so red to magenta passes green. Alpha doesn't count.
GradientTable makeGradientTable(uint32_t start, uint32_t end, int height);

/// From red through all hues back to red.
const GradientTable& getHueSpectrum();

/// Rows that are left over below the last band aren't painted.
void drawGradientTable(DrawContext& context, const GradientTable& table, const Size& size, uint32_t alpha);

}  // namespace UI::Brackle
