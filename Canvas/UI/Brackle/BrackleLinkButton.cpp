#include "Canvas/UI/Brackle/BrackleLinkButton.h"

namespace UI::Brackle {

LinkButton::LinkButton(Frame* frame, Window* parent, const String& name, Controller::BoolParam* param)
    : MouseOverOnOffButton(frame, parent, name, "png/Link_Off.png", "png/Link_Off_MouseOver.png",
                           "png/Link_On.png", "png/Link_On_MouseOver.png", "", "", param, false) {
  setSize(20, 8);
}

}  // namespace UI::Brackle
