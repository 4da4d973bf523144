#include "DSP/Meter/Level.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "DSP/Elements/DenormalGuard.h"
#include "tests/Support/TestElementHost.h"

// One meter in a stereo engine at 48 kHz: time for each block of 512 frames, which last 10.7 ms.

namespace {

using DSP::Meter::Level::Level;

void measure(benchmark::State& state, std::initializer_list<Level::Param> enabled) {
  constexpr std::uint32_t kFrames = 512;
  TestElementHost host;
  const auto meter = Level::Create(&host, 48000, DSP::ChannelConfig::Stereo, "Meter", {});
  for (const Level::Param param : enabled) meter->SetBoolParamValue(DSP::kProcessingThread, param, true);
  std::vector<float> left(kFrames), right(kFrames);
  for (std::uint32_t i = 0; i < kFrames; ++i) {
    left[i] = 0.5f * std::sin(0.1f * i);
    right[i] = 0.5f * std::cos(0.23f * i);
  }
  float* channels[] = {left.data(), right.data()};
  const DSP::DenormalGuard guard;
  for (auto _ : state) meter->Process(kFrames, channels);
  state.SetItemsProcessed(state.iterations() * kFrames);
}

void buildKnownRate(benchmark::State& state) {
  TestElementHost host;
  const auto first = Level::Create(&host, 48000, DSP::ChannelConfig::Stereo, "Meter", {});
  for (auto _ : state) {
    benchmark::DoNotOptimize(Level::Create(&host, 48000, DSP::ChannelConfig::Stereo, "Meter", {}));
  }
}

}  // namespace

BENCHMARK_CAPTURE(measure, levels, {});
BENCHMARK_CAPTURE(measure, levels_between_samples, {Level::kDetectIntersamplePeaks});
BENCHMARK_CAPTURE(measure, loudness, {Level::kEnableLufs, Level::kAllowNoIntersamplePeaksInLufs});
BENCHMARK_CAPTURE(measure, loudness_and_true_peaks, {Level::kEnableLufs});
BENCHMARK(buildKnownRate)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
