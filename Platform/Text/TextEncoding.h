#pragma once

#include <optional>
#include <string>
#include <string_view>

/// Converters between the text encodings of the system. They are strict: malformed text gives nothing, never
/// a replacement character or a part of the text. May be used on any thread.
namespace Platform {

std::optional<std::u16string> utf8ToUtf16(std::string_view text);
std::optional<std::u32string> utf8ToUtf32(std::string_view text);
std::optional<std::string> utf16ToUtf8(std::u16string_view text);
std::optional<std::string> utf32ToUtf8(std::u32string_view text);

/// Every byte is a character, so this always succeeds.
std::optional<std::u16string> macRomanToUtf16(std::string_view text);
/// Nothing when a character has no place in Mac Roman.
std::optional<std::string> utf16ToMacRoman(std::u16string_view text);

}  // namespace Platform
