#include "Canvas/UI/Widgets/Containers/Box.h"

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI {

Box::Box(Frame* frame, Window* parent, const String& name, bool outline, DynamicLayout saveMode,
         const checked_value<uint32_t>& color, const checked_value<Rect>& rect,
         const checked_value<String>& paletteKey)
    : Window(frame, parent, name), m_filled(!outline), m_paletteKey(paletteKey) {
  setLayoutSaveMode(saveMode);
  if (color) SetPropertyValue<uint32_t>("Color", *color);
  Box::paletteChanged();
  setEnabled(true);
  if (rect)
    setRect(*rect);
  else
    setRect(getRect().left, getRect().top, 100, 100);
}

void Box::paletteChanged() {
  if (!m_paletteKey) return;
  const checked_value<uint32_t> color = getPaletteColor(*m_paletteKey);
  if (!color) return;
  SetPropertyValue<uint32_t>("Color", *color);
  setAlpha(static_cast<uint8_t>(*color >> 24));
}

void Box::draw(DrawContext& context) {
  const Rect rect = Rect::fromSize(0, 0, getRect().width(), getRect().height());
  context.fillRect(rect, m_filled ? DrawContext::kFill : DrawContext::kOutline, getColorProperty(),
                   getEffectiveAlpha());
  Window::draw(context);
}

}  // namespace UI
