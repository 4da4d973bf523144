#include "DSP/Processors/OversampledFilterbank.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include "tests/Support/AllocationCounter.h"
#include "tests/Support/Noise.h"

namespace {

using Bank = DSP::OversampledFilterbank;

/// For each window shape.
class FilterbankWindows : public testing::TestWithParam<float> {};

TEST_P(FilterbankWindows, OverlapToTheInputDelayed) {
  // Longer windows than hops, shorter ones than the transform.
  constexpr int kChannels = 2, kHop = 16, kLength = 128, kFFT = 256, kFrames = 3000;
  Bank bank;
  bank.Configure(kFFT, kHop, kLength, GetParam());
  bank.Setup(kChannels, 48000, 160);
  ASSERT_EQ(bank.GetLatency(), kLength - kHop);

  std::vector<float> input[kChannels], output[kChannels], spectra[kChannels];
  for (int c = 0; c < kChannels; ++c) {
    input[c] = noise(kFrames, c + 1);
    output[c].resize(kFrames);
    spectra[c].resize(10 * (kFFT + 2) + 3);
  }
  const float* const inputs[] = {input[0].data(), input[1].data()};
  float* const outputs[] = {output[0].data(), output[1].data()};
  float* const bins[] = {spectra[0].data(), spectra[1].data()};

  int done = 0;
  AllocationCounter allocations;
  for (int hops = 1; done + hops * kHop <= kFrames; hops = hops % 10 + 1) {
    bank.Analyze(inputs, hops * kHop, bins, done, 3);
    bank.Synthesize(outputs, hops * kHop, bins, done, 3);
    done += hops * kHop;
  }
  EXPECT_EQ(allocations.Count(), 0u);

  for (int c = 0; c < kChannels; ++c) {
    for (int i = 0; i < done; ++i) {
      const float expected = i < bank.GetLatency() ? 0 : input[c][i - bank.GetLatency()];
      ASSERT_NEAR(output[c][i], expected, 2e-5) << "channel " << c << ", frame " << i;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Reconstructing, FilterbankWindows,
                         testing::Values(Bank::kHannWindow, Bank::kBlackmanWindow, 4.0f));

TEST(OversampledFilterbank, SpectraAreThoseOfTheWindowedAudio) {
  constexpr int kHop = 4, kLength = 8, kFFT = 16;
  Bank bank;
  bank.Configure(kFFT, kHop, kLength, Bank::kHannWindow);
  bank.Setup(1, 48000, kLength);
  const std::vector<float> audio = noise(kLength);
  std::vector<float> output(kLength), spectra(2 * (kFFT + 2));
  const float* const inputs[] = {audio.data()};
  float* const outputs[] = {output.data()};
  float* const bins[] = {spectra.data()};
  // The second time, the transform's memory holds what the synthesis has left there.
  for (int pass = 0; pass < 2; ++pass) {
    bank.Analyze(inputs, kLength, bins, 0, 0);
    for (int k = 0; k <= kFFT / 2; ++k) {
      std::complex<double> expected;
      for (int n = 0; n < kLength; ++n) {
        expected += double{bank.GetAnalysisWindow()[n]} * audio[n] *
                    std::polar(1.0, -2 * std::numbers::pi * k * n / kFFT);
      }
      const float* bin = spectra.data() + kFFT + 2 + 2 * k;
      EXPECT_NEAR(std::abs(std::complex<double>(bin[0], bin[1]) - expected), 0, 1e-5) << k;
    }
    bank.Synthesize(outputs, kLength, bins, 0, 0);
  }
}

TEST(OversampledFilterbank, WindowProductsSumToTheHop) {
  for (float shape : {0.5f, 4.0f, 12.0f, Bank::kHannWindow, Bank::kBlackmanWindow, Bank::kSincWindow}) {
    for (int length : {256, 101}) {
      Bank bank;
      bank.Configure(256, 32, length, shape);
      double sum = 0;
      for (int n = 0; n < length; ++n) sum += bank.GetAnalysisWindow()[n] * bank.GetSynthesisWindow()[n];
      EXPECT_NEAR(sum, 32, 1e-3) << "shape " << shape << ", length " << length;
    }
  }
}

TEST(OversampledFilterbank, ResolutionChoosesTheTransform) {
  struct Case {
    float resolution;
    int fftSize;
  };
  // 0.7 * 44100 * 0.05 is 1543.5. Without a limit, an absurd resolution would double the size for ever.
  for (const Case& c : {Case{0.05f, 2048}, Case{0, 8}, Case{NAN, 8}}) {
    Bank bank;
    bank.Setup(1, 44100, 512);
    bank.ConfigureForResolution(8, Bank::kFullLength, c.resolution, Bank::kBlackmanWindow);
    EXPECT_EQ(bank.GetFFTSize(), c.fftSize);
    EXPECT_EQ(bank.GetHopSize(), c.fftSize / 8);
    EXPECT_EQ(bank.GetHopSize(), int(Bank::ComputeHopSize(8, 44100, c.resolution)));
    EXPECT_EQ(bank.GetLatency(), int(Bank::ComputeLatency(8, -1, 44100, c.resolution)));
  }
  EXPECT_EQ(Bank::ComputeHopSize(8, 44100, 1e9f), (1u << 24) / 8);
}

TEST(OversampledFilterbank, WindowsAndHopsFitTheTransform) {
  struct Case {
    std::uint32_t overlap, length;
    int latency;
  };
  // The transform has 8 points.
  for (const Case& c : {Case{32, 8, 7}, Case{2, 4096, 4}, Case{2, 3, 0}}) {
    SCOPED_TRACE(c.overlap);
    Bank bank;
    bank.Setup(1, 44100, 16);
    bank.ConfigureForResolution(c.overlap, c.length, 0, Bank::kHannWindow);
    EXPECT_EQ(bank.GetLatency(), c.latency);
    std::vector<float> audio(12, 1), spectra(12 * 10);
    float* const channels[] = {audio.data()};
    float* const bins[] = {spectra.data()};
    bank.Analyze(channels, 12, bins, 0, 0);
    bank.Synthesize(channels, 12, bins, 0, 0);
  }
}

TEST(OversampledFilterbank, BandsTileTheSpectrum) {
  Bank bank;
  bank.Configure(8, 1, 8, Bank::kHannWindow);
  bank.Setup(1, 8000, 8);
  EXPECT_EQ(bank.GetBandLowEdges(), (std::vector<float>{0, 500, 1500, 2500, 3500}));
  EXPECT_EQ(bank.GetBandHighEdges(), (std::vector<float>{500, 1500, 2500, 3500, 4000}));
}

TEST(OversampledFilterbank, ResetForgetsThePast) {
  Bank bank;
  bank.Setup(1, 48000, 64);
  bank.Configure(64, 8, 64, Bank::kHannWindow);
  std::vector<float> input(64, 1), output(64), spectra(8 * 66);
  const float* const inputs[] = {input.data()};
  float* const outputs[] = {output.data()};
  float* const bins[] = {spectra.data()};
  bank.Analyze(inputs, 64, bins, 0, 0);
  bank.Synthesize(outputs, 64, bins, 0, 0);
  bank.Reset();
  std::fill(input.begin(), input.end(), 0.0f);
  bank.Analyze(inputs, 64, bins, 0, 0);
  bank.Synthesize(outputs, 64, bins, 0, 0);
  EXPECT_EQ(output, std::vector<float>(64));
}

}  // namespace
