#include "Canvas/UI/Properties/PropertyText.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>

#include "Canvas/UI/Properties/PropertySerializer.h"

namespace {

struct TextCase {
  const char* typeName;
  const char* text;
  /// What the value reads as when it is written again; nothing for a text that is refused.
  std::optional<std::string> written;
};

const std::optional<std::string> kRefused;

const TextCase kTextCases[] = {
    {"Int", " -7 ", "-7"},
    {"Int", "", "0"},
    {"Int", "1.5", kRefused},
    {"Int", "7a", kRefused},
    {"Int", "2147483648", kRefused},
    {"Int", "-2147483648", "-2147483648"},
    {"UInt", "", kRefused},
    {"UInt", "-1", kRefused},
    {"UInt", "+5", "5"},
    {"UInt", "4294967295", "4294967295"},
    {"UInt", "4294967296", kRefused},
    {"Point", "3,-4", "3, -4"},
    {"Point", "5,", "5, 0"},
    {"Point", ",", "0, 0"},
    {"Point", "1, 2, 3", kRefused},
    {"Point", "1;2", kRefused},
    {"Size", "120, 20", "120, 20"},
    {"Size", "120", kRefused},
    {"Size", "nan, 20", kRefused},
    {"Rect", "10, 5, 100, 20", "10, 5, 100, 20"},
    {"Rect", "10, 5, 0, 0", "10, 5, 0, 0"},
    {"Rect", "10, 5, 100", kRefused},
    {"Rect", "2147483647, 0, 2, 2", kRefused},
    {"Rect", "0, -2147483648, 1, 0", kRefused},
    {"Float", "1e3", "1000.000000"},
    {"Float", " 2.5 ", "2.500000"},
    {"Float", "2,5", "2.500000"},
    {"Float", "", kRefused},
    {"Float", "2.5x", kRefused},
    {"Float", "inf", kRefused},
    {"Float", "nan", kRefused},
    {"Float", "1e39", kRefused},
    {"Float Range", "1, 0", "0.000000, 1.000000"},
    {"Float Range", "1", kRefused},
    {"Float Range", "1, nan", kRefused},
    {"Bool", "TRUE", "true"},
    {"Bool", "false", "false"},
    {"Bool", " true", kRefused},
    {"Bool", "1", kRefused},
    {"Color", "#ff0000", "FF0000"},
    {"Color", " FFFFFFx80 ", "FFFFFF.80"},
    {"Color", "010203.00", "010203.00"},
    {"Color", "FFFFFF.FF", "FFFFFF"},
    {"Color", "12345", kRefused},
    {"Color", "12345678", kRefused},
    {"Color", "GG0000", kRefused},
    {"Color", "\xC3\xA4\xC3\xA4\xC3\xA4", kRefused},
    {"Checked Color", "invalid", "invalid"},
    {"Checked Color", "Invalid", "invalid"},
    {"Checked Color", "#00ff00", "00FF00"},
    {"Checked UInt", "abc", "invalid"},
    {"Checked UInt", "12", "12"},
    {"Checked Float", "inf", "invalid"},
    {"Checked Float", "0.5", "0.500000"},
    {"String", "", ""},
    {"KeyPath", " dsp.a\xFF", " dsp.a\xFF"},
    {"Image", "a", "a"},
    {"CommandID", "a", "a"},
    {"FilePaths", "a", kRefused},
};

TEST(PropertyText, ReadsAndWritesEveryBasicType) {
  Util::PropertySerializer types;
  UI::PropertyText::registerBasicTypes(types);
  for (const TextCase& test : kTextCases) {
    SCOPED_TRACE(std::string(test.typeName) + " \"" + test.text + "\"");
    const boost::any value = types.Deserialize(test.typeName, test.text);
    EXPECT_EQ(value.empty(), !test.written);
    if (!test.written) continue;
    const checked_value<String> written = types.Serialize(test.typeName, value);
    ASSERT_TRUE(written);
    EXPECT_EQ(written->CStr(), *test.written);
  }
}

TEST(PropertyText, GivesColoursTheirChannels) {
  EXPECT_EQ(*UI::StringToColor("#123456.78"), 0x78123456u);
  EXPECT_EQ(*UI::StringToColor("123456"), 0xFF123456u);
  EXPECT_EQ(UI::ColorToString(0x80FFFF0A, true), "#FFFF0A.80");
  EXPECT_EQ(UI::ColorToString(0xFFFF0000, false), "FF0000");
}

TEST(PropertyText, KeepsTheEdgesOfRectangles) {
  const checked_value<UI::Rect> rect = UI::PropertyText::stringToRect("10, 5, 100, 20");
  ASSERT_TRUE(rect);
  EXPECT_EQ(rect->left, 10);
  EXPECT_EQ(rect->right, 109);
  EXPECT_EQ(rect->top, 5);
  EXPECT_EQ(rect->bottom, 24);
}

TEST(PropertyText, FollowsTheUsersDecimalSeparator) {
  const char before = String::DecimalSeparator();
  String::SetDecimalSeparator(',');
  EXPECT_EQ(UI::PropertyText::floatToString(0.5f), "0,500000");
  EXPECT_EQ(UI::PropertyText::stringToFloat("0,5"), checked_value<float>(0.5f));
  const value_range<float> range{-0.25f, 1.5f};
  EXPECT_EQ(UI::PropertyText::floatRangeToString(range), "-0.250000, 1.500000");
  EXPECT_EQ(*UI::PropertyText::stringToFloatRange("-0.250000, 1.500000"), range);
  String::SetDecimalSeparator(before);
}

TEST(PropertyText, MarksCheckedValuesOnRequest) {
  using Value = checked_value<unsigned>;
  const auto toText = UI::PropertyText::serializeChecked<unsigned>(UI::PropertyText::uintToString, true);
  const auto fromText = UI::PropertyText::deserializeChecked<unsigned>(UI::PropertyText::stringToUInt, true);
  EXPECT_EQ(toText(Value(12u)), "valid:12");
  EXPECT_EQ(toText(Value()), "invalid");
  EXPECT_EQ(*fromText("valid:12"), Value(12u));
  EXPECT_EQ(*fromText("invalid"), Value());
  EXPECT_EQ(*fromText("valid"), Value());
}

}  // namespace
