#pragma once

#include "Canvas/UI/Brackle/BrackleLabel.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"

namespace UI::Brackle {

/// A text of several lines in a colour of the palette, dimmed while it is disabled.
///
/// Its property "Style" names the colour, and "Font" a font of the Canvas. The font counts from its first
/// change on.
class MultiText : public UI::MultiText {
 public:
  using Style = LabelStyle;

  MultiText(Frame* frame, Window* parent, const String& name, const String& text, Style style);

  void enabledChanged() override;
  void paletteChanged() override;

 private:
  void applyColorStyle();
  void onFontChanged();

  checked_value<String> m_colorKey;
};

}  // namespace UI::Brackle
