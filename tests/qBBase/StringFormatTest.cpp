/*
 * Pins how String fills placeholders, renders numbers and reads them back, including values at the
 * limits of each type. Rendering uses a decimal separator set for the whole process, while reading
 * accepts point and comma whatever that setting is. The fixture restores the separator after each
 * test, so a test may change it freely. An empty checked_value stands for text that is no valid
 * number.
 */
#include <gtest/gtest.h>

#include <cfloat>
#include <climits>
#include <clocale>
#include <cmath>
#include <cstdlib>

#include "qBBase/Util/String.h"
#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

class StringFormatTest : public testing::Test {
 protected:
  void TearDown() override { String::SetDecimalSeparator(m_separator); }

 private:
  // Read when the fixture is built, so it holds the value from before the test body.
  char m_separator = String::DecimalSeparator();
};

TEST_F(StringFormatTest, FillsTheLowestPlaceholder) {
  // The first occurrence of the lowest number is replaced, so "%1 %1" keeps its second one. Only
  // one digit from 1 to 9 counts: "%10" is "%1" followed by 0, and "%0" is plain text. Without a
  // placeholder the argument is appended.
  struct {
    const char* text;
    const char* argument;
    const char* expected;
  } cases[] = {{"%2 and %1", "x", "%2 and x"},
               {"%2 and x", "y", "y and x"},
               {"%1 %1", "a", "a %1"},
               {"total", "5", "total5"},
               {"%10", "x", "x0"},
               {"%0 %1", "x", "x %1"},
               {"%%1", "x", "%x"},
               {"50%", "x", "50%x"},
               {"", "x", "x"},
               {"%1", "", ""},
               {"%x%1", "a", "%xa"}};
  for (const auto& c : cases) EXPECT_EQ(String(c.text).Arg(c.argument), c.expected) << c.text;
}

TEST_F(StringFormatTest, RendersIntegers) {
  // In radix 16, Arg shows a negative int or long as 32-bit two's complement, -255 as FFFFFF01,
  // but a short with its sign. Number keeps the sign for int, whereas long long gives two's
  // complement. With radix 2, long long falls back to decimal. A minimum width counts digits
  // without the sign, so -5 at width 3 is "-005".
  struct {
    // Rendered while the table is built, which lets each row pick a different overload.
    String got;
    const char* expected;
  } cases[] = {
      {String("%1").Arg(-255, 16), "FFFFFF01"},
      {String("%1").Arg(-255L, 16), "FFFFFF01"},
      {String("%1").Arg(static_cast<short>(-255), 16), "-FF"},
      {String("%1").Arg('c'), "c"},
      {String("%1").Arg(uint64_t(1) << 40), "1099511627776"},
      {String::Number(-255, 16), "-FF"},
      {String::Number(7, 1), "7"},
      {String::Number(7, 37), "7"},
      {String::Number(0), "0"},
      {String::Number(INT_MIN), "-2147483648"},
      {String::Number(INT_MIN, 2), "-10000000000000000000000000000000"},
      {String::Number(5, 10, 3), "005"},
      {String::Number(-5, 10, 3), "-005"},
      {String::Number(1234, 10, 2), "1234"},
      {String::Number(UINT_MAX, 36), "1Z141Z3"},
      {String::Number(-1LL, 16), "FFFFFFFFFFFFFFFF"},
      {String::Number(-1LL, 16, 4), "FFFFFFFFFFFFFFFF"},
      {String::Number(255LL, 2), "255"},
      {String::Number(-5LL, 10, 3), "-005"},
      {String::Number(LLONG_MIN), "-9223372036854775808"},
      {String::Number(ULLONG_MAX), "18446744073709551615"},
  };
  for (const auto& c : cases) EXPECT_EQ(c.got, c.expected);
}

TEST_F(StringFormatTest, RendersFloatsWithTheUsersSeparator) {
  // Set explicitly, as the initial separator may differ between users.
  String::SetDecimalSeparator('.');
  EXPECT_EQ(String::Number(1.5, 2), "1.50");
  // An unknown format letter falls back to fixed notation with six decimals.
  EXPECT_EQ(String::Number(1.5, String::kNoPrecision, 'q'), "1.500000");
  // A precision of 150 is cut to 99, so the length is "1." plus 99 digits.
  EXPECT_EQ(String::Number(1.5f, 150).Length(), 2u + 99u);
  EXPECT_EQ(String::Number(1500.0, 1, 'E'), "1.5E+03");
  EXPECT_EQ(String("%1 dB").Arg(-0.25f), "-0.250000 dB");
  EXPECT_EQ(String("%1 dB").Arg(2.0, 0), "2 dB");
  // The largest double has 309 digits before the separator, which makes 409 characters in all and
  // tests the room for long results.
  EXPECT_EQ(String::Number(DBL_MAX, 99).Length(), 309u + 1u + 99u);
  String::SetDecimalSeparator(',');
  EXPECT_EQ(String::Number(1.5, 2), "1,50");
  String::SetDecimalSeparator('\'');
  EXPECT_EQ(String::Number(1.5, 2), "1'50");
}

