#include <benchmark/benchmark.h>

#include "DSP/Elements/DenormalGuard.h"
#include "DSP/Meter/Level.h"
#include "bench/plugin/Programme.h"
#include "plugin/DSP/RecordElement.h"
#include "qBBase/Util/ResourceManager.h"
#include "tests/Support/TestElementHost.h"

// What the two level meters of an open editor add to the record simulation: they may take a third of its
// time. Stereo at 48 kHz, in blocks of 512 frames.

namespace {

using DSP::Meter::Level::Level;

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
