#include "DSP/Meter/WeightingFilters.h"

#include <gtest/gtest.h>

#include <numbers>

#include "tests/DSP/Meter/MeterUnderTest.h"

using DSP::Meter::Level::GetWeightingFilters;

namespace {

template <typename... Taps>
double decibelsAt(double frequency, double rate, const Taps&... taps) {
  const auto w = static_cast<float>(2 * std::numbers::pi * frequency / rate);
  return toDecibels((1.0 * ... * DSP::IIRTapsMagnitude(taps.data(), taps.size() / 2 - 1, 1, w)));
}

}  // namespace

TEST(WeightingFilters, FollowTheirStandards) {
  // IEC 61672 for A; ITU-R BS.468 less 5.6 dB for M. K as the coefficients of ITU-R BS.1770 give it.
  struct Point {
    double frequency, a, m;
  };
  constexpr Point kPoints[] = {{100, -19.1, -25.4}, {200, -10.9, -19.4}, {1000, 0, -5.6},
                               {2000, 1.2, 0},      {5000, 0.5, 6.1},    {6300, -0.1, 6.6},
                               {10000, -2.5, 2.5},  {12500, -4.3, -5.6}, {16000, -6.6, -17.3},
                               {20000, -9.3, -27.8}};
  for (const float rate : {44100.f, 48000.f, 96000.f, 192000.f}) {
    const auto& filters = GetWeightingFilters(rate);
    for (const Point& point : kPoints) {
      SCOPED_TRACE(testing::Message() << point.frequency << " Hz at " << rate);
      // The standards' tables are rounded to 0.1 dB themselves.
      EXPECT_NEAR(decibelsAt(point.frequency, rate, filters.a), point.a, 0.1 + 0.06);
      EXPECT_NEAR(decibelsAt(point.frequency, rate, filters.m), point.m, 0.4 + 0.01);
    }
    EXPECT_NEAR(decibelsAt(100, rate, filters.kShelf, filters.kHighPass), -1.17, 0.05);
    EXPECT_NEAR(decibelsAt(997, rate, filters.kShelf, filters.kHighPass), 0.68, 0.05);
    EXPECT_NEAR(decibelsAt(10000, rate, filters.kShelf, filters.kHighPass), 4.04, 0.05);
  }
}
