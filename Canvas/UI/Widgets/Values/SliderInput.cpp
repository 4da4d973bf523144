#include <algorithm>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/RPCServer.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Widgets/Values/Slider.h"

namespace UI {

namespace {

constexpr unsigned kDelayMs = 500;
constexpr unsigned kRepeatMs = 100;

}  // namespace

bool Slider::hasCapture() const {
  return getFrame()->getCapture() == this;
}

void Slider::requestFocus() {
  if (focusOnClick)
    getFrame()->setFocus(this);
  else
    focusRequested();
}

// Presses -------------------------------------------------------------------------------------------------

bool Slider::leftMouseDown(const Point& point, unsigned flags) {
  if (getIgnoreShiftClick() && IsShiftKeyDown()) return false;
  return handleLeftMouseDown(point, flags);
}

/// The slider's own part of a press: it may be gone after each signal.
bool Slider::handleLeftMouseDown(const Point& pressPoint, unsigned) {
  const WindowGuard self(this);
  const auto emit = [&](auto& signal, auto... arguments) {
    if (self.isAlive()) signal(arguments...);
  };
  const auto finish = [&] {
    emit(clicked);
    emit(clickDone);
    return true;
  };

  if (IsOptionKeyDown() && (!IsShiftKeyDown() || IsControlKeyDown())) {
    emit(resetRequested);
    return finish();
  }
  if (m_orientation == kHorizontal && getReadoutBoxHorizontal().contains(pressPoint)) {
    requestFocus();
    return finish();
  }

  const bool grabbed = isPointOnThumb(pressPoint) ||
                       (m_orientation == kVertical && getReadoutBoxVertical().contains(pressPoint));
  const unsigned position = positionFromPoint(pressPoint, false);
  if (grabbed || getHitRect().contains(pressPoint)) {
    const Rect track = getTrackRect();
    const Point point{std::clamp(pressPoint.x, track.left, std::max(track.left, track.right)),
                      std::clamp(pressPoint.y, track.top, std::max(track.top, track.bottom))};
    getFrame()->setCapture(this);
    if (self.isAlive()) requestFocus();
    // Who loses the focus, or hears of the press, may take the capture; the press has then ended already.
    if (!self.isAlive() || !hasCapture()) return true;
    emit(pressed);
    emit(clicked);
    if (!self.isAlive() || !hasCapture()) return true;
    if (grabbed) {
      startDragging(static_cast<int>(position - m_position));
    } else if (trackPaging) {
      beginPaging(kTrackPagingDelay);
      trackPaged(static_cast<int>(position) > static_cast<int>(m_position), position, false);
    } else {
      moveToPoint(point);
      if (self.isAlive() && hasCapture()) startDragging(0);
    }
    if (!self.isAlive()) return true;
    m_dragAnchor = m_position;
    invalidate();
    emit(clickDone);
    return true;
  }

  const bool increases = getIncrementAreaRect().contains(pressPoint);
  if (increases || getDecrementAreaRect().contains(pressPoint)) {
    beginPaging(kAreaPagingDelay);
    emit(areaPaged, increases, positionFromPoint(pressPoint, true), false);
    if (self.isAlive()) getFrame()->setCapture(this);
    if (self.isAlive()) requestFocus();
    if (!self.isAlive() || !hasCapture()) return true;
    emit(pressed);
    if (self.isAlive()) invalidate();
    return finish();
  }
  return claimsOutsidePresses && finish();
}

void Slider::startDragging(int grabOffset) {
  m_grabOffset = grabOffset;
  m_pressState = kDragging;
}

bool Slider::mouseMove(const Point& point, unsigned flags) {
  if (!hasCapture()) return false;
  // A window around the slider may have been hidden or disabled meanwhile.
  if (!isEnabledUpTo(nullptr) || !isVisibleUpTo(nullptr)) {
    endPress();
    return true;
  }
  if (m_pressState != kDragging) return true;
  if ((flags & kCommandFlag) && snapPositions.empty()) {
    const int anchor = static_cast<int>(*m_dragAnchor);
    m_finePoint = static_cast<int>(positionFromPoint(point, false));
    fineDragged(*m_dragAnchor, *m_finePoint - *m_grabOffset - anchor);
    return true;
  }
  // The mouse has gone farther than the slider. It takes hold of it again where both are now.
  if (m_finePoint) m_grabOffset = *m_finePoint - static_cast<int>(m_position);
  m_finePoint.reset();
  const int grab = *m_grabOffset;
  const WindowGuard self(this);
  moveToPoint(m_orientation == kHorizontal ? Point{point.x - grab, point.y} : Point{point.x, point.y + grab});
  if (self.isAlive()) m_dragAnchor = m_position;
  return true;
}

void Slider::stopPress() {
  getFrame()->releaseCapture();
  m_grabOffset.reset();
  m_dragAnchor.reset();
  m_finePoint.reset();
  m_pressState = kIdle;
  if (m_pagingTimer) getFrame()->removeTimer(*m_pagingTimer);
  m_pagingTimer.reset();
}

void Slider::endPress() {
  if (hasCapture()) leftMouseUp(Point{0, 0}, 0);
}

bool Slider::leftMouseUp(const Point&, unsigned) {
  if (!hasCapture()) return true;
  stopPress();
  const WindowGuard self(this);
  dragEnded();
  if (self.isAlive()) released();
  if (self.isAlive()) invalidate();
  return true;
}

bool Slider::leftMouseDoubleClick(const Point& point, unsigned flags) {
  if (getIgnoreShiftClick() && IsShiftKeyDown()) return false;
  if (!handlesDoubleClicks) return leftMouseDown(point, flags);
  if (getReadoutBox().contains(point)) {
    editReadout();
    return true;
  }
  if (getDecrementAreaRect().contains(point) || getIncrementAreaRect().contains(point))
    return leftMouseDown(point, flags);
  doubleClicked();
  return true;
}

bool Slider::rightMouseDown(const Point& point, unsigned) {
  const WindowGuard self(this);
  rightClicked();
  if (!self.isAlive()) return true;
  if (!rightClickJumps || !getHitRect().contains(point)) return false;
  moveToPoint(point);
  return true;
}

// Paging: a press on the track or a step area repeats while it is held --------------------------------------

void Slider::beginPaging(PressState state) {
  m_pressState = state;
  m_pagingTimer = getFrame()->addTimer(this, kDelayMs, true);
}

void Slider::timerFired(unsigned) {
  if (!hasCapture() || m_pressState < kTrackPagingDelay) return;
  if (m_pressState == kTrackPagingDelay || m_pressState == kAreaPagingDelay) {
    m_pressState = static_cast<PressState>(m_pressState + 1);
    m_pagingTimer = getFrame()->addTimer(this, kRepeatMs, false);
  }
  const Point mouse = getFrame()->getMouseLocation();
  const unsigned target =
      positionFromPoint(Point{mouse.x - getFramePosition().x, mouse.y - getFramePosition().y}, false);
  const bool increases = static_cast<int>(target) > static_cast<int>(m_position);
  (m_pressState == kAreaPagingRepeat ? areaPaged : trackPaged)(increases, target, true);
}

// Keys ----------------------------------------------------------------------------------------------------

bool Slider::keyDown(unsigned key, unsigned flags, bool repeat) {
  if (std::find(m_ignoredKeys.begin(), m_ignoredKeys.end(), key) != m_ignoredKeys.end()) return false;
  if (flags == 0 && !IsOptionKeyDown() && (key == kKeyF2 || key == kKeyEnter)) {
    if (getReadoutBox().isEmpty())
      editKeyPressed();
    else
      editReadout();
    return true;
  }
  unsigned steps = (flags & kShiftFlag) && !IsOptionKeyDown() ? 2 : 1;
  if (flags & kCommandFlag) --steps;
  switch (key) {
    case kKeyPageUp:
      keyStepped(true, steps + 1, repeat);
      return true;
    case kKeyPageDown:
      keyStepped(false, steps + 1, repeat);
      return true;
    case kKeyEnd:
      keyStepped(!homeEndInverted, {}, repeat);
      return true;
    case kKeyHome:
      keyStepped(homeEndInverted, {}, repeat);
      return true;
    case kKeyLeft:
    case kKeyDown:
      keyStepped(false, steps, repeat);
      return true;
    case kKeyUp:
    case kKeyRight:
      keyStepped(true, steps, repeat);
      return true;
    default:
      return false;
  }
}

bool Slider::keyUp(unsigned, unsigned) {
  keyReleased();
  return true;
}

bool Slider::handleAutomationRequest(const String& request, TestAutomation::RPCRequest* arguments,
                                     TestAutomation::RPCResponse* reply) {
  if (request == "GetMouseCoordFromValue") {
    const Point point =
        getPointForValue(String(arguments->getString("fValue")).ToFloatNoNaN().value_or(0.0f));
    reply->setInt(point.x, "x");
    reply->setInt(point.y, "y");
    return true;
  }
  if (request == "GetValue") {
    reply->setFloat(getValue(), "fValue");
    return true;
  }
  return Window::handleAutomationRequest(request, arguments, reply);
}

}  // namespace UI
