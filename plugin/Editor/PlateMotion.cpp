#include "plugin/Editor/PlateMotion.h"

#include <cmath>

namespace UI {

namespace {

constexpr float kMass = 0.4f;
constexpr float kMomentOfInertia = 35000.0f;
constexpr float kGravity = 15000.0f;
constexpr float kFriction = 3.0f;

}  // namespace

void PlateMotion::letGo() {
  velocity = {-angularVelocity * (centre.y - pivot.y), angularVelocity * (centre.x - pivot.x)};
}

void PlateMotion::swing(float seconds) {
  const Vector radius{centre.x - pivot.x, centre.y - pivot.y};
  constexpr float kWeight = kMass * kGravity;
  // The plate presses on its rivet by the part of its weight that points away from it.
  const float squaredLength = radius.x * radius.x + radius.y * radius.y;
  const float pressure = std::round(squaredLength) != 0.0f
                             ? std::sqrt(squaredLength) * (radius.y * kWeight / squaredLength) * kFriction
                             : 0.0f;
  const float torque = radius.x * kWeight - angularVelocity * pressure;
  angularVelocity += torque / kMomentOfInertia * seconds;
  angle += angularVelocity * seconds;

  const float x = kRestCentre.x - pivot.x;
  const float y = kRestCentre.y - pivot.y;
  centre = {pivot.x + x * std::cos(angle) - y * std::sin(angle),
            pivot.y + x * std::sin(angle) + y * std::cos(angle)};
}

void PlateMotion::fall(float seconds) {
  angle += angularVelocity * seconds;
  centre.x += velocity.x * seconds;
  centre.y += velocity.y * seconds + 0.5f * kGravity * seconds * seconds;
  velocity.y += kGravity * seconds;
}

bool PlateMotion::hangsStill() const {
  return std::abs(centre.x - pivot.x) < 0.01f && std::abs(angularVelocity) < 0.0001f;
}

bool PlateMotion::isBelowEditor() const {
  return centre.y > 2 * kRestCentre.y + std::hypot(kRestCentre.x, kRestCentre.y) + 1;
}

}  // namespace UI
