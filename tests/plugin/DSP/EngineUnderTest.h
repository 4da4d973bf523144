#pragma once

#include <memory>
#include <vector>

#include "plugin/DSP/Transform.h"
#include "qBBase/Util/ResourceManager.h"
#include "tests/Support/TestElementHost.h"

/// The product's whole engine with an owner, driven as the plug-in drives it.
class EngineUnderTest : public TestElementHost, public DSP::EngineOwner {
 public:
  explicit EngineUnderTest(float rate = 44100, DSP::ChannelConfig layout = DSP::ChannelConfig::Stereo)
      : sampleRate(rate), config(layout) {
    ResourceManager::Instance().Load(TARVO_BUILD_DIR "/Tarvo.bundle", {});
    engine = std::make_unique<DSP::Transform>(*this, *this);
  }

  float GetSampleRate() const override { return sampleRate; }
  DSP::ChannelConfig GetChannelConfig() const override { return config; }
  std::uint32_t GetProcessingSystemDelaySamples() const override { return 0; }
  std::uint32_t GetMaxBlockSize() const override { return 8192; }
  std::uint32_t GetProductUniqueId() const override { return kProductId; }
  std::uint32_t GetStateVersion() const override { return 3; }

  static constexpr std::uint32_t kProductId = 94120741;

  /// One block as the processing thread runs it: "Global" gets no audio, but its commands.
  void Process(std::uint32_t frames, float** channels) {
    processing = true;
    engine->GetDSPSet()->GetGlobal().Process(0, nullptr);
    engine->Process(frames, channels);
    processing = false;
  }

  /// Replaces the samples of all channels block by block.
  void Render(std::vector<std::vector<float>>& audio, std::uint32_t blockSize) {
    for (std::size_t start = 0; start < audio[0].size(); start += blockSize) {
      std::vector<float*> channels;
      for (auto& channel : audio) channels.push_back(channel.data() + start);
      const auto rest = static_cast<std::uint32_t>(audio[0].size() - start);
      Process(std::min(blockSize, rest), channels.data());
    }
  }

  float sampleRate;
  DSP::ChannelConfig config;
  std::unique_ptr<DSP::Transform> engine;
};
