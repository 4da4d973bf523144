#pragma once

#include "Canvas/UI/Brackle/BrackleCheckBoxGraphics.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"

namespace UI::Brackle {

/// The skinned check box. Its property "White Style" chooses the look of popovers.
class CheckBox : public UI::CheckBox, public CheckBoxGraphics::Delegate {
 public:
  struct Options {
    /// The tick stands for false.
    bool inverted = false;
    /// What "White Style" is at first, and a lower box.
    bool whiteStyle = false;
    /// With a pulse timer the label glows while the box is checked.
    bool pulsingLabel = false;
  };

  /// Without a parameter the check box has one of its own.
  CheckBox(Frame* frame, Window* parent, const String& name, const String& label,
           Controller::BoolParam* param, const Options& options);

  CheckBoxGraphics::CheckState getCheckState() override;

  /// The user changed the value. Stands in for `valueChangedSignal`.
  Signal<> userToggledSignal;

  void draw(DrawContext& context) override;
  void enabledChanged() override;
  void layout() override;
  void paletteChanged() override { colorLabel(); }
  void pulseUpdate(unsigned phase, uint8_t alpha) override;
  void valueChanged() override;
  void paramValueChanged(bool value) override;

 private:
  void colorLabel();
  uint32_t getPulseColor() const;

  checked_value<uint8_t> m_pulseLevel;
  CheckBoxGraphics* const m_graphics;
  const bool m_inverted;
  const bool m_pulsingLabel;
};

}  // namespace UI::Brackle
