#include "plugin/Editor/TarvoToolTip.h"

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Core/Frame.h"

namespace UI {

namespace {

constexpr unsigned kHideMs = 1000;

}  // namespace

TarvoToolTip::TarvoToolTip(Frame* frame, Window* parent) : ToolTip(frame, parent) {
  hide();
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
  drawBox(context, kBlack, kWhite, kBlack);
}

}  // namespace UI
