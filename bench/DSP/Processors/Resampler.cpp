// The variable-speed read of the record simulation beside the fastest sinc converter of libsamplerate, which
// it must not be slower than: the same frames at a speed that changes from piece to piece.
#include "DSP/Processors/Resampler.h"

#include <benchmark/benchmark.h>
#include <samplerate.h>

#include <vector>

#include "tests/Support/Noise.h"

namespace {

constexpr int kPiece = 64;
constexpr int kPieces = 128;
constexpr int kRing = 16384;

/// Input samples for each output sample.
double stepOfPiece(int piece) {
  return 1.0 + 0.003 * (piece % 7 - 3) + 0.0001;
}

void VariableSpeed_Ours(benchmark::State& bench) {
  const auto channels = static_cast<std::uint32_t>(bench.range(0));
  const std::vector<float> ring = noise(kRing);
  const std::vector<const float*> src(channels, ring.data());
  std::vector<std::vector<float>> output(channels, std::vector<float>(kPiece * kPieces));
  std::vector<float*> dst;
  for (std::vector<float>& channel : output) dst.push_back(channel.data());
  DSP::Resampler resampler(1024);
  resampler.Design(false, 8, 1, 1);
  for (auto _ : bench) {
    double position = 100;
    for (int piece = 0; piece < kPieces; ++piece) {
      resampler.Process(src.data(), channels, kRing, dst.data(), piece * kPiece, kPiece, false, position,
                        stepOfPiece(piece));
      position += kPiece * stepOfPiece(piece);
    }
    benchmark::ClobberMemory();
  }
  bench.SetItemsProcessed(bench.iterations() * kPieces * kPiece);
}

void VariableSpeed_libsamplerate(benchmark::State& bench) {
  const int channels = static_cast<int>(bench.range(0));
  const std::vector<float> input = noise(static_cast<std::size_t>(kRing) * channels);
  std::vector<float> output(static_cast<std::size_t>(kPiece) * channels);
  int error = 0;
  SRC_STATE* const state = src_new(SRC_SINC_FASTEST, channels, &error);
  long written = 0;
  for (auto _ : bench) {
    long position = 0;
    for (int piece = 0; piece < kPieces; ++piece) {
      SRC_DATA data = {};
      data.data_in = input.data() + position * channels;
      data.input_frames = kRing - position;
      data.data_out = output.data();
      data.output_frames = kPiece;
      data.src_ratio = 1 / stepOfPiece(piece);
      src_process(state, &data);
      position += data.input_frames_used;
      written += data.output_frames_gen;
    }
    benchmark::ClobberMemory();
  }
  src_delete(state);
  bench.SetItemsProcessed(written);
}

BENCHMARK(VariableSpeed_Ours)->Arg(1)->Arg(2);
BENCHMARK(VariableSpeed_libsamplerate)->Arg(1)->Arg(2);

}  // namespace

BENCHMARK_MAIN();
