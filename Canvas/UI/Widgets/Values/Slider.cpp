#include "Canvas/UI/Widgets/Values/Slider.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "Canvas/UI/Widgets/Values/NumericInput.h"
#include "Canvas/UI/Widgets/Values/SliderGroup.h"

namespace UI {

namespace {

/// The readout of a slider in a slider group stands beside the group.
Window* readoutParentOf(Window* parent) {
  return dynamic_cast<SliderGroup*>(parent) ? parent->getParent() : parent;
}

}  // namespace

Slider::Slider(Frame* frame, Window* parent, const String& name, Orientation orientation)
    : Window(frame, parent, name), homeEndInverted(orientation != kHorizontal), m_orientation(orientation) {
  constexpr int kDefaultSide = 15;
  setDefaultRect(
      {getRect().left, getRect().left + kDefaultSide - 1, getRect().top, getRect().top + kDefaultSide - 1});

  m_readout.reset(new Text(frame, this, name + " Readout Text", ""));
  setReadoutColor(0xFF000000);
  AddStyledProperty<uint32_t>(
      "Readout Text Color", Util::PropertyType::kColor, m_readout->getColorProperty(),
      [this] { setReadoutColor(GetProperty<uint32_t>("Readout Text Color").value_or(0)); });
  if (parent) m_readout->setParent(readoutParentOf(parent), nullptr);
}

Slider::~Slider() = default;

void Slider::setOrientation(Orientation orientation) {
  m_orientation = orientation;
  refreshAppearance();
  resetToDefaultSize();
  layout();
}

// Position ------------------------------------------------------------------------------------------------

unsigned Slider::positionFromPoint(const Point& point, bool clamp) {
  const Rect track = getTrackRect();
  const int thumb = static_cast<int>(m_thumbLength);
  const int position =
      m_orientation == kHorizontal ? point.x - track.left + 1 - thumb : track.bottom + 1 - point.y - thumb;
  return static_cast<unsigned>(clamp ? std::clamp(position, 0, static_cast<int>(m_positionCount)) : position);
}

Rect Slider::getTrackRect() {
  return {0, static_cast<int>(getWidth()) - 1, 0, static_cast<int>(getHeight()) - 1};
}

void Slider::getTrackInsets(int& start, int& end) {
  start = end = static_cast<int>(m_thumbLength);
}

bool Slider::isPointOnThumb(const Point& point) {
  int start = 0;
  int end = 0;
  getTrackInsets(start, end);
  const int position = static_cast<int>(positionFromPoint(point, false));
  const int thumb = static_cast<int>(m_position);
  return position >= thumb - start && position <= thumb + end && isPointOnThumbShape(point);
}

void Slider::computeTrackLength() {
  if (getWidth() < 3 || getHeight() < 3) return;
  const Rect track = getTrackRect();
  const int extent =
      m_orientation == kHorizontal ? track.right + 1 - track.left : track.bottom + 1 - track.top;
  setPositionCount(static_cast<unsigned>(std::max(0, extent - static_cast<int>(m_thumbLength))));
}

void Slider::setPositionCount(unsigned count, bool keepShare) {
  if (count == m_positionCount) return;
  const float share =
      m_positionCount == 0 ? 0.0f : static_cast<float>(m_position) / static_cast<float>(m_positionCount);
  m_position = keepShare ? static_cast<unsigned>(share * static_cast<float>(count) + 0.5f)
                         : std::min(m_position, count);
  m_positionCount = count;
}

void Slider::setPosition(unsigned position) {
  const unsigned old = m_position;
  m_position = std::min(position, m_positionCount);
  repositionReadout();
  if (m_position == old) return;
  const WindowGuard self(this);
  positionChanged(m_position);
  if (self.isAlive()) invalidate();
}

unsigned Slider::snapped(unsigned position) const {
  unsigned nearest = position;
  int smallest = -1;
  for (unsigned candidate : snapPositions) {
    const int distance = std::abs(static_cast<int>(candidate - position));
    if (smallest >= 0 && distance > smallest) continue;
    smallest = distance;
    nearest = candidate;
  }
  return nearest;
}

void Slider::moveToPoint(const Point& point, bool snap) {
  const unsigned position = positionFromPoint(point, true);
  const unsigned target = snap ? snapped(position) : position;
  const unsigned old = m_position;
  const WindowGuard self(this);
  setPosition(target);
  if (self.isAlive() && target != old) positionMovedByUser(m_position);
}

Slider::SpokenValue Slider::getSpokenValue() {
  return {static_cast<float>(m_position),
          {0, static_cast<float>(getPositionCount())},
          String::Number(m_position)};
}

void Slider::setSpokenValue(float value) {
  const auto highest = static_cast<float>(getPositionCount());
  const auto target = static_cast<unsigned>(std::clamp(std::round(value), 0.0f, highest));
  const WindowGuard self(this);
  setPosition(target);
  if (self.isAlive()) positionMovedByUser(target);
}

// Readout -------------------------------------------------------------------------------------------------

void Slider::replaceReadout(Text* readout) {
  m_readout.reset(readout);
}

void Slider::setReadoutText(const String& text) {
  if (m_readout) m_readout->setText(text);
  placeReadout();
}

String Slider::getReadoutText() const {
  return m_readout ? m_readout->getText() : String();
}
void Slider::setEditText(const String& text) {
  m_editText = text;
}
void Slider::setReadoutColor(uint32_t color) {
  if (m_readout) m_readout->SetPropertyValue<uint32_t>("Color", color);
}
void Slider::setReadoutFont(unsigned fontId) {
  if (m_readout) m_readout->setFont(fontId);
}
bool Slider::isReadoutVisible() const {
  return m_readout && m_readout->isVisible();
}

void Slider::setReadoutVisible(bool visible) {
  m_readoutVisible = visible;
  if (!m_readout) return;
  if (visible && isVisible())
    m_readout->show();
  else
    m_readout->hide();
}

void Slider::setReadoutShiftLeft(unsigned shiftLeft) {
  if (shiftLeft == m_readoutShiftLeft) return;
  m_readoutShiftLeft = shiftLeft;
  if (m_orientation == kVertical) placeReadoutVertical();
}

void Slider::setReadoutXOffset(int offset) {
  m_readoutXOffset = offset;
  repositionReadout();
}

void Slider::setReadoutYOffset(int offset) {
  m_readoutYOffset = offset;
  repositionReadout();
}

void Slider::repositionReadout() {
  if (m_orientation == kVertical)
    placeReadoutVertical();
  else
    placeReadoutHorizontal();
}

void Slider::placeReadout() {
  repositionReadout();
}

unsigned Slider::getReadoutBoxWidth() const {
  return m_readoutBoxWidth.value_or(m_orientation == kHorizontal ? 50 : 30);
}

void Slider::setReadoutBoxWidth(const checked_value<unsigned>& width) {
  if (width == m_readoutBoxWidth) return;
  m_readoutBoxWidth = width;
  layout();
}

Rect Slider::getReadoutBoxHorizontal() {
  if (m_orientation != kHorizontal) return {0, -1, 0, -1};
  const int left = static_cast<int>(getWidth()) + m_readoutXOffset;
  const int width = static_cast<int>(m_readoutBoxSize.width);
  const int height = static_cast<int>(m_readoutBoxSize.height);
  const int top = static_cast<int>(getHeight()) / 2 - height / 2;
  return {left, left + width - 1, top, top + height - 1};
}

Rect Slider::getReadoutBoxVertical() {
  if (m_orientation == kHorizontal) return {0, -1, 0, -1};
  const int width = static_cast<int>(m_readoutBoxSize.width);
  const int height = static_cast<int>(m_readoutBoxSize.height);
  const int left = static_cast<int>(getWidth()) / 2 - width / 2;
  const int top = static_cast<int>(getHeight()) + m_readoutYOffset;
  return {left, left + width - 1, top, top + height - 1};
}

Rect Slider::getReadoutBox() {
  return m_orientation == kHorizontal ? getReadoutBoxHorizontal() : getReadoutBoxVertical();
}

Size Slider::getReadoutSize() const {
  return m_readout ? Size{m_readout->getRect().width(), m_readout->getRect().height()} : Size{0, 0};
}

/// The point is in the slider's coordinates, while the readout stands in those of its own parent.
void Slider::moveReadout(const Point& topLeft) {
  if (!m_readout) return;
  m_readout->setRectInFrame(getFramePosition().x + topLeft.x, getFramePosition().y + topLeft.y,
                            m_readout->getWidth(), m_readout->getHeight());
}

void Slider::placeReadoutHorizontal() {
  if (m_orientation == kHorizontal)
    moveReadout(Point{static_cast<int>(getWidth()) + m_readoutXOffset,
                      static_cast<int>(getHeight()) / 2 + m_readoutYOffset - getReadoutSize().height / 2});
  if (m_readout && readoutBoxHeightHorizontal && *readoutBoxHeightHorizontal == 0) m_readout->hide();
}

void Slider::placeReadoutVertical() {
  const Rect box = getReadoutBoxVertical();
  const int width = getReadoutSize().width;
  const int margin = (box.right + 1 - box.left - width) / 2;
  const int x = m_readoutShiftLeft != 0 ? std::max(0, box.left + margin - 2)
                                        : std::min(box.left + margin + 1, box.right - width + 1);
  moveReadout(Point{x, box.top + (box.bottom + 1 - box.top - getReadoutSize().height) / 2});
}

void Slider::getEditorPlacement(int& width, Point& anchor) {
  Font* const font = getCanvas()->getFont(DEFAULTFONT_LARGE);
  const checked_value<int> textWidth =
      m_editText && font ? checked_value<int>(font->measureText(*m_editText, getFrame()->getScaleFactor()))
                         : checked_value<int>();
  if (m_orientation == kVertical) {
    const Rect box = getReadoutBoxVertical();
    width = textWidth.value_or(box.right + 1 - box.left);
    anchor = {box.left + (m_readoutShiftLeft != 0 ? -1 : 4) + width / 2,
              box.top - 1 + (box.bottom + 1 - box.top) / 2};
    return;
  }
  const int boxWidth = static_cast<int>(m_readoutBoxSize.width);
  const int boxHeight = static_cast<int>(m_readoutBoxSize.height);
  width = textWidth.value_or(boxWidth + 2 - boxHeight);
  anchor = {static_cast<int>(getWidth()) - 2 - boxWidth + boxHeight + m_readoutXOffset + width / 2 - 3,
            static_cast<int>(getHeight()) - boxHeight + m_readoutYOffset + boxHeight / 2};
}

void Slider::editReadout() {
  if (!readoutEditable || !isEnabledUpTo(nullptr)) return;
  int width = 0;
  Point anchor{0, 0};
  getEditorPlacement(width, anchor);
  String text = m_editText.value_or(getReadoutText());
  // The host may close the editor while the user types.
  const WindowGuard self(this);
  const bool committed = Native::PlatformSupport::runInlineTextEditor(
      getFrame(), Point{anchor.x + getFramePosition().x, anchor.y + getFramePosition().y}, text, width,
      getNonNumericCharacters(), false, editorJustification.value_or(0));
  if (self.isAlive() && committed) readoutTextEntered(text);
  if (self.isAlive()) requestFocus();
}

void Slider::setReadoutClickEdits() {
  if (!m_readout) return;
  m_readout->setEnabled(true);
  m_readout->clickedSignal.connect([this] { editReadout(); }, static_cast<Window*>(this));
}

void Slider::showPositionLabel() {
  const auto found = std::find(snapPositions.begin(), snapPositions.end(), m_position);
  const size_t index = static_cast<size_t>(found - snapPositions.begin());
  if (found != snapPositions.end() && index < positionLabels.size()) setReadoutText(positionLabels[index]);
}

// Layout and look -----------------------------------------------------------------------------------------

void Slider::layout() {
  computeTrackLength();
  const int readoutHeight = getReadoutSize().height;
  m_readoutBoxSize.width = static_cast<int>(getReadoutBoxWidth());
  m_readoutBoxSize.height = m_orientation == kHorizontal
                                ? readoutBoxHeightHorizontal.value_or(readoutHeight - 2)
                                : readoutBoxHeightVertical.value_or(readoutHeight);
  repositionReadout();
}

void Slider::shown() {
  setReadoutVisible(m_readoutVisible);
  repositionReadout();
}

void Slider::hidden() {
  if (m_readout) m_readout->hide();
  endPress();
}

void Slider::enabledChanged() {
  setStateAlpha(isEnabled() ? 255 : getDisabledAlpha());
  if (!isEnabled()) endPress();
}

void Slider::alphaChanged() {
  if (m_readout) m_readout->setAlpha(getAlpha());
}

Rect Slider::getFocusRect() {
  const Rect track = getTrackRect();
  const Point origin = getFramePosition();
  return {track.left + origin.x, track.right + origin.x, track.top + origin.y, track.bottom + origin.y};
}

void Slider::draw(DrawContext& context) {
  const int width = static_cast<int>(getWidth());
  const int height = static_cast<int>(getHeight());
  const int position = static_cast<int>(m_position);
  const int thumb = static_cast<int>(m_thumbLength);
  const uint8_t alpha = getEffectiveAlpha();
  const auto framed = [&](const Rect& rect, uint32_t color) {
    context.fillRect(rect, DrawContext::kFill, color, alpha);
    context.fillRect(rect, DrawContext::kOutline, 0xFF000000, alpha);
  };
  framed({0, width - 1, 0, height - 1}, 0xFF888888);
  if (m_orientation == kHorizontal)
    framed({position, position + thumb - 1, 0, height - 1}, 0xFFAAAAAA);
  else
    framed({0, width - 1, height - thumb - position, height - 1 - position}, 0xFFAAAAAA);
}

bool Slider::hitTest(const Point& point) {
  return getHitRect().contains(point) || getReadoutBox().contains(point);
}

void Slider::addIgnoredKey(unsigned key) {
  if (std::find(m_ignoredKeys.begin(), m_ignoredKeys.end(), key) == m_ignoredKeys.end())
    m_ignoredKeys.push_back(key);
}

}  // namespace UI
