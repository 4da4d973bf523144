#pragma once

#include "Canvas/UI/Core/Frame.h"
#include "Controller/ControllerSet.h"

namespace UI {

/// A Frame whose windows can ask it for parameters by their IDs. The product's frame answers.
class ControllerSetFrame : public Frame, public Controller::ControllerSet {
 public:
  using Frame::Frame;
};

}  // namespace UI
