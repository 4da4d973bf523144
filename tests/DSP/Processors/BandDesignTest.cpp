#include "DSP/Processors/BandDesign.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>

#include "DSP/Toolkit/IIRTaps.h"

namespace {

constexpr double kRate = 48000;

/// Gain in dB of a cascade of second-order sections, stability asserted.
double gainAt(const double* taps, int sections, double frequency) {
  const std::complex<double> z = std::polar(1.0, -2 * std::numbers::pi * frequency / kRate);
  std::complex<double> gain = 1;
  for (const double* s = taps; s < taps + 6 * sections; s += 6) {
    EXPECT_EQ(s[3], 1);
    EXPECT_LT(std::abs(s[5]), 1);
    EXPECT_LT(std::abs(s[4]), 1 + s[5]);
    gain *= (s[0] + z * (s[1] + z * s[2])) / (s[3] + z * (s[4] + z * s[5]));
  }
  return 20 * std::log10(std::abs(gain));
}

TEST(BandDesign, BandFiltersHaveTheirGains) {
  double shelf[12], pass[12];
  DSP::SetBandShelfTaps(shelf, kRate, 1000, 6, 1, 1);
  EXPECT_NEAR(gainAt(shelf, 2, 1000), 6, 1e-6);
  EXPECT_NEAR(gainAt(shelf, 2, 300), -0.28, 0.01);
  EXPECT_NEAR(gainAt(shelf, 2, 700), 5.73, 0.01);
  EXPECT_NEAR(gainAt(shelf, 2, 20000), 0, 0.01);

  DSP::SetBandpass4Taps(pass, kRate, 1000, 0.7071, 1);
  EXPECT_NEAR(gainAt(pass, 2, 1000), 0, 1e-6);
  EXPECT_NEAR(gainAt(pass, 2, 500), -7.85, 0.01);
  EXPECT_NEAR(gainAt(pass, 2, 2000), -7.93, 0.01);
  // The edges lie where f / 1000 - 1000 / f is the bandwidth.
  DSP::SetBandpass4Taps(pass, kRate, 1000, 0.7071, 0.5);
  EXPECT_NEAR(gainAt(pass, 2, 1280.8), -3.01, 0.05);
  EXPECT_NEAR(gainAt(pass, 2, 780.8), -3.01, 0.05);
}

TEST(BandDesign, FlatShelfPassesEverything) {
  double shelf[12];
  DSP::SetBandShelfTaps(shelf, kRate, 1000, 0, 1, 1);
  for (int i : {0, 1, 2, 6, 7, 8}) EXPECT_EQ(shelf[i], shelf[i + 3]);
}

TEST(BandDesign, BilinearTransformMeetsThePrototypeWhereAsked) {
  double analog[6], digital[6];
  DSP::SetAnalogLowpass(analog, 9000, 2);
  DSP::BilinearTransform(digital, analog, 2, 9000.0, {}, kRate);
  EXPECT_NEAR(gainAt(digital, 1, 9000), 20 * std::log10(2.0), 1e-9);
  DSP::BilinearTransform(digital, analog, 2, 5000.0, 2 * std::numbers::pi * 9000, kRate);
  EXPECT_NEAR(gainAt(digital, 1, 5000), 20 * std::log10(2.0), 1e-9);

  // Without a frequency to meet, 9000 Hz moves to where the tangent puts it.
  DSP::BilinearTransform(digital, analog, 2, {}, {}, kRate);
  const double moved = kRate / std::numbers::pi * std::atan(std::numbers::pi * 9000 / kRate);
  EXPECT_NEAR(gainAt(digital, 1, moved), 20 * std::log10(2.0), 1e-9);
}

TEST(BandDesign, FourthOrderTransformIsThatOfItsSections) {
  double sections[12], digital[12], whole[10], product[10] = {};
  DSP::SetAnalogBandShelf(sections, 2000, 9, 0.8, 1.5);
  const double gain =
      DSP::AnalogSectionMagnitude(sections, 2000) * DSP::AnalogSectionMagnitude(sections + 6, 2000);
  EXPECT_NEAR(20 * std::log10(gain), 9, 1e-9);
  for (int part : {0, 1}) {
    for (int i = 0; i < 3; ++i) {
      for (int j = 0; j < 3; ++j)
        product[5 * part + i + j] += sections[3 * part + i] * sections[6 + 3 * part + j];
    }
  }
  const double scale = DSP::BilinearTransform(whole, product, 4, {}, {}, kRate);
  const double first = DSP::BilinearTransform(digital, sections, 2, {}, {}, kRate);
  const double second = DSP::BilinearTransform(digital + 6, sections + 6, 2, {}, {}, kRate);
  EXPECT_NEAR(scale / (first * second), 1, 1e-12);
  for (int part : {0, 1}) {
    for (int power = 0; power < 5; ++power) {
      double expected = 0;
      for (int i = std::max(0, power - 2); i <= std::min(2, power); ++i) {
        expected += digital[3 * part + i] * digital[6 + 3 * part + power - i];
      }
      EXPECT_NEAR(whole[5 * part + power], expected, 1e-12);
    }
  }
}

}  // namespace
