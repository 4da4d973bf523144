#pragma once

#include "qBBase/Util/Signal.h"
#include "qBBase/Util/Trackable.h"

namespace UI {
class Frame;
}

namespace UI::Brackle {

/// The gamma with which a widget loads its pictures; see `getEmbeddedImage` for its range. It follows the
/// Frame's float parameter "GammaCorrection", if there is one. Main thread only.
class GammaHandler : public Trackable {
 public:
  enum class GammaMode : uint32_t {
    kFollow = 0,
    /// The gamma stays 0: pictures look as they were drawn.
    kOff = 1,
  };

  GammaHandler(GammaMode mode, Frame* frame);
  virtual ~GammaHandler() = default;

  float getGamma() const { return m_gamma; }
  /// Tells about a new value only.
  void setGamma(float gamma);
  Signal<>& getGammaChangedSignal() { return m_gammaChangedSignal; }

 private:
  Signal<> m_gammaChangedSignal;
  float m_gamma = 0.0f;
};

}  // namespace UI::Brackle
