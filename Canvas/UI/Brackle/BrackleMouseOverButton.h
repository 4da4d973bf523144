#pragma once

#include <array>

#include "Canvas/UI/Widgets/Buttons/PixmapButton.h"

namespace UI::Brackle {

/// A push button that is one of the family's icons, and lights up under the mouse. Its property "Style" says
/// which.
class MouseOverButton : public PixmapButton {
 public:
  enum class Style : uint32_t {
    kHelpSolid,
    kHelpHover,
    kWrenchSolid,
    kWrenchHover,
    kClose,
    kCloseLight,
    kDropDownLight,
    kDropDownDark,
    kBatchAdd,
    kBatchRemove,
    kBatchCancel,
    kShuttleHelp,
    kShuttleTrash,
    kPaperAirplane,
    kShuttleDownArrow,
  };

  MouseOverButton(Frame* frame, Window* parent, const String& name, Style style);

  void mouseEnter() override;
  void mouseLeave() override;

 private:
  struct Pictures {
    String prefix;
    std::shared_ptr<Image> normal;
    std::shared_ptr<Image> pressed;
  };

  void updateImages();

  /// Without and with the mouse over the button. Both are kept, so that moving the mouse decodes nothing.
  std::array<Pictures, 2> m_pictures;
  bool m_hovered = false;
};

array_ref<const char* const> ValueNames(MouseOverButton::Style);

}  // namespace UI::Brackle
