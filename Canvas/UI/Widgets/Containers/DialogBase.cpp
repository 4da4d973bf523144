#include "Canvas/UI/Widgets/Containers/DialogBase.h"

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/AnimationManager.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Canvas/UI/Widgets/Buttons/PixmapButton.h"
#include "Canvas/UI/Widgets/Buttons/PushButton.h"
#include "Canvas/UI/Widgets/Buttons/RadioButton.h"
#include "Canvas/UI/Widgets/Buttons/Tab.h"
#include "Canvas/UI/Widgets/Containers/Box.h"
#include "Canvas/UI/Widgets/Containers/BracketSet.h"
#include "Canvas/UI/Widgets/Containers/Line.h"
#include "Canvas/UI/Widgets/Files/FileExplorerView.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Text/Edit.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "Canvas/UI/Widgets/Values/SliderGroupBase.h"

namespace UI::Dialog {

namespace {

/// Of all animations of dialogs.
constexpr unsigned kTag = 1;
constexpr unsigned kStageMilliseconds = 155;
constexpr unsigned kBarHeight = 6;
constexpr Point kCaptionPlace{13, 18};
/// A zooming dialog starts at the mouse while that is inside this area of the dialog, else in its middle.
constexpr Rect kZoomArea{0, 547 - 65, 0, 396 - 51};

template <typename... Widgets>
bool isOneOf(Window* window) {
  return (dynamic_cast<Widgets*>(window) || ...);
}

/// What fades in and out with its dialog.
bool isFadedControl(Window* window) {
  return isOneOf<SliderGroupBase, PushButton, CheckBox, Text, ComboBox, ListBox, FileExplorerView,
                 RadioButton, MultiText, Edit, Tab, PixmapButton>(window);
}

void report(const String& caption, const char* state) {
  if (const auto hook = testAutomationHooks().dialogVisibility) hook(caption, state);
}

void setColor(Window* window, uint32_t color, bool withAlpha) {
  window->SetPropertyValue<uint32_t>("Color", color);
  if (withAlpha) window->setAlpha(static_cast<uint8_t>(color >> 24));
}

}  // namespace

Base::Base(Frame* frame, Window* parent, const String& name, const String& caption, PresentationStyle style,
           bool hideCaption)
    : Window(frame, parent, String("Dialog %1").Arg(name)),
      m_borderBox(new Box(frame, this, "Border Box", true)),
      m_topBox(new Box(frame, this, "Top Box", false)),
      m_interiorBox(new Box(frame, this, "Interior Box", false)),
      m_captionText(new Text(frame, this, "Caption Text", caption)),
      m_captionLine(new Line(frame, this, "Caption Line")),
      m_caption(caption),
      m_style(style),
      m_stageDuration(kStageMilliseconds),
      m_contentRoots{this} {
  if (hideCaption || style == kSlideUp || style == kDropDown) {
    m_captionText->hide();
    m_captionLine->hide();
  }
  Base::paletteChanged();
  Window::hide();
  setRect(50, 50, 300, 100);
}

Base::~Base() {
  if (!getFrame()) return;
  getFrame()->endModal(this);
  getCanvas()->setModalDialog(this, false);
}

// Look ----------------------------------------------------------------------------------------------------

void Base::paletteChanged() {
  const uint32_t background = getPaletteColor("DialogBackgroundColor").value_or(0xE1505050);
  const uint32_t foreground = getPaletteColor("DialogForegroundColor").value_or(0xFF919191);
  setColor(m_borderBox, foreground, true);
  setColor(m_topBox, foreground, true);
  setColor(m_interiorBox, background, true);
  setColor(m_captionText, foreground, false);
  setColor(m_captionLine, foreground, false);
}

void Base::setInteriorAlpha(uint8_t alpha) {
  m_interiorBox->setAlpha(alpha);
}

void Base::layout() {
  const int width = static_cast<int>(getWidth());
  const int height = static_cast<int>(getHeight());
  const int bar = kBarHeight;
  m_borderBox->setRect(Rect::fromSize(0, 0, width, height));
  switch (m_style) {
    case kSlideDown:
      m_topBox->setRect(Rect::fromSize(1, 1, width - 2, bar));
      m_interiorBox->setRect(Rect::fromSize(1, 1 + bar, width - 2, height - bar - 1));
      break;
    case kSlideUp:
      m_topBox->setRect(Rect::fromSize(1, height - bar - 1, width - 2, bar));
      m_interiorBox->setRect(Rect::fromSize(1, 1, width - 2, height - bar - 2));
      break;
    case kDropDown:
    case kZoom:
    case kNoAnimation:
      m_topBox->setRect(Rect::fromSize(0, 0, 0, 0));
      m_interiorBox->setRect(Rect::fromSize(1, 1, width - 2, height - 2));
      break;
    default:
      return;
  }
  m_captionText->setRect(kCaptionPlace.x, kCaptionPlace.y, m_captionText->getWidth(),
                         m_captionText->getHeight());
  const Rect& caption = m_captionText->getRect();
  m_captionLine->setRect(Rect::fromSize(caption.left, caption.bottom + 1, width - 2 * caption.left, 1));
  for (Window* const part : {static_cast<Window*>(m_captionText), static_cast<Window*>(m_captionLine)})
    if (part->isVisible()) part->placeAbove(nullptr);
}

// Settings ------------------------------------------------------------------------------------------------

void Base::setAnimated(bool animated) {
  m_stageDuration = animated ? kStageMilliseconds : 0;
}

void Base::addContentRoot(Window* root) {
  m_contentRoots.push_back(root);
}

void Base::removeContentRoot(Window* root) {
  std::erase(m_contentRoots, root);
}

// Animations ----------------------------------------------------------------------------------------------

Point Base::findZoomPoint() const {
  const Point mouse = getFrame()->getMouseLocation();
  const Point point{mouse.x - getFramePosition().x, mouse.y - getFramePosition().y};
  if (kZoomArea.contains(point)) return point;
  return {static_cast<int>(getWidth()) / 2, static_cast<int>(getHeight()) / 2};
}

Rect Base::foldedRect(const Rect& open) const {
  const int height = static_cast<int>(getHeight());
  switch (m_style) {
    case kSlideUp:
      return open.movedBy(0, -height);
    case kDropDown:
      return {open.left, open.right, open.top, open.top};
    case kZoom:
      return Rect::fromSize(m_zoomPoint->x, m_zoomPoint->y, 0, 0);
    default:
      return open.movedBy(0, height);
  }
}

/// The dialog's own animation marks the end of a stage, as any control may be destroyed meanwhile. Answers
/// what the next stage has to wait for.
Base::After Base::runStage(unsigned duration, const After& after, const boost::function<void()>& completion) {
  const unsigned id = getFrame()->getAnimationManager()->animateValue(
      kTag, this, duration, after,
      completion ? AnimationManager::Completion(completion) : AnimationManager::Completion(), false, 0, 1);
  return id != 0 ? After(id) : after;
}

Base::After Base::animateBoxes(bool opening, const After& after, const boost::function<void()>& completion) {
  for (Box* const box : {m_borderBox, m_topBox, m_interiorBox}) {
    if (m_style == kDropDown && box == m_topBox) continue;
    const Rect open = box->getRect();
    const Rect folded = foldedRect(open);
    getFrame()->getAnimationManager()->animateRect(kTag, box, m_stageDuration, opening ? folded : open,
                                                   opening ? open : folded, after);
  }
  return runStage(m_stageDuration, after, completion);
}

Base::After Base::animateCaption(bool opening, const After& after) {
  AnimationManager& animations = *getFrame()->getAnimationManager();
  const unsigned duration = m_style == kSlideUp ? 0 : m_stageDuration;
  const Rect line = m_captionLine->getRect();
  const Rect noLine{line.left, line.left - 1, line.top, line.bottom};
  if (opening)
    animations.animateAlphaText(kTag, m_captionText, duration, 0, 255, String(), m_caption, after);
  else
    animations.animateAlpha(kTag, m_captionText, duration, 255, 0, after);
  animations.animateRect(kTag, m_captionLine, duration, opening ? noLine : line, opening ? line : noLine,
                         after);
  for (Window* const root : m_contentRoots) {
    if (!getFrame()->containsWindow(root)) continue;
    for (Window* const child : root->getChildren()) {
      auto* const brackets = dynamic_cast<BracketSet*>(child);
      if (!brackets) continue;
      if (opening)
        brackets->animateShow(kTag, duration, after);
      else
        brackets->animateHide(kTag, duration, after);
    }
  }
  return runStage(duration, after);
}

void Base::fadeTree(Window* window, bool in, const After& after) {
  for (Window* const child : window->getChildren()) fadeTree(child, in, after);
  if (window == m_captionText) return;
  if (auto* const brackets = dynamic_cast<BracketSet*>(window)) {
    if (in)
      brackets->animateCaptionShow(kTag, m_stageDuration, after);
    else
      brackets->animateCaptionHide(kTag, m_stageDuration, after);
  } else if (isFadedControl(window)) {
    getFrame()->getAnimationManager()->animateAlpha(kTag, window, m_stageDuration, in ? 0 : 255, in ? 255 : 0,
                                                    after);
  }
}

void Base::fadeControls(bool in, const After& after) {
  for (Window* const root : m_contentRoots)
    if (getFrame()->containsWindow(root)) fadeTree(root, in, after);
}

// Opening -------------------------------------------------------------------------------------------------

void Base::show() {
  if (m_state == kOpening || m_state == kFullyVisible) return;
  const WindowGuard self(this);
  Frame& frame = *getFrame();
  if (m_state == kClosing) {
    frame.getAnimationManager()->cancelTag(kTag);
    layout();
  }
  m_state = kOpening;
  Window::show();
  if (self.isAlive()) placeAbove(nullptr);
  if (self.isAlive()) frame.setFocus(nullptr);
  if (self.isAlive()) frame.setModalDialog(this);
  if (self.isAlive()) willShow();
  if (!self.isAlive()) return;
  std::vector<Window*> tabOrder;
  getTabOrder(tabOrder);
  frame.setTabOrder(tabOrder);

  if (m_style == kNoAnimation)
    becomeVisible();
  else
    startOpening();
  if (!self.isAlive()) return;
  if (m_registersWithCanvas) getCanvas()->setModalDialog(this, true);
  dialogShown();
  if (self.isAlive()) shownSignal();
}

void Base::startOpening() {
  if (m_style == kZoom) m_zoomPoint = findZoomPoint();
  const After boxes = animateBoxes(true, {});
  const After caption = animateCaption(true, boxes);
  animateIn(kTag, m_stageDuration, caption);
  fadeControls(true, caption);
  runStage(m_stageDuration, caption, [this] { becomeVisible(); });
}

void Base::becomeVisible() {
  const WindowGuard self(this);
  m_state = kFullyVisible;
  if (!focusInitialControl() && self.isAlive()) getFrame()->focusFirstInTabOrder();
  if (!self.isAlive()) return;
  layout();
  report(m_caption, "FullyVisible");
}

// Closing -------------------------------------------------------------------------------------------------

/// A dialog that makes room for another one goes at once, even when it was already closing.
void Base::hide(bool animated) {
  if (m_state == kHidden || (m_state == kClosing && animated)) return;
  if (m_state != kFullyVisible) getFrame()->getAnimationManager()->cancelTag(kTag);
  if (m_state != kFullyVisible || !animated || m_style == kNoAnimation) {
    becomeHidden();
    return;
  }
  const WindowGuard self(this);
  m_state = kClosing;
  getFrame()->setFocus(nullptr);
  if (self.isAlive()) animateOut(kTag, m_stageDuration, {});
  if (!self.isAlive()) return;
  fadeControls(false, {});
  const After contents = runStage(m_stageDuration, {});
  const After caption = animateCaption(false, contents);
  animateBoxes(false, caption, [this] { becomeHidden(); });
}

/// Handlers may destroy the dialog, or show it again.
void Base::becomeHidden() {
  const WindowGuard self(this);
  const String caption = m_caption;
  const auto isHidden = [&] { return self.isAlive() && m_state == kHidden; };
  m_state = kHidden;
  m_zoomPoint.reset();
  Window::hide();
  if (isHidden()) dialogHidden();
  if (isHidden()) hiddenSignal();
  if (isHidden()) getCanvas()->setModalDialog(this, false);
  if (isHidden()) getFrame()->endModal(this);
  if (isHidden()) {
    layout();
    afterHidden(kTag, m_stageDuration, {});
  }
  report(caption, "FullyHidden");
}

// Keys ----------------------------------------------------------------------------------------------------

bool Base::handleKey(unsigned key, unsigned, bool) {
  if (key != kKeyEscape) return false;
  Window* const focus = getFrame()->getFocus();
  if (focus && focus->queryFlagA()) return false;
  cancel();
  return true;
}

}  // namespace UI::Dialog
