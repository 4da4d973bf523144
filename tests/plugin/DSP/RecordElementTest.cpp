#include "plugin/DSP/RecordElement.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>

#include "qBBase/Util/ResourceManager.h"
#include "tests/Support/AllocationCounter.h"
#include "tests/Support/TestElementHost.h"
#include "tests/plugin/DSP/Signals.h"

namespace DSP::Tarvo {
namespace {

class RecordElement : public testing::Test {
 protected:
  static constexpr double kRate = 44100;

  RecordElement() {
    ResourceManager::Instance().SetOverrideFolder(String(TARVO_SOURCE_DIR "/resources/"));
    std::srand(7);
  }

  /// Plays a signal through a new element of the given layout. `prepare` sets its parameters.
  template <typename Prepare>
  std::vector<Samples> play(ChannelConfig config, const Samples& input, std::uint32_t blockSize,
                            Prepare prepare) {
    m_element = std::make_unique<Tarvo>(&m_host, kRate, config);
    m_host.ReserveMemory(m_element->GetTotalScratchMemorySize());
    m_host.processing = true;
    prepare(*m_element);
    m_element->ResetDSP();
    std::size_t allocated = 0;
    auto output =
        render(input, GetChannelCount(config), blockSize, [&](std::uint32_t frames, float** channels) {
          const AllocationCounter allocations;
          m_element->Process(frames, channels);
          allocated += allocations.Count();
        });
    m_host.processing = false;
    EXPECT_EQ(allocated, 0u);
    EXPECT_EQ(m_host.GetMemoryInUse(), 0u);
    return output;
  }

  static void set(Tarvo& element, Tarvo::Param param, float value) {
    element.SetFloatParamValue(kProcessingThread, param, value);
  }
  static void set(Tarvo& element, Tarvo::Param param, bool value) {
    element.SetBoolParamValue(kProcessingThread, param, value);
  }
  static void set(Tarvo& element, Tarvo::Param param, unsigned int value) {
    element.SetEnumParamValue(kProcessingThread, param, value);
  }

