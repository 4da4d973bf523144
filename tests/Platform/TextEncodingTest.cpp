#include "Platform/Text/TextEncoding.h"

#include <gtest/gtest.h>
#include <iconv.h>

#include <string>

namespace {

/// The C library's converter, as the reference. Nothing for malformed input.
std::optional<std::string> reference(const char* to, const char* from, std::string input) {
  iconv_t converter = iconv_open(to, from);
  std::string output(input.size() * 4 + 4, '\0');
  char* in = input.data();
  char* out = output.data();
  size_t inLeft = input.size(), outLeft = output.size();
  size_t result = iconv(converter, &in, &inLeft, &out, &outLeft);
  iconv_close(converter);
  if (result == static_cast<size_t>(-1)) return std::nullopt;
  output.resize(output.size() - outLeft);
  return output;
}

template <typename Text>
std::optional<std::string> bytesOf(const std::optional<Text>& text) {
  if (!text) return std::nullopt;
  return std::string(reinterpret_cast<const char*>(text->data()),
                     text->size() * sizeof(typename Text::value_type));
}

TEST(TextEncodingTest, ConvertsEveryCharacter) {
  for (char32_t c = 0; c < 0x110000; c += c < 0x10000 ? 1 : 61) {
    std::string utf32 = *bytesOf(std::optional(std::u32string(1, c)));
    auto utf8 = reference("UTF-8", "UTF-32LE", utf32);
    ASSERT_EQ(Platform::utf32ToUtf8(std::u32string(1, c)), utf8) << uint32_t(c);
    if (!utf8) continue;
    auto utf16 = Platform::utf8ToUtf16(*utf8);
    ASSERT_EQ(bytesOf(utf16), reference("UTF-16LE", "UTF-8", *utf8)) << uint32_t(c);
    ASSERT_EQ(Platform::utf16ToUtf8(*utf16), utf8) << uint32_t(c);
    ASSERT_EQ(Platform::utf8ToUtf32(*utf8), std::u32string(1, c)) << uint32_t(c);
  }
}

TEST(TextEncodingTest, RefusesMalformedText) {
  for (const char* text :
       {"\x80", "\xC3", "\xC0\x80", "\xC1\xBF", "\xE0\x80\x80", "\xE2\x82", "\xED\xA0\x80",
        "\xF0\x80\x80\x80", "\xF4\x90\x80\x80", "\xF5\x80\x80\x80", "\xFF", "\xC3(", "ok\xE2\x28\xA1"}) {
    EXPECT_FALSE(reference("UTF-16LE", "UTF-8", text));
    EXPECT_FALSE(Platform::utf8ToUtf16(text)) << text;
    EXPECT_FALSE(Platform::utf8ToUtf32(text)) << text;
  }
  for (std::u16string text : {u"\xD800", u"\xDC00\xD800", u"a\xD800z"})
    EXPECT_FALSE(Platform::utf16ToUtf8(text));
}

TEST(TextEncodingTest, ConvertsMacRoman) {
  for (int i = 0; i < 256; ++i) {
    std::string byte(1, static_cast<char>(i));
    auto units = Platform::macRomanToUtf16(byte);
    EXPECT_EQ(Platform::utf16ToMacRoman(*units), byte);
    // Of two signs the C library has another opinion than the encoding's published table.
    if (i == 0xC6 || i == 0xF0) continue;
    EXPECT_EQ(bytesOf(units), reference("UTF-16LE", "MACINTOSH", byte)) << i;
  }
  EXPECT_FALSE(Platform::utf16ToMacRoman(u"\u0416"));
}

}  // namespace
