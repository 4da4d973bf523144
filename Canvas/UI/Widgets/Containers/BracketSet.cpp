#include "Canvas/UI/Widgets/Containers/BracketSet.h"

#include "Canvas/UI/Core/AnimationManager.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

namespace {

constexpr uint32_t kDefaultColor = 0xFF808080;
constexpr unsigned kDefaultSize = 100;
constexpr int kUprightWidth = 6;
constexpr int kArmLength = 14;

}  // namespace

/// An animation of this window is one of the brackets.
class BracketSetWindow : public Window {
 public:
  BracketSetWindow(Frame* frame, BracketSet* owner, const String& name)
      : Window(frame, owner, name), m_owner(owner) {}

  void layout() override { m_owner->invalidate(); }
  void alphaChanged() override { m_owner->invalidate(); }

 private:
  BracketSet* const m_owner;
};

BracketSet::BracketSet(Frame* frame, Window* parent, const String& name, const String& caption)
    : Window(frame, parent, name) {
  setLayoutSaveMode(kSave);
  m_brackets = new BracketSetWindow(frame, this, "Bracket Window");
  m_brackets->hide();
  m_caption.reset(new Text(frame, parent, String("BracketSet %1 Caption Text").Arg(name), caption));
  SetPropertyValue<uint32_t>("Color", kDefaultColor);
  BracketSet::colorChanged();
  setRect(getRect().left, getRect().top, kDefaultSize, kDefaultSize);
}

BracketSet::~BracketSet() = default;

String BracketSet::getCaptionText() const {
  return m_caption->getText();
}
void BracketSet::setCaptionText(const String& text) {
  m_caption->setText(text);
  layout();
}
void BracketSet::setCaptionFont(unsigned fontId) {
  m_caption->setFont(fontId);
  layout();
}

void BracketSet::shown() {
  m_caption->show();
}
void BracketSet::hidden() {
  m_caption->hide();
}
void BracketSet::colorChanged() {
  m_caption->SetPropertyValue<uint32_t>("Color", getColorProperty());
}
void BracketSet::alphaChanged() {
  m_brackets->setStateAlpha(getAlpha());
}

void BracketSet::layout() {
  m_brackets->setRect(openRect());
  const Rect& caption = m_caption->getRect();
  m_caption->setRect(getRect().left + getRect().width() / 2 - caption.width() / 2,
                     getRect().top - caption.height() / 2, m_caption->getWidth(), m_caption->getHeight());
}

// Animations ----------------------------------------------------------------------------------------------

Rect BracketSet::openRect() const {
  return Rect::fromSize(0, 0, getRect().width(), getRect().height());
}
Rect BracketSet::closedRect() const {
  const int middle = getRect().width() / 2;
  return {middle, middle, 0, getRect().height() - 1};
}

void BracketSet::animateShow(const checked_value<unsigned>& tag, unsigned durationMs,
                             const checked_value<unsigned>& waitFor) {
  getFrame()->getAnimationManager()->animateMove(tag, m_brackets, durationMs, 0, 255, closedRect(),
                                                 openRect(), waitFor);
}
void BracketSet::animateHide(const checked_value<unsigned>& tag, unsigned durationMs,
                             const checked_value<unsigned>& waitFor) {
  getFrame()->getAnimationManager()->animateMove(tag, m_brackets, durationMs, 255, 0, openRect(),
                                                 closedRect(), waitFor);
}
void BracketSet::animateCaptionShow(const checked_value<unsigned>& tag, unsigned durationMs,
                                    const checked_value<unsigned>& waitFor) {
  getFrame()->getAnimationManager()->animateAlpha(tag, m_caption.get(), durationMs, 0, 255, waitFor);
}
void BracketSet::animateCaptionHide(const checked_value<unsigned>& tag, unsigned durationMs,
                                    const checked_value<unsigned>& waitFor) {
  getFrame()->getAnimationManager()->animateAlpha(tag, m_caption.get(), durationMs, 255, 0, waitFor);
}

// Drawing -------------------------------------------------------------------------------------------------

void BracketSet::draw(DrawContext& context) {
  const Rect& rect = m_brackets->getRect();
  const auto fill = [&](int left, int width, int top, int height) {
    context.fillRect(Rect::fromSize(left, top, width, height), DrawContext::kFill, getColorProperty(),
                     m_brackets->getEffectiveAlpha());
  };
  fill(rect.left, kUprightWidth, rect.top, rect.height());
  fill(rect.right - kUprightWidth + 1, kUprightWidth, rect.top, rect.height());
  for (const int left : {rect.left + kUprightWidth, rect.right - kUprightWidth - kArmLength + 1})
    for (const int top : {rect.top, rect.bottom}) fill(left, kArmLength, top, 1);
  Window::draw(context);
}

}  // namespace UI
