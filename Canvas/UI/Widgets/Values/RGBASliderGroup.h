#pragma once

#include "Canvas/UI/Widgets/Values/SliderGroup.h"

namespace UI {

/// One channel of a colour, from 0 to 255: its letter, a track in the colours that it gives, and its number.
class RGBASliderGroup : public SliderGroup {
 public:
  /// The channels are those of `RGBASlider::Channel`.
  RGBASliderGroup(Frame* frame, Window* parent, const String& name, unsigned channel,
                  Controller::FloatParam* param);

  /// The letter is a text of its own, not the group's.
  String getLabelText() override { return String(); }
  void layout() override;
};

}  // namespace UI
