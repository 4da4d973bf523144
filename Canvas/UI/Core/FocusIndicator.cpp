#include "Canvas/UI/Core/FocusIndicator.h"

#include "Canvas/UI/Core/AnimationManager.h"
#include "Canvas/UI/Core/Frame.h"

namespace UI {

FocusIndicator::FocusIndicator(Frame* frame, Window* parent) : Window(frame, parent, "FocusIndicator") {
  setLayoutSaveMode(kNoSave);
}

void FocusIndicator::moveTo(const Rect& target, unsigned style, bool immediately) {
  constexpr uint32_t kGlideMs = 125;
  stopAnimation();
  AnimationManager* const animations = getFrame()->getAnimationManager();
  if (style == m_style && animations->focusAnimationsEnabled && !immediately) {
    m_animating = true;
    m_animationId = animations->animateRect({}, this, kGlideMs, getRect(), target, {},
                                            boost::function<void()>([this] { onAnimationDone(); }));
    if (m_animationId == 0) m_animating = false;
    return;
  }
  m_style = style;
  setRect(target);
}

void FocusIndicator::stopAnimation() {
  if (m_animating) getFrame()->getAnimationManager()->stop(m_animationId, false);
}

void FocusIndicator::onAnimationDone() {
  m_animationId = 0;
  m_animating = false;
}

void FocusIndicator::draw(DrawContext&) {}

void FocusIndicator::adjustRect(Rect&) {}

}  // namespace UI
