/*
 * Runs ten minutes of noise through the running sum and the running Hann window, then computes the
 * same result directly from the latest values. Rounding errors that pile up over time would show
 * as a difference. The exponential average is checked against its formula instead.
 */
#include "DSP/Meter/RunningAverages.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "DSP/Elements/RunningHanns.h"

namespace {

/// Ten minutes of noise, in runs of all lengths; only the latest values are kept to compare with.
class Noise {
 public:
  static constexpr std::size_t kLength = 28'800'000;
  // A power of two above the longest window compared, 131072 against 96000 values.
  static constexpr std::size_t kKept = 1 << 17;

  std::vector<double> Next() {
    // Lengths run from 1 to 300 and depend on the count so far: 1, 2, 4, 8 and so on at the start.
    std::vector<double> run(1 + m_count % 300);
    for (double& value : run) {
      value = m_uniform(m_engine);
      m_history[m_count++ % kKept] = value;
    }
    return run;
  }
  bool IsOver() const { return m_count >= kLength; }
  // Age 0 is the latest value. The age must stay below kKept, as older values have been
  // overwritten.
  double Past(std::size_t age) const { return m_history[(m_count - 1 - age) % kKept]; }

 private:
  std::minstd_rand m_engine{7};
  std::uniform_real_distribution<double> m_uniform{0, 1};
  std::vector<double> m_history = std::vector<double>(kKept);
  std::size_t m_count = 0;
};

}  // namespace

TEST(RunningSum, StaysExactOverTenMinutes) {
  constexpr std::uint32_t kWindow = 96000;
  Noise noise;
  RunningSum<double> sum(kWindow, 0, 0.999);
  while (!noise.IsOver()) {
    const auto run = noise.Next();
    sum.Add(static_cast<std::uint32_t>(run.size()), run.data());
  }
  double expected = 0;
  for (std::uint32_t age = 0; age < kWindow; ++age) {
    // The weight falls from 1 for the newest value to nearly 0.999 for the oldest.
    expected += noise.Past(age) * std::pow(0.999, double(age) / kWindow);
  }
  EXPECT_NEAR(sum.GetSum() / expected, 1, 1e-6);

  sum.Reset();
  EXPECT_EQ(sum.GetSum(), 0);
}

TEST(RunningHanns, StayExactOverTenMinutes) {
  constexpr std::uint32_t kHalf = 263;
  constexpr std::uint32_t kWindow = 2 * kHalf + 1;
  Noise noise;
  RunningHanns<double>::Accumulator hann;
  hann.Configure(kHalf, 0);
  hann.Reset();
  double result = 0;
  while (!noise.IsOver()) {
    for (const double value : noise.Next()) result = hann.Process(value);
  }
  double expected = 0;
  for (std::uint32_t age = 0; age < kWindow; ++age) {
    // The weights add up to 1, because the cosine cancels out over a full turn; the half step
    // centres them in the window of 527 values.
    expected += noise.Past(age) * (1 - std::cos(2 * std::numbers::pi * (age + 0.5) / kWindow)) / kWindow;
  }
  EXPECT_NEAR(result / expected, 1, 1e-6);
}

TEST(RunningExp, FollowsAStepWithItsTimeConstant) {
  // 0.15 s at 48000 Hz are 7200 samples. The second call continues from the first, so 300 + 6900
  // samples make exactly one time constant.
  RunningExp<float> average(0.15f, 48000, 0);
  const std::vector<float> ones(7200, 1);
  EXPECT_NEAR(average.Process(300, ones.data()), 1 - std::exp(-300 / 7200.0), 1e-6);
  EXPECT_NEAR(average.Process(6900, ones.data()), 1 - std::exp(-1.0), 1e-5);
}
