#pragma once

#include "DSP/Elements/ElementDispatcher.h"

namespace DSP::Tarvo {

/// Carries the switch that bypasses the whole product, so that it is saved, automated and shown like any
/// other parameter. It processes no audio; the engine forwards its changes to the elements that do.
class Global : public ElementDispatcher {
 public:
  enum Param : std::uint32_t { kBypass = 0 };

  Global(ElementHost* host, ChannelConfig config, float sampleRate);

 private:
  bool m_bypass = false;
};

}  // namespace DSP::Tarvo
