#pragma once

#include "Canvas/UI/Drawing/ImageStrip.h"
#include "Canvas/UI/Widgets/Containers/ScrollBar.h"

namespace UI {

/// The scroll bar in its default look: flat and without arrows, or made of pictures.
class SimpleScrollBar : public ScrollBar {
 public:
  /// The style fixes the bar's thickness; its length is the owner's business.
  enum Style : uint32_t { kImages, kFlat };

  SimpleScrollBar(Frame* frame, Window* parent, const String& name, Orientation orientation, Style style);

  void draw(DrawContext& context) override;
  Rect getDecrementArrowRect() override;
  Rect getIncrementArrowRect() override;
  Rect getTrackRect() override;
  int getMinimumThumbLength() override;

 private:
  bool isVertical() const { return getOrientation() == kVertical; }
  void loadImages();
  void drawFlat(DrawContext& context);
  void drawImages(DrawContext& context);

  std::shared_ptr<Image> m_decrementArrow;
  std::shared_ptr<Image> m_incrementArrow;
  ImageStrip m_track;
  ImageStrip m_thumb;
  const Style m_style;
};

}  // namespace UI
