#pragma once

#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI::Brackle {

/// A text on a framed ground: the readout of the skinned sliders. Without the ground it serves as their
/// labels.
class SliderReadoutText : public Text {
 public:
  /// The arguments are those of `UI::Text`.
  SliderReadoutText(Frame* frame, Window* parent, const String& name, const String& text,
                    const checked_value<unsigned>& font = {}, DynamicLayout saveMode = kNoSave,
                    const checked_value<Point>& position = {}, const checked_value<uint32_t>& color = {},
                    const checked_value<String>& colorKey = {}, bool autoSize = true);

  void setBackgroundVisible(bool visible);

  void draw(DrawContext& context) override;
  void layout() override;
  void alphaChanged() override;

 private:
  Window* const m_background;
};

}  // namespace UI::Brackle
