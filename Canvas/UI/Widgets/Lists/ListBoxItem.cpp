#include "Canvas/UI/Widgets/Lists/ListBoxItem.h"

#include <utility>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Canvas/UI/Widgets/Values/ScrubText.h"

namespace UI {

namespace {

constexpr uint8_t kDisabledItemAlpha = 125;
/// Where the text begins behind a swatch or a control.
constexpr int kTextBehindControl = 35;

struct Fill {
  uint32_t color;
  uint32_t alpha;
};
constexpr Fill kDefaultSelection{0xFFFFFFFF, 148};
constexpr Fill kDefaultHighlight{0xFFAFAFAF, 148};
constexpr uint32_t kDefaultSelectedText = 0xFF262626;
constexpr uint32_t kDefaultText = 0xFFBCBCBC;

Fill fillOf(const checked_value<uint32_t>& color, const Fill& fallback) {
  return color ? Fill{*color, *color >> 24} : fallback;
}

String hexByte(uint32_t color, unsigned shift) {
  return String::Number(color >> shift & 0xFF, 16, 2u);
}

}  // namespace

ListBoxItem::ListBoxItem(Frame* frame, Window* parent, const String& name, const String& text, unsigned font,
                         std::shared_ptr<DIBits> icon, unsigned height, const Colors& colors,
                         unsigned cellMargin, const checked_value<EllipsisMode>& ellipsisMode)
    : Window(frame, parent, name),
      m_colors(colors),
      m_text(text),
      m_icon(std::move(icon)),
      m_font(font),
      m_cellMargin(static_cast<int>(cellMargin)),
      m_ellipsisMode(ellipsisMode) {
  setRect(0, 0, 100, height);
  updateToolTip();
}

ListBoxItem::~ListBoxItem() {
  // The controls go before the parameters that they show.
  deleteChildren();
}

// Settings ------------------------------------------------------------------------------------------------

void ListBoxItem::setText(const String& text) {
  m_text = text;
  updateToolTip();
  invalidate();
}

void ListBoxItem::updateToolTip() {
  String toolTip;
  if (m_toolTipOverride) {
    toolTip = *m_toolTipOverride;
  } else if (Font* const font = getCanvas()->getFont(m_font)) {
    const int room = static_cast<int>((getParent() ? getParent() : this)->getWidth());
    if (font->measureText(m_text, getFrame()->getScaleFactor()) > room) toolTip = m_text;
  }
  if (toolTip != getToolTipText()) setToolTip(toolTip);
}

void ListBoxItem::setToolTipOverride(const checked_value<String>& text) {
  m_toolTipOverride = text;
  setToolTip(text.value_or(m_text));
}

void ListBoxItem::setFont(unsigned font) {
  m_font = font;
  invalidate();
}

void ListBoxItem::setColors(const Colors& colors) {
  m_colors = colors;
  invalidate();
}

void ListBoxItem::setDividerColor(const checked_value<uint32_t>& color) {
  if (color == m_dividerColor) return;
  m_dividerColor = color;
  invalidate();
}

void ListBoxItem::setIcon(std::shared_ptr<DIBits> icon) {
  m_icon = std::move(icon);
  invalidate();
}

void ListBoxItem::setIconOnLeft(bool onLeft) {
  if (onLeft == m_iconOnLeft) return;
  m_iconOnLeft = onLeft;
  invalidate();
}

void ListBoxItem::setHighlightIcon(bool highlight) {
  if (highlight == m_highlightIcon) return;
  m_highlightIcon = highlight;
  invalidate();
}

void ListBoxItem::setSelected(bool selected) {
  if (selected == m_selected) return;
  m_selected = selected;
  invalidate();
}

void ListBoxItem::setHighlighted(bool highlighted) {
  if (highlighted == m_highlighted) return;
  m_highlighted = highlighted;
  invalidate();
}

void ListBoxItem::setRowEnabled(bool enabled) {
  setEnabled(enabled);
  setStateAlpha(enabled ? 255 : kDisabledItemAlpha);
}

void ListBoxItem::setListed(bool listed, unsigned height) {
  m_listed = listed;
  setRect(getRect().left, getRect().top, getWidth(), listed ? height : 0);
}

void ListBoxItem::setMargin(unsigned margin) {
  m_margin = static_cast<int>(margin);
  invalidate();
}

void ListBoxItem::setCellMargin(unsigned margin) {
  m_cellMargin = static_cast<int>(margin);
  invalidate();
}

void ListBoxItem::setColorValue(const checked_value<uint32_t>& color) {
  m_colorValue = color;
  invalidate();
}

void ListBoxItem::setNumber(const checked_value<uint32_t>& number) {
  m_number = number;
  invalidate();
}

// Controls ------------------------------------------------------------------------------------------------

Rect ListBoxItem::controlRect(int width) const {
  return Rect::fromSize(m_margin, (getRect().height() - 13) / 2, width, 14);
}

void ListBoxItem::addScrubText(std::shared_ptr<Controller::FloatParam> param) {
  if (m_scrubText) return;
  m_scrubParam = std::move(param);
  m_scrubText = new ScrubText(getFrame(), this, "Scrub Text", m_scrubParam.get());
  m_scrubText->setFixedSize(false, false);
  m_scrubText->setRect(controlRect(25));
  m_scrubText->setDecimalPlaces(0);
  m_scrubText->dottedUnderline = true;
}

void ListBoxItem::addCheckBox(std::shared_ptr<Controller::BoolParam> param) {
  if (m_checkBox) return;
  m_checkParam = std::move(param);
  m_checkBox = new CheckBox(getFrame(), this, "Checkbox", "", m_checkParam.get());
  m_checkBox->setRect(controlRect(14));
}

// Drawing -------------------------------------------------------------------------------------------------

int ListBoxItem::getIconWidth() const {
  return m_icon ? m_icon->getLogicalRect().width() : 0;
}

unsigned ListBoxItem::getIconSpace() const {
  return m_icon ? static_cast<unsigned>(2 * m_margin + getIconWidth()) : 0;
}

void ListBoxItem::draw(DrawContext& context) {
  drawBackground(context);
  if (m_colorValue) drawSwatch(context);
  drawText(context);
  drawIcon(context);
  if (m_dividerColor) {
    const int bottom = static_cast<int>(getHeight()) - 1;
    context.fillRect({0, static_cast<int>(getWidth()) - 1, bottom, bottom}, DrawContext::kFill,
                     *m_dividerColor, getEffectiveAlpha());
  }
  Window::draw(context);
}

void ListBoxItem::drawBackground(DrawContext& context) {
  Fill fill{0, 0};
  if (m_selected)
    fill = fillOf(m_colors.selectionBackground, kDefaultSelection);
  else if (m_highlighted)
    fill = fillOf(m_colors.highlightBackground, kDefaultHighlight);
  else if (m_colors.normalBackground)
    fill = fillOf(m_colors.normalBackground, fill);
  else
    return;
  Rect rect{m_cellMargin, static_cast<int>(getWidth()) - 1 - m_cellMargin, m_cellMargin,
            static_cast<int>(getHeight()) - 1 - m_cellMargin};
  if (!m_highlightIcon && m_icon) {
    const int iconSpace = getIconWidth() + m_margin;
    if (m_iconOnLeft)
      rect.left += iconSpace;
    else
      rect.right -= iconSpace;
  }
  if (!rect.isEmpty()) context.fillRect(rect, DrawContext::kFill, fill.color, fill.alpha);
}

void ListBoxItem::drawSwatch(DrawContext& context) {
  const int height = static_cast<int>(getHeight());
  const Rect frame{m_margin, m_margin + height - 5, 2, height - 3};
  const Rect inside{frame.left + 1, frame.right - 1, frame.top + 1, frame.bottom - 1};
  if (inside.isEmpty()) return;
  context.fillRect(frame, DrawContext::kOutline, 0xFF000000, getEffectiveAlpha());
  context.fillRect(inside, DrawContext::kFill, *m_colorValue, getEffectiveAlpha());
}

String ListBoxItem::getDisplayedText() const {
  String text = m_text;
  if (m_number) text += String(": %1").Arg(static_cast<int>(*m_number));
  if (!m_colorValue) return text;
  const uint32_t color = *m_colorValue;
  text += String(": 0x%1%2%3").Arg(hexByte(color, 16)).Arg(hexByte(color, 8)).Arg(hexByte(color, 0));
  if (color >> 24 != 255) text += String(" (alpha: 0x%1)").Arg(hexByte(color, 24));
  return text;
}

int ListBoxItem::getTextStart() const {
  if (m_iconOnLeft && m_icon) return 2 * m_margin + getIconWidth();
  return m_colorValue || m_scrubText || m_checkBox ? kTextBehindControl : m_margin;
}

void ListBoxItem::drawText(DrawContext& context) {
  Font* const font = getCanvas()->getFont(m_font);
  if (!font) return;
  const int start = getTextStart();
  String text = getDisplayedText();
  if (m_ellipsisMode) {
    checked_value<String> ellipsis = String(kEllipsis);
    const int room = static_cast<int>(getWidth()) - 2 * start - 2 * m_cellMargin;
    text = font->elideText(text, room, *m_ellipsisMode, ellipsis);
  }
  uint32_t color = m_colors.normalText.value_or(kDefaultText);
  if (m_highlighted && m_colors.highlightedText)
    color = *m_colors.highlightedText;
  else if (m_selected)
    color = m_colors.selectedText.value_or(kDefaultSelectedText);
  const int top = (static_cast<int>(getHeight()) - font->getLineHeight()) / 2;
  context.drawText(*font, {start, top}, text, color, getEffectiveAlpha());
}

void ListBoxItem::drawIcon(DrawContext& context) {
  if (!m_icon) return;
  const Rect picture = m_icon->getLogicalRect();
  const int right = static_cast<int>(getWidth()) - picture.width() - m_margin - 2 * m_cellMargin;
  const int top = (static_cast<int>(getHeight()) - picture.height() - 2 * m_cellMargin) / 2 + m_cellMargin;
  context.drawDIBits(m_icon, picture, {m_iconOnLeft ? m_margin : right, top}, getEffectiveAlpha());
}

}  // namespace UI
