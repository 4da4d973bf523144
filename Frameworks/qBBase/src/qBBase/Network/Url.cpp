#include "qBBase/Network/Url.h"

#include <string>
#include <string_view>
#include <utility>

#include "Platform/Text/PercentEncoding.h"

namespace Network {

namespace {

bool isLetterOrDigit(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
}

bool isBlank(char c) {
  return c == ' ' || (c >= '\t' && c <= '\r');
}

}  // namespace

String UrlEncode(const String& text, const String& space) {
  std::string encoded;
  for (const char c : std::string_view(text.CStr(), text.Length()))
    encoded += isBlank(c) ? std::string(space.CStr()) : Platform::percentEncode({&c, 1}, isLetterOrDigit);
  return String(std::move(encoded));
}

}  // namespace Network
