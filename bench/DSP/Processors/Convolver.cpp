// Both partitioned convolvers on a long response, beside direct convolution. They are to be 20 times faster
// at least, and to spread their work so that no block takes more than 3 times the average.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <limits>
#include <numeric>
#include <vector>

#include "DSP/Processors/PartConv.h"
#include "DSP/Processors/PartConvNoLock.h"
#include "DSP/Toolkit/IPPFilters.h"
#include "tests/Support/Noise.h"

namespace {

constexpr int kBlockOrder = 8;
constexpr int kBlock = 1 << kBlockOrder;
constexpr int kResponseLength = 60000;
/// After so many blocks the work of every convolver here repeats itself.
constexpr int kCycle = 64;

/// Runs whole cycles of blocks and tells how unevenly the time is spread over them. The shortest time of each
/// block counts, so that what else the machine does stays out of it.
template <typename Process>
void runCycles(benchmark::State& bench, Process process) {
  using Clock = std::chrono::steady_clock;
  const std::vector<float> input = noise(kBlock);
  std::vector<float> output(kBlock);
  std::vector<double> shortest(kCycle, std::numeric_limits<double>::max());
  for (auto _ : bench) {
    for (double& time : shortest) {
      const Clock::time_point start = Clock::now();
      process(input.data(), output.data());
      time = std::min(time, std::chrono::duration<double>(Clock::now() - start).count());
    }
    benchmark::ClobberMemory();
  }
  const double average = std::accumulate(shortest.begin(), shortest.end(), 0.0) / kCycle;
  bench.counters["longest/average"] = *std::max_element(shortest.begin(), shortest.end()) / average;
  bench.SetItemsProcessed(bench.iterations() * kCycle * kBlock);
}

void LongResponse_Nested(benchmark::State& bench) {
  const std::vector<float> response = noise(kResponseLength);
  const float* const responses[] = {response.data()};
  PartConv convolver;
  convolver.Setup(1, 48000, kBlock);
  convolver.SetImpulseResponses(responses, kResponseLength, 1);
  runCycles(bench, [&](const float* input, float* output) { convolver.Process(&input, kBlock, &output); });
}

/// With partitions of one size, as the crossover has them.
void LongResponse_Uniform(benchmark::State& bench) {
  const std::vector<float> response = noise(kResponseLength);
  const float* const responses[] = {response.data()};
  DSP::PartConvNoLock convolver(kResponseLength, 1, 1, kBlockOrder, kBlockOrder, nullptr, nullptr, false);
  convolver.SetImpulseResponse(kResponseLength, responses, false, false);
  runCycles(bench, [&](const float* input, float* output) { convolver.Process(kBlock, &input, &output); });
}

void LongResponse_Direct(benchmark::State& bench) {
  const std::vector<float> response = noise(kResponseLength);
  IPP::FIRState_Float* state = nullptr;
  IPP::FIRInit_Float(&state, response.data(), kResponseLength, nullptr);
  runCycles(bench, [&](const float* input, float* output) { IPP::FIR_Float(kBlock, input, output, state); });
  IPP::FIRFree_Float(state);
}

BENCHMARK(LongResponse_Nested)->Unit(benchmark::kMicrosecond);
BENCHMARK(LongResponse_Uniform)->Unit(benchmark::kMicrosecond);
BENCHMARK(LongResponse_Direct)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
