#pragma once

#include "Canvas/UI/Brackle/BrackleControlBackground.h"

namespace UI::Brackle {

/// Shows how much of something is done, as a bar in the window's "Color".
class ProgressBar : public ControlBackground {
 public:
  ProgressBar(Frame* frame, Window* parent, const String& name);

  /// From 0 to 1. Without a value there is no bar.
  void setProgress(const checked_value<float>& progress);

  void draw(DrawContext& context) override;

 private:
  void drawBar(DrawContext& context, int length);

  checked_value<float> m_progress;
};

}  // namespace UI::Brackle
