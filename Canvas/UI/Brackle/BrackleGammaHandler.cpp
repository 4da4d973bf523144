#include "Canvas/UI/Brackle/BrackleGammaHandler.h"

#include <boost/any.hpp>
#include <cmath>

#include "Canvas/UI/Core/Frame.h"
#include "Controller/Param.h"

namespace UI::Brackle {

GammaHandler::GammaHandler(GammaMode mode, Frame* frame) {
  if (mode == GammaMode::kOff) return;
  const boost::any answer = frame->valueForKeyPath("GammaCorrection");
  Controller::FloatParam* const* const param = boost::any_cast<Controller::FloatParam*>(&answer);
  if (!param || !*param) return;
  (*param)->ValueChangedSignal.connect([this](const float& gamma) { setGamma(gamma); }, this);
  setGamma((*param)->GetValue());
}

void GammaHandler::setGamma(float gamma) {
  if (gamma == m_gamma || !std::isfinite(gamma)) return;
  m_gamma = gamma;
  m_gammaChangedSignal();
}

}  // namespace UI::Brackle