  TestElementHost m_host;
  std::unique_ptr<Tarvo> m_element;
};

TEST_F(RecordElement, HasItsParameters) {
  struct Case {
    const char* id;
    ParamValue value;
    const char* units;
  };
  const Case cases[] = {
      {"Mechanical Noise Gain", -30.0f, "dB"},
      {"Wear Percent", 0.0f, "%"},
      {"Electrical Noise Gain", -30.0f, "dB"},
      {"Dust Gain", -30.0f, "dB"},
      {"Dust Percent", 0.0f, "%"},
      {"Scratch Gain", -60.0f, "dB"},
      {"Scratch Percent", 0.0f, "%"},
      {"Warp Percent", 0.0f, "%"},
      {"Mix to Mono", false, ""},
      {"Enable Warp", true, ""},
      {"Year", 5u, ""},
      {"RPM Type", 0u, ""},
      {"Warp Model", 0u, ""},
      {"Stop Enable", false, ""},
      {"Restart Mode", 1u, ""},
      {"Bypass", false, ""},
  };
  const Tarvo element(&m_host, kRate, ChannelConfig::Stereo);
  ASSERT_EQ(element.GetParamCount(), std::size(cases));
  for (std::uint32_t i = 0; i < std::size(cases); ++i) {
    EXPECT_EQ(element.GetParamIDForIndex(i), String(cases[i].id));
    EXPECT_EQ(element.GetParamValueByID(kUIThread, cases[i].id), cases[i].value) << cases[i].id;
    EXPECT_EQ(element.GetParamInfo(cases[i].id).GetUnits(), String(cases[i].units)) << cases[i].id;
    EXPECT_EQ(element.GetParamInfo(cases[i].id).GetFlag(), String(cases[i].units) == "dB") << cases[i].id;
  }
}

TEST_F(RecordElement, ReportsTheDelayThatItHas) {
  Tarvo element(&m_host, kRate, ChannelConfig::Stereo);
  EXPECT_EQ(element.GetMaxSystemDelay(), 336u);
  EXPECT_EQ(element.GetSystemDelay(kProcessingThread), 336u);
  m_host.processing = true;
  const int notices = m_host.delayNotices;
  set(element, Tarvo::kBypass, true);
  EXPECT_EQ(m_host.delayNotices, notices + 1);
  EXPECT_EQ(element.GetSystemDelay(kProcessingThread), 0u);
  element.SetBypassCrossfadeEnabled(true);
  EXPECT_EQ(element.GetSystemDelay(kProcessingThread), 336u);
  set(element, Tarvo::kEnableWarp, false);
  EXPECT_EQ(m_host.delayNotices, notices + 2);
  EXPECT_EQ(element.GetSystemDelay(kProcessingThread), 0u);
}

TEST_F(RecordElement, LeavesANewRecordAsItIs) {
  const Samples input = sine(kRate, 1000, 0.5, 30000);
  const auto output = play(ChannelConfig::Stereo, input, 512, [](Tarvo&) {});
  const auto before = partial(input, 10000, 30000, kRate, 1000);
  const auto after = partial(output[1], 10000, 30000, kRate, 1000);
  EXPECT_NEAR(std::abs(after / before), 1, 0.01);
  // The filters at 25 kHz add less than a sample each to the latency.
  const double delay = std::remainder(-std::arg(after / before) - 2 * std::numbers::pi * 1000 * 336 / kRate,
                                      2 * std::numbers::pi);
  EXPECT_NEAR(delay * kRate / (2 * std::numbers::pi * 1000), 1, 1);
}

TEST_F(RecordElement, SoundsAlikeInBlocksOfAnySize) {
  const Samples input = sine(kRate, 440, 0.5, 6 * 44100);
  const auto everything = [](Tarvo& element) {
    set(element, Tarvo::kMechanicalNoiseGain, 0.0f);
    set(element, Tarvo::kElectricalNoiseGain, 0.0f);
    set(element, Tarvo::kDustGain, 6.0f);
    set(element, Tarvo::kScratchGain, 6.0f);
    set(element, Tarvo::kWearPercent, 50.0f);
    set(element, Tarvo::kWarpPercent, 100.0f);
    set(element, Tarvo::kYear, 1u);
    set(element, Tarvo::kRpmType, 2u);
    std::srand(7);
    set(element, Tarvo::kDustPercent, 80.0f);
    set(element, Tarvo::kScratchPercent, 30.0f);
  };
  const auto playAll = [&](std::uint32_t blockSize) {
    std::srand(7);
    return play(ChannelConfig::Stereo, input, blockSize, everything);
  };
  const auto small = playAll(64), large = playAll(1000);
  for (int c = 0; c < 2; ++c) {
    for (std::size_t i = 1000; i < input.size(); ++i) ASSERT_NEAR(small[c][i], large[c][i], 2e-3) << i;
  }
  EXPECT_TRUE(m_element->GetDustLightState());
  EXPECT_FALSE(m_element->GetDustLightState());
  EXPECT_TRUE(m_element->GetScratchLightState());
}

TEST_F(RecordElement, MixesToMonoAndServesEveryLayout) {
  for (const ChannelConfig config : {ChannelConfig::Mono, ChannelConfig::Stereo, ChannelConfig::Surround51}) {
    const auto output = play(config, sine(kRate, 300, 0.3, 20000), 777, [](Tarvo& element) {
      set(element, Tarvo::kMixToMono, true);
      set(element, Tarvo::kMechanicalNoiseGain, 10.0f);
    });
    EXPECT_NEAR(std::abs(partial(output[0], 8000, 20000, kRate, 300)), 0.3, 0.01);
    for (const Samples& channel : output) EXPECT_EQ(channel, output[0]);
  }
}

TEST_F(RecordElement, TurnsWithNoiseFromBothSides) {
  const auto output = play(ChannelConfig::Stereo, Samples(20000), 777,
                           [](Tarvo& element) { set(element, Tarvo::kMechanicalNoiseGain, 10.0f); });
  double left = 0, difference = 0;
  for (std::size_t i = 0; i < output[0].size(); ++i) {
    left += std::pow(output[0][i], 2);
    difference += std::pow(output[0][i] - output[1][i], 2);
  }
  EXPECT_GT(difference, 0.1 * left);
}

/// A faster record has shorter revolutions, in which some places no longer exist.
TEST_F(RecordElement, KeepsItsScratchesAtAnotherSpeed) {
  for (int record = 0; record < 10; ++record) {
    const auto revolution = static_cast<std::size_t>(kRate * 60 / 78) + 1;
    play(ChannelConfig::Mono, Samples(revolution), 512, [](Tarvo& element) {
      set(element, Tarvo::kScratchPercent, 10.0f);
      set(element, Tarvo::kRpmType, 2u);
    });
    EXPECT_TRUE(m_element->GetScratchLightState()) << record;
  }
}

/// As after loading a project: only what changes in the middle of the sound fades.
TEST_F(RecordElement, HasItsSettingsFromTheFirstFrameOn) {
  Samples outputs[2];
  for (const bool reset : {false, true}) {
    Tarvo element(&m_host, kRate, ChannelConfig::Stereo);
    m_host.ReserveMemory(element.GetTotalScratchMemorySize());
    m_host.processing = true;
    set(element, Tarvo::kEnableWarp, false);
    set(element, Tarvo::kMixToMono, true);
    set(element, Tarvo::kWearPercent, 100.0f);
    if (reset) element.ResetBlockSplitters();
    Samples left = sine(kRate, 500, 0.9, 441), right(left.size());
    float* channels[] = {left.data(), right.data()};
    element.Process(441, channels);
    m_host.processing = false;
    EXPECT_EQ(left, right);
    EXPECT_LT(*std::max_element(left.begin(), left.end()), 0.2f);
    outputs[reset] = left;
  }
  EXPECT_EQ(outputs[0], outputs[1]);
}

TEST_F(RecordElement, SwitchesToMonoWithoutAClick) {
  play(ChannelConfig::Stereo, Samples(441), 441, [](Tarvo&) {});
  m_host.processing = true;
  Samples left = sine(kRate, 100, 0.5, 22050), right(left.size());
  for (std::size_t start = 0; start < left.size(); start += 441) {
    // Both ways, each near the top of the sine.
    if (start == 10143 || start == 16317) set(*m_element, Tarvo::kMixToMono, start == 10143);
    float* channels[] = {left.data() + start, right.data() + start};
    m_element->Process(441, channels);
  }
  EXPECT_GT(*std::max_element(right.begin() + 11500, right.begin() + 16000), 0.249f);
  EXPECT_EQ(right.back(), 0);
  const double steepest = 0.5 * 2 * std::numbers::pi * 100 / kRate;
  for (std::size_t i = 1; i < left.size(); ++i) {
    ASSERT_LT(std::abs(left[i] - left[i - 1]), steepest * 1.1) << i;
    ASSERT_LT(std::abs(right[i] - right[i - 1]), steepest * 1.1) << i;
  }
}

TEST_F(RecordElement, TurnsOtherwiseWithoutAClick) {
  play(ChannelConfig::Mono, Samples(441), 441, [](Tarvo&) {});
  m_host.processing = true;
  const std::function<void()> changes[] = {
      [&] { set(*m_element, Tarvo::kWarpPercent, 100.0f); },
      [&] { set(*m_element, Tarvo::kWarpModel, 1u); },
      [&] { set(*m_element, Tarvo::kRpmType, 2u); },
      [&] { set(*m_element, Tarvo::kEnableWarp, false); },
      [&] { set(*m_element, Tarvo::kEnableWarp, true); },
      [&] {
        set(*m_element, Tarvo::kEnableWarp, false);
        set(*m_element, Tarvo::kEnableWarp, true);
      },
      [&] { set(*m_element, Tarvo::kWarpPercent, 0.0f); },
  };
  constexpr std::size_t kBlocks = 31, kFrames = 441;  // between two changes
  Samples output = sine(kRate, 100, 0.5, (std::size(changes) + 1) * kBlocks * kFrames);
  for (std::size_t block = 0; block * kFrames < output.size(); ++block) {
    if (block > 0 && block % kBlocks == 0) changes[block / kBlocks - 1]();
    float* channel = output.data() + block * kFrames;
    m_element->Process(kFrames, &channel);
  }
  const double steepest = 0.5 * 2 * std::numbers::pi * 100 / kRate;
  for (std::size_t i = 1; i < output.size(); ++i) {
    ASSERT_LT(std::abs(output[i] - output[i - 1]), steepest * 1.5) << i;
  }
  EXPECT_NEAR(*std::max_element(output.end() - 441, output.end()), 0.5, 0.01);
}

TEST_F(RecordElement, StopsAndStartsTheTurntable) {
  const Samples input = sine(kRate, 440, 0.5, 44100);
  play(ChannelConfig::Mono, input, 441, [](Tarvo&) {});
  const auto playOn = [&](double seconds) {
    return render(sine(kRate, 440, 0.5, static_cast<std::size_t>(seconds * kRate)), 1, 441,
                  [&](std::uint32_t frames, float** channels) { m_element->Process(frames, channels); })[0];
  };
  m_host.processing = true;
  set(*m_element, Tarvo::kStopEnable, true);
  const Samples stopping = playOn(5);
  EXPECT_GT(*std::max_element(stopping.begin(), stopping.begin() + 44100), 0.45f);
  EXPECT_EQ(Samples(stopping.end() - 44100 + 500, stopping.end()), Samples(44100 - 500));
  m_element->ResetDSP();
  EXPECT_EQ(playOn(0.1), Samples(4410));
  set(*m_element, Tarvo::kStopEnable, false);
  const Samples back = playOn(0.1);
  EXPECT_GT(*std::max_element(back.begin() + 441, back.end()), 0.45f);

  // A second press while the sound returns counts as well.
  set(*m_element, Tarvo::kStopEnable, true);
  playOn(4.5);
  set(*m_element, Tarvo::kStopEnable, false);
  playOn(0.005);
  set(*m_element, Tarvo::kStopEnable, true);
  playOn(4.5);
  EXPECT_EQ(playOn(0.1), Samples(4410));
}

}  // namespace
}  // namespace DSP::Tarvo
