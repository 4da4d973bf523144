#include "DSP/Elements/RunningHanns.h"

#include <gtest/gtest.h>

#include <deque>

namespace {

/// The average that the class promises, summed afresh.
double hannAverage(const std::deque<double>& newestFirst) {
  const double length = static_cast<double>(newestFirst.size());
  double sum = 0;
  for (std::size_t m = 0; m < newestFirst.size(); ++m) {
    sum += (1 - std::cos(std::numbers::pi * (2.0 * m + 1) / length)) * newestFirst[m];
  }
  return sum / length;
}

TEST(RunningHanns, StaysTrueOverMoreThanAMillionSteps) {
  constexpr std::uint32_t kHalfLength = 50;
  RunningHanns<float>::Accumulator accumulator;
  accumulator.Configure(kHalfLength, 0.25f);
  accumulator.Reset();
  std::deque<double> window(2 * kHalfLength + 1, 0.25);
  std::uint32_t state = 1;
  for (int step = 0; step < 1'200'000; ++step) {
    state = state * 1664525 + 1013904223;
    // Loud stretches between quiet ones: what rounding leaves behind shows in the quiet.
    const float value = static_cast<float>(state >> 8) * 0x1p-24f * (step / 5000 % 2 ? 1e-3f : 1e3f);
    const float smoothed = accumulator.Process(value);
    window.pop_back();
    window.push_front(value);
    if (step % 9973 == 0 || step < 120) {
      const double expected = hannAverage(window);
      ASSERT_NEAR(smoothed, expected, 1e-4 * expected + 1e-3 * (step % 5000 < 202)) << step;
    }
  }
}

TEST(RunningHanns, AWindowOfOneValuePassesTheInputOn) {
  RunningHanns<double>::Accumulator accumulator;
  accumulator.Configure(0, 3);
  accumulator.Reset();
  for (const double value : {1.0, -2.0, 0.0}) EXPECT_EQ(accumulator.Process(value), value);
}

}  // namespace
