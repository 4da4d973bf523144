#include "Platform/Text/TextEncoding.h"

#include <algorithm>
#include <iterator>

namespace Platform {
namespace {

constexpr char32_t kInvalid = 0xFFFFFFFF;

/// Characters 0x80 to 0xFF of Mac Roman.
constexpr char16_t kMacRoman[128] = {
    0x00C4, 0x00C5, 0x00C7, 0x00C9, 0x00D1, 0x00D6, 0x00DC, 0x00E1, 0x00E0, 0x00E2, 0x00E4, 0x00E3, 0x00E5,
    0x00E7, 0x00E9, 0x00E8, 0x00EA, 0x00EB, 0x00ED, 0x00EC, 0x00EE, 0x00EF, 0x00F1, 0x00F3, 0x00F2, 0x00F4,
    0x00F6, 0x00F5, 0x00FA, 0x00F9, 0x00FB, 0x00FC, 0x2020, 0x00B0, 0x00A2, 0x00A3, 0x00A7, 0x2022, 0x00B6,
    0x00DF, 0x00AE, 0x00A9, 0x2122, 0x00B4, 0x00A8, 0x2260, 0x00C6, 0x00D8, 0x221E, 0x00B1, 0x2264, 0x2265,
    0x00A5, 0x00B5, 0x2202, 0x2211, 0x220F, 0x03C0, 0x222B, 0x00AA, 0x00BA, 0x03A9, 0x00E6, 0x00F8, 0x00BF,
    0x00A1, 0x00AC, 0x221A, 0x0192, 0x2248, 0x2206, 0x00AB, 0x00BB, 0x2026, 0x00A0, 0x00C0, 0x00C3, 0x00D5,
    0x0152, 0x0153, 0x2013, 0x2014, 0x201C, 0x201D, 0x2018, 0x2019, 0x00F7, 0x25CA, 0x00FF, 0x0178, 0x2044,
    0x20AC, 0x2039, 0x203A, 0xFB01, 0xFB02, 0x2021, 0x00B7, 0x201A, 0x201E, 0x2030, 0x00C2, 0x00CA, 0x00C1,
    0x00CB, 0x00C8, 0x00CD, 0x00CE, 0x00CF, 0x00CC, 0x00D3, 0x00D4, 0xF8FF, 0x00D2, 0x00DA, 0x00DB, 0x00D9,
    0x0131, 0x02C6, 0x02DC, 0x00AF, 0x02D8, 0x02D9, 0x02DA, 0x00B8, 0x02DD, 0x02DB, 0x02C7};

bool isSurrogate(char32_t c) {
  return c >= 0xD800 && c <= 0xDFFF;
}

/// Reads the character at `at` and moves behind it; `kInvalid` for a broken, overlong or forbidden one.
char32_t nextCharacter(std::string_view text, size_t& at) {
  auto lead = static_cast<unsigned char>(text[at++]);
  if (lead < 0x80) return lead;
  if (lead < 0xC2 || lead > 0xF4) return kInvalid;
  int following = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
  constexpr char32_t kSmallest[] = {0, 0x80, 0x800, 0x10000};
  char32_t c = lead & (0x3F >> following);
  for (int i = 0; i < following; ++i) {
    if (at == text.size() || (static_cast<unsigned char>(text[at]) & 0xC0) != 0x80) return kInvalid;
    c = c << 6 | (static_cast<unsigned char>(text[at++]) & 0x3F);
  }
  return c < kSmallest[following] || c > 0x10FFFF || isSurrogate(c) ? kInvalid : c;
}

char32_t nextCharacter(std::u16string_view text, size_t& at) {
  char32_t c = text[at++];
  if (!isSurrogate(c)) return c;
  if (c >= 0xDC00 || at == text.size() || text[at] < 0xDC00 || text[at] > 0xDFFF) return kInvalid;
  return 0x10000 + ((c - 0xD800) << 10) + (text[at++] - 0xDC00);
}

char32_t nextCharacter(std::u32string_view text, size_t& at) {
  char32_t c = text[at++];
  return c > 0x10FFFF || isSurrogate(c) ? kInvalid : c;
}

void append(std::string& out, char32_t c) {
  if (c < 0x80) {
    out += static_cast<char>(c);
    return;
  }
  int following = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
  out += static_cast<char>(0xFF00 >> (following + 1) | c >> 6 * following);
  while (following-- > 0) out += static_cast<char>(0x80 | (c >> 6 * following & 0x3F));
}

void append(std::u16string& out, char32_t c) {
  if (c < 0x10000) {
    out += static_cast<char16_t>(c);
  } else {
    out += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
    out += static_cast<char16_t>(0xDC00 + ((c - 0x10000) & 0x3FF));
  }
}

void append(std::u32string& out, char32_t c) {
  out += c;
}

template <typename Out, typename In>
std::optional<Out> convert(In text) {
  Out out;
  out.reserve(text.size());
  for (size_t at = 0; at < text.size();) {
    char32_t c = nextCharacter(text, at);
    if (c == kInvalid) return std::nullopt;
    append(out, c);
  }
  return out;
}

}  // namespace

std::optional<std::u16string> utf8ToUtf16(std::string_view text) {
  return convert<std::u16string>(text);
}

std::optional<std::u32string> utf8ToUtf32(std::string_view text) {
  return convert<std::u32string>(text);
}

std::optional<std::string> utf16ToUtf8(std::u16string_view text) {
  return convert<std::string>(text);
}

std::optional<std::string> utf32ToUtf8(std::u32string_view text) {
  return convert<std::string>(text);
}

std::optional<std::u16string> macRomanToUtf16(std::string_view text) {
  std::u16string out;
  out.reserve(text.size());
  for (char c : text) {
    auto byte = static_cast<unsigned char>(c);
    out += byte < 0x80 ? static_cast<char16_t>(byte) : kMacRoman[byte - 0x80];
  }
  return out;
}

std::optional<std::string> utf16ToMacRoman(std::u16string_view text) {
  std::string out;
  out.reserve(text.size());
  for (char16_t c : text) {
    if (c < 0x80) {
      out += static_cast<char>(c);
      continue;
    }
    auto place = std::find(std::begin(kMacRoman), std::end(kMacRoman), c);
    if (place == std::end(kMacRoman)) return std::nullopt;
    out += static_cast<char>(0x80 + (place - std::begin(kMacRoman)));
  }
  return out;
}

}  // namespace Platform
