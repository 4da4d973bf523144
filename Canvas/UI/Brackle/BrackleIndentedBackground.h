#pragma once

#include "Canvas/UI/Brackle/BrackleNinePartImage.h"

namespace UI::Brackle {

/// The sunken panel behind lists.
class IndentedBackground : public NinePartImage {
 public:
  IndentedBackground(Frame* frame, Window* parent, const String& name);
};

}  // namespace UI::Brackle
