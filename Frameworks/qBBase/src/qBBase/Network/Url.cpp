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

constexpr char kSchemeEnd[] = "://";

unsigned hostStart(const String& url) {
  return url.Find(kSchemeEnd) ? GetUrlScheme(url).Length() + 3 : 0;
}

unsigned hostEnd(const String& url) {
  return url.Find('/', hostStart(url)).value_or(url.Length());
}

}  // namespace

String UrlEncode(const String& text, const String& space) {
  std::string encoded;
  for (const char c : std::string_view(text.CStr(), text.Length()))
    encoded += isBlank(c) ? std::string(space.CStr()) : Platform::percentEncode({&c, 1}, isLetterOrDigit);
  return String(std::move(encoded));
}

String GetUrlScheme(const String& url) {
  return url.Find(kSchemeEnd) ? url.Left(*url.Find(':')) : String();
}

String GetUrlHost(const String& url) {
  return url.Mid(hostStart(url), hostEnd(url) - hostStart(url));
}

String GetUrlPath(const String& url) {
  return url.Mid(hostEnd(url));
}

}  // namespace Network
