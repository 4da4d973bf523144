#pragma once

#include "DSP/Elements/ElementHost.h"
#include "DSP/Elements/TransformBase.h"
#include "plugin/DSP/DSPSet.h"
#include "qBBase/Util/Object.h"

namespace DSP {

/// The product's engine: input gain, input meter, record simulation, output gain, output meter. The chain is
/// complete as soon as the engine exists, and runs on every block; a bypassed element fades to its dry
/// signal.
class Transform : public TransformBase, public Object {
 public:
  Transform(ElementHost& host, EngineOwner& owner);
  ~Transform() override;

  DSPSet* GetDSPSet() override { return &m_dspSet; }
  ParamSetImpl* GetParamSet() override { return &m_paramSet; }
  Element* GetInputMeter() override { return &m_dspSet.GetInputLevel(); }
  Element* GetOutputMeter() override { return &m_dspSet.GetOutputLevel(); }
  void activate() override;
  bool importTaggedParameterBlock(std::uint32_t size, const void* block) override;
  bool applyRoutedParameters(std::uint32_t size, const void* payload, std::uint32_t version) override;

 protected:
  void setAudioConfiguration(float sampleRate, ChannelConfig config) override;
  void processBlock(std::uint32_t frames, float** channels) override;

 private:
  void forwardBypass();

  DSPSet m_dspSet;
  ParamSetImpl m_paramSet;  // Dies first: its entries refer to the elements.
};

}  // namespace DSP
