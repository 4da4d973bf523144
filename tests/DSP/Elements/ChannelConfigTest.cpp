/*
 * Tests the lookups around channel layouts: channel counts and names in both directions, the
 * speaker behind each channel, and the mapping of channels between two layouts. Most cases are
 * tables of plain enum values, including some outside the valid ranges.
 */
#include "DSP/Elements/ChannelConfig.h"

#include <gtest/gtest.h>

#include "tests/Support/PrintString.h"

namespace {

using DSP::ChannelConfig;
using DSP::ChannelPosition;

TEST(ChannelConfig, CountsAndNames) {
  struct Case {
    int value;
    std::uint32_t count;
    const char* name;
  };
  // The values have a gap: -1, 33 and 39 name no layout and give no channels and a question mark,
  // though 34 to 38 are valid again.
  const Case cases[] = {
      {-1, 0, "?"},        {0, 1, "Mono"},      {1, 2, "Stereo"},   {2, 2, "Mid-Side"}, {8, 7, "7.0 SDDS"},
      {10, 8, "7.1 SDDS"}, {11, 3, "3->3"},     {32, 24, "24->24"}, {33, 0, "?"},       {34, 3, "LCR"},
      {35, 6, "5.1"},      {37, 6, "5.1 FILM"}, {38, 8, "7.1 DTS"}, {39, 0, "?"},
  };
  for (const Case& c : cases) {
    const auto config = static_cast<ChannelConfig>(c.value);
    EXPECT_EQ(DSP::GetChannelCount(config), c.count) << c.value;
    EXPECT_EQ(DSP::GetChannelConfigName(config), c.name) << c.value;
  }
  // Counts without a layout, 0 and 25, lead to 33, the value that has no channels.
  const std::pair<std::uint32_t, int> byCount[] = {{0, 33}, {1, 0},  {3, 3},   {4, 4},
                                                   {8, 9},  {9, 17}, {24, 32}, {25, 33}};
  for (const auto& [count, value] : byCount) {
    EXPECT_EQ(static_cast<int>(DSP::ChannelConfigFromChannelCount(count)), value) << count;
  }
}

TEST(ChannelConfig, ReadsNamesAndUnambiguousCounts) {
  // Case doesn't matter, but a leading space does. A number is taken only if it is unambiguous:
  // "2" could be Stereo or Mid-Side and gives nothing. "5.1" reads as 6, although 35 bears that
  // name too.
  const std::pair<const char*, int> cases[] = {{"STEREO", 1}, {"7.0 sdds", 8}, {"3->3", 11}, {"5.1", 6},
                                               {"1", 0},      {"12", 20},      {"2", -1},    {"7", -1},
                                               {"LCR", -1},   {" Mono", -1},   {"", -1}};
  for (const auto& [text, value] : cases) {
    const auto config = DSP::ChannelConfigFromName(text);
    EXPECT_EQ(config ? static_cast<int>(*config) : -1, value) << text;
  }
}

TEST(ChannelConfig, FindsSpeakers) {
  EXPECT_EQ(DSP::GetChannelPosition(ChannelConfig::Stereo, 1), ChannelPosition::Right);
  EXPECT_EQ(DSP::GetChannelPosition(ChannelConfig::Stereo, 2), ChannelPosition::None);
  EXPECT_EQ(DSP::GetChannelPosition(ChannelConfig::Discrete24, 23), ChannelPosition::Mono);
  EXPECT_EQ(DSP::FindChannelWithPosition(ChannelConfig::Surround51DTS, ChannelPosition::Centre),
            checked_value<unsigned int>(4u));
  EXPECT_FALSE(DSP::FindChannelWithPosition(ChannelConfig::Stereo, ChannelPosition::Centre));
  EXPECT_EQ(DSP::GetChannelsInGroup(ChannelConfig::Surround71, DSP::ChannelGroup::Surround),
            (std::vector<unsigned int>{4, 5}));
  EXPECT_EQ(DSP::GetChannelsInGroup(ChannelConfig::Surround71, DSP::ChannelGroup::LFE),
            std::vector<unsigned int>{3});
  unsigned int mask = 0;
  // Walks through all codes from 0 to 31 and collects the accepted ones as bits: 1, 4, 5, 6, 12
  // and 13 make 0x3072.
  for (unsigned int code = 0; code < 32; ++code) {
    mask |= DSP::IsChannelPositionInMask(static_cast<ChannelPosition>(code)) ? 1u << code : 0;
  }
  EXPECT_EQ(mask, 0x3072u);
}

TEST(ChannelConfig, MapsEqualSpeakersInAnotherOrder) {
  float samples[8];
  float* from[8];
  float* to[8] = {};
  for (int i = 0; i < 8; ++i) from[i] = &samples[i];
  // Only pointers are rearranged and compared, so the samples need no values.
  ASSERT_TRUE(DSP::MapChannels(ChannelConfig::Surround51, from, ChannelConfig::Surround51Film, to));
  // Entry i is the source channel that target channel i points to; source channel 3, for example,
  // moves to the end.
  const int expected[] = {0, 2, 1, 4, 5, 3};
  for (int i = 0; i < 6; ++i) EXPECT_EQ(to[i] - samples, expected[i]) << i;
  // Both have two channels, so an equal count alone is not enough for a mapping.
  EXPECT_FALSE(DSP::MapChannels(ChannelConfig::MidSide, from, ChannelConfig::Stereo, to));
  EXPECT_FALSE(DSP::MapChannels(ChannelConfig::Stereo, from, ChannelConfig::Quad, to));
  EXPECT_FALSE(DSP::MapChannels(ChannelConfig::Surround70, from, static_cast<ChannelConfig>(15), to));
}

}  // namespace
