#include "DSP/Toolkit/Levels.h"

#include <gtest/gtest.h>

namespace {

TEST(Levels, Decibels) {
  EXPECT_EQ(DSP::LinearToDecibels(1), 0);
  EXPECT_NEAR(DSP::LinearToDecibels(0.5f), -6.0206, 1e-4);
  for (float silent : {0.0f, 1e-21f, -3.0f}) EXPECT_EQ(DSP::LinearToDecibels(silent), -400);
  EXPECT_NEAR(DSP::DecibelsToLinear(-6.0206f), 0.5, 1e-6);
  EXPECT_NEAR(DSP::DecibelsToLinear(-400) / 1e-20, 1, 1e-4);
}

TEST(Levels, OnePoleCoefficient) {
  EXPECT_EQ(DSP::OnePoleCoefficient(0, 48000), 1);
  EXPECT_NEAR(DSP::OnePoleCoefficient(0.001f, 1000), 0.63212, 1e-5);
}

TEST(Levels, FindMaxIndex) {
  const float data[] = {1, 3, 3, 2};
  EXPECT_EQ(DSP::FindMaxIndex(data, 0, 3), 1u);
  EXPECT_EQ(DSP::FindMaxIndex(data, 2, 2), 2u);
  EXPECT_EQ(DSP::FindMaxIndex(data, 3, 1), 3u);
}

}  // namespace
