#pragma once

#include "Canvas/UI/Widgets/Buttons/PushButton.h"

namespace UI::Brackle {

class ButtonBackground;

/// The skinned push button. Its property "Style" is "Dark", "Light" or "Popover"; the last is lower and has a
/// body of its own.
class PushButton : public UI::PushButton {
 public:
  enum class Style : uint32_t { kDark, kLight, kPopover };

  /// `squareCorners` are those of `ButtonBackground`.
  PushButton(Frame* frame, Window* parent, const String& name, const String& caption, Style style,
             unsigned squareCorners);

  void draw(DrawContext& context) override;
  String getAccessibilityValue() override;
  void layout() override;
  void paletteChanged() override;
  unsigned getDisabledAlpha() override;
  void onPressedChanged() override;
  void drawCaption(DrawContext& context) override;
  void drawImage(DrawContext& context) override;

 private:
  void onStyleChanged();

  ButtonBackground* m_background;
  Style m_style;
};

array_ref<const char* const> ValueNames(PushButton::Style);

}  // namespace UI::Brackle
