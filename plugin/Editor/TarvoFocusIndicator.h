#pragma once

#include "Canvas/UI/Core/FocusIndicator.h"

namespace UI {

/// Marks the keyboard focus with white brackets on both sides of the control, or with arrows that point at
/// it.
class TarvoFocusIndicator : public FocusIndicator {
 public:
  using FocusIndicator::FocusIndicator;

  void draw(DrawContext& context) override;
  void adjustRect(Rect& rect) override;
};

}  // namespace UI
