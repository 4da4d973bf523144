#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "DSP/Elements/DenormalGuard.h"
#include "DSP/Meter/Level.h"
#include "plugin/DSP/RecordElement.h"
#include "qBBase/Util/ResourceManager.h"
#include "tests/Support/TestElementHost.h"

// What the two level meters of an open editor add to the record simulation: they may take a third of its
// time. Stereo at 48 kHz, in blocks of 512 frames.

namespace {

using DSP::Meter::Level::Level;

constexpr std::uint32_t kFrames = 512;

class Programme {
 public:
  Programme() {
    std::minstd_rand engine(1);
    std::uniform_real_distribution<float> uniform(-0.5f, 0.5f);
    for (auto& channel : m_samples) {
      for (float& sample : channel) sample = uniform(engine);
    }
  }
  /// The elements work in place, so each block gets a fresh copy.
  float** Next() {
    m_block = m_samples;
    return m_channels;
  }

 private:
  std::vector<std::vector<float>> m_samples = std::vector<std::vector<float>>(2, std::vector<float>(kFrames));
  std::vector<std::vector<float>> m_block = m_samples;
  float* m_channels[2] = {m_block[0].data(), m_block[1].data()};
};

void recordSimulation(benchmark::State& state) {
  ResourceManager::Instance().Load(TARVO_BUILD_DIR "/Tarvo.bundle", {});
  TestElementHost host;
  DSP::Tarvo::Tarvo record(&host, 48000, DSP::ChannelConfig::Stereo);
  Programme programme;
  const DSP::DenormalGuard guard;
  for (auto _ : state) record.Process(kFrames, programme.Next());
}

void twoMeters(benchmark::State& state) {
  TestElementHost host;
  const auto input = Level::Create(&host, 48000, DSP::ChannelConfig::Stereo, "InputLevel", {});
  const auto output = Level::Create(&host, 48000, DSP::ChannelConfig::Stereo, "OutputLevel", {});
  Programme programme;
  const DSP::DenormalGuard guard;
  for (auto _ : state) {
    float** channels = programme.Next();
    input->Process(kFrames, channels);
    output->Process(kFrames, channels);
  }
}

}  // namespace

BENCHMARK(recordSimulation);
BENCHMARK(twoMeters);

BENCHMARK_MAIN();
