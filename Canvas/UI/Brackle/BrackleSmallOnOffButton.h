#pragma once

#include "Canvas/UI/Widgets/Buttons/OnOffButton.h"

namespace UI::Brackle {

/// A small switch with a caption, lit while it is on.
class SmallOnOffButton : public OnOffButton {
 public:
  /// With an option other than 0 it has no pictures for being on, and shows its caption alone.
  SmallOnOffButton(Frame* frame, Window* parent, const String& name, const String& caption,
                   Controller::BoolParam* param, unsigned option);

  void enabledChanged() override;
  void paletteChanged() override;
  /// The window's own alpha dims it.
  unsigned getDisabledAlpha() override { return 255; }
};

}  // namespace UI::Brackle
