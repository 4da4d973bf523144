#include "Canvas/UI/Brackle/BrackleSliderReadoutText.h"

#include <algorithm>

#include "Canvas/UI/Brackle/BrackleControlBackground.h"

namespace UI::Brackle {

namespace {

/// Free rows above the ground, and above and below it together.
constexpr int kRowsAboveGround = 2;
constexpr int kRowsAroundGround = 3;

}  // namespace

SliderReadoutText::SliderReadoutText(Frame* frame, Window* parent, const String& name, const String& text,
                                     const checked_value<unsigned>& font, DynamicLayout saveMode,
                                     const checked_value<Point>& position,
                                     const checked_value<uint32_t>& color,
                                     const checked_value<String>& colorKey, bool autoSize)
    : Text(frame, parent, name, text, font, saveMode, position, color, colorKey, autoSize),
      m_background(new ControlBackground(frame, this, name + " Background",
                                         ControlBackground::Look::kHighlight,
                                         ControlBackground::DrawMode::kDefault)) {
  SliderReadoutText::layout();
}

void SliderReadoutText::setBackgroundVisible(bool visible) {
  if (visible)
    m_background->show();
  else
    m_background->hide();
}

void SliderReadoutText::draw(DrawContext& context) {
  Window::draw(context);
  Text::draw(context);
}

void SliderReadoutText::layout() {
  const Rect& rect = getRect();
  m_background->setRect(
      Rect::fromSize(0, kRowsAboveGround, rect.width(), std::max(0, rect.height() - kRowsAroundGround)));
}

void SliderReadoutText::alphaChanged() {
  Text::alphaChanged();
  m_background->setAlpha(getAlpha());
}

}  // namespace UI::Brackle
