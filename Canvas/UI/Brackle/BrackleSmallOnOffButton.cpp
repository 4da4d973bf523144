#include "Canvas/UI/Brackle/BrackleSmallOnOffButton.h"

namespace UI::Brackle {

SmallOnOffButton::SmallOnOffButton(Frame* frame, Window* parent, const String& name, const String& caption,
                                   Controller::BoolParam* param, unsigned option)
    : OnOffButton(frame, parent, name, param) {
  // As the base value, so that a layout may choose another one.
  SetPropertyAnyByName("Caption", caption);
  SmallOnOffButton::paletteChanged();
  const auto picture = [](const char* look) {
    return String("png/PushButton_StretchableBits/%1.png").Arg(look);
  };
  const bool lights = option == 0;
  setStretchableBits(lights ? picture("Blue_Unpressed") : String(),
                     lights ? picture("Blue_Pressed") : String(), picture("Unpressed"), picture("Pressed"), 2,
                     2, 2, 2);
  setRect(0, 0, 25, 25);
}

void SmallOnOffButton::enabledChanged() {
  OnOffButton::enabledChanged();
  setAlpha(isEnabled() ? 255 : 119);
}

void SmallOnOffButton::paletteChanged() {
  const uint32_t color = getPaletteColor("ButtonTextColor").value_or(0);
  const uint32_t pressedColor = getPaletteColor("SecondaryTextColor").value_or(0);
  setCaptionStateColors(color, pressedColor, color, pressedColor);
}

}  // namespace UI::Brackle
