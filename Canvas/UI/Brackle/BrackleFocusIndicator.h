#pragma once

#include "Canvas/UI/Core/FocusIndicator.h"

namespace UI::Brackle {

/// Marks the keyboard focus with a bracket on either side of the control, in the palette's colour.
class FocusIndicator : public UI::FocusIndicator {
 public:
  using UI::FocusIndicator::FocusIndicator;

  void draw(DrawContext& context) override;
  void adjustRect(Rect& rect) override;
};

}  // namespace UI::Brackle
