#pragma once

#include <array>

#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Drawing/ImageStrip.h"
#include "qBBase/Util/checked_value.h"

namespace UI::Brackle {

/// The body of skinned push buttons, and the track of a popover's slider: two ends and a middle that is
/// repeated between them, at the top of the window. Mouse events pass it by.
class ButtonBackground : public Window {
 public:
  /// The looks. A button that is held shows the next one.
  enum ImageRow : unsigned {
    kNormal = 0,
    kPlum = 2,
    kPopover = 4,
    kPopoverSliderTrack = 6,
    kBlue = 7,
    kRed = 9,
  };
  /// Ends without round corners, for buttons that stand side by side. Popover, track and blue have none.
  enum SquareCorners : unsigned { kRounded = 0, kLeftSquare = 1, kRightSquare = 2, kBothSquare = 3 };

  ButtonBackground(Frame* frame, Window* parent, const String& name, unsigned imageRow,
                   unsigned squareCorners);

  /// Doesn't repaint. A row that doesn't exist shows nothing.
  void setImageRow(unsigned row) { m_imageRow = row; }
  unsigned getImageRow() const { return m_imageRow; }

  void draw(DrawContext& context) override;

 private:
  static constexpr unsigned kRowCount = 11;

  ImageStrip loadRow(unsigned row) const;

  unsigned m_imageRow;
  const unsigned m_squareCorners;
  /// Loaded when they are first drawn.
  std::array<checked_value<ImageStrip>, kRowCount> m_rows;
};

}  // namespace UI::Brackle
