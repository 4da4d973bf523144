#pragma once

#include "Canvas/UI/Widgets/Text/Edit.h"

namespace UI::Brackle {

class ControlBackground;

/// The skinned text field: one centred line on a control background. A right click offers to copy its number
/// and to paste one, in the form that sliders use too.
class EditBox : public Edit {
 public:
  enum class Style : uint32_t {
    kStandard = 0,
    /// Higher, on a sunken panel.
    kIndented = 1,
    /// Without a background until the mouse comes.
    kHoverOnly = 2,
  };
  enum class ClipboardAction : unsigned { kCopy = 0, kPaste = 1 };

  /// `secondaryColor` prints the text in the palette's less bright colour.
  EditBox(Frame* frame, Window* parent, const String& name, const String& text, bool multiLine, Style style,
          bool secondaryColor);

  void onContextMenuItem(ClipboardAction action);

  /// Before the press is handled.
  Signal<> mouseDownSignal;

  void layout() override;
  void paletteChanged() override;
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool rightMouseDown(const Point& point, unsigned flags) override;
  checked_value<unsigned> getCharIndexAt(const Point& point) override;

 private:
  const bool m_secondaryColor;
  ControlBackground* const m_background;
  const uint32_t m_clipboardFormat;
};

}  // namespace UI::Brackle
