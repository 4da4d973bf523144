#pragma once

#include "Canvas/UI/Core/ParamView.h"
#include "Canvas/UI/Drawing/FilmStrip.h"
#include "Canvas/UI/Widgets/Values/Slider.h"
#include "plugin/Editor/TarvoKeyControls.h"
#include "plugin/Editor/ValueTip.h"

namespace UI {

/// A fader with 99 positions, each with a picture of its own, that stand for equal parts of its parameter's
/// range.
class TarvoSlider : public Slider, public ParamView<float>, public TarvoKeyControls<float> {
 public:
  struct Traits {
    /// In place of the parameter's range.
    checked_value<value_range<float>> range;
    /// Where the value tip goes for the wheel and the keys, from the slider's upper left corner.
    Point tipOffset{2, -27};
    bool tipAnchorLeft = true;
  };

  TarvoSlider(Frame* frame, Window* parent, const String& name, Controller::FloatParam* param,
              const Traits& traits);
  TarvoSlider(Frame* frame, Window* parent, const String& name, const String& keyPath, const Traits& traits);

  ValueTipSignal valueTipRequested;
  /// The track has a signal of this name too.
  using TarvoKeyControls<float>::resetRequested;

  /// The value with its units, as the tip shows it: "-12.5 dB", "50 %", "-Inf dB".
  String getValueText() const;

  virtual value_range<unsigned> getPositionRange() const;
  virtual value_range<float> getValueRange() const;
  virtual void setPositionFromValue(float value);
  /// Writes the parameter.
  virtual void setValueFromPosition(unsigned position);

  /// The track is longer than the way of the handle.
  unsigned getPositionCount() const override { return getPositionRange().max; }
  void draw(DrawContext& context) override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseUp(const Point& point, unsigned flags) override;
  bool leftMouseDoubleClick(const Point& point, unsigned flags) override;
  bool mouseMove(const Point& point, unsigned flags) override;
  bool mouseWheel(const Point& point, int delta, unsigned flags) override;
  /// The middle of the handle when it stands for this value.
  Point getPointForValue(float value) override;
  float getValue() override { return getParam()->GetValue(); }
  SpokenValue getSpokenValue() override { return {getValue(), getValueRange(), getValueText()}; }
  void setSpokenValue(float value) override { setValue(value); }
  void getTrackInsets(int& start, int& end) override;
  unsigned positionFromPoint(const Point& point, bool clamp) override;
  void paramValueChanged(float value) override { setPositionFromValue(value); }

 private:
  void init();
  /// False when the host has closed the editor at that.
  bool setValue(double value);
  unsigned positionOf(float value) const;
  void onKeyStep(bool increase, const checked_value<unsigned>& magnitude);
  void showTip(bool show, const Point& point, bool anchorLeft);

  const Traits m_traits;
  const FilmStrip m_pictures;
  /// Digits behind the decimal separator.
  unsigned m_decimals = 0;
};

}  // namespace UI
