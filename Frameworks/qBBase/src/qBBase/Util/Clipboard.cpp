#include "qBBase/Util/Clipboard.h"

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "Platform/Desktop/Pasteboard.h"
#include "Platform/Text/TextEncoding.h"
#include "qBBase/Util/TextUtil.h"

namespace Util {
namespace {

using Platform::Pasteboard;

/// Other programs see the format under this name.
std::string typeName(uint32_t format) {
  return std::to_string(format);
}

Pasteboard::Bytes toBytes(const String& text) {
  const std::string_view bytes = text.CStr();
  if (!Platform::utf8ToUtf16(bytes)) return {};
  return {bytes.begin(), bytes.end()};
}

}  // namespace

uint32_t Clipboard::RegisterFormat(const String& /*name*/, uint32_t code) {
  return code;
}

void Clipboard::SetData(void* /*owner*/, checked_value<unsigned int> format,
                        const std::vector<uint8_t>& bytes, const String& text) {
  std::vector<Pasteboard::Item> items;
  if (format && !bytes.empty()) items.push_back({typeName(*format), bytes});
  if (!text.IsEmpty()) items.push_back({Pasteboard::kText, toBytes(text)});
  if (!items.empty()) Pasteboard::general().replace(std::move(items));
}

bool Clipboard::HasData(uint32_t format) {
  const std::optional<Pasteboard::Bytes> data = Pasteboard::general().read(typeName(format));
  return data && !data->empty();
}

String Clipboard::GetText(void* /*owner*/, uint32_t /*maxLength*/) {
  const std::optional<Pasteboard::Bytes> data = Pasteboard::general().read(Pasteboard::kText);
  if (!data) return {};
  return CFStringToString({reinterpret_cast<const char*>(data->data()), data->size()});
}

void Clipboard::GetData(void* /*owner*/, uint32_t format, std::vector<uint8_t>& bytes, uint32_t maxSize) {
  std::optional<Pasteboard::Bytes> data = Pasteboard::general().read(typeName(format));
  if (data && !data->empty() && data->size() <= maxSize) bytes = *std::move(data);
}

}  // namespace Util
