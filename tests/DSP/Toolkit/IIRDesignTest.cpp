#include "DSP/Toolkit/IIRDesign.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <limits>
#include <numbers>

#include "DSP/Toolkit/IIRDesignCache.h"
#include "tests/Support/AllocationCounter.h"

namespace {

using DSP::IIRDesign;
using DSP::IIRTaps;

constexpr double kTwoPi = 2 * std::numbers::pi;
constexpr float kSampleRates[] = {22050, 32000, 44100, 48000, 88200, 96000, 176400, 192000};
const IIRTaps kPassThrough = {1, 0, 0, 1, 0, 0};

double toDb(double gain) {
  return 20 * std::log10(gain);
}

double gainDb(const IIRTaps& taps, double frequency, double sampleRate) {
  return toDb(IIRDesign::BiquadMagnitude(taps, kTwoPi * frequency / sampleRate));
}

/// Analog second-order filters in terms of x = f / cutoff.
double lowpassDb(double x, double q) {
  return -10 * std::log10(std::pow(1 - x * x, 2) + x * x / (q * q));
}
double highpassDb(double x, double q) {
  return lowpassDb(1 / x, q);
}

double largestRoot(double c0, double c1, double c2) {
  if (c0 == 0) return 0;
  const std::complex<double> root = std::sqrt(std::complex<double>(c1 * c1 - 4 * c0 * c2));
  return std::max(std::abs((-c1 + root) / (2 * c0)), std::abs((-c1 - root) / (2 * c0)));
}

void expectStable(const IIRTaps& taps) {
  for (double tap : taps) EXPECT_TRUE(std::isfinite(tap));
  EXPECT_EQ(taps[3], 1);
  EXPECT_LE(largestRoot(taps[3], taps[4], taps[5]), 0.999999 + 1e-9);
  EXPECT_LE(largestRoot(taps[0], taps[1], taps[2]), 1 + 1e-9);
}

struct Section {
  double cutoff, q;
};

// All that worn grooves and old recordings ask for.
TEST(IIRDesign, LowpassFollowsTheAnalogFilter) {
  const Section sections[] = {{25000, 0.5}, {15630, 0.5}, {13926, 0.5}, {11370, 0.5},
                              {10921, 0.5}, {9241, 0.5},  {7963, 0.5},  {6685, 0.5},
                              {5831, 0.5},  {4981, 0.5},  {3704, 0.5},  {3900, 1.7},
                              {6700, 1.3},  {8270, 1},    {12000, 1},   {16000, 0.7}};
  for (float sampleRate : kSampleRates) {
    IIRDesign design(sampleRate);
    for (const Section& section : sections) {
      SCOPED_TRACE(testing::Message() << section.cutoff << " Hz, Q " << section.q << " at " << sampleRate);
      IIRTaps taps;
      design.DesignLowpass(taps, section.cutoff, section.q);
      expectStable(taps);
      EXPECT_NEAR(gainDb(taps, 0, sampleRate), 0, 1e-6);
      const double highest = std::min(20000.0, 0.45 * sampleRate);
      for (double f = 10; f < highest; f *= 1.05) {
        ASSERT_NEAR(gainDb(taps, f, sampleRate), lowpassDb(f / section.cutoff, section.q), 0.5) << f << " Hz";
      }
    }
  }
}

TEST(IIRDesign, HighpassFollowsTheAnalogFilter) {
  const Section sections[] = {{20, 0.5}, {21, 0.5}, {23, 0.5},  {25, 0.5},  {30, 0.5}, {40, 0.5}, {51, 0.5},
                              {71, 0.5}, {93, 0.5}, {800, 1.7}, {595, 1.3}, {352, 1},  {150, 1},  {80, 0.7}};
  for (float sampleRate : kSampleRates) {
    IIRDesign design(sampleRate);
    for (const Section& section : sections) {
      SCOPED_TRACE(testing::Message() << section.cutoff << " Hz, Q " << section.q << " at " << sampleRate);
      IIRTaps taps;
      design.DesignHighpass(taps, section.cutoff, section.q);
      expectStable(taps);
      for (double f = 10; f <= sampleRate / 2; f *= 1.05) {
        ASSERT_NEAR(gainDb(taps, f, sampleRate), highpassDb(f / section.cutoff, section.q), 1) << f << " Hz";
      }
    }
  }
}

// A bilinear low-pass would have a zero here, and one limited to half the sample rate would sound duller.
TEST(IIRDesign, LowpassReachesBeyondHalfTheSampleRate) {
  IIRDesign design(44100);
  IIRTaps taps;
  design.DesignLowpass(taps, 25000, 0.5);
  EXPECT_NEAR(gainDb(taps, 22050, 44100), -4.9, 0.2);
}

TEST(IIRDesign, ImpossibleCutoffsPassEverything) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity(), kNaN = std::nan("");
  IIRDesign design(44100);
  for (double cutoff : {0.0, kInfinity, -kInfinity, kNaN}) {
    IIRTaps taps{};
    design.DesignLowpass(taps, cutoff, 0.5);
    EXPECT_EQ(taps, kPassThrough) << cutoff;
    taps = {};
    design.DesignHighpass(taps, cutoff, 0.5);
    EXPECT_EQ(taps, kPassThrough) << cutoff;
  }
  for (double cutoff : {-1000.0, 1e-300, 1e-3, 1e7, 1e300}) {
    for (double q : {0.0, -1.0, 1e-9, 1e9, kInfinity, kNaN}) {
      SCOPED_TRACE(testing::Message() << cutoff << " Hz, Q " << q);
      IIRTaps taps{};
      design.DesignLowpass(taps, cutoff, q);
      expectStable(taps);
      design.DesignHighpass(taps, cutoff, q);
      expectStable(taps);
    }
  }
  IIRTaps taps{};
  design.DesignPeaking(taps, 0, 6, 1);
  EXPECT_EQ(taps, kPassThrough);
  design.DesignPeaking(taps, 1, 6, -1);
  EXPECT_EQ(taps, kPassThrough);
}

