/*
 * Tests a delay line that works in place and fades from one tap to another when its delay changes.
 * The input is a ramp that runs on across calls, so an output value is simply the input's time
 * minus the delay. Each test runs with several block lengths, which must not change the result.
 */
#include "DSP/Elements/DryDelayLine.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {

class DryDelay : public testing::TestWithParam<std::uint32_t> {
 protected:
  /// Feeds the line a straight line, on which a blend of two taps is easy to tell.
  std::vector<float> process(DSP::DryDelayLine& line, std::size_t count) {
    std::vector<float> samples(count);
    for (float& sample : samples) sample = static_cast<float>(m_time++);
    for (std::size_t start = 0; start < count; start += GetParam()) {
      line.Process(static_cast<std::uint32_t>(std::min<std::size_t>(GetParam(), count - start)),
                   samples.data() + start);
    }
    return samples;
  }

  int m_time = 0;
};

TEST_P(DryDelay, MovesItsTapWithinOneFade) {
  constexpr int kCapacity = 999;
  DSP::DryDelayLine line(kCapacity, 128);
  line.SetDelay(kCapacity);
  auto output = process(line, 12000);
  // The delay set before the first sample holds at once, with no fade from zero.
  for (int i = 0; i < 12000; ++i) ASSERT_EQ(output[i], std::max(i - kCapacity, 0)) << i;

  line.SetDelay(kCapacity + 1);  // Too long: the delay stays.
  EXPECT_EQ(line.GetDelay(), 999u);
  line.SetDelay(10);
  output = process(line, 200);
  for (int i = 0; i < 200; ++i) {
    // The new tap reaches full weight at the 128th frame. At i = 63 both weigh one half: 12063 - 5
    // - 499.5 = 11558.5.
    const double newTap = std::min((i + 1) / 128.0, 1.0);
    const double expected = 12000 + i - 10 * newTap - kCapacity * (1 - newTap);
    ASSERT_NEAR(output[i], expected, 0.01) << i;
  }
}

TEST_P(DryDelay, RemembersThePastWhileItDelaysNothing) {
  DSP::DryDelayLine line(50, 128);
  auto output = process(line, 130);
  for (int i = 0; i < 130; ++i) ASSERT_EQ(output[i], i);
  line.SetDelay(50);
  output = process(line, 200);
  for (int i = 0; i < 200; ++i)
    ASSERT_NEAR(output[i], 130 + i - 50 * std::min((i + 1) / 128.0, 1.0), 0.01) << i;
}

TEST_P(DryDelay, StartsFromSilenceAfterClearing) {
  DSP::DryDelayLine line(50, 128);
  line.SetDelay(20);
  process(line, 300);
  line.Clear();
  const auto output = process(line, 100);
  // Clearing keeps the delay of 20 but drops the old samples; input resumes at 300, hence 280 + i.
  for (int i = 0; i < 100; ++i) ASSERT_EQ(output[i], i < 20 ? 0 : 280 + i) << i;
}

INSTANTIATE_TEST_SUITE_P(BlockLengths, DryDelay, testing::Values(1, 100, 441, 12000),
                         testing::PrintToStringParamName());

}  // namespace
