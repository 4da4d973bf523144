#include "Platform/Text/PercentEncoding.h"

namespace Platform {

void appendHex(std::string& out, uint8_t byte) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  out += kDigits[byte >> 4];
  out += kDigits[byte & 15];
}

std::string percentEncode(std::string_view text, bool (*isPlain)(char)) {
  std::string out;
  out.reserve(text.size());
  for (char c : text) {
    if (isPlain(c)) {
      out += c;
    } else {
      out += '%';
      appendHex(out, static_cast<uint8_t>(c));
    }
  }
  return out;
}

bool isPlainInPath(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
         std::string_view("/-_.~").find(c) != std::string_view::npos;
}

}  // namespace Platform