TEST(IIRDesign, NeverAllocatesAfterConstruction) {
  if (!AllocationCounter::IsAvailable()) GTEST_SKIP();
  IIRDesign design(48000);
  IIRTaps taps;
  AllocationCounter counter;
  design.DesignLowpass(taps, 3900, 1.7);
  design.DesignHighpass(taps, 800, 1.7);
  design.DesignPeaking(taps, 1000, 6, 1);
  EXPECT_EQ(counter.Count(), 0u);
}

TEST(IIRDesign, FlatTargetIsAPlainGain) {
  IIRDesign design(48000);
  IIRTaps taps;
  std::optional<double> designRate;
  design.DesignFromPrototype(taps, {3, 0, 0, 1, 0, 0}, designRate);
  EXPECT_EQ(taps, (IIRTaps{3, 0, 0, 1, 0, 0}));
  EXPECT_EQ(designRate, 48000);
  design.DesignFromPrototype(taps, {}, designRate);
  EXPECT_EQ(taps, kPassThrough);
}

TEST(IIRDesign, RootsMoveInsideWithoutChangingTheGain) {
  const std::pair<double, double> polynomials[] = {{-1.2, 2.5},    // complex pair outside
                                                   {-3.5, 3.0},    // real, both outside
                                                   {1.5, -1.0},    // real, one outside on the negative side
                                                   {-2.5, 1.0},    // real, one outside
                                                   {-0.5, 0.25}};  // all inside
  for (const auto& [c1, c2] : polynomials) {
    SCOPED_TRACE(testing::Message() << c1 << ", " << c2);
    const IIRTaps zeros = {2, 2 * c1, 2 * c2, 1, -0.3, 0.1}, poles = {1, -0.3, 0.1, 1, c1, c2};
    IIRTaps reflected = zeros, stabilised = poles;
    IIRDesign::ReflectZeros(reflected);
    IIRDesign::StabilisePoles(stabilised);
    expectStable(reflected);
    expectStable(stabilised);
    for (double w : {0.0, 0.5, 1.5, 3.0}) {
      EXPECT_NEAR(IIRDesign::BiquadMagnitude(reflected, w), IIRDesign::BiquadMagnitude(zeros, w), 1e-9);
      EXPECT_NEAR(IIRDesign::BiquadMagnitude(stabilised, w), IIRDesign::BiquadMagnitude(poles, w), 1e-9);
    }
  }
  IIRTaps withoutFirst = {0, 1, 2, 1, 0, 0};
  IIRDesign::ReflectZeros(withoutFirst);
  EXPECT_EQ(withoutFirst, (IIRTaps{0, 1, 2, 1, 0, 0}));
}

