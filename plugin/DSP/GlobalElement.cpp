#include "plugin/DSP/GlobalElement.h"

#include "DSP/Elements/ParamHandles.h"

namespace DSP::Tarvo {

Global::Global(ElementHost* host, ChannelConfig config, float sampleRate)
    : ElementDispatcher(host, "Global", config, 0, 0, 1, sampleRate) {
  RegisterBoolParam(kBypass, "Bypass", false, &m_bypass, nullptr, nullptr).SetPresetCategory(0);
  FinishParamRegistration();
}

}  // namespace DSP::Tarvo
