#include "Canvas/UI/Brackle/BrackleOnOffPushButton.h"

#include "Canvas/UI/Brackle/BrackleButtonBackground.h"

namespace UI::Brackle {

OnOffPushButton::OnOffPushButton(Frame* frame, Window* parent, const String& name, const String& caption,
                                 Controller::BoolParam* param, Variant variant)
    : OnOffButton(frame, parent, name, param), m_variant(variant) {
  SetPropertyAnyByName("Caption", caption);
  m_background = new ButtonBackground(
      frame, this, name + " Background", ButtonBackground::kNormal,
      variant == Variant::kRedSquare ? ButtonBackground::kBothSquare : ButtonBackground::kRounded);
  setHeight(25);
  setRect(0, 0, 80, 25);
  OnOffPushButton::paletteChanged();
  updateLook();
}

void OnOffPushButton::updateLook() {
  const bool isRed = m_variant == Variant::kRedRounded || m_variant == Variant::kRedSquare;
  const unsigned lit = isRed ? ButtonBackground::kRed : ButtonBackground::kBlue;
  const unsigned look = isOn() && isEnabled() ? lit : ButtonBackground::kNormal;
  m_background->setImageRow(look + (isPressed() ? 1 : 0));
  m_background->invalidate();
  invalidate();
}

void OnOffPushButton::layout() {
  m_background->setRect(0, 0, getWidth(), getHeight());
}

void OnOffPushButton::paletteChanged() {
  const auto color = [this](const char* key) { return getPaletteColor(key).value_or(0); };
  setCaptionStateColors(color("OnOffPushButtonTextColor"), color("SecondaryTextColor"),
                        color("ButtonTextColor"), color("SecondaryTextColor"));
}

}  // namespace UI::Brackle
