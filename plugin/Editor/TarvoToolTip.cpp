#include "plugin/Editor/TarvoToolTip.h"

#include <algorithm>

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
  const Rect& room = getParent()->getRect();
  const int width = getRect().width();
  const int height = getRect().height();
  // A drag may lead out of the editor, where nothing would be seen of the tip.
  const int left = std::clamp(anchorLeft ? anchor.x : anchor.x - width, 0, std::max(room.width() - width, 0));
  const int top = std::clamp(anchor.y - height, 0, std::max(room.height() - height, 0));
  setRect(left, top, getWidth(), getHeight());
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
