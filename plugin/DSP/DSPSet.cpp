#include "plugin/DSP/DSPSet.h"

namespace DSP {
namespace {

constexpr float kGainFadeSeconds = 0.2f;
constexpr value_range<float> kGainRange = {-30, 20};  // dB

}  // namespace

DSPSet::~DSPSet() = default;

/// Keeps an element that can take the new configuration; the others make room for a new one.
template <typename T, typename Create>
void DSPSet::buildElement(const char* name, std::shared_ptr<T>& handle, ChannelConfig config,
                          float sampleRate, Create create) {
  if (const auto former = FindElement(name)) {
    if (former->CanReconfigure()) {
      former->SetAudioConfiguration(config, sampleRate);
      return;
    }
    ElementWillBeRemoved(name, former);
    DetachPersistentParams(name, former);
  }
  handle = create();
  AddElement(name, handle);
}

void DSPSet::BuildElements(ChannelConfig config, float sampleRate) {
  ElementHost* host = GetHost();
  buildElement("Global", m_global, config, sampleRate,
               [&] { return std::make_shared<Tarvo::Global>(host, config, sampleRate); });
  buildElement("Tarvo", m_tarvo, config, sampleRate,
               [&] { return std::make_shared<Tarvo::Tarvo>(host, sampleRate, config); });
  buildElement("Gain", m_gain, config, sampleRate, [&] {
    return std::make_shared<Gain::Gain>(host, config, String(), kGainRange, Gain::Gain::NoStage,
                                        ElementOptions{.crossfadeTime = kGainFadeSeconds,
                                                       .crossfadeCurve = BypassCrossfader::Curve::Decibels},
                                        sampleRate);
  });
  buildElement("InputLevel", m_inputLevel, config, sampleRate,
               [&] { return Meter::Level::Level::Create(host, sampleRate, config, "InputLevel", {}); });
  buildElement("OutputLevel", m_outputLevel, config, sampleRate,
               [&] { return Meter::Level::Level::Create(host, sampleRate, config, "OutputLevel", {}); });
}

void DSPSet::SetBypassCrossfade(bool enabled) {
  m_bypassCrossfade = enabled;
  m_tarvo->SetBypassCrossfadeEnabled(enabled);
  m_gain->SetBypassCrossfadeEnabled(enabled);
}

}  // namespace DSP
