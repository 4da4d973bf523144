#include "Canvas/UI/Brackle/BrackleToolTip.h"

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/PixelBlending.h"
#include "Canvas/UI/Fonts/Font.h"

namespace UI::Brackle {

namespace {

constexpr int kToolTipSideMargin = 4;
/// Above the first line, and below every line.
constexpr int kToolTipLineGap = 2;

}  // namespace

ToolTip::ToolTip(Frame* frame) : UI::ToolTip(frame, nullptr) {
  ToolTip::paletteChanged();
}

void ToolTip::paletteChanged() {
  m_borderColor = getPaletteColor("ToolTipBorderColor").value_or(0);
  // The key is spelt like this in every palette.
  m_fillColor = getPaletteColor("TooltTipFillColor").value_or(0);
  m_textColor = getPaletteColor("ToolTipTextColor").value_or(0);
  invalidate();
}

void ToolTip::resizeToFit() {
  const Font* const font = getCanvas()->getFont();
  const unsigned step = static_cast<unsigned>((font ? font->getLineHeight() : 0) + kToolTipLineGap);
  setSize(static_cast<unsigned>(getTextWidth() + 2 * kToolTipSideMargin),
          getLineCount() * step + kToolTipLineGap);
}

void ToolTip::draw(DrawContext& context) {
  const int right = getRect().width() - 1;
  const int bottom = getRect().height() - 1;
  const auto strengthOf = [this](uint32_t color) {
    return Blending::scaleAlpha(color >> 24, getEffectiveAlpha());
  };
  context.fillRect({0, right, 0, bottom}, DrawContext::kOutline, m_borderColor, strengthOf(m_borderColor));
  context.fillRect({1, right - 1, 1, bottom - 1}, DrawContext::kFill, m_fillColor, strengthOf(m_fillColor));
  Font* const font = getCanvas()->getFont();
  if (getText().IsEmpty() || !font) return;
  for (unsigned line = 0; line < getLineCount(); ++line) {
    const int top = (font->getLineHeight() + kToolTipLineGap) * static_cast<int>(line) + kToolTipLineGap;
    context.drawText(*font, Point{kToolTipSideMargin, top}, getLine(line), m_textColor,
                     strengthOf(m_textColor));
  }
}

}  // namespace UI::Brackle
