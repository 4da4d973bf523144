#include "Canvas/UI/Brackle/BrackleMultiText.h"

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Properties/PropertySerializer.h"

namespace UI::Brackle {

MultiText::MultiText(Frame* frame, Window* parent, const String& name, const String& text, Style style)
    : UI::MultiText(frame, parent, name, text) {
  setRect(0, 0, 100, 28);
  getCanvas()->getPropertyTypes().AddNamedEnumProperty<Style>(*this, "Style", "LabelStyle", style,
                                                              [this] { applyColorStyle(); });
  AddStyledProperty<int>("Font", Util::PropertyType::kInt, 0, [this] { onFontChanged(); });
  setEnabled(true);
}

void MultiText::applyColorStyle() {
  m_colorKey = getLabelColorKey(*this);
  paletteChanged();
}

void MultiText::onFontChanged() {
  const int font = GetProperty<int>("Font").value_or(-1);
  if (font >= 0) setFont(static_cast<unsigned>(font));
}

void MultiText::enabledChanged() {
  setAlpha(isEnabled() ? 255 : 102);
}

void MultiText::paletteChanged() {
  if (m_colorKey) SetPropertyValue<uint32_t>("Color", getPaletteColor(*m_colorKey).value_or(0));
}

}  // namespace UI::Brackle
