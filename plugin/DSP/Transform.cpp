#include "plugin/DSP/Transform.h"

#include <cstring>

#include "Controller/Param.h"
#include "DSP/Elements/DispatchTable.h"
#include "plugin/DSP/TaggedImport.h"
#include "qBBase/Util/ResourceManager.h"

namespace DSP {
namespace {

constexpr char kParamListName[] = "DSP/AutomatableParamList.txt";

/// Before the payload of a tagged parameter block: product identifier, version and a word that isn't read.
constexpr std::uint32_t kBlockHeader = 12;

std::uint32_t readWord(const void* block, std::size_t offset) {
  std::uint32_t word;
  std::memcpy(&word, static_cast<const std::uint8_t*>(block) + offset, sizeof word);
  return word;
}

}  // namespace

Transform::Transform(ElementHost& host, EngineOwner& owner)
    : TransformBase(&owner), Object("Tarvo Transform"), m_dspSet(&host) {
  Transform::setAudioConfiguration(owner.GetSampleRate(), owner.GetChannelConfig());
}

Transform::~Transform() = default;

void Transform::setAudioConfiguration(float sampleRate, ChannelConfig config) {
  m_paramSet.Clear();
  m_dspSet.BuildElements(config, sampleRate);
  const auto [list, size] = ResourceManager::Instance().GetResourceData(kParamListName);
  m_paramSet.LoadFromResource(m_dspSet, {list, size});
  CheckSystemDelay(config, sampleRate);
  m_dspSet.SetBypassCrossfade(true);
  forwardBypass();
}

/// A change of the global switch changes those of the elements; between changes each one's own counts.
void Transform::forwardBypass() {
  // Looks the elements up at every change: an open editor can keep a former "Global" alive, whose signal then
  // means the elements of today.
  const auto forward = [this](ElementThreadID thread, bool bypass) {
    m_dspSet.GetTarvo().SetBoolParamValue(thread, Tarvo::Tarvo::kBypass, bypass);
    m_dspSet.GetGain().SetBoolParamValue(thread, Gain::Gain::kBypass, bypass);
  };
  Tarvo::Global& global = m_dspSet.GetGlobal();
  global.GetBoolController("Bypass")->ValueChangedSignal.connect(
      [forward, &global](bool bypass) {
        // A state that is being restored has a value for each switch.
        if (!global.IsInParamBatch()) forward(kUIThread, bypass);
      },
      this);
  // The user interface sees automation at its next turn only. That is seconds of music late when a host
  // renders faster than real time, so automation is forwarded where it arrives.
  global.GetDispatchTable().AddListener<bool>(
      Tarvo::Global::kBypass,
      [forward, &global](ElementThreadID thread, bool bypass, ParamValueSource source) {
        const bool automated = thread == kProcessingThread && source.thread == kProcessingThread;
        if (automated && bypass != global.GetBoolParamValue(thread, Tarvo::Global::kBypass)) {
          forward(thread, bypass);
        }
      });
}

void Transform::activate() {
  if (GetOwner()->GetProcessingSystemDelaySamples() == 0 || HasDryPath()) return;
  CheckSystemDelay(GetOwner()->GetChannelConfig(), GetOwner()->GetSampleRate());
}

void Transform::processBlock(std::uint32_t frames, float** channels) {
  const bool bypass = m_dspSet.GetGlobal().GetBoolParamValue(kProcessingThread, Tarvo::Global::kBypass);
  if (m_dspSet.IsBypassCrossfadeEnabled() || !bypass) {
    m_dspSet.GetGain().SetStage(Gain::Gain::InputStage);
    m_dspSet.GetGain().Process(frames, channels);
    m_dspSet.GetInputLevel().Process(frames, channels);
    m_dspSet.GetTarvo().Process(frames, channels);
    m_dspSet.GetGain().SetStage(Gain::Gain::OutputStage);
    m_dspSet.GetGain().Process(frames, channels);
  } else {
    m_dspSet.GetInputLevel().Process(frames, channels);
  }
  m_dspSet.GetOutputLevel().Process(frames, channels);
}

bool Transform::importTaggedParameterBlock(std::uint32_t size, const void* block) {
  if (!block || size < kBlockHeader) return false;
  const std::uint32_t version = readWord(block, 4);
  if (readWord(block, 0) != GetOwner()->GetProductUniqueId() || version >= GetOwner()->GetStateVersion())
    return false;
  return applyRoutedParameters(size - kBlockHeader, static_cast<const std::uint8_t*>(block) + kBlockHeader,
                               version);
}

bool Transform::applyRoutedParameters(std::uint32_t size, const void* payload, std::uint32_t /*version*/) {
  return Tarvo::ApplyTaggedParameters(m_dspSet, {static_cast<const std::uint8_t*>(payload), size});
}

}  // namespace DSP
