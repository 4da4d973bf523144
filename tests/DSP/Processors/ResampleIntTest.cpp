#include "DSP/Processors/ResampleInt.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

#include "tests/Support/AllocationCounter.h"
#include "tests/Support/Noise.h"

namespace {

using Samples = std::vector<float>;

struct Design {
  int up, down, taps;
};

/// A windowed sinc with a sum of `up`, from the standard library's Bessel function.
std::vector<double> referenceTaps(const Design& design, double beta) {
  std::vector<double> taps(design.taps - 1);
  const double centre = (design.taps - 2) / 2.0;
  double sum = 0;
  for (std::size_t n = 0; n < taps.size(); ++n) {
    const double offset = static_cast<double>(n) - centre;
    const double x = std::numbers::pi * offset / std::max(design.up, design.down);
    const double window = std::cyl_bessel_i(0, beta * std::sqrt(1 - std::pow(offset / centre, 2)));
    taps[n] = (x == 0 ? 1 : std::sin(x) / x) * window;
    sum += taps[n];
  }
  for (double& tap : taps) tap *= design.up / sum;
  return taps;
}

/// Puts zeros between the samples, convolves, and drops what is too much.
Samples reference(const Samples& input, const Design& design) {
  const std::vector<double> taps = referenceTaps(design, 9);
  Samples output(input.size() / design.down * design.up);
  for (std::size_t k = 0; k < output.size(); ++k) {
    const std::size_t position = k * design.down;
    double sum = 0;
    for (std::size_t n = 0; n <= position / design.up; ++n) {
      const std::size_t tap = position - n * design.up;
      if (tap < taps.size()) sum += taps[tap] * input[n];
    }
    output[k] = static_cast<float>(sum);
  }
  return output;
}

class ResampleIntStream : public testing::TestWithParam<Design> {};

TEST_P(ResampleIntStream, IsTheSameForEveryBlockSize) {
  const Design& design = GetParam();
  const Samples input = noise(1536);
  const Samples expected = reference(input, design);
  DSP::ResampleInt resampler;
  resampler.Design(design.up, design.down, design.taps, 9);
  resampler.Setup(2, 48000, 512);
  EXPECT_EQ(resampler.GetDelay(), design.taps / 2 - 1);

  for (int blockSize : {1, 7, 512}) {
    const int frames = blockSize * design.down;
    Samples source = input, left(expected.size()), right(expected.size());
    float* const src[] = {source.data(), source.data()};
    const AllocationCounter allocations;
    resampler.Reset();
    std::size_t written = 0;
    for (int i = 0; i + frames <= 1536; i += frames, written += blockSize * design.up) {
      float* const dst[] = {left.data() + written, right.data() + written};
      resampler.Process(src, frames, dst, i);
    }
    EXPECT_EQ(allocations.Count(), 0u);
    for (std::size_t k = 0; k < written; ++k)
      ASSERT_NEAR(left[k], expected[k], 2e-6) << blockSize << " " << k;
    EXPECT_EQ(left, right);
  }
}

INSTANTIATE_TEST_SUITE_P(Designs, ResampleIntStream,
                         testing::Values(Design{9, 1, 288}, Design{4, 1, 64}, Design{1, 3, 96},
                                         Design{3, 2, 90}));

TEST(ResampleInt, LeavesARemainderUnread) {
  DSP::ResampleInt resampler;
  resampler.Setup(1, 48000, 512);
  resampler.Design(1, 3, 48, 9);
  Samples input(10, 1), output(10, 7);
  float* const src[] = {input.data()};
  float* const dst[] = {output.data()};
  resampler.Process(src, 10, dst);
  EXPECT_NE(output[2], 7);
  EXPECT_EQ(output[3], 7);
}

TEST(ResampleInt, WorksInPlace) {
  const Design design = {4, 1, 64};
  const Samples input = noise(100), expected = reference(input, design);
  DSP::ResampleInt resampler;
  resampler.Setup(1, 48000, 100);
  resampler.Design(design.up, design.down, design.taps, 9);
  Samples samples(5, 0);
  samples.insert(samples.end(), input.begin(), input.end());
  samples.resize(400);
  float* const src[] = {samples.data()};
  resampler.Process(src, 100, nullptr, 5);
  for (std::size_t k = 0; k < 400; ++k) ASSERT_NEAR(samples[k], expected[k], 2e-6) << k;
}

TEST(ResampleInt, SetUpAndDesignStartFromSilenceUnlessNothingChanges) {
  const Samples input = noise(200), expected = reference(input, {4, 1, 64});
  Samples source = input, output(400);
  float* const dst[] = {output.data()};
  const auto run = [&](DSP::ResampleInt& resampler, int from) {
    float* const src[] = {source.data() + from};
    resampler.Process(src, 100, dst);
    return output[0];
  };
  DSP::ResampleInt resampler, copy;
  resampler.Design(4, 1, 64, 9);
  run(resampler, 0);
  EXPECT_EQ(output, Samples(400)) << "no channels yet";
  resampler.Setup(1, 48000, 100);
  run(resampler, 0);
  resampler.Design(4, 1, 64, 9);
  copy = resampler;
  EXPECT_NEAR(run(resampler, 100), expected[400], 2e-6);
  EXPECT_NEAR(run(copy, 100), expected[400], 2e-6) << "a copy goes on with the stream";
  resampler.Setup(1, 48000, 100);
  EXPECT_NEAR(run(resampler, 0), expected[0], 2e-6);

  resampler.Design(4, 1, 32, 9);
  EXPECT_EQ(resampler.GetDelay(), 15);
  resampler.Setup(2, 48000, 100);
  Samples right(400, 7);
  float* const src[] = {source.data(), source.data()};
  float* const stereo[] = {output.data(), right.data()};
  resampler.Process(src, 100, stereo);
  EXPECT_EQ(right, output) << "one more channel at the same rate";
}

}  // namespace
