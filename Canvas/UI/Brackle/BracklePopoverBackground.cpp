#include "Canvas/UI/Brackle/BracklePopoverBackground.h"

#include <algorithm>

#include "Canvas/UI/Brackle/BrackleNinePartImage.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Properties/PropertySerializer.h"

namespace UI::Brackle {

namespace {

/// What the frame leaves free for an arrow: at a side, and at the bottom.
constexpr int kArrowStripWidth = 13;
constexpr int kArrowStripHeight = 12;

const char* arrowPicture(PopoverBackground::ArrowStyle style) {
  switch (style) {
    case PopoverBackground::ArrowStyle::kLeft:
      return "png/Popover_Arrow_Left.png";
    case PopoverBackground::ArrowStyle::kRight:
      return "png/Popover_Arrow_Right.png";
    case PopoverBackground::ArrowStyle::kBottomRight:
      return "png/Popover_Arrow_DownRight.png";
    default:
      return "png/Popover_Arrow_Down.png";
  }
}

}  // namespace

PopoverBackground::PopoverBackground(Frame* frame, Window* parent, const String& name, ArrowStyle arrowStyle,
                                     int arrowOffset)
    : Window(frame, parent, name), m_arrowStyle(arrowStyle), m_arrowOffset(arrowOffset) {
  m_mainBackground = new NinePartImage(frame, this, name + " Main Background", "png/PopoverBackground", 1);
  getCanvas()->getPropertyTypes().AddNamedEnumProperty<ArrowStyle>(*this, "Arrow", "PopoverBackgroundArrow",
                                                                   arrowStyle, [this] { onArrowChanged(); });
  const auto readOffset = [this] {
    m_arrowOffset = GetProperty<int>("Arrow Offset").value_or(0);
    invalidate();
  };
  AddStyledProperty<int>("Arrow Offset", Util::PropertyType::kInt, arrowOffset, readOffset);
  readOffset();
  setRect(0, 0, 100, 100);
}

void PopoverBackground::onArrowChanged() {
  m_arrowStyle = GetProperty<ArrowStyle>("Arrow").value_or(ArrowStyle::kNone);
  m_arrow = m_arrowStyle == ArrowStyle::kNone ? nullptr : Image::create(arrowPicture(m_arrowStyle));
  layout();
  invalidate();
}

void PopoverBackground::layout() {
  const bool atSide = m_arrowStyle == ArrowStyle::kLeft || m_arrowStyle == ArrowStyle::kRight;
  const bool atBottom = m_arrowStyle == ArrowStyle::kBottom || m_arrowStyle == ArrowStyle::kBottomRight;
  const int width = getRect().width() - (atSide ? kArrowStripWidth : 0);
  const int height = getRect().height() - (atBottom ? kArrowStripHeight : 0);
  m_mainBackground->setRect(m_arrowStyle == ArrowStyle::kLeft ? kArrowStripWidth : 0, 0,
                            static_cast<unsigned>(std::max(width, 0)),
                            static_cast<unsigned>(std::max(height, 0)));
}

void PopoverBackground::draw(DrawContext& context) {
  Window::draw(context);
  if (m_arrow && m_arrow->hasPixels()) drawArrow(context);
}

void PopoverBackground::drawArrow(DrawContext& context) {
  const Size arrow = m_arrow->getSize();
  const int width = getRect().width();
  const int top = getRect().height() - arrow.height;
  const uint8_t alpha = getEffectiveAlpha();
  if (m_arrowStyle == ArrowStyle::kLeft)
    context.drawImage(m_arrow, Point{0, m_arrowOffset}, alpha);
  else if (m_arrowStyle == ArrowStyle::kRight)
    context.drawImage(m_arrow, Point{width - arrow.width, m_arrowOffset}, alpha);
  else
    context.drawImage(m_arrow, Point{m_arrowOffset, top}, alpha);

  if (m_arrowStyle != ArrowStyle::kBottomRight) return;
  // The frame's right edge goes on down to the arrow, over the rounded corner.
  const std::shared_ptr<Image> edge = m_mainBackground->getPiece(2, 1);
  if (edge && edge->hasPixels())
    context.drawImage(edge, Point{width - edge->getSize().width, top - 1}, alpha);
}

}  // namespace UI::Brackle
