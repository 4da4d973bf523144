#include "DSP/Toolkit/IIRTaps.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <functional>
#include <numbers>
#include <string>
#include <vector>

namespace {

using DSP::IIRTaps;

constexpr double kFs = 48000;
const IIRTaps kPassThrough = {1, 0, 0, 1, 0, 0};
const IIRTaps kSilence = {0, 0, 0, 1, 0, 0};

double toDb(double gain) {
  return 20 * std::log10(gain);
}

double digitalDb(const IIRTaps& taps, double frequency, double sampleRate = kFs) {
  return toDb(DSP::IIRTapsMagnitude(taps.data(), 2, 1, float(2 * std::numbers::pi * frequency / sampleRate)));
}

void expectTaps(const std::vector<double>& expected, const double* taps, double tolerance) {
  for (std::size_t i = 0; i < expected.size(); ++i)
    EXPECT_NEAR(taps[i], expected[i], tolerance) << "tap " << i;
}

TEST(IIRTaps, PassThroughRecords) {
  std::vector<double> taps(6, 7.0);
  DSP::SetPassThroughIIRTaps(taps.data(), 0);
  EXPECT_EQ(taps, std::vector<double>(6, 7.0));
  DSP::SetPassThroughIIRTaps(taps.data(), 1);
  EXPECT_EQ(taps, (std::vector<double>{1, 0, 1, 0, 7, 7}));
  DSP::SetPassThroughIIRTaps(taps.data(), 2);
  EXPECT_EQ(taps, (std::vector<double>{1, 0, 0, 1, 0, 0}));
}

// Gains of each digital section where its shape is known beforehand.
TEST(IIRTaps, DigitalSectionsHaveTheirShape) {
  struct Point {
    double frequency, db;
  };
  struct Case {
    std::string name;
    std::function<void(double*, double)> design;  // taps, frequency
    std::vector<Point> points;
    IIRTaps aboveRange;
  };
  const double q = std::sqrt(0.5);
  const std::vector<Case> cases = {
      {"low-pass",
       [&](double* t, double f) { DSP::SetLowpassBiquad(t, kFs, f, q); },
       {{0, 0}, {1000, -3.0103}, {10000, -42.74}},
       kPassThrough},
      {"high-pass",
       [&](double* t, double f) { DSP::SetHighpassBiquad(t, kFs, f, q); },
       {{100, -40.0}, {1000, -3.0103}, {24000, 0}},
       kSilence},
      {"band-pass",
       [&](double* t, double f) { DSP::SetBandpassBiquad(t, kFs, f, 5); },
       {{1000, 0}, {100, -33.9}},
       kPassThrough},
      {"low shelf",
       [&](double* t, double f) { DSP::SetLowShelfBiquad(t, kFs, f, 4, 0.8); },
       {{0, 8}, {1000, 4}, {24000, 0}},
       kPassThrough},
      {"low shelf by Q",
       [&](double* t, double f) { DSP::SetLowShelfBiquadQ(t, kFs, f, -4, 0.6); },
       {{0, -8}, {1000, -4}, {24000, 0}},
       kPassThrough},
      {"high shelf",
       [&](double* t, double f) { DSP::SetHighShelfBiquad(t, kFs, f, -4, 0.8); },
       {{0, 0}, {1000, -4}, {24000, -8}},
       kPassThrough},
      {"high shelf by Q",
       [&](double* t, double f) { DSP::SetHighShelfBiquadQ(t, kFs, f, 4, 0.6); },
       {{0, 0}, {1000, 4}, {24000, 8}},
       kPassThrough},
      {"peak",
       [&](double* t, double f) { DSP::SetPeakingBiquad(t, kFs, f, 6, 2); },
       {{0, 0}, {1000, 6}, {24000, 0}},
       kPassThrough},
      {"dip with scaled Q",
       [&](double* t, double f) { DSP::SetPeakingBiquadScaledQ(t, kFs, f, -6, 2); },
       {{0, 0}, {1000, -6}, {24000, 0}},
       kPassThrough},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    IIRTaps taps;
    c.design(taps.data(), 1000);
    EXPECT_EQ(taps[3], 1.0);
    for (const Point& point : c.points) EXPECT_NEAR(digitalDb(taps, point.frequency), point.db, 0.05);
    c.design(taps.data(), 0.6 * kFs);
    EXPECT_EQ(taps, c.aboveRange);
    c.design(taps.data(), 0.5 * kFs);
    EXPECT_NE(taps, c.aboveRange) << "half the sample rate itself is designed";
  }
}

TEST(IIRTaps, LowpassCoefficients) {
  IIRTaps taps;
  DSP::SetLowpassBiquad(taps.data(), kFs, 1000, 0.7071);
  expectTaps({0.0039161235, 0.0078322470, 0.0039161235, 1, -1.8153396, 0.8310041}, taps.data(), 1e-7);
}

TEST(IIRTaps, NeutralAndSilentGains) {
  IIRTaps taps;
  DSP::SetPeakingBiquad(taps.data(), kFs, 1000, 0, 1);
  EXPECT_EQ(taps, kPassThrough);
  DSP::SetAnalogLowShelfQ(taps.data(), 1000, 0, 1);
  EXPECT_EQ(taps, kPassThrough);
  DSP::SetAnalogHighShelfQ(taps.data(), 1000, 0, 1);
  EXPECT_EQ(taps, kPassThrough);
  DSP::SetLowShelfBiquadQ(taps.data(), kFs, 1000, -401, 1);
  EXPECT_EQ(taps[0], 0);
  EXPECT_EQ(taps[1], 0);
  EXPECT_EQ(taps[2], 0);
}

TEST(IIRTaps, FirstOrderSections) {
  double taps[4];
  for (double cutoff : {100.0, 15000.0, 23000.0}) {
    const float w = float(2 * std::numbers::pi * cutoff / kFs);
    DSP::SetFirstOrderLowpass(taps, true, kFs, cutoff);
    EXPECT_NEAR(DSP::IIRTapsMagnitude(taps, 1, 1, w), std::sqrt(0.5), 1e-6);
    EXPECT_NEAR(DSP::IIRTapsMagnitude(taps, 1, 1, 0), 1, 1e-6);
    DSP::SetFirstOrderHighpass(taps, true, kFs, cutoff);
    EXPECT_NEAR(DSP::IIRTapsMagnitude(taps, 1, 1, w), std::sqrt(0.5), 1e-6);
    EXPECT_NEAR(DSP::IIRTapsMagnitude(taps, 1, 1, 0), 0, 1e-6);
  }
  DSP::SetFirstOrderLowpass(taps, false, kFs, 15000);
  EXPECT_LT(DSP::IIRTapsMagnitude(taps, 1, 1, float(2 * std::numbers::pi * 15000 / kFs)), 0.65f);

  DSP::SetFirstOrderLowpass(taps, false, kFs, 0);
  expectTaps({0, 0, 1, 0}, taps, 0);
  DSP::SetFirstOrderLowpass(taps, true, kFs, 24001);
  expectTaps({1, 0, 1, 0}, taps, 0);
  DSP::SetFirstOrderHighpass(taps, true, kFs, 0);
  expectTaps({1, 0, 1, 0}, taps, 0);
  DSP::SetFirstOrderHighpass(taps, false, kFs, 24001);
  expectTaps({0, 0, 1, 0}, taps, 0);
}

// The coefficients that ITU-R BS.1770 gives for 48 kHz.
TEST(IIRTaps, KWeightingFollowsTheStandard) {
  const std::vector<double> standard = {1.53512485958697,
                                        -2.69169618940638,
                                        1.19839281085285,
                                        1,
                                        -1.69065929318241,
                                        0.73248077421585,
                                        1.0,
                                        -2.0,
                                        1.0,
                                        1,
                                        -1.99004745483398,
                                        0.99007225036621};
  for (double sampleRate : {44100.0, 48000.0, 96000.0, 192000.0}) {
    const IIRTaps shelf = DSP::KWeightingShelf(sampleRate), highpass = DSP::KWeightingHighpass(sampleRate);
    for (double f : {20.0, 38.0, 100.0, 500.0, 997.0, 2000.0, 5000.0, 10000.0}) {
      const double expected =
          toDb(DSP::IIRTapsMagnitude(standard.data(), 2, 2, float(2 * std::numbers::pi * f / 48000)));
      EXPECT_NEAR(digitalDb(shelf, f, sampleRate) + digitalDb(highpass, f, sampleRate), expected, 0.1)
          << f << " Hz at " << sampleRate;
    }
  }
}

TEST(IIRTaps, AnalogPrototypes) {
  IIRTaps record;
  const auto db = [&](double f) { return toDb(DSP::AnalogSectionMagnitude(record.data(), f)); };
  DSP::SetAnalogLowpass(record.data(), 1000, 2);
  EXPECT_NEAR(DSP::AnalogSectionMagnitude(record.data(), 1000), 2, 1e-9);
  EXPECT_DOUBLE_EQ(DSP::AnalogSectionMagnitude(record.data(), 0), 1);
  DSP::SetAnalogHighpass(record.data(), 1000, 2);
  EXPECT_NEAR(DSP::AnalogSectionMagnitude(record.data(), 1000), 2, 1e-9);
  EXPECT_NEAR(db(1e7), 0, 1e-5);
  DSP::SetAnalogPeaking(record.data(), 1000, -7, 2);
  EXPECT_NEAR(db(1000), -7, 1e-9);
  EXPECT_NEAR(db(1e8), 0, 1e-5);

  using Shelf = void (*)(double*, double, double, double);
  const std::vector<std::pair<Shelf, bool>> shelves = {{DSP::SetAnalogLowShelf, true},
                                                       {DSP::SetAnalogLowShelfQ, true},
                                                       {DSP::SetAnalogHighShelf, false},
                                                       {DSP::SetAnalogHighShelfQ, false}};
  for (const auto& [design, isLow] : shelves) {
    for (double gain : {5.0, -5.0}) {
      design(record.data(), 1000, gain, 0.7);
      EXPECT_NEAR(db(0.01), isLow ? 2 * gain : 0, 1e-4);
      EXPECT_NEAR(db(1000), gain, 1e-4);
      EXPECT_NEAR(db(1e8), isLow ? 0 : 2 * gain, 1e-4);
    }
  }

  double first[4];
  DSP::SetAnalogFirstOrderShelf(first, 2, 3);
  const std::complex<double> atOne = std::complex(first[0], first[1]) / std::complex(first[2], first[3]);
  EXPECT_NEAR(std::norm(atOne), 2, 1e-12);
  EXPECT_NEAR(first[1] / first[3], 3, 1e-12);
  DSP::SetAnalogFirstOrderShelf(first, 5, 1);
  expectTaps({1, 0, 1, 0}, first, 0);
}

TEST(IIRTaps, Conversions) {
  EXPECT_NEAR(DSP::QToBandwidthOctaves(std::sqrt(0.5)), 1.8999, 1e-4);
  EXPECT_NEAR(DSP::QToBandwidthOctaves(1.414), 1.0, 1e-3);
  for (double gain : {-12.0, 0.0, 9.0}) {
    for (double slope : {0.2, 0.7, 1.0}) {
      EXPECT_NEAR(DSP::ShelfQToSlope(DSP::ShelfSlopeToQ(slope, gain), gain), slope, 1e-9);
    }
  }
  EXPECT_EQ(DSP::ShelfQToSlope(10, 6), 1);
  EXPECT_NEAR(DSP::GainScaledQ(2, -40), 20, 1e-9);
}

TEST(IIRTaps, PhaseAndGroupDelay) {
  const double delay[] = {0, 1, 1, 0, 0, 1, 1, 0};
  EXPECT_NEAR(DSP::IIRTapsGroupDelay(delay, 1, 1, 0.5f), 1, 1e-5);
  EXPECT_NEAR(DSP::IIRTapsGroupDelay(delay, 1, 2, 0.5f), 2, 1e-5);
  const double delayThenNothing[] = {0, 1, 1, 0, 1, 0, 1, 0};
  EXPECT_NEAR(DSP::IIRTapsGroupDelay(delayThenNothing, 1, 2, 0.5f), 1, 1e-5);
  EXPECT_NEAR(DSP::IIRTapsPhase(delayThenNothing, 1, 2, 3.0f), 3, 1e-6);
  EXPECT_NEAR(DSP::IIRTapsPhase(delay, 1, 1, 3.0f), 3, 1e-6);
  EXPECT_NEAR(DSP::IIRTapsPhase(delay, 1, 2, 3.0f), 6, 1e-6);
  EXPECT_EQ(DSP::IIRTapsMagnitude(delay, 1, 0, 1), 1);
  EXPECT_EQ(DSP::IIRTapsPhase(delay, 1, 0, 1), 0);
  EXPECT_EQ(DSP::IIRTapsGroupDelay(delay, 1, 0, 1), 0);
}

}  // namespace
