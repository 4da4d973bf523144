// The recursive filter on a stereo block, with coefficients that don't change, beside the loop one would
// write by hand. It may take 1.5 times as long.
#include <benchmark/benchmark.h>

#include <array>
#include <cstdint>
#include <vector>

#include "DSP/Processors/IIRCascade.h"
#include "DSP/Toolkit/IIRTaps.h"

namespace {

constexpr float kRate = 44100;

std::vector<double> impulse(std::size_t count) {
  std::vector<double> samples(count);
  samples[0] = 1;
  return samples;
}

DSP::IIRTaps lowpass() {
  DSP::IIRTaps taps;
  DSP::SetLowpassBiquad(taps.data(), kRate, 3000, 0.7);
  return taps;
}

/// What keeps the filters busy with numbers of ordinary size.
void refill(std::array<std::vector<double>, 2>& channels) {
  for (std::vector<double>& channel : channels) channel[0] = 1;
}

void StereoBlock_Ours(benchmark::State& bench) {
  const auto length = static_cast<std::uint32_t>(bench.range(0));
  std::array<std::vector<double>, 2> channels = {impulse(length), impulse(length)};
  DSP::IIRCascade left(2, lowpass().data(), 1, kRate), right(2, lowpass().data(), 1, kRate);
  // Past the fade that follows the first coefficients.
  for (std::uint32_t done = 0; done < kRate; done += length) {
    left.Process(length, channels[0].data());
    right.Process(length, channels[1].data());
    refill(channels);
  }
  for (auto _ : bench) {
    left.Process(length, channels[0].data());
    right.Process(length, channels[1].data());
    refill(channels);
    benchmark::ClobberMemory();
  }
  bench.SetItemsProcessed(bench.iterations() * length);
}

void StereoBlock_PlainLoop(benchmark::State& bench) {
  const auto length = static_cast<std::size_t>(bench.range(0));
  std::array<std::vector<double>, 2> channels = {impulse(length), impulse(length)};
  std::array<std::array<double, 2>, 2> states = {};
  const auto [b0, b1, b2, a0, a1, a2] = lowpass();
  for (auto _ : bench) {
    for (int c = 0; c < 2; ++c) {
      auto [s1, s2] = states[c];
      for (double& sample : channels[c]) {
        const double x = sample;
        const double y = b0 * x + s1;
        s1 = b1 * x - a1 * y + s2;
        s2 = b2 * x - a2 * y;
        sample = y;
      }
      states[c] = {s1, s2};
    }
    refill(channels);
    benchmark::ClobberMemory();
  }
  bench.SetItemsProcessed(bench.iterations() * length);
}

BENCHMARK(StereoBlock_Ours)->Arg(64)->Arg(512);
BENCHMARK(StereoBlock_PlainLoop)->Arg(64)->Arg(512);

}  // namespace

BENCHMARK_MAIN();
