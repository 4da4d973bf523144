#pragma once

#include "Canvas/UI/Core/Window.h"

namespace UI {

/// A divider: a line in the window's "Color" from its upper left to its lower right pixel. A window one pixel
/// high is a horizontal rule. Clicks pass it by.
class Line : public Window {
 public:
  /// With a colour key the line takes colour and opacity from the palette, and is invisible when that lacks
  /// it. Without a rectangle it is 100 by 100.
  Line(Frame* frame, Window* parent, const String& name, DynamicLayout saveMode = kNoSave,
       const checked_value<Rect>& rect = {}, const checked_value<uint32_t>& color = {},
       const checked_value<String>& colorKey = {});

  void draw(DrawContext& context) override;
  bool queryFlagC() override { return true; }
  void paletteChanged() override;

 private:
  const checked_value<String> m_colorKey;
};

}  // namespace UI
