#pragma once

#include "Canvas/UI/Brackle/BrackleSlider.h"
#include "Canvas/UI/Widgets/Values/SliderGroup.h"

namespace UI::Brackle {

class SliderReadoutText;

/// The skinned slider with its label, its unit and, on request, the ends of its range written into it.
///
/// The property "Label" holds the caption; a line feed in it begins a second line. The others are "Draw
/// Min/Max Value Labels", "Min/Max Label Color", "Show Label For Units", "Text Of Units Label", "Readout
/// Decimal Precision", "Custom Edit Box X Offset", "Custom Edit Box Y Offset", "Snap Step While Dragging"
/// and "Snap While Editing".
class SliderGroup : public UI::SliderGroup {
 public:
  SliderGroup(Frame* frame, Window* parent, const String& name, const String& labelText,
              Orientation orientation, Controller::FloatParam* param, bool withoutSlider,
              Slider::Style sliderStyle);
  SliderGroup(Frame* frame, Window* parent, const String& name, const String& labelText,
              Orientation orientation, const String& keyPath, bool withoutSlider, Slider::Style sliderStyle);

  void setLabel(const String& text);
  /// From a share of the track to a share of the value range, and back; in place of the scale type.
  void setValueMapping(const MappingFunction& positionToValue, const MappingFunction& valueToPosition) {
    setMappingFunctions(positionToValue, valueToPosition);
  }
  void setDrawMinMaxValueLabels(bool visible);
  /// The slider and its readout.
  void appendSliderWindows(std::vector<Window*>& windows) const;

  Signal<> sliderReadoutClicked;
  Signal<> labelClicked;

  bool labelFollowsColor = false;
  bool ignoresMouseWheel = false;

  /// What depends on the parameter's range.
  virtual void refreshValueLabels();

  String getLabelText() override;
  String getAccessibilityValue() override { return getLabelText(); }
  /// As if the user had typed it, with six decimals.
  void setValue(float value) override;
  void connectSlider() override;
  void restyle() override;
  void enabledChanged() override;
  void layout() override;
  void colorChanged() override;
  void paletteChanged() override;
  bool mouseWheel(const Point& point, int delta, unsigned flags) override;
  void willUpdateFromParam() override;

 private:
  void init(const String& labelText, Orientation orientation, bool withoutSlider, Slider::Style sliderStyle);
  void createValueLabels();
  void addUnitsProperties();
  void createSlider(Orientation orientation, Slider::Style style);
  void addEditBoxOffset(const char* name);
  void addSnapProperties();
  void updateLabels();
  void placeValueLabels();
  void applyUnitsLabel();
  /// Null without one.
  Slider* getSkinnedSlider() const { return static_cast<Slider*>(slider.get()); }

  /// The ends of the range. Children of the slider or of the group.
  SliderReadoutText* m_minimumLabel = nullptr;
  SliderReadoutText* m_maximumLabel = nullptr;
};

}  // namespace UI::Brackle
