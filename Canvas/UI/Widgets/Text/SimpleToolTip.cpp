#include "Canvas/UI/Widgets/Text/SimpleToolTip.h"

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Fonts/Font.h"

namespace UI {

namespace {

constexpr int kSideMargin = 4;
/// Above the first line, and below every line.
constexpr int kLineGap = 2;

}  // namespace

SimpleToolTip::SimpleToolTip(Frame* frame) : ToolTip(frame, nullptr) {}

void SimpleToolTip::resizeToFit() {
  const Font* const font = getCanvas()->getFont();
  const int lineHeight = font ? font->getLineHeight() : 0;
  setSize(static_cast<unsigned>(getTextWidth() + 2 * kSideMargin),
          getLineCount() * static_cast<unsigned>(lineHeight + kLineGap) + kLineGap);
}

void SimpleToolTip::draw(DrawContext& context) {
  const int right = static_cast<int>(getWidth()) - 1;
  const int bottom = static_cast<int>(getHeight()) - 1;
  const uint8_t alpha = getEffectiveAlpha();
  context.fillRect({0, right, 0, bottom}, 0, 0xFF000000, alpha);
  context.fillRect({1, right - 1, 1, bottom - 1}, 1, 0xFFFFFFE0, alpha);
  Font* const font = getCanvas()->getFont();
  if (getText().IsEmpty() || !font) return;
  for (unsigned line = 0; line < getLineCount(); ++line) {
    const int top = (font->getLineHeight() + kLineGap) * static_cast<int>(line) + kLineGap;
    context.drawText(*font, Point{kSideMargin, top}, getLine(line), 0xFF202020, alpha);
  }
}

}  // namespace UI
