#include "DSP/Toolkit/PoleZero.h"

#include <gtest/gtest.h>

#include <numbers>

#include "DSP/Toolkit/IIRTaps.h"

namespace {

using DSP::ComplexList;

TEST(PoleZero, RootsOfABiquad) {
  ComplexList poles(5), zeros;
  const double doublePole[] = {1, 0, 0, 1, -1, 0.25};
  DSP::GetBiquadPolesZeros(doublePole, poles, zeros);
  EXPECT_EQ(poles, (ComplexList{0.5, 0.5}));
  EXPECT_EQ(zeros, (ComplexList{0, 0}));
  const double pair[] = {1, -1, -2, 1, 0, 0.25};
  DSP::GetBiquadPolesZeros(pair, poles, zeros);
  EXPECT_EQ(poles, (ComplexList{{0, 0.5}, {0, -0.5}}));
  EXPECT_EQ(zeros, (ComplexList{2, -1}));
}

TEST(PoleZero, GainFromRoots) {
  double taps[6];
  DSP::SetPeakingBiquad(taps, 48000, 5000, 9, 2);
  ComplexList poles, zeros;
  DSP::GetBiquadPolesZeros(taps, poles, zeros);
  for (float w : {0.1f, 0.6f, 2.5f}) {
    const auto z = std::polar(1.0, double(w));
    EXPECT_NEAR(taps[0] * DSP::PoleZeroMagnitude(z, poles, zeros), DSP::IIRTapsMagnitude(taps, 2, 1, w),
                1e-6);
  }
  EXPECT_EQ(DSP::PoleZeroMagnitude({3, 4}, {}, {}), 1);
  EXPECT_EQ(DSP::PoleZeroMagnitude({3, 4}, {}, {0}), 5);
  EXPECT_NEAR(DSP::PoleZeroPhase({1, 1}, {}, {0}), std::numbers::pi / 4, 1e-15);
  EXPECT_NEAR(DSP::PoleZeroPhase({-1, 1}, {0}, {}), std::numbers::pi / 4, 1e-15);
}

TEST(PoleZero, AllpassChainFollowsTheDelay) {
  constexpr std::uint32_t kCount = 1025, kSections = 40;
  std::vector<float> delay(kCount);
  for (std::uint32_t k = 0; k < kCount; ++k) delay[k] = 20 + 120 * float(k) / kCount;
  std::vector<double> taps(6 * kSections);
  DSP::DesignAllpassChain(delay.data(), kCount, kSections, taps.data());
  double total = 0;
  for (float d : delay) total += d;
  const double offset = (kSections * 2048.0 - total) / kCount;
  for (std::uint32_t k = 100; k < 900; k += 25) {
    const float w = float(std::numbers::pi * k / 1024);
    EXPECT_NEAR(DSP::IIRTapsMagnitude(taps.data(), 2, kSections, w), 1, 1e-4);
    double mean = 0;  // the sections ripple
    for (int i = -8; i < 8; ++i)
      mean += DSP::IIRTapsGroupDelay(taps.data(), 2, kSections, w + 0.01f * float(i)) / 16;
    EXPECT_NEAR(mean / (delay[k] + offset), 1, 0.1) << k;
  }
}

TEST(PoleZero, AllpassChainRunsOutOfBins) {
  const std::vector<float> delay(9, 0.0f);
  std::vector<double> taps(24, 7.0);
  EXPECT_EQ(DSP::DesignAllpassChain(delay.data(), 9, 0, taps.data()), 9u);
  EXPECT_EQ(taps, std::vector<double>(24, 7.0));
  EXPECT_EQ(DSP::DesignAllpassChain(delay.data(), 9, 4, taps.data()), 9u);
  EXPECT_NEAR(taps[0], 0.04293, 1e-5);
  EXPECT_NEAR(taps[1], -0.34455, 1e-5);
  const double identity[] = {1, 1.84776, 1, 1, 1.84776, 1};
  for (int i = 0; i < 6; ++i) EXPECT_NEAR(taps[18 + i], identity[i], 1e-5);
}

}  // namespace
