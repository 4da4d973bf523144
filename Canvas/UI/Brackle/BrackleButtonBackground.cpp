#include "Canvas/UI/Brackle/BrackleButtonBackground.h"

#include "Canvas/UI/Drawing/Image.h"

namespace UI::Brackle {

namespace {

struct ButtonRow {
  /// What the names of its pictures begin with.
  const char* prefix;
  bool hasSquareEnds;
};

constexpr ButtonRow kButtonRows[] = {
    {"png/PushButton_Unpressed", true},          {"png/PushButton_Pressed", true},
    {"png/PushButton_Plum_Unpressed", true},     {"png/PushButton_Plum_Pressed", true},
    {"png/PushButton_Popover_Unpressed", false}, {"png/PushButton_Popover_Pressed", false},
    {"png/PopoverSlider_Track", false},          {"png/PushButton_Blue_Unpressed", false},
    {"png/PushButton_Blue_Pressed", false},      {"png/PushButton_Red_Unpressed", true},
    {"png/PushButton_Red_Pressed", true},
};

}  // namespace

ButtonBackground::ButtonBackground(Frame* frame, Window* parent, const String& name, unsigned imageRow,
                                   unsigned squareCorners)
    : Window(frame, parent, name),
      m_imageRow(imageRow),
      m_squareCorners(squareCorners <= kBothSquare ? squareCorners : kRounded) {
  setLayoutSaveMode(kNoSave);
}

ImageStrip ButtonBackground::loadRow(unsigned row) const {
  static_assert(std::size(kButtonRows) == kRowCount);
  const auto& [prefix, hasSquareEnds] = kButtonRows[row];
  const unsigned square = hasSquareEnds ? m_squareCorners : kRounded;
  const auto load = [prefix = prefix](const char* piece) { return Image::create(String(prefix) + piece); };
  return {load(square & kLeftSquare ? "_Left_Square.png" : "_Left.png"), load("_Center.png"),
          load(square & kRightSquare ? "_Right_Square.png" : "_Right.png")};
}

void ButtonBackground::draw(DrawContext& context) {
  if (m_imageRow < kRowCount) {
    checked_value<ImageStrip>& row = m_rows[m_imageRow];
    if (!row) row = loadRow(m_imageRow);
    row->draw(context, Point{0, 0}, getRect().width(), false, getEffectiveAlpha());
  }
  Window::draw(context);
}

}  // namespace UI::Brackle
