#include "Canvas/UI/Widgets/Containers/Line.h"

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI {

Line::Line(Frame* frame, Window* parent, const String& name, DynamicLayout saveMode,
           const checked_value<Rect>& rect, const checked_value<uint32_t>& color,
           const checked_value<String>& colorKey)
    : Window(frame, parent, name), m_colorKey(colorKey) {
  setEnabled(false);
  setLayoutSaveMode(saveMode);
  if (color) SetPropertyValue<uint32_t>("Color", *color);
  Line::paletteChanged();
  setRect(rect ? *rect : Rect::fromSize(0, 0, 100, 100));
}

void Line::paletteChanged() {
  if (!m_colorKey) return;
  const uint32_t color = getPaletteColor(*m_colorKey).value_or(0);
  SetPropertyValue<uint32_t>("Color", color);
  setAlpha(static_cast<uint8_t>(color >> 24));
}

void Line::draw(DrawContext& context) {
  const Point end{getRect().width() - 1, getRect().height() - 1};
  context.drawLine(Point{0, 0}, end, getColorProperty(), false, getEffectiveAlpha());
}

}  // namespace UI