TEST_F(StringFormatTest, ReadsSignedIntegers) {
  using Int = checked_value<int>;
  // The whole text must be a number apart from blanks around it, and a value out of range gives
  // nothing instead of the nearest limit. Empty or blank text reads as 0. A "0x" prefix is refused
  // even in radix 16. Digits and minus signs outside ASCII count too, as the rows giving 12 and -5
  // show.
  struct {
    const char* text;
    unsigned radix;
    Int expected;
  } cases[] = {{" 42 ", 10, 42},
               {"42x", 10, {}},
               {"4 2", 10, {}},
               {"", 10, 0},
               {" \t", 10, 0},
               {"-", 10, {}},
               {"+7", 10, 7},
               {"--7", 10, {}},
               {"2147483647", 10, INT_MAX},
               {"2147483648", 10, {}},
               {"-2147483648", 10, INT_MIN},
               {"-2147483649", 10, {}},
               {"99999999999999999999", 10, {}},
               {"ff", 16, 255},
               {"0x1F", 16, {}},
               {"12", 2, {}},
               {"\xEF\xBC\x91\xEF\xBC\x92", 10, 12},
               {"\xE2\x88\x92\x35", 10, -5},
               // Malformed UTF-8 is no number, and no empty text either.
               {"\xFF", 10, {}},
               {"12\xC3", 10, {}}};
  for (const auto& c : cases) EXPECT_EQ(String(c.text).ToInt(c.radix), c.expected) << c.text;
}

TEST_F(StringFormatTest, ReadsOtherIntegers) {
  // Unlike ToInt, which reads empty text as 0, the unsigned version refuses it.
  EXPECT_EQ(String("").ToUInt(), checked_value<unsigned>());
  EXPECT_EQ(String("-1").ToUInt(), checked_value<unsigned>());
  EXPECT_EQ(String("+7").ToUInt(), checked_value<unsigned>(7));
  EXPECT_EQ(String("4294967295").ToUInt(), checked_value<unsigned>(UINT_MAX));
  EXPECT_EQ(String("4294967296").ToUInt(), checked_value<unsigned>());
  EXPECT_EQ(String("-9223372036854775808").ToInt64(), checked_value<long long>(LLONG_MIN));
  EXPECT_EQ(String("9223372036854775808").ToInt64(), checked_value<long long>());
  EXPECT_EQ(String("FFFFFFFFFFFFFFFF").ToUInt64(16), checked_value<unsigned long long>(ULLONG_MAX));
  EXPECT_EQ(String("18446744073709551616").ToUInt64(), checked_value<unsigned long long>());
  // The narrow types check their own limits, so 32768 fails instead of wrapping to -32768.
  EXPECT_EQ(String("-32768").ToShort(), checked_value<short>(SHRT_MIN));
  EXPECT_EQ(String("32768").ToShort(), checked_value<short>());
  EXPECT_EQ(String("65535").ToUShort(), checked_value<unsigned short>(USHRT_MAX));
  EXPECT_EQ(String("65536").ToUShort(), checked_value<unsigned short>());
}

TEST_F(StringFormatTest, ReadsFloatsWhateverTheSeparator) {
  for (char separator : {'.', ',', '\''}) {
    String::SetDecimalSeparator(separator);
    // Point and comma both work as the separator, but text with both, such as "1,000.5", is
    // refused instead of guessed at. Blanks read as 0, while empty text gives nothing.
    struct {
      const char* text;
      checked_value<double> expected;
    } cases[] = {{"1,5", 1.5},
                 {"1.5", 1.5},
                 {"1,000.5", {}},
                 {"1.5e3", 1500.0},
                 {"abc", {}},
                 {"   ", 0.0},
                 {"", {}},
                 {"1.5 dB", {}},
                 {" -.5 ", -0.5},
                 {"\xFF", {}},
                 {"\xEF\xBC\x91\xEF\xBC\x8E\xEF\xBC\x95", 1.5}};
    for (const auto& c : cases)
      EXPECT_EQ(String(c.text).ToDouble(), c.expected) << c.text << " " << separator;
    // What was rendered with the current separator must read back, the apostrophe included.
    EXPECT_EQ(String(String::Number(-12.25, 2)).ToDouble(), checked_value<double>(-12.25));
  }
  // NaN equals nothing, itself included, so it can't go through the comparisons above.
  EXPECT_TRUE(std::isnan(*String("nan").ToFloat()));
  EXPECT_FALSE(String("nan").ToFloatNoNaN());
  // A value too large for float becomes infinity, where the integer readers would give nothing.
  EXPECT_EQ(String("1e300").ToFloat(), checked_value<float>(INFINITY));
}

/// A host may have switched the C library to another locale, or do so at any time.
TEST_F(StringFormatTest, CopesWithTheHostsLocale) {
  // Holds a locale compiled for this test, so none with a decimal comma need be installed.
  TemporaryFolder folder;
  std::string make = "localedef -i de_DE -f UTF-8 '" + (folder / "de_DE.UTF-8") + "' > /dev/null 2>&1";
  // Tells the C library where to look for locales, so it has to be set before setlocale is called.
  setenv("LOCPATH", folder.path().c_str(), 1);
  if (std::system(make.c_str()) != 0 || !std::setlocale(LC_NUMERIC, "de_DE.UTF-8")) {
    GTEST_SKIP() << "no locale with a decimal comma can be made";
  }
  // The String setting now contradicts the C library, whose own formatting would give "1,50".
  String::SetDecimalSeparator('.');
  EXPECT_EQ(String::Number(1.5, 2), "1.50");
  EXPECT_EQ(String("1.5").ToDouble(), checked_value<double>(1.5));
  EXPECT_EQ(String("1,5").ToDouble(), checked_value<double>(1.5));
  // The locale belongs to the whole process, so later tests need the default one back.
  std::setlocale(LC_NUMERIC, "C");
  unsetenv("LOCPATH");
}

}  // namespace
