#include "DSP/Toolkit/IPPRandom.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <vector>

namespace {

using testing::ElementsAre;

std::vector<float> draw(std::uint32_t seed, float low, float high,
                        const std::vector<std::uint32_t>& lengths) {
  IPP::RandUniformState_Float* state = nullptr;
  IPP::RandUniformInit_Float(&state, seed, low, high);
  std::vector<float> values;
  for (const std::uint32_t length : lengths) {
    const std::size_t start = values.size();
    values.resize(start + length);
    IPP::RandUniform_Float(state, length, values.data() + start);
  }
  IPP::RandUniformFree_Float(state);
  return values;
}

TEST(IPPRandom, RepeatsTheSequenceOfItsSeed) {
  EXPECT_THAT(draw(0, 0.0f, 32767.0f, {3}), ElementsAre(38.0f, 7719.0f, 21238.0f));
  EXPECT_EQ(draw(5, -1.0f, 1.0f, {3, 0, 5}), draw(5, -1.0f, 1.0f, {8}));
}

TEST(IPPRandom, FillsItsRangeInEitherDirection) {
  for (const auto& [low, high] : {std::pair{-2.0f, 6.0f}, std::pair{6.0f, -2.0f}}) {
    const std::vector<float> values = draw(1, low, high, {20000});
    double sum = 0.0;
    for (const float value : values) {
      ASSERT_GE(value, -2.00001f);
      ASSERT_LE(value, 6.00001f);
      sum += value;
    }
    EXPECT_NEAR(sum / values.size(), 2.0, 0.05);
  }
}

}  // namespace
