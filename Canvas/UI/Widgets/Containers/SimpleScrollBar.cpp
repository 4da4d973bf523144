#include "Canvas/UI/Widgets/Containers/SimpleScrollBar.h"

#include <algorithm>

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI {

namespace {

constexpr unsigned kFlatThickness = 12;
constexpr int kFlatMinimumThumbLength = 12;
constexpr uint32_t kFlatRadius = 3;
/// Of the flat track and thumb, across the bar and along it.
constexpr int kFlatMargin = 3;
constexpr int kFlatEndMargin = 2;

/// Between an arrow and the way of the thumb; the track's picture reaches into it.
constexpr int kArrowGap = 4;
constexpr int kTrackOverhang = 3;
/// From the bar's edge to the picture of the thumb, which is a little more opaque than the rest.
constexpr int kThumbInset = 2;
constexpr int kThumbExtraAlpha = 30;

constexpr Rect kNoRect{0, -1, 0, -1};

Rect rectOf(const std::shared_ptr<Image>& image) {
  return image->hasPixels() ? image->getRect() : kNoRect;
}

}  // namespace

SimpleScrollBar::SimpleScrollBar(Frame* frame, Window* parent, const String& name, Orientation orientation,
                                 Style style)
    : ScrollBar(frame, parent, name, orientation), m_style(style) {
  if (m_style != kFlat && m_style != kImages) return;
  if (m_style == kImages) loadImages();
  if (isVertical())
    setWidth(m_style == kFlat ? kFlatThickness : static_cast<unsigned>(rectOf(m_decrementArrow).width()));
  else
    setHeight(m_style == kFlat ? kFlatThickness : static_cast<unsigned>(rectOf(m_decrementArrow).height()));
}

void SimpleScrollBar::loadImages() {
  const auto load = [](const char* piece) {
    return Image::create(String("UI/png/ScrollBar_%1.png").Arg(piece));
  };
  if (isVertical()) {
    m_decrementArrow = load("ArrowUp");
    m_incrementArrow = load("ArrowDown");
    m_track = {load("TrackTop"), load("TrackVFill"), load("TrackBottom")};
    m_thumb = {load("ThumbTop"), load("ThumbVFill"), load("ThumbBottom")};
  } else {
    m_decrementArrow = load("ArrowLeft");
    m_incrementArrow = load("ArrowRight");
    m_track = {load("TrackLeft"), load("TrackHFill"), load("TrackRight")};
    m_thumb = {load("ThumbLeft"), load("ThumbHFill"), load("ThumbRight")};
  }
}

// Geometry ------------------------------------------------------------------------------------------------

Rect SimpleScrollBar::getDecrementArrowRect() {
  return m_style == kImages ? rectOf(m_decrementArrow) : kNoRect;
}

Rect SimpleScrollBar::getIncrementArrowRect() {
  if (m_style != kImages) return kNoRect;
  const Rect arrow = rectOf(m_incrementArrow);
  return isVertical() ? arrow.movedBy(0, static_cast<int>(getHeight()) - arrow.height())
                      : arrow.movedBy(static_cast<int>(getWidth()) - arrow.width(), 0);
}

Rect SimpleScrollBar::getTrackRect() {
  const int right = static_cast<int>(getWidth()) - 1;
  const int bottom = static_cast<int>(getHeight()) - 1;
  if (m_style == kFlat) {
    if (isVertical()) return {kFlatMargin, right - kFlatMargin, kFlatEndMargin, bottom - kFlatEndMargin};
    return {kFlatEndMargin, right - kFlatEndMargin, kFlatMargin, bottom - kFlatMargin};
  }
  if (m_style != kImages) return kNoRect;
  const Rect first = rectOf(m_decrementArrow);
  const Rect second = rectOf(m_incrementArrow);
  if (isVertical()) return {0, right, first.height() + kArrowGap, bottom - kArrowGap - second.height()};
  return {first.width() + kArrowGap, right - kArrowGap - second.width(), 0, bottom};
}

int SimpleScrollBar::getMinimumThumbLength() {
  if (m_style == kFlat) return kFlatMinimumThumbLength;
  return m_style == kImages ? m_thumb.getMinimumLength(isVertical()) : 0;
}

// Drawing -------------------------------------------------------------------------------------------------

void SimpleScrollBar::draw(DrawContext& context) {
  if (m_style == kFlat)
    drawFlat(context);
  else if (m_style == kImages)
    drawImages(context);
}

void SimpleScrollBar::drawFlat(DrawContext& context) {
  const uint32_t trackColor = getPaletteColor("SliderColor").value_or(0xFFD5D5D5);
  const uint32_t thumbColor = getPaletteColor("SliderHandleColor").value_or(0xFF7F7F7F);
  const Rect track = getTrackRect();
  context.drawRoundRect(track, kFlatRadius, DrawContext::kFill, trackColor, getEffectiveAlpha());
  if (!hasRange() || getThumbLength() <= 0) return;
  Rect thumb = track;
  if (isVertical()) {
    thumb.top += getThumbOffset();
    thumb.bottom = thumb.top + getThumbLength() - 1;
  } else {
    thumb.left += getThumbOffset();
    thumb.right = thumb.left + getThumbLength() - 1;
  }
  context.drawRoundRect(thumb, kFlatRadius, DrawContext::kFill, thumbColor, getEffectiveAlpha());
}

void SimpleScrollBar::drawImages(DrawContext& context) {
  const bool vertical = isVertical();
  const uint8_t alpha = getEffectiveAlpha();
  const Rect increment = getIncrementArrowRect();
  context.drawImage(m_decrementArrow, Point{0, 0}, alpha);
  context.drawImage(m_incrementArrow, Point{increment.left, increment.top}, alpha);

  const int start = vertical ? getTrackRect().top : getTrackRect().left;
  const auto at = [&](int along, int across) {
    return vertical ? Point{across, along} : Point{along, across};
  };
  m_track.draw(context, at(start - kTrackOverhang, 0), getTrackLength() + 2 * kTrackOverhang, vertical,
               alpha);
  if (!hasRange() || getThumbLength() <= 0) return;
  m_thumb.draw(context, at(start + getThumbOffset(), kThumbInset), getThumbLength(), vertical,
               static_cast<uint32_t>(std::min(alpha + kThumbExtraAlpha, 255)));
}

}  // namespace UI
