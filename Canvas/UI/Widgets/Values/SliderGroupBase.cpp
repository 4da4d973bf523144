#include "Canvas/UI/Widgets/Values/SliderGroupBase.h"

#include <cmath>

namespace UI {

SliderGroupBase::SliderGroupBase(Frame* frame, Window* parent, const String& name)
    : Window(frame, parent, name), ParamView<float>(this, true) {
  updateFromParam();
}

SliderGroupBase::SliderGroupBase(Frame* frame, Window* parent, const String& name,
                                 Controller::FloatParam* param)
    : Window(frame, parent, name), ParamView<float>(this, param) {
  updateFromParam();
}

SliderGroupBase::SliderGroupBase(Frame* frame, Window* parent, const String& name, const String& keyPath)
    : Window(frame, parent, name), ParamView<float>(this, keyPath) {
  updateFromParam();
}

void SliderGroupBase::setValue(float value) {
  if (std::isfinite(value)) getParam()->SetValueAsEdit(value);
}

}  // namespace UI
