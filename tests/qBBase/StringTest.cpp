#include "qBBase/Util/String.h"

#include <gtest/gtest.h>

#include <map>
#include <unordered_map>

#include "tests/Support/AllocationCounter.h"
#include "tests/Support/PrintString.h"

namespace {

/// What order tells apart and equality doesn't.
bool isNullHandle(const String& text) {
  return text < String("");
}

TEST(StringTest, NullHandleAndEmptyTextAreEqualButTwoKeys) {
  EXPECT_TRUE(String() == String(""));
  EXPECT_TRUE(String() == "");
  EXPECT_FALSE(String() == static_cast<const char*>(nullptr));
  EXPECT_FALSE(String("") == static_cast<const char*>(nullptr));
  EXPECT_TRUE(String() < String(""));
  EXPECT_FALSE(String("") < String());
  EXPECT_FALSE(String() < String());
  EXPECT_EQ((std::map<String, int>{{String(), 1}, {"", 2}}).size(), 2u);
  EXPECT_EQ((std::unordered_map<String, int>{{String(), 1}, {"", 2}}).size(), 1u);
}

TEST(StringTest, OrdersBytesAsUnsignedAndShorterTextFirst) {
  EXPECT_TRUE(String("a") < String("ab"));
  EXPECT_TRUE(String("Z") < String("a"));
  EXPECT_TRUE(String("z") < String("\xC3\xA9"));
  EXPECT_TRUE(String("a") <= "a");
  EXPECT_FALSE(String("a") < "a");
  EXPECT_FALSE(String() <= static_cast<const char*>(nullptr));
}

TEST(StringTest, CutsPieces) {
  struct {
    String got;
    const char* expected;
    bool null;
  } cases[] = {
      {String("abc").Left(2), "ab", false},    {String("abc").Left(9), "abc", false},
      {String("abc").Left(0), "", false},      {String().Left(1), "", true},
      {String("abc").Right(2), "bc", false},   {String("abc").Right(9), "abc", false},
      {String("abc").Mid(1), "bc", false},     {String("abc").Mid(1, 1), "b", false},
      {String("abc").Mid(1, 99), "bc", false}, {String("abc").Mid(1, 0xFFFFFFFF), "bc", false},
      {String("abc").Mid(1, 0), "", false},    {String("abc").Mid(3), "", true},
      {String("abc", 2), "ab", false},         {String("abc", 0), "", false},
      {String("a", 100), "a", false},          {String(static_cast<const char*>(nullptr), 3), "", true},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(c.got, c.expected);
    EXPECT_EQ(isNullHandle(c.got), c.null) << c.expected;
  }
}

TEST(StringTest, Finds) {
  using Result = checked_value<unsigned>;
  EXPECT_EQ(String("abcd").Find("", 2), Result(2));
  EXPECT_EQ(String("ab").Find("", 2), Result());
  EXPECT_EQ(String("banana").Find("ana", 2), Result(3));
  EXPECT_EQ(String("banana").Find("ANA"), Result());
  EXPECT_EQ(String("banana").Find("ANA", 0, false), Result(1));
  EXPECT_EQ(String("banana").Find('N', 3, false), Result(4));
  EXPECT_EQ(String().Find('a'), Result());
  EXPECT_EQ(String("banana").ReverseFind('a'), Result(5));
  EXPECT_EQ(String("banana").ReverseFind('a', 4), Result(3));
  EXPECT_EQ(String("banana").ReverseFind('a', 6), Result());
  EXPECT_EQ(String("banana").ReverseFind('B', {}, false), Result(0));
  EXPECT_FALSE(String("abc").StartsWith("AB"));
  EXPECT_TRUE(String("abc").StartsWith("AB", false));
  EXPECT_TRUE(String().StartsWith(""));
  EXPECT_TRUE(String("abc").EndsWith("bc"));
  EXPECT_FALSE(String("bc").EndsWith("abc"));
}

TEST(StringTest, Transforms) {
  struct {
    String got;
    const char* expected;
    bool null;
  } cases[] = {
      {String("Ab\xC3\x89").ToLower(), "ab\xC3\x89", false},
      {String("aB\xC3\xA9").ToUpper(), "AB\xC3\xA9", false},
      {String("a/b/").Replace('/', '.'), "a.b.", false},
      {String().Replace('/', '.'), "", false},
      {String("aaa").Replace("aa", "b"), "ba", false},
      {String("xaax").Replace("a", "aa"), "xaaaax", false},
      {String("xxx").Replace("x", ""), "", true},
      {String("xxx").Replace("", "y"), "xxx", false},
      {String("   ").Trimmed(), "", false},
      {String(" \ta b\r\n").Trimmed(), "a b", false},
      {String("\t a \n\n b  ").Simplified(), "a b", false},
      {String(" \n ").Simplified(), "", false},
      // The second byte of this character is a blank in some 8-bit encodings.
      {String("\xC3\xA0 ").Trimmed(), "\xC3\xA0", false},
      {String::Join(", ", {"a", "", "c"}), "a, , c", false},
      {String::Join(", ", {}), "", true},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(c.got, c.expected);
    EXPECT_EQ(isNullHandle(c.got), c.null) << c.expected;
  }
}

TEST(StringTest, SplitKeepsEmptyPieces) {
  struct {
    const char* text;
    std::vector<String> expected;
  } cases[] = {{"a,,b", {"a", "", "b"}}, {",a", {"", "a"}},    {"a,", {"a", String()}}, {"", {""}},
               {"abc", {"abc"}},         {",", {"", String()}}};
  for (const auto& c : cases) {
    std::vector<String> pieces = {"old"};
    String(c.text).Split(',', pieces);
    ASSERT_EQ(pieces, c.expected) << c.text;
    for (size_t i = 0; i < pieces.size(); ++i)
      EXPECT_EQ(isNullHandle(pieces[i]), isNullHandle(c.expected[i]));
  }
  std::vector<String> self = {"a,b"};
  self[0].Split(',', self);
  EXPECT_EQ(self, (std::vector<String>{"a", "b"}));
}

TEST(StringTest, EditsLeaveOtherCopiesAlone) {
  String text = "abcde";
  String copy = text;
  text.Remove(1, 2);
  EXPECT_EQ(text, "ade");
  text = copy;
  text.Remove(3);
  EXPECT_EQ(text, "abc");
  text.Remove(1, 0xFFFFFFFF);
  EXPECT_EQ(text, "a");
  text.Insert(10, "x");
  EXPECT_EQ(text, "ax");
  text.Insert(1, "-");
  EXPECT_EQ(text, "a-x");
  text = copy;
  text.MakeWritable(0) = 'X';
  EXPECT_EQ(text, "Xbcde");
  text.MakeWritable(6) = 'Y';
  EXPECT_EQ(text.Length(), 7u);
  EXPECT_EQ(text.CStr()[5], '\0');
  EXPECT_EQ(copy, "abcde");
}

TEST(StringTest, TruncatesAtCharacters) {
  struct {
    const char* text;
    unsigned count;
    const char* expected;
  } cases[] = {
      {"a\xE2\x82\xAC", 2, "a"}, {"a\xE2\x82\xAC", 3, "a"},       {"a\xE2\x82\xAC!", 4, "a\xE2\x82\xAC"},
      {"abcdef", 4, "abcd"},     {"\x80\x80\x80", 2, "\x80\x80"}, {"\xF0\x9F\x8E\xB5", 3, ""}};
  for (const auto& c : cases) {
    String text = c.text;
    text.Truncate(c.count);
    EXPECT_EQ(text, c.expected);
  }
}

TEST(StringTest, ConvertsUnicode) {
  const uint16_t units[] = {'a', 0xE9, 0x20AC, 0xD83C, 0xDFB5, 0};
  String text(units, String::kUTF8);
  EXPECT_EQ(text, "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x8E\xB5");
  EXPECT_EQ(String(L"a\u00E9\u20AC\U0001F3B5"), text);
  auto back = text.Unicode();
  ASSERT_EQ(String::UnicodeLength(back.get()), 5u);
  EXPECT_TRUE(std::equal(units, units + 6, back.get()));

  EXPECT_EQ(String("\x8E").Unicode(String::kMacRoman)[0], 0xE9);
  const uint16_t loneSurrogate[] = {'a', 0xD83C, 0};
  EXPECT_TRUE(isNullHandle(String(loneSurrogate, String::kUTF8)));
  EXPECT_FALSE(String("a\xFF").Unicode());
}

TEST(StringTest, RefusesOverlongUnicode) {
  std::vector<uint16_t> units(100001, 'x');
  units[99999] = 0;
  EXPECT_EQ(String(units.data(), String::kUTF8).Length(), 99999u);
  units[99999] = 'x';
  units[100000] = 0;
  EXPECT_TRUE(isNullHandle(String(units.data(), String::kUTF8)));
  EXPECT_TRUE(String(std::string(100000, 'x')).Unicode());
  EXPECT_FALSE(String(std::string(100001, 'x')).Unicode());
}

TEST(StringTest, CopiesShareTheText) {
  const String text("a text that no small buffer holds, so that a copy of it would allocate");
  AllocationCounter allocations;
  String copy = text;
  String joined = text;
  joined += String();
  String empty;
  empty += text;
  EXPECT_EQ(allocations.Count(), 0u);
  EXPECT_EQ(copy.CStr(), text.CStr());
  EXPECT_EQ(joined.CStr(), text.CStr());
  EXPECT_EQ(empty.CStr(), text.CStr());
}

}  // namespace
