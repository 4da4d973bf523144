#include "Canvas/UI/Brackle/BrackleRadioButton.h"

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI::Brackle {

RadioButton::RadioButton(Frame* frame, Window* parent, const String& name, const String& label,
                         Controller::EnumParam* param, unsigned buttonNumber, Style style)
    : UI::RadioButton(frame, parent, name, param, buttonNumber) {
  const bool popover = style == Style::kPopover;
  m_offImage = Image::create(popover ? "png/RadioButton_Popover_Off.png" : "png/RadioButton_Off.png");
  m_onImage = Image::create(popover ? "png/RadioButton_Popover_On.png" : "png/RadioButton_On.png");
  addImageProperty("Radio Button On Bits", "png/RadioButton_On.png", m_onImage);
  addImageProperty("Radio Button Off Bits", "png/RadioButton_Off.png", m_offImage);
  setLabelText(label);
  setLabelYOffset(-1);
  RadioButton::paletteChanged();
}

/// The pictures of the style stay until the property changes.
void RadioButton::addImageProperty(const char* name, const char* defaultImage,
                                   std::shared_ptr<Image>& image) {
  AddStyledProperty<String>(name, Util::PropertyType::kImage, defaultImage, [this, name, &image] {
    image = Image::create(GetProperty<String>(name).value_or(String()));
    autoSize();
    invalidate();
  });
}

void RadioButton::autoSize() {
  UI::RadioButton::autoSize();
  if (!m_offImage->hasPixels()) return;
  // The base has made room for a box as high as the label.
  const int height = m_offImage->getSize().height;
  const int wider = getLabelText().IsEmpty() || hasFixedHeight() ? 0 : height - getRect().height();
  setRect(Rect::fromSize(getRect().left, getRect().top, getRect().width() + wider, height));
}

void RadioButton::draw(DrawContext& context) {
  context.drawImage(isSelected() ? m_onImage : m_offImage, Point{0, 0}, getEffectiveAlpha());
  Window::draw(context);
}

void RadioButton::paletteChanged() {
  getLabel()->SetPropertyValue<uint32_t>("Color", getPaletteColor("LabelTextColor").value_or(0));
}

}  // namespace UI::Brackle
