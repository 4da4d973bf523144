#include "Canvas/UI/Widgets/Text/SimpleEdit.h"

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Widgets/Containers/Borders.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

SimpleEdit::SimpleEdit(Frame* frame, Window* parent, const String& name, const String& text)
    : Edit(frame, parent, name, text, false) {
  const Rect whole{0, static_cast<int>(getWidth()) - 1, 0, static_cast<int>(getHeight()) - 1};
  m_borders = std::make_unique<Borders>(this, BorderStyle::kOutline, Edit::getBorderColor(), whole,
                                        checked_value<String>());
  GetPropertySignal("Color").connect([this] { invalidate(); });
  SetPropertyAnyByName("Background Color", uint32_t{0xFFFFFFFF});
  SetPropertyAnyByName("Border Type", BorderStyle::kOutline);
  SetPropertyAnyByName("Border Color", uint32_t{0xFF000000});
  SetPropertyAnyByName("Color", uint32_t{0xFF000000});
}

SimpleEdit::~SimpleEdit() = default;

void SimpleEdit::setBorderColor(const checked_value<uint32_t>& color) {
  if (color)
    SetPropertyValue<uint32_t>("Border Color", *color);
  else
    clearBorderColor();
}

void SimpleEdit::setTextColor(uint32_t color) {
  getInnerText()->SetPropertyValue<uint32_t>("Color", color);
}

void SimpleEdit::setTextBackgroundColor(uint32_t color) {
  getInnerText()->setBackground(color, 0);
}

void SimpleEdit::setBorderType(BorderStyle style) {
  SetPropertyValue<BorderStyle>("Border Type", style);
}

SimpleEdit::BorderStyle SimpleEdit::borderStyle() const {
  return GetProperty<BorderStyle>("Border Type").value_or(BorderStyle::kNone);
}

void SimpleEdit::updateInset() {
  m_inset = getBorderColor() && borderStyle() == BorderStyle::kShadowFromTop ? 2 : 0;
  invalidate();
}

void SimpleEdit::onBorderColorChanged() {
  m_borders->setColor(getBorderColor());
  updateInset();
}

void SimpleEdit::onBorderTypeChanged() {
  m_borders->setStyle(borderStyle());
  updateInset();
}

void SimpleEdit::onBackgroundColorChanged() {
  setTextBackgroundColor(GetProperty<uint32_t>("Background Color").value_or(0));
}

void SimpleEdit::draw(DrawContext& context) {
  if (isEditing()) return;
  const Rect clip = context.getClipRect();
  const Rect whole{0, static_cast<int>(getWidth()) - 1, 0, static_cast<int>(getHeight()) - 1};
  if (const checked_value<uint32_t>& color = getBackgroundColor())
    context.fillRect(whole, 1, *color, *color >> 24);
  const bool bordered = getBorderColor() && borderStyle() != BorderStyle::kNone;
  if (bordered) {
    const int inset = static_cast<int>(m_inset);
    const Rect frame = getFrameRect();
    context.setClipRect(Rect::intersect(
        clip, {frame.left + inset, frame.right - inset, frame.top + inset, frame.bottom - inset}));
  }
  Window::draw(context);
  m_borders->setRect(whole);
  if (!bordered) return;
  context.setClipRect(clip);
  m_borders->draw(context);
}

}  // namespace UI
