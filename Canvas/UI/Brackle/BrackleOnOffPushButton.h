#pragma once

#include "Canvas/UI/Widgets/Buttons/OnOffButton.h"

namespace UI::Brackle {

class ButtonBackground;

/// A skinned push button that glows while it is on.
class OnOffPushButton : public OnOffButton {
 public:
  enum class Variant : uint32_t { kBlueRounded, kRedRounded, kRedSquare };

  /// Without a parameter the button has one of its own.
  OnOffPushButton(Frame* frame, Window* parent, const String& name, const String& caption,
                  Controller::BoolParam* param, Variant variant);

  void updateLook();

  void layout() override;
  void paletteChanged() override;
  unsigned getDisabledAlpha() override { return 102; }
  void onPressedChanged() override { updateLook(); }
  /// It never pulses.
  void updatePulse() override { updateLook(); }
  void paramValueChanged(bool) override { updateLook(); }

 private:
  ButtonBackground* m_background;
  const Variant m_variant;
};

}  // namespace UI::Brackle
