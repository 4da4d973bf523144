#pragma once

#include "Canvas/UI/Core/Window.h"

namespace UI {

/// A rectangle in the window's "Color", solid or as a frame one pixel wide.
class Box : public Window {
 public:
  /// With a palette key the box takes colour and opacity from the palette, if that has it. Without a
  /// rectangle it is 100 by 100.
  Box(Frame* frame, Window* parent, const String& name, bool outline, DynamicLayout saveMode = kNoSave,
      const checked_value<uint32_t>& color = {}, const checked_value<Rect>& rect = {},
      const checked_value<String>& paletteKey = {});

  /// Doesn't repaint.
  void setFilled(bool filled) { m_filled = filled; }

  void draw(DrawContext& context) override;
  void paletteChanged() override;

 private:
  bool m_filled;
  const checked_value<String> m_paletteKey;
};

}  // namespace UI
