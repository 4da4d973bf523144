#include "Canvas/UI/Widgets/Containers/ScrollBar.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"

namespace UI {

namespace {

int64_t extentOf(const value_range<int>& range) {
  return std::max<int64_t>(int64_t{range.max} - range.min, 0);
}

int rounded(double value) {
  return static_cast<int>(std::lround(value));
}

}  // namespace

ScrollBar::ScrollBar(Frame* frame, Window* parent, const String& name, Orientation orientation)
    : Window(frame, parent, name), m_orientation(orientation) {}

// Range and position --------------------------------------------------------------------------------------

void ScrollBar::setRange(const value_range<int>& range, int position, int page) {
  if (range == m_range && position == m_position && page == m_page) return;
  m_range = range;
  m_position = hasRange() ? std::clamp(position, range.min, range.max) : 0;
  m_page = page;
  updateThumb();
}

void ScrollBar::clearRange() {
  m_range = {1, 0};
  m_position = 0;
  m_page = 0;
  updateThumb();
}

void ScrollBar::setPosition(int position) {
  moveTo(position);
}

void ScrollBar::scrollBy(int delta) {
  moveTo(static_cast<double>(m_position) + delta);
}

void ScrollBar::moveTo(double wanted) {
  if (!hasRange()) return;
  const int position = rounded(std::clamp<double>(wanted, m_range.min, m_range.max));
  if (position == m_position) return;
  m_position = position;
  updateThumb();
  positionChanged(static_cast<unsigned>(position));
}

// The thumb -----------------------------------------------------------------------------------------------

int ScrollBar::getTrackLength() {
  const Rect track = getTrackRect();
  return m_orientation == kHorizontal ? track.width() : track.height();
}

int ScrollBar::computeThumbLength() {
  const int trackLength = getTrackLength();
  if (!hasRange() || m_page <= 0) return trackLength;
  const double total = static_cast<double>(extentOf(m_range)) + 1 + m_page;
  const int length = rounded(static_cast<double>(m_page) * trackLength / total);
  const int minimum = getMinimumThumbLength();
  return length < minimum ? minimum : std::min(length, trackLength);
}

void ScrollBar::updateThumb() {
  m_thumbOffset = 0;
  m_thumbLength = 0;
  if (hasRange()) {
    m_thumbLength = computeThumbLength();
    if (const int64_t extent = extentOf(m_range))
      m_thumbOffset = rounded((static_cast<double>(m_position) - m_range.min) / static_cast<double>(extent) *
                              (getTrackLength() - m_thumbLength));
  }
  invalidate(getTrackRect());
}

int ScrollBar::alongTrack(const Point& point) {
  const Rect track = getTrackRect();
  return m_orientation == kHorizontal ? point.x - track.left : point.y - track.top;
}

bool ScrollBar::isOnThumb(int along) const {
  return along >= m_thumbOffset && along < m_thumbOffset + m_thumbLength;
}

/// Nothing happens while the thumb has no room to move.
void ScrollBar::moveThumbTo(double thumbOffset) {
  const int available = getTrackLength() - m_thumbLength;
  if (available > 0) moveTo(m_range.min + static_cast<double>(extentOf(m_range)) * thumbOffset / available);
}

// The mouse -----------------------------------------------------------------------------------------------

ScrollBar::PressState ScrollBar::partAt(const Point& point) {
  if (getDecrementArrowRect().contains(point)) return kDecrementArrow;
  if (getIncrementArrowRect().contains(point)) return kIncrementArrow;
  if (!getTrackRect().contains(point)) return kNone;
  return isOnThumb(alongTrack(point)) ? kThumb : kTrack;
}

bool ScrollBar::leftMouseDown(const Point& point, unsigned) {
  const PressState part = partAt(point);
  const bool blocked = (part == kDecrementArrow && (!hasRange() || m_position <= m_range.min)) ||
                       (part == kIncrementArrow && (!hasRange() || m_position >= m_range.max));
  const WindowGuard self(this);
  if (hasRange() && part != kNone) {
    getFrame()->setCapture(this);
    if (!self.isAlive()) return true;
    hold(part, alongTrack(point));
  }
  if (blocked)
    overscroll(part == kIncrementArrow);
  else
    step(alongTrack(point));
  return true;
}

void ScrollBar::hold(PressState part, int along) {
  cancelPress();
  m_pressState = part;
  if (part == kThumb)
    m_grabOffset = along - m_thumbOffset;
  else
    m_delayTimer = getFrame()->addTimer(this, getRepeatDelay(), true);
}

/// What one press on the held part does, and each repetition.
void ScrollBar::step(int along) {
  if (m_pressState == kDecrementArrow)
    scrollBy(-(m_page / 10));
  else if (m_pressState == kIncrementArrow)
    scrollBy(m_page / 10);
  else if (m_pressState == kTrack)
    moveTo(m_position + (along < m_thumbOffset ? -1.0 : 1.0) * m_page);
}

void ScrollBar::timerFired(unsigned timerId) {
  if (m_delayTimer == timerId) {
    m_delayTimer.reset();
    m_repeatTimer = getFrame()->addTimer(this, getRepeatInterval(), false);
  } else if (m_repeatTimer == timerId) {
    const Point mouse = getFrame()->getMouseLocation();
    const Point point{mouse.x - getFramePosition().x, mouse.y - getFramePosition().y};
    if (partAt(point) == m_pressState) step(alongTrack(point));
  }
}

bool ScrollBar::mouseMove(const Point& point, unsigned) {
  if (m_pressState == kThumb && m_range.min < m_range.max) moveThumbTo(alongTrack(point) - m_grabOffset);
  return true;
}

bool ScrollBar::leftMouseUp(const Point&, unsigned) {
  if (getFrame()->getCapture() == this) getFrame()->releaseCapture();
  cancelPress();
  return true;
}

void ScrollBar::enabledChanged() {
  if (!isEnabled()) leftMouseUp({0, 0}, 0);
}

void ScrollBar::cancelPress() {
  m_pressState = kNone;
  m_grabOffset = 0;
  invalidate();
  for (checked_value<unsigned>* timer : {&m_delayTimer, &m_repeatTimer}) {
    if (*timer) getFrame()->removeTimer(**timer);
    timer->reset();
  }
}

/// Away from the user scrolls towards the minimum.
bool ScrollBar::mouseWheel(const Point&, int delta, unsigned flags) {
  constexpr double kPixelsPerNotch = 3.0;
  if (!hasRange()) return true;
  double amount =
      -delta / kWheelNotch * (m_wheelMode == WheelMode::kPositions ? m_wheelStep : kPixelsPerNotch);
  if (flags & kShiftFlag) amount *= 10;
  if (flags & kCommandFlag) amount /= 3;
  if (m_wheelMode == WheelMode::kPositions)
    moveTo(m_position + amount);
  else
    moveThumbTo(rounded(m_thumbOffset + amount));
  return true;
}

}  // namespace UI
