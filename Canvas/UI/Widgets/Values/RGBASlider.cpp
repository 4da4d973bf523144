#include "Canvas/UI/Widgets/Values/RGBASlider.h"

#include <algorithm>
#include <array>
#include <utility>

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Drawing/AGGInlineRenderer.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

namespace {

constexpr uint32_t kOpaque = 0xFF000000;
/// Above and below the gradient.
constexpr int kTrackMargin = 3;
constexpr int kTrackCheckerSide = 5;
constexpr uint32_t kMarkerFill = 0xFFFFFFFF;
constexpr uint32_t kMarkerOutline = 0xFF000000;

}  // namespace

RGBASlider::RGBASlider(Frame* frame, Window* parent, const String& name, unsigned channel)
    : Slider(frame, parent, name, kHorizontal), m_channel(channel) {
  setReadoutColor(0xFFFFFFFF);
  getReadout()->setEnabled(true);
  getReadout()->doubleClickedSignal.connect([this] { readoutDoubleClicked(); }, static_cast<Window*>(this));
}

Point RGBASlider::getReadoutCenter() {
  const Rect box = getReadoutBoxHorizontal();
  return {box.left + box.width() / 2, box.top + box.height() / 2};
}

void RGBASlider::readoutDoubleClicked() {
  leftMouseDoubleClick(getReadoutCenter(), 0);
}

// Geometry ------------------------------------------------------------------------------------------------

/// Every column is a position.
void RGBASlider::computeTrackLength() {
  if (getWidth() < 3 || getHeight() < 3) return;
  const Rect track = getTrackRect();
  setPositionCount(static_cast<unsigned>(std::max(0, track.right - track.left)));
}

unsigned RGBASlider::positionFromPoint(const Point& point, bool clamp) {
  const int position = point.x - getTrackRect().left;
  return static_cast<unsigned>(clamp ? std::clamp(position, 0, static_cast<int>(getPositionCount()))
                                     : position);
}

void RGBASlider::getEditorPlacement(int& width, Point& anchor) {
  width = static_cast<int>(getReadoutBoxWidth());
  anchor = getReadoutCenter();
}

// Drawing -------------------------------------------------------------------------------------------------

uint32_t RGBASlider::colorAtPosition(int x) const {
  const unsigned width = getWidth();
  const float share = width == 0 ? 0.0f : static_cast<float>(x) / static_cast<float>(width);
  const auto value = static_cast<uint32_t>(share * 255.0f + 0.5f);
  switch (m_channel) {
    case kRed:
      return (m_currentColor & 0x0000FFFF) | value << 16 | kOpaque;
    case kGreen:
      return (m_currentColor & 0x00FF00FF) | value << 8 | kOpaque;
    case kBlue:
      return (m_currentColor & 0x00FFFF00) | value | kOpaque;
    case kAlpha:
      return (m_currentColor & 0x00FFFFFF) | value << 24;
    default:
      return m_currentColor;
  }
}

void RGBASlider::draw(DrawContext& context) {
  const int width = getRect().width();
  if (m_channel == kAlpha) drawCheckerboard(context);
  for (int x = 0; x < width; ++x) {
    const uint32_t color = colorAtPosition(x);
    context.fillRect({x, x, kTrackMargin, getRect().height() - kTrackMargin}, DrawContext::kFill, color,
                     color >> 24);
  }
  drawMarker(context);
}

void RGBASlider::drawCheckerboard(DrawContext& context) const {
  const int end = getRect().height() - kTrackMargin;
  uint32_t color = kDarkChecker;
  uint32_t other = kLightChecker;
  for (int x = 0; x < getRect().width(); x += kTrackCheckerSide) {
    for (int y = kTrackMargin; y < end; y += kTrackCheckerSide) {
      context.fillRect(Rect::fromSize(x, y, kTrackCheckerSide, kTrackCheckerSide), DrawContext::kFill, color,
                       255);
      std::swap(color, other);
    }
    std::swap(color, other);
  }
}

/// Hangs from the upper edge, with its tip on the position's column.
void RGBASlider::drawMarker(DrawContext& context) const {
  AGGInlineRenderer renderer("RGBASlider Renderer", &context);
  const float position = static_cast<float>(getPosition());
  const std::array<float, 4> xs{position - 5.5f, position + 0.5f, position + 6.5f, position - 5.5f};
  const std::array<float, 4> fillYs{0.0f, 6.0f, 0.0f, 0.0f};
  const std::array<float, 4> outlineYs{0.5f, 6.5f, 0.5f, 0.5f};
  renderer.FillPoly(xs.data(), fillYs.data(), 3, kMarkerFill);
  renderer.StrokePolyline(xs.data(), outlineYs.data(), 4, kMarkerOutline, 1.0f, 1.0f);
}

}  // namespace UI
