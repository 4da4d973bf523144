#pragma once

#include "Canvas/UI/Drawing/ImageStrip.h"
#include "Canvas/UI/Widgets/Containers/ScrollBar.h"

namespace UI::Brackle {

/// The skinned scroll bar: a track and a handle made of pictures.
///
/// Its properties are "ScrollBar Top Image", "ScrollBar Middle Image" and "ScrollBar Bottom Image", the
/// pieces of the handle, which in a level bar lie from left to right; "Should Draw Track"; and "Use Fixed
/// Dimensions", without which the owner may choose its thickness.
class ScrollBar : public UI::ScrollBar {
 public:
  /// An upright bar of the fancy style has arrows, and no track.
  enum class Style : uint32_t { kLight, kPlain, kFancy };

  ScrollBar(Frame* frame, Window* parent, const String& name, Orientation orientation, Style style);

  void applyFixedDimensions();

  void restyle() override { applyFixedDimensions(); }
  void draw(DrawContext& context) override;
  Rect getDecrementArrowRect() override;
  Rect getIncrementArrowRect() override;
  Rect getTrackRect() override;
  int getMinimumThumbLength() override { return 25; }

 private:
  struct Arrow {
    std::shared_ptr<Image> released;
    std::shared_ptr<Image> pressed;
  };

  bool isVertical() const { return getOrientation() == kVertical; }
  bool hasArrows() const { return m_style == Style::kFancy && isVertical(); }
  void addHandleImage(const char* property, const char* piece, std::shared_ptr<Image>& image);
  void loadTrack();
  void loadFancyImages();
  void drawArrow(DrawContext& context, const Arrow& arrow, const Rect& rect, PressState part) const;

  const Style m_style;
  ImageStrip m_track;
  ImageStrip m_handle;
  ImageStrip m_pressedHandle;
  Arrow m_upArrow;
  Arrow m_downArrow;
  bool m_drawsTrack = true;
};

}  // namespace UI::Brackle
