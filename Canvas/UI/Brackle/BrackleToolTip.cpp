#include "Canvas/UI/Brackle/BrackleToolTip.h"

namespace UI::Brackle {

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

void ToolTip::draw(DrawContext& context) {
  drawBox(context, m_borderColor, m_fillColor, m_textColor);
}

}  // namespace UI::Brackle
