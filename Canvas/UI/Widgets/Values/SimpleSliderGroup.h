#pragma once

#include "Canvas/UI/Widgets/Values/SliderGroup.h"

namespace UI {

/// The slider group in its default look: a plain slider, a caption of one or two lines above it or at its
/// upper end, and a unit behind it.
///
/// The property "Label" holds the caption; a line feed in it begins the second line.
class SimpleSliderGroup : public SliderGroup {
 public:
  /// `withoutSlider` is for looks that make their own.
  SimpleSliderGroup(Frame* frame, Window* parent, const String& name, const String& labelText,
                    Orientation orientation, Controller::FloatParam* param, bool withoutSlider = false);
  SimpleSliderGroup(Frame* frame, Window* parent, const String& name, const String& labelText,
                    Orientation orientation, const String& keyPath, bool withoutSlider = false);

  void setLabel(const String& text);
  unsigned getLabelWidth() const;
  void setFixedReadoutText(const String& text) { setReadoutTextOverride(text); }

  Signal<> labelClicked;

  /// Takes the minimum for a special value that reads "-Inf" when the parameter is marked so.
  virtual void updateMinimumValueLabel() { updateInfiniteMinimum(); }

  String getLabelText() override;
  String getAccessibilityValue() override { return getLabelText(); }
  /// As if the user had typed it, with six decimals.
  void setValue(float value) override;
  void layout() override;
  void colorChanged() override;
  void paletteChanged() override;
  void willUpdateFromParam() override;

 private:
  void createChildren(const String& labelText, Orientation orientation, bool withoutSlider);
  void createSlider(Orientation orientation);
  void relabel();
};

}  // namespace UI
