#include "Platform/Locale.h"

#include <langinfo.h>
#include <locale.h>

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace Platform {
namespace {

std::string_view environment(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

/// The choices of the user in order: LANGUAGE holds a list, the variables of the locale a single name.
std::string_view languageList() {
  for (const char* name : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"}) {
    if (std::string_view value = environment(name); !value.empty()) return value;
  }
  return {};
}

}  // namespace

char decimalSeparator() {
  locale_t locale = newlocale(LC_NUMERIC_MASK, "", nullptr);
  if (!locale) return '.';
  char separator = *nl_langinfo_l(RADIXCHAR, locale);
  freelocale(locale);
  return separator > 0 ? separator : '.';
}

std::vector<std::string> preferredLanguages() {
  std::vector<std::string> languages;
  std::string_view list = languageList();
  while (!list.empty()) {
    std::string_view entry = list.substr(0, list.find(':'));
    list.remove_prefix(std::min(entry.size() + 1, list.size()));
    std::string_view language = entry.substr(0, entry.find_first_of("_.@"));
    if (!language.empty() && language != "C" && language != "POSIX") languages.emplace_back(language);
  }
  return languages;
}

}  // namespace Platform
