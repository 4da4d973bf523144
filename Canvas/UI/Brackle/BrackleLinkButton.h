#pragma once

#include "Canvas/UI/Brackle/BrackleMouseOverOnOffButton.h"

namespace UI::Brackle {

/// Two links of a chain, closed while the parameter is on.
class LinkButton : public MouseOverOnOffButton {
 public:
  LinkButton(Frame* frame, Window* parent, const String& name, Controller::BoolParam* param);
};

}  // namespace UI::Brackle
