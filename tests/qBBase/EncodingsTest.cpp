#include <gtest/gtest.h>

#include "qBBase/Util/Base64.h"
#include "qBBase/Util/CRC16.h"
#include "qBBase/Util/Random.h"
#include "qBBase/Util/TextUtil.h"
#include "tests/Support/PrintString.h"

namespace {

std::string decoded(const char* text) {
  std::vector<uint8_t> bytes = {1, 2, 3};
  Util::Base64Decode(text, bytes);
  return {bytes.begin(), bytes.end()};
}

TEST(Base64Test, DecodesLeniently) {
  struct {
    const char* text;
    const char* expected;
  } cases[] = {{"YWJj", "abc"},     {"YWI=", "ab"},   {"YQ==", "a"}, {"YQ", ""},
               {"YQ=", ""},         {"YW Jj", "abc"}, {"", ""},      {"YWJj\r\nYQ==", "abca"},
               {"YWJj====", "abc"}, {"====", ""}};
  for (const auto& c : cases) EXPECT_EQ(decoded(c.text), c.expected) << c.text;
  EXPECT_EQ(decoded("YQ==YWJj"), decoded("YQYW"));
}

TEST(Base64Test, EncodesWhatItDecodes) {
  const auto* abc = reinterpret_cast<const uint8_t*>("abc");
  EXPECT_EQ(Util::Base64Encode(3, abc), "YWJj");
  EXPECT_EQ(Util::Base64Encode(2, abc), "YWI=");
  EXPECT_EQ(Util::Base64Encode(1, abc), "YQ==");
  std::vector<uint8_t> bytes;
  for (int i = 0; i < 256; ++i) {
    bytes.push_back(static_cast<uint8_t>(i * 7));
    std::vector<uint8_t> back;
    Util::Base64Decode(Util::Base64Encode(bytes), back);
    ASSERT_EQ(back, bytes);
  }
}

TEST(TextUtilTest, SplitsNothingOutOfNothing) {
  EXPECT_TRUE(Util::SplitString(';', "").empty());
  EXPECT_EQ(Util::SplitString(';', "a;b;"), (std::vector<String>{"a", "b", ""}));
  EXPECT_EQ(Util::SplitString(';', "a"), (std::vector<String>{"a"}));
}

TEST(TextUtilTest, TakesOnlySoundTextsFromTheSystem) {
  EXPECT_EQ(Util::CFStringToString("\xC3\xA9"), "\xC3\xA9");
  EXPECT_TRUE(Util::CFStringToString("a\xFF").IsEmpty());
  EXPECT_EQ(Util::CFStringToString(std::string("0.5\0", 4)).Length(), 3u);
  EXPECT_EQ(Util::CFStringToString(std::string(1000000, 'x')).Length(), 1000000u);
  EXPECT_TRUE(Util::CFStringToString(std::string(1000001, 'x')).IsEmpty());
}

TEST(CRC16Test, MatchesThePublishedCheckValues) {
  const auto* digits = reinterpret_cast<const unsigned char*>("123456789");
  unsigned short arc = 0;
  Util::CRC16(arc, digits, 4);
  Util::CRC16(arc, digits + 4, 5);
  EXPECT_EQ(arc, 0xBB3D);
  unsigned short modbus = 0xFFFF;
  Util::CRC16(modbus, digits, 9);
  EXPECT_EQ(modbus, 0x4B37);
}

TEST(RandomTest, SeedsFixTheSequence) {
  Util::RandomGenerator generator(0);
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(generator.Next(), 38u);
    EXPECT_EQ(generator.Next(), 7719u);
    EXPECT_EQ(generator.Next(), 21238u);
    generator.Seed(0);
  }
}

TEST(RandomTest, UniformFloatsFollowTheIntegers) {
  Util::RandomGenerator integers(5);
  for (bool skipInitialisation : {false, true}) {
    integers.Seed(5);
    Util::RandomUniform floats({-1, 3}, skipInitialisation, 5);
    std::vector<float> values(1000);
    floats.Fill(values);
    values.push_back(floats.Get());
    for (float value : values) ASSERT_NEAR(value, -1 + integers.NextFloat() * 4, 1e-6);
  }
}

}  // namespace
