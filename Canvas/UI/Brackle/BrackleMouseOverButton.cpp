#include "Canvas/UI/Brackle/BrackleMouseOverButton.h"

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Properties/PropertySerializer.h"

namespace UI::Brackle {

namespace {

constexpr const char* kStyleNames[] = {
    "HelpSolid",   "HelpHover",     "WrenchSolid",  "WrenchHover",   "Close",
    "CloseLight",  "DropDownLight", "DropDownDark", "BatchAdd",      "BatchRemove",
    "BatchCancel", "ShuttleHelp",   "ShuttleTrash", "PaperAirplane", "ShuttleDownArrow",
};

/// What the names of a style's pictures begin with.
constexpr const char* kStylePictures[] = {
    "png/Help/QuestionMark", "png/Help/QuestionMark", "png/Options/Gear",      "png/Options/Gear",
    "png/CloseButton",       "png/CloseButtonLight",  "png/MoreTabsButton",    "png/MoreTabsButtonDark",
    "png/BatchAddButton",    "png/BatchRemoveButton", "png/BatchCancelButton", "png/ShuttleHelp",
    "png/ShuttleTrash",      "png/PaperAirplane",     "png/ShuttleDownArrow",
};
static_assert(std::size(kStyleNames) == std::size(kStylePictures));

}  // namespace

array_ref<const char* const> ValueNames(MouseOverButton::Style) {
  return kStyleNames;
}

MouseOverButton::MouseOverButton(Frame* frame, Window* parent, const String& name, Style style)
    : PixmapButton(frame, parent, name) {
  getCanvas()->getPropertyTypes().AddNamedEnumProperty<Style>(*this, "Style", "MouseOverButtonStyle", style,
                                                              [this] { updateImages(); });
  setWantsMouseMoves(true);
}

void MouseOverButton::updateImages() {
  const auto style = static_cast<size_t>(GetProperty<Style>("Style").value_or(Style::kHelpSolid));
  String prefix = style < std::size(kStylePictures) ? kStylePictures[style] : "";
  if (m_hovered) prefix += "MouseOver";
  Pictures& pictures = m_pictures[m_hovered ? 1 : 0];
  if (pictures.prefix != prefix)
    pictures = {prefix, Image::create(prefix + "Normal.png"), Image::create(prefix + "Pressed.png")};
  setImagePrefix(prefix);
  setStateImages(pictures.normal, pictures.pressed);
}

void MouseOverButton::mouseEnter() {
  m_hovered = true;
  updateImages();
}

void MouseOverButton::mouseLeave() {
  m_hovered = false;
  updateImages();
}

}  // namespace UI::Brackle
