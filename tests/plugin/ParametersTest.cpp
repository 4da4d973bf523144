#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "tests/plugin/TestEngine.h"
#include "tests/plugin/TestInstance.h"

namespace {

using Notices = std::vector<std::string>;

constexpr uint32_t kSpeed = 0, kLevel = 1, kLate = 2;  // automatable indexes of the test engine

TEST(Parameters, BothSidesAgreeWithAndWithoutAudio) {
  TestInstance instance;
  instance.call(kPluginActivate, 1);
  PluginCountRecord count{};
  instance.call(kPluginGetAutomatableParamCount, 1, &count);
  ASSERT_EQ(count.count, 18u);
  std::vector<PluginAutomatableParamInfo> infos(count.count);
  PluginAutomatableParamInfoRequest request{count.count, infos.data()};
  instance.call(kPluginGetAutomatableParamInfo, 1, &request);

  for (bool audio : {false, true}) {
    for (uint32_t side : {0u, 1u}) {
      std::vector<float> expected;
      for (uint32_t i = 0; i < count.count; ++i) {
        const float now = instance.get(side, i);
        expected.push_back(now == infos[i].maximum ? infos[i].minimum : infos[i].maximum);
        instance.set(side, i, expected.back());
        if (audio) instance.processSilence();
      }
      for (int turn = 0; turn < 3; ++turn) {
        if (audio) instance.processSilence();
        TestInstance::pump(0.1);
      }
      for (uint32_t i = 0; i < count.count; ++i) {
        SCOPED_TRACE(std::string(infos[i].name) + (audio ? ", with audio" : ", without audio") +
                     ", written on side " + std::to_string(side));
        EXPECT_EQ(instance.get(0, i), expected[i]);
        EXPECT_EQ(instance.get(1, i), expected[i]);
      }
    }
  }
  // What the host writes is not reported back to it.
  for (const std::string& notice : instance.notices) EXPECT_TRUE(notice.starts_with("latency")) << notice;
}

TEST(Parameters, AValueWrittenBackBeforeItsAutomationIsShownCounts) {
  TestEngineScope engine;
  TestInstance instance;
  const float shown = instance.get(1, kLevel);
  instance.set(0, kLevel, 0.125f);
  instance.set(1, kLevel, shown);
  EXPECT_EQ(instance.get(0, kLevel), shown);
}

TEST(Parameters, HostValuesAreConvertedAndLimited) {
  TestEngineScope engine;
  TestInstance instance;
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  struct {
    uint32_t index;
    float written, expected;
  } const cases[] = {
      {kLate, 0.5f, 1},           {kLate, 0.49f, 0},       {kLate, -3, 0},         {kSpeed, 1.49f, 1},
      {kSpeed, 1.5f, 2},          {kSpeed, 0.49f, 0},      {kSpeed, 1, 1},         {kSpeed, -1, 0},
      {kSpeed, 1e30f, 2},         {kSpeed, -1e30f, 0},     {kLevel, 0.25f, 0.25f}, {kLevel, 7, 1},
      {kLevel, std::nanf(""), 1}, {kLevel, -kInfinity, 1}, {kSpeed, kInfinity, 0}};
  for (uint32_t side : {0u, 1u}) {
    for (const auto& c : cases) {
      instance.set(side, c.index, c.written);
      EXPECT_EQ(instance.get(side, c.index), c.expected) << c.written << " for " << c.index << " on " << side;
    }
  }
  PluginValueRecord beyond{3, 5};
  for (uint32_t operation : {10u, 11u}) EXPECT_EQ(instance.call(operation, 1, &beyond), 6u);
  beyond.index = 4;
  for (uint32_t operation : {14u, 15u}) EXPECT_EQ(instance.call(operation, 1, &beyond), 6u);
  EXPECT_EQ(beyond.value, 5);
}

TEST(Parameters, AreDescribedForBothViews) {
  TestEngineScope engine;
  TestInstance instance;
  std::vector<PluginAutomatableParamInfo> infos(4);
  std::memset(infos.data(), 'x', infos.size() * sizeof infos[0]);
  PluginAutomatableParamInfoRequest request{4, infos.data()};
  EXPECT_EQ(instance.call(kPluginGetAutomatableParamInfo, 1, &request), 6u);
  EXPECT_EQ(infos[0].name[0], 'x');
  request.count = 3;
  EXPECT_EQ(instance.call(kPluginGetAutomatableParamInfo, 1, &request), 0u);
  EXPECT_STREQ(infos[0].name, "Test: Speed");
  EXPECT_STREQ(infos[0].valueNames, "33\t45\t78");
  EXPECT_EQ(infos[0].kind, 2u);
  EXPECT_EQ(infos[0].maximum, 2);
  EXPECT_EQ(infos[0].reserved0[0], 'x');
  EXPECT_STREQ(infos[1].units, "dB");
  EXPECT_STREQ(infos[1].valueNames, "");
  EXPECT_EQ(infos[1].automatable, 1u);
  EXPECT_EQ(infos[1].minimum, 0);
  EXPECT_EQ(infos[1].defaultValue, 0.5f);
  EXPECT_EQ(infos[1].presetCategory, 25u);
  EXPECT_EQ(infos[2].kind, 1u);
  EXPECT_EQ(infos[2].maximum, 1);

  std::vector<PluginElementParamInfo> all(4);
  std::memset(all.data(), 'x', all.size() * sizeof all[0]);
  PluginElementParamInfoRequest elementRequest{4, all.data()};
  EXPECT_EQ(instance.call(kPluginGetElementParamInfo, 1, &elementRequest), 0u);
  struct {
    const char* name;
    uint32_t automatable, index, serialization;
  } const expected[] = {{"Test Late", 1, kLate, 0},
                        {"Test Level", 1, kLevel, 0},
                        {"Test Memory", 0, 0x78787878, 1},
                        {"Test Speed", 1, kSpeed, 0}};
  for (size_t i = 0; i < all.size(); ++i) {
    EXPECT_STREQ(all[i].name, expected[i].name);
    EXPECT_EQ(all[i].automatable, expected[i].automatable);
    EXPECT_EQ(all[i].automatable2, expected[i].automatable);
    EXPECT_EQ(all[i].automatableIndex, expected[i].index);
    EXPECT_EQ(all[i].serialization, expected[i].serialization);
  }
  EXPECT_EQ(all[2].minimum, -10);
  EXPECT_EQ(all[2].defaultValue, 1);
}

TEST(Parameters, OnlyEditsOfAutomatableOnesAreReported) {
  TestEngineScope engine;
  TestInstance instance;
  const auto element = instance.plugin().GetDSPSet().FindElement("Test");
  element->SetParamValueByID(DSP::kUIThread, "Speed", 2u);
  element->SetParamValueByID(DSP::kUIThread, "Speed", 2u);
  element->SetParamValueByID(DSP::kUIThread, "Memory", 3.0f);
  instance.set(1, kLevel, 0.25f);
  EXPECT_EQ(instance.notices, Notices{"automation 1 0 2"});
}

TEST(Parameters, TaggedBlocksOfOtherVersionsAndProductsAreRefused) {
  TestInstance instance;
  struct Header {
    uint32_t product, version, unused;
  };
  struct {
    Header header;
    uint32_t size;
  } const cases[] = {{{94120741, 3, 0}, 12}, {{94120740, 2, 0}, 12}, {{94120741, 2, 0}, 11}, {{}, 0}};
  for (const auto& c : cases) {
    PluginTaggedBlockRecord record{0, c.size, reinterpret_cast<const uint8_t*>(&c.header)};
    EXPECT_EQ(instance.call(kPluginImportTaggedBlock, 1, &record), 0u);
    EXPECT_EQ(record.refused, 1);
  }
  PluginTaggedBlockRecord missing{0, 100, nullptr};
  instance.call(kPluginImportTaggedBlock, 1, &missing);
  EXPECT_EQ(missing.refused, 1);
}

}  // namespace
