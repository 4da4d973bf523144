#include "qBBase/Util/Base64.h"

#include <algorithm>
#include <array>

namespace Util {
namespace {

constexpr char kAlphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr int8_t kSkipped = -1;

constexpr std::array<int8_t, 256> makeValues() {
  std::array<int8_t, 256> values{};
  values.fill(kSkipped);
  for (int8_t i = 0; i < 64; ++i) values[static_cast<unsigned char>(kAlphabet[i])] = i;
  return values;
}

constexpr std::array<int8_t, 256> kValues = makeValues();

}  // namespace

String Base64Encode(uint32_t length, const uint8_t* bytes) {
  std::string text((size_t(length) + 2) / 3 * 4, '=');
  char* out = text.data();
  for (uint32_t i = 0; i < length; i += std::min(3u, length - i), out += 4) {
    uint32_t left = length - i;
    uint8_t b0 = bytes[i];
    uint8_t b1 = left > 1 ? bytes[i + 1] : 0;
    uint8_t b2 = left > 2 ? bytes[i + 2] : 0;
    out[0] = kAlphabet[b0 >> 2];
    out[1] = kAlphabet[(b0 & 3) << 4 | b1 >> 4];
    if (left > 1) out[2] = kAlphabet[(b1 & 15) << 2 | b2 >> 6];
    if (left > 2) out[3] = kAlphabet[b2 & 63];
  }
  return String(std::move(text));
}

String Base64Encode(const std::vector<uint8_t>& bytes) {
  return bytes.empty() ? String() : Base64Encode(static_cast<uint32_t>(bytes.size()), bytes.data());
}

void Base64Decode(const String& text, std::vector<uint8_t>& bytes) {
  bytes.clear();
  bytes.reserve(text.Length() / 4 * 3);
  uint32_t group = 0;
  unsigned held = 0;
  unsigned padding = 0;
  auto flush = [&] {
    for (unsigned i = 0; i + std::min(padding, 3u) < 3; ++i)
      bytes.push_back(static_cast<uint8_t>(group >> (16 - 8 * i)));
    group = held = 0;
  };
  const char* end = text.CStr() + text.Length();
  for (const char* c = text.CStr(); c != end; ++c) {
    if (*c == '=') ++padding;
    int8_t value = kValues[static_cast<unsigned char>(*c)];
    if (value == kSkipped) continue;
    padding = 0;
    group = group << 6 | static_cast<uint32_t>(value);
    if (++held == 4) flush();
  }
  if (held > 0 && held + padding >= 4) {
    group <<= 6 * (4 - held);
    flush();
  }
}

}  // namespace Util
