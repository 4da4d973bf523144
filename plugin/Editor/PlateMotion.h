#pragma once

namespace UI {

/// How the loose faceplate moves: a pendulum about its last rivet, then a free fall. Lengths are pixels, y
/// points down, times are seconds, angles radians.
class PlateMotion {
 public:
  struct Vector {
    float x = 0.0f;
    float y = 0.0f;
  };

  /// Starts from rest.
  void hangFrom(Vector newPivot) { pivot = newPivot; }
  /// Goes on with the momentum of the swing.
  void letGo();
  void swing(float seconds);
  void fall(float seconds);

  bool hangsStill() const;
  /// However it is turned.
  bool isBelowEditor() const;

  static constexpr Vector kRestCentre{277.5f, 192.5f};

  Vector centre = kRestCentre;
  Vector velocity;
  float angle = 0.0f;
  float angularVelocity = 0.0f;
  Vector pivot = kRestCentre;
};

}  // namespace UI
