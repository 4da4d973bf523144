#pragma once

#include "Canvas/UI/Core/ToolTip.h"

namespace UI::Brackle {

/// The skinned tool tip: lines of text in a frame, all in colours of the palette.
class ToolTip : public UI::ToolTip {
 public:
  explicit ToolTip(Frame* frame);

  void draw(DrawContext& context) override;
  void paletteChanged() override;

 private:
  uint32_t m_borderColor = 0;
  uint32_t m_fillColor = 0;
  uint32_t m_textColor = 0;
};

}  // namespace UI::Brackle
