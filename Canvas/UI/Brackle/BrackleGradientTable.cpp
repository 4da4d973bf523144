#include "Canvas/UI/Brackle/BrackleGradientTable.h"

#include <algorithm>

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Widgets/Values/HSVColor.h"

namespace UI::Brackle {

namespace {

constexpr int kMostBands = 100;

GradientTable interpolateHSV(const HSV::Color& start, const HSV::Color& end, int count) {
  GradientTable table;
  table.reserve(static_cast<size_t>(count));
  for (int band = 0; band < count; ++band) {
    const double place = count > 1 ? static_cast<double>(band) / (count - 1) : 0.0;
    HSV::Color color;
    for (size_t i = 0; i < color.size(); ++i) color[i] = start[i] * (1.0 - place) + end[i] * place;
    uint32_t pixel = 0xFF;
    for (const double channel : HSV::toRGB(color)) pixel = pixel << 8 | static_cast<uint32_t>(channel + 0.5);
    table.push_back(pixel);
  }
  return table;
}

}  // namespace

GradientTable makeGradientTable(uint32_t start, uint32_t end, int height) {
  return interpolateHSV(HSV::fromARGB(start), HSV::fromARGB(end), std::clamp(height, 0, kMostBands));
}

const GradientTable& getHueSpectrum() {
  static const GradientTable table = interpolateHSV({0, 1, 1}, {1, 1, 1}, kMostBands);
  return table;
}

void drawGradientTable(DrawContext& context, const GradientTable& table, const Size& size, uint32_t alpha) {
  if (table.empty()) return;
  const int bandHeight = std::max(size.height / static_cast<int>(table.size()), 1);
  int top = 0;
  for (const uint32_t color : table) {
    context.fillRect(Rect::fromSize(0, top, size.width, bandHeight), DrawContext::kFill, color, alpha);
    top += bandHeight;
  }
}

}  // namespace UI::Brackle
