#include "Canvas/UI/Brackle/BrackleScrollBar.h"

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI::Brackle {

namespace {

constexpr char kShouldDrawTrack[] = "Should Draw Track";
constexpr char kUseFixedDimensions[] = "Use Fixed Dimensions";

/// From the bar's edge to its pictures, across the bar.
constexpr int kVerticalBarInset = 3;
constexpr int kHorizontalBarInset = 4;
/// At either end, for an arrow.
constexpr int kArrowLength = 12;

constexpr Rect kNoArrow{0, -1, 0, -1};

/// How the pieces of a strip are called, from its start to its end.
constexpr const char* kVerticalPieces[] = {"Top", "VertMiddle", "Bottom"};
constexpr const char* kHorizontalPieces[] = {"Left", "HorizMiddle", "Right"};

const char* stylePrefix(ScrollBar::Style style) {
  switch (style) {
    case ScrollBar::Style::kPlain:
      return "";
    case ScrollBar::Style::kFancy:
      return "Fancy_";
    default:
      return "Light_";
  }
}

std::shared_ptr<Image> loadScrollBarImage(const char* prefix, const char* piece) {
  return Image::create(String("png/ScrollBar_%1%2.png").Arg(prefix).Arg(piece));
}

}  // namespace

ScrollBar::ScrollBar(Frame* frame, Window* parent, const String& name, Orientation orientation, Style style)
    : UI::ScrollBar(frame, parent, name, orientation), m_style(style) {
  const auto& pieces = isVertical() ? kVerticalPieces : kHorizontalPieces;
  addHandleImage("ScrollBar Top Image", pieces[0], m_handle.start);
  addHandleImage("ScrollBar Middle Image", pieces[1], m_handle.middle);
  addHandleImage("ScrollBar Bottom Image", pieces[2], m_handle.end);
  const auto readDrawsTrack = [this] {
    m_drawsTrack = GetProperty<bool>(kShouldDrawTrack).value_or(false);
    invalidate();
  };
  AddStyledProperty<bool>(kShouldDrawTrack, Util::PropertyType::kBool, true, readDrawsTrack);
  readDrawsTrack();
  AddStyledProperty<bool>(kUseFixedDimensions, Util::PropertyType::kBool, true,
                          [this] { applyFixedDimensions(); });
  if (m_style != Style::kFancy)
    loadTrack();
  else if (isVertical())
    loadFancyImages();
  applyFixedDimensions();
}

void ScrollBar::addHandleImage(const char* property, const char* piece, std::shared_ptr<Image>& image) {
  const auto load = [this, property, &image] {
    image = Image::create(GetProperty<String>(property).value_or(String()));
  };
  AddStyledProperty<String>(property, Util::PropertyType::kImage,
                            String("png/ScrollBar_%1Handle_%2.png").Arg(stylePrefix(m_style)).Arg(piece),
                            [this, load] {
                              load();
                              invalidate();
                            });
  load();
}

void ScrollBar::loadTrack() {
  const auto& pieces = isVertical() ? kVerticalPieces : kHorizontalPieces;
  const char* const prefix = stylePrefix(m_style);
  m_track = {loadScrollBarImage(prefix, pieces[0]), loadScrollBarImage(prefix, pieces[1]),
             loadScrollBarImage(prefix, pieces[2])};
}

void ScrollBar::loadFancyImages() {
  m_pressedHandle = {loadScrollBarImage("Fancy_Clicked_", "Top"),
                     loadScrollBarImage("Fancy_Clicked_", "VertMiddle"),
                     loadScrollBarImage("Fancy_Clicked_", "Bottom")};
  m_upArrow = {loadScrollBarImage("Fancy_", "UpArrow"), loadScrollBarImage("Fancy_", "UpArrow_Clicked")};
  m_downArrow = {loadScrollBarImage("Fancy_", "DownArrow"),
                 loadScrollBarImage("Fancy_", "DownArrow_Clicked")};
}

// Geometry ------------------------------------------------------------------------------------------------

void ScrollBar::applyFixedDimensions() {
  if (!GetProperty<bool>(kUseFixedDimensions).value_or(false)) {
    setFixedSize(false, false);
    return;
  }
  const unsigned thickness = m_style == Style::kFancy ? 12 : 11;
  setRect(getRect().left, getRect().top, isVertical() ? thickness : getWidth(),
          isVertical() ? getHeight() : thickness);
}

Rect ScrollBar::getDecrementArrowRect() {
  if (!hasArrows() || !m_upArrow.released->hasPixels()) return kNoArrow;
  return m_upArrow.released->getRect().movedBy(kVerticalBarInset, 0);
}

Rect ScrollBar::getIncrementArrowRect() {
  if (!hasArrows() || !m_downArrow.released->hasPixels()) return kNoArrow;
  const Rect arrow = m_downArrow.released->getRect();
  return arrow.movedBy(kVerticalBarInset, getRect().height() - arrow.height());
}

/// As thick as the handle's middle piece.
Rect ScrollBar::getTrackRect() {
  const Size piece = m_handle.middle->hasPixels() ? m_handle.middle->getSize() : Size{0, 0};
  const int arrow = hasArrows() ? kArrowLength : 0;
  if (isVertical())
    return {kVerticalBarInset, kVerticalBarInset + piece.width - 1, arrow, getRect().height() - 1 - arrow};
  return {0, getRect().width() - 1, kHorizontalBarInset, kHorizontalBarInset + piece.height - 1};
}

// Drawing -------------------------------------------------------------------------------------------------

void ScrollBar::draw(DrawContext& context) {
  const bool vertical = isVertical();
  const uint8_t alpha = getEffectiveAlpha();
  const Point origin = vertical ? Point{kVerticalBarInset, 0} : Point{0, kHorizontalBarInset};
  if (hasArrows()) {
    drawArrow(context, m_upArrow, getDecrementArrowRect(), kDecrementArrow);
    drawArrow(context, m_downArrow, getIncrementArrowRect(), kIncrementArrow);
  } else if (m_drawsTrack) {
    m_track.draw(context, origin, vertical ? getRect().height() : getRect().width(), vertical, alpha);
  }

  if (!hasRange() || getThumbLength() <= 0) return;
  const Rect track = getTrackRect();
  const Point place = vertical ? Point{origin.x, track.top + getThumbOffset()}
                               : Point{track.left + getThumbOffset(), origin.y};
  const bool pressed = hasArrows() && getPressState() == kThumb;
  (pressed ? m_pressedHandle : m_handle).draw(context, place, getThumbLength(), vertical, alpha);
}

void ScrollBar::drawArrow(DrawContext& context, const Arrow& arrow, const Rect& rect, PressState part) const {
  context.drawImage(getPressState() == part ? arrow.pressed : arrow.released, Point{rect.left, rect.top},
                    255);
}

}  // namespace UI::Brackle
