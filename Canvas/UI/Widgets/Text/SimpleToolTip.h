#pragma once

#include "Canvas/UI/Core/ToolTip.h"

namespace UI {

/// The tool tip in its default look: dark lines of text on light yellow.
class SimpleToolTip : public ToolTip {
 public:
  explicit SimpleToolTip(Frame* frame);

  void draw(DrawContext& context) override;
};

}  // namespace UI
