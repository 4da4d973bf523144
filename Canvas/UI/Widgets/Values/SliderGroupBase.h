#pragma once

#include "Canvas/UI/Core/ParamView.h"
#include "Canvas/UI/Core/Window.h"

namespace UI {

class Slider;

/// A labelled slider that is bound to a float parameter, whatever its look. The Canvas makes one on request:
/// see `DefaultWidgetCreators::createSliderGroup`.
class SliderGroupBase : public Window, public ParamView<float> {
 public:
  SliderGroupBase(Frame* frame, Window* parent, const String& name);
  SliderGroupBase(Frame* frame, Window* parent, const String& name, Controller::FloatParam* param);
  SliderGroupBase(Frame* frame, Window* parent, const String& name, const String& keyPath);

  virtual String getLabelText() = 0;
  virtual Slider* getSlider() = 0;
  /// Writes the parameter, as a gesture of its own unless one is open. Ignores what isn't finite.
  virtual void setValue(float value);

  String getClassName() override { return "SliderGroupBase"; }
  String getAccessibilityValue() override { return String(); }
  bool hasAccessibleChildren() override { return false; }
};

}  // namespace UI
