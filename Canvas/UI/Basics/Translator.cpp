#include "Canvas/UI/Basics/Translator.h"

#include <algorithm>
#include <string_view>

#include "qBBase/Util/ResourceManager.h"

namespace {

constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
constexpr const char* kLineBreak = "\\n";

/// What follows the comments and empty lines at the beginning.
std::string_view skipComments(std::string_view data) {
  while (!data.empty() && (data.front() == '#' || data.front() == '\n')) {
    data.remove_prefix(std::min(data.find('\n'), data.size() - 1) + 1);
  }
  return data;
}

String toString(std::string_view text) {
  return String(std::string(text.substr(0, text.find('\0'))));
}

/// Replaces the first number by "%1" and returns its digits; without a number nothing happens.
String takeNumber(String& key) {
  constexpr const char* kDigits = "0123456789";
  const std::string_view text(key.CStr(), key.Length());
  const size_t start = text.find_first_of(kDigits);
  if (start == text.npos) return {};
  const size_t end = std::min(text.find_first_not_of(kDigits, start), text.size());
  const String digits = key.Mid(start, end - start);
  key = key.Left(start) + "%1" + key.Mid(end);
  return digits;
}

}  // namespace

namespace Language {

checked_value<LanguageIndex> findLanguage(const String& code) {
  const String lower = code.ToLower();
  for (uint32_t index = 0; index < std::size(kLanguageCodes); ++index) {
    if (lower == kLanguageCodes[index]) return static_cast<LanguageIndex>(index);
  }
  return {};
}

void Translator::setLanguage(const String& code) {
  m_language = findLanguage(code).value_or(kEnglish);
}

void Translator::load(const String& resourceName) {
  const auto [bytes, size] = ResourceManager::Instance().GetResourceData(resourceName);
  const std::string_view data(reinterpret_cast<const char*>(bytes), bytes == nullptr ? 0 : size);
  if (!data.starts_with(kByteOrderMark)) return;
  parse(data.data() + kByteOrderMark.size(), static_cast<uint32_t>(data.size() - kByteOrderMark.size()));
}

void Translator::parse(const char* bytes, uint32_t length) {
  std::string_view data = skipComments({bytes, length});
  Entry* entry = nullptr;
  while (data.size() >= 4 && data[2] == ':' && data[3] == ' ') {
    const auto language = findLanguage(toString(data.substr(0, 2)));
    if (!language) return;
    const size_t end = std::min(data.find('\n'), data.size());
    const String text = toString(data.substr(4, end - 4));
    if (*language == kEnglish) {
      entry = &m_table[text];
      *entry = Entry();
      const auto context = text.ReverseFind('|');
      (*entry)[kEnglish] = context ? text.Left(*context) : text;
    } else if (entry != nullptr) {
      (*entry)[*language] = text;
    } else {
      return;
    }
    data = skipComments(data.substr(end));
  }
}

String Translator::translate(const String& text, const String& context) const {
  if (m_table.empty()) return text;
  String key = text.Replace("\n", kLineBreak);
  if (!context.IsEmpty()) key = key + "|" + context;

  String digits;
  auto entry = m_table.find(key);
  if (entry == m_table.end()) {
    digits = takeNumber(key);
    if (digits.IsEmpty()) return text;
    entry = m_table.find(key);
    if (entry == m_table.end()) return text;
  }
  String result = entry->second[m_language];
  if (!digits.IsEmpty()) result = result.Replace("%1", digits);
  return result.Replace(kLineBreak, "\n");
}

}  // namespace Language
