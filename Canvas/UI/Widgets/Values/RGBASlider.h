#pragma once

#include "Canvas/UI/Widgets/Values/Slider.h"

namespace UI {

/// A track that shows what each position makes of one channel of a colour.
class RGBASlider : public Slider {
 public:
  enum Channel : uint32_t { kRed, kGreen, kBlue, kAlpha };

  RGBASlider(Frame* frame, Window* parent, const String& name, unsigned channel);

  /// The colour that is edited. The owner repaints the slider.
  void setCurrentColor(uint32_t color) { m_currentColor = color; }
  uint32_t getCurrentColor() const { return m_currentColor; }
  /// Of the column `x`.
  uint32_t colorAtPosition(int x) const;
  void readoutDoubleClicked();

  void draw(DrawContext& context) override;
  void computeTrackLength() override;
  void getTrackInsets(int& start, int& end) override { start = end = 1; }
  void getEditorPlacement(int& width, Point& anchor) override;
  unsigned positionFromPoint(const Point& point, bool clamp) override;

 private:
  Point getReadoutCenter();
  void drawCheckerboard(DrawContext& context) const;
  void drawMarker(DrawContext& context) const;

  const unsigned m_channel;
  uint32_t m_currentColor = 0xFF000000;
};

}  // namespace UI
