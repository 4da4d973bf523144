#include "plugin/DSP/Transform.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "Controller/Param.h"
#include "tests/Support/AllocationCounter.h"
#include "tests/Support/Noise.h"
#include "tests/plugin/DSP/EngineUnderTest.h"
#include "tests/plugin/DSP/Signals.h"

namespace {

using Tarvo = DSP::Tarvo::Tarvo;

std::vector<std::vector<float>> makeNoise(std::size_t frames) {
  return {noise(frames, 1), noise(frames, 2)};
}

/// Hosts store the index, so the list only ever grows at its end.
TEST(TransformTest, OffersTheHostParametersInTheirOrder) {
  const char* const names[] = {"Tarvo: Input Gain",
                               "Tarvo: Output Gain",
                               "Tarvo: Mechanical Noise",
                               "Tarvo: Wear",
                               "Tarvo: Electrical Noise",
                               "Tarvo: Dust Gain",
                               "Tarvo: Dust Amount",
                               "Tarvo: Scratch Gain",
                               "Tarvo: Scratch Amount",
                               "Tarvo: Warp Amount",
                               "Tarvo: Channels",
                               "Tarvo: Warp Model",
                               "Tarvo: Year",
                               "Tarvo: RPM",
                               "Tarvo: Warp Enable",
                               "Tarvo: Spin Down",
                               "Tarvo: Restart Mode",
                               "Tarvo: Bypass"};
  EngineUnderTest test;
  const auto& entries = test.engine->GetParamSet()->GetEntries();
  ASSERT_EQ(entries.size(), std::size(names));
  for (std::size_t i = 0; i < std::size(names); ++i) EXPECT_STREQ(entries[i].hostName.CStr(), names[i]);
}

TEST(TransformTest, BypassedOutputIsTheInputLateByTheLatency) {
  for (const std::uint32_t blockSize : {1u, 100u, 441u, 8192u}) {
    EngineUnderTest test;
    DSP::DSPSet& set = *test.engine->GetDSPSet();
    set.GetTarvo().SetFloatParamValue(DSP::kUIThread, Tarvo::kWearPercent, 80);
    set.GetGain().SetFloatParamValue(DSP::kUIThread, DSP::Gain::Gain::kInputLocked, 6);
    auto audio = makeNoise(4096);
    test.Render(audio, blockSize);
    set.GetGlobal().GetBoolController("Bypass")->SetValue(true);

    const auto input = makeNoise(40000);
    audio = input;
    test.Render(audio, blockSize);
    const std::uint32_t delay = set.GetTarvo().GetSystemDelay(DSP::kProcessingThread);
    EXPECT_EQ(delay, 336u);
    const std::size_t faded = 9000;  // The gain's fade is the longer one: 0.2 s.
    for (int c = 0; c < 2; ++c) {
      EXPECT_EQ(
          std::memcmp(&audio[c][faded + delay], &input[c][faded], (input[c].size() - faded - delay) * 4), 0)
          << "blocks of " << blockSize;
    }
  }
}

/// A host that renders faster than real time leaves the user interface no turn in between.
TEST(TransformTest, AutomatedBypassTakesEffectInTheSameBlock) {
  EngineUnderTest test;
  DSP::DSPSet& set = *test.engine->GetDSPSet();
  set.GetTarvo().SetFloatParamValue(DSP::kUIThread, Tarvo::kWearPercent, 100);
  const auto automate = [&](bool bypass) {
    test.processing = true;
    set.GetGlobal().SetBoolParamValue(DSP::kProcessingThread, DSP::Tarvo::Global::kBypass, bypass);
    test.processing = false;
  };
  const auto peakAfterFade = [&] {
    std::vector<std::vector<float>> audio(2, std::vector<float>(20000, 0.5f));
    for (auto& channel : audio) {
      for (std::size_t i = 0; i < channel.size(); ++i) channel[i] *= i / 50 % 2 ? 1.0f : -1.0f;
    }
    test.Render(audio, 512);
    return *std::max_element(audio[0].begin() + 12000, audio[0].end());
  };
  EXPECT_LT(peakAfterFade(), 0.2f);
  automate(true);
  EXPECT_EQ(peakAfterFade(), 0.5f);
  automate(false);
  EXPECT_LT(peakAfterFade(), 0.2f);
}

/// The user interface shows what was automated when that is over already.
TEST(TransformTest, ShowingAnAutomatedBypassDoesNotBringItBack) {
  EngineUnderTest test;
  DSP::DSPSet& set = *test.engine->GetDSPSet();
  const auto automate = [&](bool bypass) {
    test.processing = true;
    set.GetGlobal().SetBoolParamValue(DSP::kProcessingThread, DSP::Tarvo::Global::kBypass, bypass);
    test.processing = false;
  };
  const auto isActive = [&] { return set.GetTarvo().IsActive(DSP::kProcessingThread); };
  auto audio = makeNoise(512);
  automate(true);
  test.processing = true;  // The host renders on, so what the user interface posts waits for a block.
  set.UpdateParamsFromDSP();
  test.processing = false;
  automate(false);
  test.Render(audio, 512);
  EXPECT_TRUE(isActive());

  // A user who turns off what still shows off means it.
  automate(true);
  EXPECT_FALSE(isActive());
  set.GetGlobal().GetBoolController("Bypass")->SetValue(false);
  test.Render(audio, 512);
  EXPECT_TRUE(isActive());
}

TEST(TransformTest, BypassKeepsTheLevelWhenTheGainsBalance) {
  constexpr std::size_t kSecond = 44100;
  for (const float gain : {12.0f, -12.0f, 20.0f, -20.0f}) {
    EngineUnderTest test;
    DSP::DSPSet& set = *test.engine->GetDSPSet();
    set.GetGain().SetFloatParamValue(DSP::kUIThread, DSP::Gain::Gain::kInputLocked, gain);
    set.GetGain().SetFloatParamValue(DSP::kUIThread, DSP::Gain::Gain::kOutputLocked, -gain);
    const auto play = [&] {
      std::vector<std::vector<float>> audio(2, sine(kSecond, 441, 0.05, kSecond));
      test.Render(audio, 512);
      return audio[0];
    };
    play();
    for (const bool bypass : {true, false}) {
      set.GetGlobal().GetBoolController("Bypass")->SetValue(bypass);
      const Samples output = play();
      double lowest = 0, highest = 0;
      for (std::size_t period = 0; period + 100 < output.size(); period += 100) {
        const double level = decibels(*std::max_element(&output[period], &output[period + 100]) / 0.05);
        lowest = std::min(lowest, level);
        highest = std::max(highest, level);
      }
      EXPECT_LT(highest, 0.25) << "input at " << gain << " dB, bypass " << bypass;
      EXPECT_GT(lowest, -0.25) << "input at " << gain << " dB, bypass " << bypass;
    }
  }
}

TEST(TransformTest, ParametersOfTheUserInterfaceSurviveARebuild) {
  EngineUnderTest test;
  DSP::DSPSet& set = *test.engine->GetDSPSet();
  const auto year = [&] {
    return boost::any_cast<Controller::EnumParam*>(set.valueForKeyPath("Tarvo.Year"));
  };
  Controller::EnumParam* before = year();
  test.engine->SetAudioFormat(DSP::ChannelConfig::Mono, 96000);
  ASSERT_EQ(year(), before);
  before->SetValue(2);
  EXPECT_EQ(set.GetTarvo().GetEnumParamValue(DSP::kProcessingThread, Tarvo::kYear), 2u);
  EXPECT_EQ(test.engine->GetParamSet()->GetEntries().size(), 18u);
}

/// One sample that is no number must not silence the effect until somebody reloads it.
TEST(TransformTest, PlaysOnAfterDamagedAudio) {
  for (const float damage : {std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity(),
                             std::numeric_limits<float>::max()}) {
    EngineUnderTest test;
    auto audio = makeNoise(44100);
    audio[0][5000] = damage;
    test.Render(audio, 512);
    for (const auto& channel : audio) {
      EXPECT_TRUE(std::all_of(channel.begin(), channel.end(), [](float x) { return std::isfinite(x); }));
      EXPECT_GT(*std::max_element(channel.end() - 4410, channel.end()), 0.1f) << damage;
    }
  }
}

TEST(TransformTest, SteadyProcessingAllocatesNothing) {
  EngineUnderTest test(48000);
  DSP::DSPSet& set = *test.engine->GetDSPSet();
  for (const auto index :
       {Tarvo::kMechanicalNoiseGain, Tarvo::kElectricalNoiseGain, Tarvo::kDustGain, Tarvo::kScratchGain}) {
    set.GetTarvo().SetFloatParamValue(DSP::kUIThread, index, 0);
  }
  for (const auto index :
       {Tarvo::kWearPercent, Tarvo::kDustPercent, Tarvo::kScratchPercent, Tarvo::kWarpPercent}) {
    set.GetTarvo().SetFloatParamValue(DSP::kUIThread, index, 100);
  }
  auto audio = makeNoise(512);
  test.Render(audio, 512);
  float* channels[] = {audio[0].data(), audio[1].data()};
  AllocationCounter counter;
  for (int block = 0; block < 500; ++block) test.Process(512, channels);
  EXPECT_EQ(counter.Count(), 0u);
}

/// A block of the earlier product generation: header, then the payload with its section headers.
std::vector<std::uint8_t> makeTaggedBlock() {
  std::vector<std::uint8_t> block;
  const auto add = [&](auto value) {
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(&value);
    block.insert(block.end(), bytes, bytes + sizeof value);
  };
  for (const std::uint32_t word : {EngineUnderTest::kProductId, 2u, 0u, 7u, 7u}) add(word);
  add(std::uint8_t(1));                                           // Level meter on
  add(std::uint8_t(0));                                           // Peak hold off
  for (const std::uint32_t value : {1u, 1u, 2u, 0u}) add(value);  // Type, RMS time, hold time, readout
  add(7u), add(-6.0f);                                            // Input gain
  add(7u), add(3.0f);                                             // Output gain
  add(7u);
  for (const float value : {-20.0f, 40.0f, -10.0f, -5.0f, 30.0f, 5.0f, 60.0f, 70.0f}) add(value);
  add(std::uint8_t(1));                                       // Mono
  for (const std::uint32_t value : {3u, 1u, 2u}) add(value);  // Warp model, year, speed
  return block;
}

TEST(TransformTest, ImportsTheSettingsOfTheEarlierGeneration) {
  EngineUnderTest test;
  DSP::DSPSet& set = *test.engine->GetDSPSet();
  const auto block = makeTaggedBlock();
  ASSERT_EQ(block.size(), 103u);
  const auto import = [&](std::vector<std::uint8_t> bytes) {
    return test.engine->importTaggedParameterBlock(static_cast<std::uint32_t>(bytes.size()), bytes.data());
  };
  const auto year = [&] { return set.GetTarvo().GetEnumParamValueByID(DSP::kUIThread, "Year"); };

  for (std::size_t size = 0; size < block.size(); ++size) {
    EXPECT_FALSE(import({block.begin(), block.begin() + size})) << size;
  }
  auto foreign = block, newer = block;
  foreign[0] ^= 1;
  newer[4] = 3;
  EXPECT_FALSE(import(foreign));
  EXPECT_FALSE(import(newer));
  EXPECT_EQ(year(), 5u);

  ASSERT_TRUE(import(block));
  EXPECT_EQ(year(), 1u);
  EXPECT_EQ(set.GetTarvo().GetFloatParamValueByID(DSP::kUIThread, "Mechanical Noise Gain"), -20);
  EXPECT_EQ(set.GetTarvo().GetFloatParamValueByID(DSP::kUIThread, "Warp Percent"), 70);
  EXPECT_TRUE(set.GetTarvo().GetBoolParamValueByID(DSP::kUIThread, "Mix to Mono"));
  EXPECT_EQ(set.GetTarvo().GetEnumParamValueByID(DSP::kUIThread, "RPM Type"), 2u);
  EXPECT_EQ(set.GetGain().GetFloatParamValueByID(DSP::kUIThread, "Gain Output Locked"), 3);
  EXPECT_FALSE(set.GetInputLevel().GetBoolParamValueByID(DSP::kUIThread, "Enable RMS"));
  EXPECT_FALSE(set.GetInputLevel().GetBoolParamValueByID(DSP::kUIThread, "Show Peak Hold"));
  EXPECT_EQ(set.GetInputLevel().GetEnumParamValueByID(DSP::kUIThread, "Peak Hold Time"), 2u);
}

}  // namespace
