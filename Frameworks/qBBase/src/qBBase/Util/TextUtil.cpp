#include "qBBase/Util/TextUtil.h"

#include "Platform/Text/TextEncoding.h"

namespace Util {

std::vector<String> SplitString(char separator, const String& text) {
  std::vector<String> pieces;
  if (!text.IsEmpty()) text.Split(separator, pieces);
  return pieces;
}

String CFStringToString(std::string_view text) {
  constexpr size_t kMaxUnits = 1000000;
  auto units = Platform::utf8ToUtf16(text);
  if (!units || units->empty() || units->size() > kMaxUnits) return {};
  // Some programs put the 0 at the end of their text into the clipboard, too.
  return String(text.data(), static_cast<unsigned>(text.size()));
}

}  // namespace Util
