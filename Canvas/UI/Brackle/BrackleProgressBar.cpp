#include "Canvas/UI/Brackle/BrackleProgressBar.h"

#include <algorithm>
#include <cmath>

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI::Brackle {

namespace {

/// From the edges of the window to the bar.
constexpr int kBarInset = 2;
constexpr int kShortestBar = 3;

/// Half way to white at the top (0), down to the colour itself at the bottom (1).
uint32_t shade(uint32_t color, float place) {
  uint32_t shaded = 0xFF;
  for (const int shift : {16, 8, 0}) {
    const uint32_t channel = color >> shift & 0xFF;
    const uint32_t light = (channel + 255) / 2;
    shaded = shaded << 8 | static_cast<uint32_t>(static_cast<float>(light) * (1.0f - place) +
                                                 static_cast<float>(channel) * place);
  }
  return shaded;
}

}  // namespace

ProgressBar::ProgressBar(Frame* frame, Window* parent, const String& name)
    : ControlBackground(frame, parent, name, Look::kStandard, DrawMode::kDefault) {
  setHeight(13);
}

void ProgressBar::setProgress(const checked_value<float>& progress) {
  m_progress = progress && std::isfinite(*progress) ? progress : checked_value<float>();
  invalidate();
}

void ProgressBar::draw(DrawContext& context) {
  ControlBackground::draw(context);
  if (!m_progress) return;
  const float width = static_cast<float>(getRect().width());
  const int length = static_cast<int>(std::clamp((width - 2 * kBarInset) * *m_progress, 0.0f, width));
  if (length >= kShortestBar) drawBar(context, length);
}

/// Row by row, with cut corners.
void ProgressBar::drawBar(DrawContext& context, int length) {
  const int rows = getRect().height() - 2 * kBarInset;
  const uint32_t color = getColorProperty();
  for (int row = 0; row < rows; ++row) {
    const int cut = row == 0 || row == rows - 1 ? 1 : 0;
    const int y = row + kBarInset;
    const float place = static_cast<float>(row) / static_cast<float>(rows);
    context.fillRect({kBarInset + cut, kBarInset + length - 1 - cut, y, y}, DrawContext::kFill,
                     shade(color, place), 255);
  }
}

}  // namespace UI::Brackle
