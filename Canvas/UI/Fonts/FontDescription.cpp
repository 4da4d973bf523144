#include "Canvas/UI/Fonts/FontDescription.h"

#include <cstring>

#include "qBBase/Util/CRC16.h"
#include "qBBase/Util/Path.h"

namespace UI {

namespace {

void addText(unsigned short& crc, const String& text) {
  Util::CRC16(crc, reinterpret_cast<const unsigned char*>(text.CStr()), text.Length());
}

template <typename T>
void addValue(unsigned short& crc, T value) {
  unsigned char bytes[sizeof(T)];
  std::memcpy(bytes, &value, sizeof(T));
  Util::CRC16(crc, bytes, sizeof(T));
}

std::string withoutBlanks(const String& name) {
  return name.Replace(" ", "").CStr();
}

/// The name of the family's face in the style that the description asks for, such as "Arial-BoldItalicMT".
std::string styledName(const std::string& family, const FontDescription& description) {
  const bool isOblique = family == "Courier" || family == "Helvetica";
  std::string name = family + "-";
  if (description.condensed) name += "Condensed";
  if (description.bold) name += "Bold";
  if (description.italic) name += isOblique ? "Oblique" : "Italic";
  if (family == "Arial") name += "MT";
  return name;
}

}  // namespace

uint32_t FontDescription::hash() const {
  unsigned short crc = 0;
  if (!filePath.IsEmpty()) addText(crc, Util::Path::ToNative(filePath));
  addValue<uint32_t>(crc, faceIndex.value_or(0xFFFFFFFF));
  addText(crc, family);
  addValue(crc, size);
  addValue(crc, useSystemRenderer);
  addValue(crc, antialias);
  addValue(crc, aaMode);
  addValue<uint8_t>(crc, autoHinting);
  addValue<uint8_t>(crc, bold);
  addValue<uint8_t>(crc, italic);
  addValue<uint8_t>(crc, underline);
  return uint32_t{crc} << 16;
}

Platform::NativeFont makeNativeFont(const FontDescription& description) {
  if (!description.filePath.IsEmpty()) {
    Platform::registerFontFile(Util::Path::ToNative(description.filePath).CStr());
  }
  const std::string families[] = {withoutBlanks(description.family),
                                  withoutBlanks(description.fallbackFamily)};
  if (description.bold || description.italic) {
    for (const std::string& family : families) {
      if (family.empty()) continue;
      if (auto font = Platform::findNativeFont(styledName(family, description), description.size))
        return *font;
    }
  }
  for (const std::string& family : families) {
    if (auto font = Platform::findNativeFont(family, description.size)) return *font;
  }
  return Platform::systemNativeFont(description.size);
}

}  // namespace UI
