#include "Canvas/UI/Brackle/BrackleSmallPushButton.h"

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI::Brackle {

SmallPushButton::SmallPushButton(Frame* frame, Window* parent, const String& name, const String& caption)
    : UI::PushButton(frame, parent, name),
      m_unpressed("png/PushButton_StretchableBits/Unpressed.png", 2, 2, 2, 2),
      m_pressed("png/PushButton_StretchableBits/Pressed.png", 2, 2, 2, 2) {
  // As the base value, so that a layout may choose another one.
  SetPropertyAnyByName("Caption Text", caption);
  SmallPushButton::paletteChanged();
  setFont(DEFAULTFONT_SMALLER);
}

void SmallPushButton::draw(DrawContext& context) {
  StretchableBits& picture = isPressed() ? m_pressed : m_unpressed;
  picture.setSize(getRect().width(), getRect().height());
  context.drawImage(picture.getImage(), Point{0, 0}, getEffectiveAlpha());
  drawCaption(context);
}

void SmallPushButton::enabledChanged() {
  UI::PushButton::enabledChanged();
  setAlpha(isEnabled() ? 255 : 119);
}

void SmallPushButton::paletteChanged() {
  UI::PushButton::paletteChanged();
  const checked_value<uint32_t> color = getPaletteColor("ButtonTextColor");
  // A layout's own colour stays.
  if (color && !FindProperty("Caption Color")->persistent) SetPropertyAnyByName("Caption Color", *color);
}

}  // namespace UI::Brackle
