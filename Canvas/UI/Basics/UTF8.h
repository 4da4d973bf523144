#pragma once

#include <cstddef>
#include <string_view>

/// Where the characters of a UTF-8 text begin, so that nobody cuts one in two. Positions count bytes.
namespace UI::UTF8 {

/// False for the further bytes of a character.
constexpr bool startsCharacter(char byte) {
  return (static_cast<unsigned char>(byte) & 0xC0) != 0x80;
}

/// Behind the character that begins at `start`.
constexpr size_t endOfCharacter(std::string_view text, size_t start) {
  do ++start;
  while (start < text.size() && !startsCharacter(text[start]));
  return start;
}

/// Of the last character before `end`, which is above 0.
constexpr size_t startOfCharacterBefore(std::string_view text, size_t end) {
  do --end;
  while (end > 0 && !startsCharacter(text[end]));
  return end;
}

}  // namespace UI::UTF8
