#include "Canvas/UI/Brackle/BrackleComboBoxPopup.h"

#include <algorithm>

#include "Canvas/UI/Brackle/BrackleComboBox.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Fonts/Font.h"

namespace UI::Brackle {

namespace {

constexpr int kFadeRowHeight = 36;
/// Rows lie so far apart for screen readers, whatever their height.
constexpr int kAccessibleRowStep = 21;
/// Of the curves in rows that aren't highlighted.
constexpr uint32_t kDimmedCurveAlpha = 192;

ComboBox::Style comboBoxStyle(const UI::ComboBox* comboBox) {
  const auto* const skinned = dynamic_cast<const ComboBox*>(comboBox);
  return skinned ? skinned->getStyle() : ComboBox::Style::kNormal;
}

}  // namespace

ComboBoxPopup::ComboBoxPopup(Native::HostWindow* popupWindow, UI::ComboBox* comboBox)
    : UI::ComboBoxPopup(popupWindow, comboBox), m_divider(Image::create("png/ComboBoxPopup_Divider.png")) {}

bool ComboBoxPopup::showsFadeCurves() const {
  return comboBoxStyle(getComboBox()) == ComboBox::Style::kFade;
}

// Geometry ------------------------------------------------------------------------------------------------

Point ComboBoxPopup::getPopupOffset() {
  return {0, getComboBox()->getRect().height() + 4};
}

int ComboBoxPopup::getRowHeight() {
  return showsFadeCurves() ? kFadeRowHeight : UI::ComboBoxPopup::getRowHeight();
}

Rect ComboBoxPopup::getRowRect(unsigned index) {
  const int right = getRect().width() - 2;
  const checked_value<unsigned> bar = getComboBox()->getPopupScrollBarWidth();
  const int top = kAccessibleRowStep * static_cast<int>(index) + 1;
  return {0, bar ? right - static_cast<int>(*bar) : right - 1, top, top + kAccessibleRowStep - 1};
}

int ComboBoxPopup::getScrollBarStrip() const {
  return getComboBox()->getPopupScrollBarWidth() ? 17 : 0;
}

checked_value<unsigned> ComboBoxPopup::getRowAt(const Point& point) {
  const int strip = getScrollBarStrip();
  if (strip > 0 && point.x >= getRect().width() - strip) return {};
  return UI::ComboBoxPopup::getRowAt(point);
}

// Drawing -------------------------------------------------------------------------------------------------

ComboBoxPopup::Look ComboBoxPopup::readLook() const {
  const char* const prefix = comboBoxStyle(getComboBox()) == ComboBox::Style::kPopover ? "Popover" : "";
  const auto color = [&](const char* role) {
    return getPaletteColor(String("%1ComboBoxPopup%2Color").Arg(prefix).Arg(role)).value_or(0);
  };
  return {color("Unselected"), color("Selected"), color("Text"), color("SelectedText")};
}

void ComboBoxPopup::draw(DrawContext& context) {
  const int width = getRect().width();
  const int rowHeight = getRowHeight();
  const uint8_t alpha = getEffectiveAlpha();
  const Look look = readLook();
  context.fillRect({0, width - 1, 0, getRect().height() - 1}, DrawContext::kFill, look.background, alpha);
  if (rowHeight <= 0) return;

  // A long list draws no more than what can be seen of it.
  const Rect visible = getDrawClipRect(context);
  const int first = std::max(visible.top - getFramePosition().y, 0) / rowHeight;
  const int last = std::min((visible.bottom - getFramePosition().y) / rowHeight,
                            static_cast<int>(getComboBox()->getItemCount()) - 1);
  for (int row = first; row <= last; ++row) drawRow(context, static_cast<unsigned>(row), look);
}

void ComboBoxPopup::drawRow(DrawContext& context, unsigned index, const Look& look) {
  const int width = getRect().width();
  const int rowHeight = getRowHeight();
  const int top = static_cast<int>(index) * rowHeight;
  const uint8_t alpha = getEffectiveAlpha();
  const bool highlighted = getHighlightedIndex() == checked_value<unsigned>(index);
  const bool hasCurve = showsFadeCurves();
  if (hasCurve && index + 1 < getComboBox()->getItemCount() && width > 2) {
    const int bottom = top + rowHeight - 1;
    context.drawImageRect(m_divider, m_divider->getRect(), {1, width - 2, bottom, bottom}, getAlpha());
  }
  if (highlighted)
    context.fillRect({0, width - 1 - getScrollBarStrip(), top + 1, top + rowHeight - 2}, DrawContext::kFill,
                     look.highlight, alpha);

  Font* const font = getCanvas()->getFont(DEFAULTFONT_NORMAL);
  if (!font) return;
  const int inset = static_cast<int>(getComboBox()->getTextInset());
  const int textTop = top + (rowHeight - font->getLineHeight()) / 2;
  context.drawText(*font, Point{inset, textTop}, getComboBox()->getItemText(index),
                   highlighted ? look.highlightedText : look.text, alpha);
  if (!hasCurve) return;
  const std::shared_ptr<Image> curve = static_cast<const ComboBox*>(getComboBox())->getFadeCurve(index);
  if (curve && curve->hasPixels())
    context.drawImage(curve, Point{width - inset - curve->getSize().width, textTop - 5},
                      highlighted ? 255 : kDimmedCurveAlpha);
}

}  // namespace UI::Brackle
