#include "plugin/DSP/GainElement.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

#include "tests/Support/TestElementHost.h"

namespace {

using DSP::Gain::Gain;

constexpr value_range<float> kRange = {-30, 20};

struct GainTest : testing::Test {
  explicit GainTest(DSP::ChannelConfig config = DSP::ChannelConfig::Stereo)
      : gain(&host, config, String(), kRange, Gain::InputStage, {.crossfadeTime = 0.2f}, 48000) {}

  /// What a stretch of ones becomes, for each channel.
  std::vector<std::vector<float>> process(std::uint32_t frames) {
    std::vector<std::vector<float>> ones(gain.GetChannelCount(), std::vector<float>(frames, 1.0f));
    std::vector<float*> channels;
    for (auto& channel : ones) channels.push_back(channel.data());
    gain.Process(frames, channels.data());
    return ones;
  }

  TestElementHost host;
  Gain gain;
};

struct SurroundGainTest : GainTest {
  SurroundGainTest() : GainTest(DSP::ChannelConfig::Surround51) {}
};

double linear(double decibels) {
  return std::pow(10, decibels / 20);
}

TEST_F(GainTest, GlidesAlongARaisedCosineAndStaysThere) {
  EXPECT_EQ(process(64)[0][63], 1.0f);
  gain.SetFloatParamValue(DSP::kUIThread, Gain::kInputLocked, 6);
  const auto left = process(64)[0];
  for (int i = 0; i < 32; ++i) {
    const double share = 0.5 - 0.5 * std::cos(std::numbers::pi * (i + 0.5) / 32);
    EXPECT_NEAR(left[i], 1 + share * (linear(6) - 1), 1e-5) << i;
  }
  for (int i = 32; i < 64; ++i) EXPECT_NEAR(left[i], linear(6), 1e-6);
}

TEST_F(GainTest, AShortPieceEndsAtNineTenthsOfTheChange) {
  process(64);
  gain.SetFloatParamValue(DSP::kUIThread, Gain::kInputLocked, 6);
  EXPECT_NEAR(process(10)[0][9], 1 + 0.9 * (linear(6) - 1), 1e-5);
  EXPECT_NEAR(process(10)[0][0], linear(6), 1e-6);
}

TEST_F(GainTest, LocksDecideWhichGainsCount) {
  gain.SetFloatParamValue(DSP::kUIThread, Gain::kInputLocked, 6);
  gain.SetFloatParamValue(DSP::kUIThread, Gain::kInputLockedOffset, -12);
  gain.SetFloatParamValue(DSP::kUIThread, Gain::kInputLeft, 3);
  gain.SetFloatParamValue(DSP::kUIThread, Gain::kInputRight, 9);
  auto audio = process(8);
  EXPECT_NEAR(audio[0][7], linear(6), 1e-5);
  EXPECT_NEAR(audio[1][7], linear(-6), 1e-5);
  gain.SetBoolParamValue(DSP::kUIThread, Gain::kInputLock, false);
  audio = process(64);
  EXPECT_NEAR(audio[0][63], linear(3), 1e-5);
  EXPECT_NEAR(audio[1][63], linear(9), 1e-5);

  gain.SetStage(Gain::OutputStage);
  EXPECT_EQ(process(64)[0][63], 1.0f);  // The other side has gains of its own.
}

TEST_F(SurroundGainTest, LeavesOtherLayoutsAlone) {
  gain.SetFloatParamValue(DSP::kUIThread, Gain::kInputLocked, 6);
  for (const auto& channel : process(64)) EXPECT_EQ(channel, std::vector<float>(64, 1.0f));
}

/// Both stages of a block fade for the whole time, each by itself.
TEST_F(GainTest, BothStagesFadeSmoothlyWhenBypassed) {
  gain.SetBypassCrossfadeEnabled(true);
  gain.SetFloatParamValue(DSP::kUIThread, Gain::kInputLocked, 20);
  gain.SetFloatParamValue(DSP::kUIThread, Gain::kOutputLocked, -20);
  std::vector<float> input, output;
  for (int block = 0; block < 200; ++block) {
    if (block == 20) gain.SetBoolParamValue(DSP::kUIThread, Gain::kBypass, true);
    for (auto [stage, samples] :
         {std::pair(Gain::InputStage, &input), std::pair(Gain::OutputStage, &output)}) {
      gain.SetStage(stage);
      const auto left = process(100)[0];
      samples->insert(samples->end(), left.begin(), left.end());
    }
  }
  EXPECT_TRUE(gain.IsFullyBypassed());  // also as the stage that nobody runs
  EXPECT_FALSE(gain.IsInBypassTransition());
  const int fadeFrames = 9600;
  for (const auto& [samples, from] : {std::pair(&input, 10.0), std::pair(&output, 0.1)}) {
    EXPECT_NEAR((*samples)[2000 + fadeFrames / 2], (from + 1) / 2, 0.01);
    EXPECT_EQ((*samples)[2000 + fadeFrames], 1.0f);
    const double steepest = std::abs(from - 1) * std::numbers::pi / 2 / fadeFrames;
    for (std::size_t i = 101; i < samples->size(); ++i) {
      ASSERT_LE(std::abs((*samples)[i] - (*samples)[i - 1]), 1.01 * steepest + 1e-6) << i;
    }
  }
}

}  // namespace
