#include "Canvas/UI/Properties/NamedEnums.h"

#include <algorithm>

namespace UI {

array_ref<const char* const> ValueNames(BorderStyle) {
  static constexpr const char* kNames[] = {
      "None",
      "Outline",
      "Shadow From Top",
      "Shadow From Top Left",
      "Rounded Rect",
      "Rounded Rect Shadow Bottom Right",
  };
  return kNames;
}

array_ref<const char* const> ValueNames(DefaultFont) {
  static constexpr const char* kNames[] = {
      "DEFAULTFONT_NORMAL",
      "DEFAULTFONT_SMALL",
      "DEFAULTFONT_SMALLER",
      "DEFAULTFONT_TINY",
      "DEFAULTFONT_LARGE",
      "DEFAULTFONT_LARGER",
      "DEFAULTFONT_EVEN_LARGER",
      "DEFAULTFONT_HUGE",
      "DEFAULTFONT_SUPER_HUGE",
      "DEFAULTFONT_NORMAL_ITALIC",
      "DEFAULTFONT_NORMAL_BOLD",
      "DEFAULTFONT_LARGER_BOLD",
      "DEFAULTFONT_NORMAL_UNDERLINE",
      "DEFAULTFONT_NARROW",
      "DEFAULTFONT_UNICODE",
      "DEFAULTFONT_UNICODE_ITALIC",
      "DEFAULTFONT_MONOSPACE",
  };
  return kNames;
}

array_ref<const char* const> ValueNames(SliderScaleType) {
  static constexpr const char* kNames[] = {
      "Linear",      "Log",       "Ratio - Linear", "Ratio - Log",
      "Square Root", "Cube Root", "Quartic Root",   "Mirrored Log",
  };
  return kNames;
}

array_ref<const char* const> ValueNames(ButtonMode) {
  static constexpr const char* kNames[] = {
      "MODE_DEFAULT",
      "MODE_STICKY",
      "MODE_EMITONMOUSEPRESS",
      "MODE_TOGGLEONMOUSEPRESS",
      "MODE_TOGGLEONMOUSERELEASE",
  };
  return kNames;
}

array_ref<const char* const> ValueNames(Justification) {
  static constexpr const char* kNames[] = {"Left", "Center", "Right"};
  return kNames;
}

NamedEnumText::NamedEnumText(array_ref<const char* const> names) : m_names(names.begin(), names.end()) {
  for (const String& name : m_names) m_lowerCaseNames.push_back(name.ToLower());
}

checked_value<String> NamedEnumText::toText(uint32_t value) const {
  return value < m_names.size() ? checked_value<String>(m_names[value]) : checked_value<String>();
}

checked_value<uint32_t> NamedEnumText::fromText(const String& text) const {
  const auto found = std::find(m_lowerCaseNames.begin(), m_lowerCaseNames.end(), text.ToLower());
  if (found == m_lowerCaseNames.end()) return {};
  return static_cast<uint32_t>(found - m_lowerCaseNames.begin());
}

}  // namespace UI
