#pragma once

#include "Canvas/UI/Core/ParamView.h"
#include "Canvas/UI/Widgets/Buttons/PixmapButton.h"
#include "plugin/Editor/TarvoKeyControls.h"

namespace UI {

/// A toggle with two positions: its pressed state is the value of its parameter.
class TarvoSwitch : public PixmapButton, public ParamView<bool>, public TarvoKeyControls<bool> {
 public:
  TarvoSwitch(Frame* frame, Window* parent, const String& name, Controller::BoolParam* param);
  TarvoSwitch(Frame* frame, Window* parent, const String& name, const String& keyPath);

  virtual void setOn(bool on);

  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseDoubleClick(const Point& point, unsigned flags) override;
  bool keyDown(unsigned key, unsigned flags, bool repeat) override;
  /// The user moved the switch: writes the parameter.
  void onPressedChanged() override;
  void paramValueChanged(bool value) override;

 private:
  void init();

  /// The switch follows its parameter, which mustn't be written then.
  bool m_following = false;
};

}  // namespace UI
