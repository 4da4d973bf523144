#include "Canvas/UI/Widgets/Values/FloatClipboard.h"

#include <cmath>
#include <cstring>
#include <vector>

#include "qBBase/Util/Clipboard.h"

namespace UI {

namespace {

constexpr uint32_t kMaxBytes = 10000;
constexpr uint32_t kMaxTextLength = 10000;

checked_value<float> readValue(uint32_t format) {
  std::vector<uint8_t> bytes;
  Util::Clipboard::GetData(nullptr, format, bytes, kMaxBytes);
  float value;
  if (bytes.size() < sizeof value) return {};
  std::memcpy(&value, bytes.data(), sizeof value);
  return value;
}

}  // namespace

uint32_t registerFloatFormat(const String& name, const char (&code)[5]) {
  uint32_t number = 0;
  for (int i = 0; i < 4; ++i) number = number << 8 | static_cast<uint8_t>(code[i]);
  return Util::Clipboard::RegisterFormat(name, number);
}

void copyFloat(uint32_t format, float value, const String& text) {
  std::vector<uint8_t> bytes(sizeof value);
  std::memcpy(bytes.data(), &value, sizeof value);
  Util::Clipboard::SetData(nullptr, format, bytes, text.IsEmpty() ? String("%1").Arg(value, 5) : text);
}

checked_value<float> pasteFloat(uint32_t format,
                                const std::function<checked_value<float>(const String&)>& parse) {
  checked_value<float> value;
  if (Util::Clipboard::HasData(format)) {
    value = readValue(format);
  } else {
    const String text = Util::Clipboard::GetText(nullptr, kMaxTextLength);
    value = parse ? parse(text) : text.ToFloat();
  }
  return value && std::isfinite(*value) ? value : checked_value<float>();
}

}  // namespace UI
