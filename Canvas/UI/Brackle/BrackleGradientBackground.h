#pragma once

#include "Canvas/UI/Brackle/BrackleGradientTable.h"
#include "Canvas/UI/Core/Window.h"

namespace UI::Brackle {

/// A panel filled with a vertical gradient between its properties "Color Gradient Start" and "Color Gradient
/// End". Windows inside it aren't drawn.
///
/// While either colour is 0 the panel keeps the gradient it had, which at first runs through all hues.
class GradientBackground : public Window {
 public:
  GradientBackground(Frame* frame, Window* parent, const String& name);

  /// Takes the new colours and height. Doesn't repaint.
  void rebuildGradient();

  void restyle() override;
  void draw(DrawContext& context) override;
  void layout() override { restyle(); }

 private:
  GradientTable m_table;
};

}  // namespace UI::Brackle
