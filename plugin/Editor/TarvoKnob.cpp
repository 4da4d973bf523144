#include "plugin/Editor/TarvoKnob.h"

#include <cmath>
#include <numbers>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/FilmStrip.h"
#include "plugin/Editor/ControlSteps.h"

namespace UI {

namespace {

constexpr float kStepsPerPixel = 0.1f;

/// Takes the whole steps out of `steps` and leaves the rest in `remainder`.
int takeWholeSteps(float steps, float& remainder) {
  const float all = steps + remainder;
  const float whole = std::trunc(all);
  remainder = all - whole;
  return static_cast<int>(whole);
}

}  // namespace

TarvoKnob::TarvoKnob(Frame* frame, Window* parent, const String& name, Controller::EnumParam* param,
                     const Traits& traits)
    : Window(frame, parent, name),
      ParamView<unsigned>(this, param),
      TarvoKeyControls<unsigned>(this, true),
      m_traits(traits) {
  setSize(m_traits.width, m_traits.height);
}

TarvoKnob::TarvoKnob(Frame* frame, Window* parent, const String& name, const String& keyPath,
                     const Traits& traits)
    : Window(frame, parent, name),
      ParamView<unsigned>(this, keyPath),
      TarvoKeyControls<unsigned>(this, true),
      m_traits(traits) {
  setSize(m_traits.width, m_traits.height);
}

bool TarvoKnob::setValue(unsigned value) {
  if (!editParam(value)) return false;
  invalidate();
  return true;
}

void TarvoKnob::draw(DrawContext& context) {
  m_traits.filmStrip->drawFrame(context, getStep(), Point{0, 0}, getEffectiveAlpha());
}

void TarvoKnob::showTip(bool show, const Point& point, bool anchorLeft) {
  valueTipRequested(show, Point{getRect().left + point.x, getRect().top + point.y},
                    getParam()->GetValueName(getParam()->GetValue()), anchorLeft);
}

/// The first of equally near ones.
unsigned TarvoKnob::nearestDetent(const Point& point) const {
  constexpr float kPi = std::numbers::pi_v<float>;
  const float y = static_cast<float>(point.y) - static_cast<float>(getHeight()) * 0.5f;
  const float x = static_cast<float>(point.x) - static_cast<float>(getWidth()) * 0.5f;
  float angle = std::atan2(y, x);
  if (angle < 0) angle += 2 * kPi;
  unsigned nearest = 0;
  float smallest = kPi;
  for (size_t step = 0; step < m_traits.stepAngles.size(); ++step) {
    float distance = std::fabs(m_traits.stepAngles[step] - angle);
    if (distance > kPi) distance = kPi - std::fmod(distance, kPi);
    if (distance >= smallest) continue;
    smallest = distance;
    nearest = static_cast<unsigned>(step);
  }
  return nearest;
}

// Mouse ---------------------------------------------------------------------------------------------------

/// The old holder of the mouse ends its gesture, and each end of one reaches the host.
bool TarvoKnob::leftMouseDown(const Point& point, unsigned) {
  m_wheelRemainder = 0;
  if (takePress(false)) return true;
  const WindowGuard self(this);
  getFrame()->setCapture(this);
  if (!self.isAlive() || !setStep(nearestDetent(point)) || getFrame()->getCapture() != this) return true;
  m_dragRemainder = 0;
  m_dragPoint = point;
  m_dragStep = getStep();
  showTip(true, point, false);
  rememberRequested();
  grabParam();
  return true;
}

bool TarvoKnob::mouseMove(const Point& point, unsigned flags) {
  if (getFrame()->getCapture() != this) return false;
  const float speed = flags & kCommandFlag ? 0.5f : flags & kShiftFlag ? 2.0f : 1.0f;
  const float pixels = static_cast<float>(m_dragPoint ? m_dragPoint->y - point.y : 0);
  const int steps = takeWholeSteps(pixels * kStepsPerPixel * speed, m_dragRemainder);
  const unsigned step = stepFrom(m_dragStep.value_or(getStep()), steps, getLastStep());
  if (m_dragStep != checked_value<unsigned>(step) && !setStep(step)) return true;
  showTip(true, point, false);
  m_dragPoint = point;
  m_dragStep = getStep();
  return true;
}

bool TarvoKnob::leftMouseUp(const Point& point, unsigned) {
  m_wheelRemainder = 0;
  if (getFrame()->getCapture() != this) return false;
  getFrame()->releaseCapture();
  showTip(false, point, false);
  m_dragPoint.reset();
  m_dragStep.reset();
  m_dragRemainder = 0;
  releaseParam();
  return true;
}

bool TarvoKnob::leftMouseDoubleClick(const Point&, unsigned) {
  m_wheelRemainder = 0;
  return takePress(true);
}

bool TarvoKnob::mouseWheel(const Point&, int delta, unsigned flags) {
  const float notches = static_cast<float>(delta) / kWheelNotch;
  int steps = 0;
  if (flags & kCommandFlag) {
    steps = takeWholeSteps(notches * 0.5f, m_wheelRemainder);
  } else {
    steps = static_cast<int>(std::round(flags & kShiftFlag ? notches * 2 : notches));
    m_wheelRemainder = 0;
  }
  const unsigned step = stepFrom(getStep(), steps, getLastStep());
  if (step == getStep() || setStep(step)) showTipAtOffset();
  return true;
}

// Keys ----------------------------------------------------------------------------------------------------

bool TarvoKnob::keyDown(unsigned key, unsigned flags, bool) {
  unsigned value = 0;
  if (key == kKeyEnd || key == kKeyHome) {
    const value_range<unsigned> range = getParam()->GetRange();
    value = key == kKeyEnd ? range.min : range.max;
  } else if (const checked_value<int> steps = stepsOfKey(key, flags & kShiftFlag, flags & kCommandFlag)) {
    value = m_traits.stepToValue(stepFrom(getStep(), *steps, getLastStep()));
  } else {
    return false;
  }
  if (setValue(value)) showTipAtOffset();
  return true;
}

}  // namespace UI
