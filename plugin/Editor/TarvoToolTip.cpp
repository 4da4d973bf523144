#include "plugin/Editor/TarvoToolTip.h"

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Fonts/Font.h"

namespace UI {

namespace {

constexpr unsigned kHideMs = 1000;
constexpr int kTextLeft = 4;
constexpr int kTextTop = 2;

}  // namespace

TarvoToolTip::TarvoToolTip(Frame* frame, Window* parent) : ToolTip(frame, parent) {
  hide();
}

int TarvoToolTip::getLinePitch() const {
  const Font* const font = getCanvas()->getFont();
  return (font ? font->getLineHeight() : 0) + 2;
}

void TarvoToolTip::resizeToFit() {
  setSize(static_cast<unsigned>(getTextWidth() + 2 * kTextLeft),
          getLineCount() * static_cast<unsigned>(getLinePitch()) + kTextTop);
}

void TarvoToolTip::showValue(bool show, Point anchor, const String& text, bool anchorLeft) {
  if (!show) {
    hide();
    return;
  }
  setText(text);
  const int left = anchorLeft ? anchor.x : anchor.x - static_cast<int>(getWidth());
  setRect(left, anchor.y - static_cast<int>(getHeight()), getWidth(), getHeight());
  if (m_hideTimer) getFrame()->removeTimer(*m_hideTimer);
  m_hideTimer = getFrame()->addTimer(this, kHideMs, true);
  Window::show();
  invalidate();
}

void TarvoToolTip::timerFired(unsigned) {
  m_hideTimer.reset();
  hide();
}

void TarvoToolTip::draw(DrawContext& context) {
  const int right = static_cast<int>(getWidth()) - 1;
  const int bottom = static_cast<int>(getHeight()) - 1;
  const uint8_t alpha = getEffectiveAlpha();
  context.fillRect({0, right, 0, bottom}, 0, kBlack, alpha);
  context.fillRect({1, right - 1, 1, bottom - 1}, 1, kWhite, alpha);
  Font* const font = getCanvas()->getFont();
  if (getText().IsEmpty() || !font) return;
  for (unsigned line = 0; line < getLineCount(); ++line)
    context.drawText(*font, Point{kTextLeft, kTextTop + static_cast<int>(line) * getLinePitch()},
                     getLine(line), kBlack, alpha);
}

}  // namespace UI
