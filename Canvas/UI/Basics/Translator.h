#pragma once

#include <array>
#include <cstdint>
#include <iterator>
#include <map>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace Language {

/// The languages by their two-letter codes. A line more is all that a new one takes; stored indices need the
/// order to stay.
inline constexpr const char* kLanguageCodes[] = {
    "en",  // English
    "ja",  // Japanese
    "de",  // German
    "fr",  // French
    "it",  // Italian
    "es",  // Spanish
    "ko",  // Korean
};

/// A place in `kLanguageCodes`.
enum LanguageIndex : uint32_t { kEnglish = 0 };

/// The language of a two-letter code in any case.
checked_value<LanguageIndex> findLanguage(const String& code);

/// Turns the English texts of the user interface into those of the selected language. It starts with English
/// and an empty table, which leaves every text as it is.
///
/// A table is a UTF-8 text that begins with a byte-order mark. It has one line a record: a language code, a
/// colon, a blank and the text. An "en" record opens an entry, and the records after it translate it. "\n" in
/// a text stands for a line break, and "|" with a word after an English text tells apart equal texts with
/// different meanings:
///
///     # buttons
///     en: Open|menu
///     de: Öffnen
///     en: Track %1
///     de: Spur %1
///
/// A table must be complete in every language it serves: a missing translation is shown as the empty text.
/// There is no lock: loading must not overlap lookups.
class Translator {
 public:
  /// A code that `findLanguage` doesn't know selects English.
  void setLanguage(const String& code);
  LanguageIndex getLanguage() const { return m_language; }

  /// Adds the table in the named resource; one that is missing or has no byte-order mark changes nothing.
  void load(const String& resourceName);

  /// Adds the records of a table without its byte-order mark, up to the first line that is malformed.
  void parse(const char* bytes, uint32_t length);

  /// The text itself when the table has no entry for it. An entry with "%1" in the place of the first number
  /// of the text serves every number.
  String translate(const String& text, const String& context) const;

 private:
  /// The text in each language, by `LanguageIndex`.
  using Entry = std::array<String, std::size(kLanguageCodes)>;

  LanguageIndex m_language = kEnglish;
  std::map<String, Entry> m_table;
};

}  // namespace Language