TEST(IIRDesign, ShelvesAndPeaksFollowTheirPrototypes) {
  for (float sampleRate : {44100.0f, 96000.0f}) {
    IIRDesign design(sampleRate);
    IIRTaps taps, prototype;
    const auto expectPrototype = [&](const char* name) {
      expectStable(taps);
      for (double f = 20; f < 20000; f *= 1.1) {
        ASSERT_NEAR(gainDb(taps, f, sampleRate), toDb(DSP::AnalogSectionMagnitude(prototype.data(), f)), 0.3)
            << name << " at " << f << " Hz of " << sampleRate;
      }
    };
    for (double frequency : {200.0, 3000.0, 12000.0}) {
      for (double gain : {-6.0, 6.0}) {
        DSP::SetAnalogLowShelf(prototype.data(), frequency, gain, 0.8);
        design.DesignLowShelf(taps, frequency, gain, 0.8);
        expectPrototype("low shelf");
        DSP::SetAnalogHighShelf(prototype.data(), frequency, gain, 0.8);
        design.DesignHighShelf(taps, frequency, gain, 0.8);
        expectPrototype("high shelf");
        DSP::SetAnalogLowShelfQ(prototype.data(), frequency, gain, 0.7);
        design.DesignLowShelfQ(taps, frequency, gain, 0.7);
        expectPrototype("low shelf by Q");
        DSP::SetAnalogHighShelfQ(prototype.data(), frequency, gain, 0.7);
        design.DesignHighShelfQ(taps, frequency, gain, 0.7);
        expectPrototype("high shelf by Q");
        DSP::SetAnalogPeaking(prototype.data(), frequency, gain, 1.5);
        design.DesignPeaking(taps, frequency, gain, 1.5);
        expectPrototype("peak");
      }
    }
    DSP::SetAnalogLowpass(prototype.data(), 9000, 0.8);
    design.DesignLowpass(taps, prototype, 9000);
    expectPrototype("low-pass");
    DSP::SetAnalogHighpass(prototype.data(), 300, 0.8);
    design.DesignHighpass(taps, prototype, 300);
    expectPrototype("high-pass");
  }
}

TEST(IIRDesign, BlendsByHowMuchTheGainStillMoves) {
  const IIRDesign design(48000);
  const IIRTaps bilinear = {1, 2, 3, 1, 0.5, 0.25}, fitted = {3, 4, 5, 1, 0.1, 0.05};
  const auto blend = [&](const IIRTaps& prototype, float weightOffset) {
    IIRTaps out;
    design.BlendWithBilinear(out, prototype, bilinear, fitted, weightOffset);
    return out;
  };
  IIRTaps falling;
  DSP::SetAnalogLowpass(falling.data(), 10000, 0.7);
  const IIRTaps constant = {2, 0, 2, 1, 0, 1};
  EXPECT_NEAR(blend(falling, 0)[0], 3, 1e-3);
  EXPECT_EQ(blend(falling, -1), bilinear);
  EXPECT_EQ(blend(constant, 0), bilinear);
  EXPECT_NEAR(blend(constant, 0.25f)[1], 2.5, 1e-6);
}

TEST(IIRDesign, NeutralShelvesAndPeaksPassEverything) {
  IIRDesign design(44100);
  IIRTaps taps;
  design.DesignLowShelf(taps, 500, 0, 0.7);
  EXPECT_EQ(taps, kPassThrough);
  design.DesignHighShelf(taps, 500, 0, 1);
  EXPECT_EQ(taps, kPassThrough);
  design.DesignHighShelfQ(taps, 500, 0, 1);
  EXPECT_EQ(taps, kPassThrough);
  design.DesignPeaking(taps, 500, 0, 20);
  EXPECT_EQ(taps, kPassThrough);
  design.DesignLowShelf(taps, 500, 6, 0);
  EXPECT_EQ(taps, kPassThrough) << "a slope of 0 has no filter";
}

TEST(IIRDesignCache, SharesADesignerForEachRate) {
  DSP::IIRDesignCache cache;
  const auto first = cache.Get(44100);
  EXPECT_EQ(cache.Get(44100), first);
  EXPECT_NE(cache.Get(48000), first);
  EXPECT_NE(cache.GetSecondary(44100), first);
  EXPECT_EQ(cache.GetSecondary(44100), cache.GetSecondary(44100));
}

}  // namespace
