/*
 * Feeds small tables to Translator and checks what translate finds in them. An "en" line opens an
 * entry, optionally with a context after a bar, and the lines of other languages below it add its
 * translations. Entries add up over several parse calls, while setLanguage picks the language that
 * translate answers in.
 */
#include "Canvas/UI/Basics/Translator.h"

#include <gtest/gtest.h>

#include <cstring>
#include <memory>
#include <string>

#include "qBBase/Util/ResourceManager.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

using Language::Translator;

void parse(Translator& translator, const std::string& table) {
  translator.parse(table.data(), static_cast<uint32_t>(table.size()));
}

TEST(Translator, FindsTextsByContextAndNumber) {
  Translator translator;
  EXPECT_EQ(translator.translate("Open", "menu"), "Open");
  parse(translator,
        "# a comment\n\nen: Open|menu\nde: Öffnen\nFR: Ouvrir\n"
        "en: Track %1\nde: Spur %1 (%1)\n# between\n\nen: One\\ntwo\nde: Eins\\nzwei\n"
        "en: Only English\nEN: Last\nDe: Letzter");
  // "Track 12" matches "Track %1", and 12 fills both places of "Spur %1 (%1)"; the text with a
  // second number finds no entry and comes back as it is. An entry without a translation gives an
  // empty string in German, but the English text for "pt".
  struct {
    const char* language;
    const char* text;
    const char* context;
    const char* expected;
  } const cases[] = {
      {"de", "Open", "menu", "Öffnen"},
      {"DE", "Open", "", "Open"},
      {"en", "Open", "menu", "Open"},
      {"fr", "Open", "menu", "Ouvrir"},
      {"pt", "Open", "menu", "Open"},
      {"de", "Track 12", "", "Spur 12 (12)"},
      {"de", "Track 12 of 3", "", "Track 12 of 3"},
      {"en", "Track 7", "", "Track 7"},
      {"de", "One\ntwo", "", "Eins\nzwei"},
      {"de", "Only English", "", ""},
      {"de", "Last", "", "Letzter"},
      {"de", "Missing", "", "Missing"},
  };
  for (const auto& c : cases) {
    translator.setLanguage(c.language);
    EXPECT_EQ(translator.translate(c.text, c.context), c.expected) << c.language << ": " << c.text;
  }
}

TEST(Translator, ServesEveryLanguage) {
  Translator translator;
  std::string table = "en: x\n";
  for (const char* code : Language::kLanguageCodes) {
    // A second "en" line would open a new entry and split the translations.
    if (std::strcmp(code, "en") != 0) table += std::string(code) + ": x in " + code + "\n";
  }
  parse(translator, table);
  for (const char* code : {"ja", "de", "fr", "it", "es", "ko"}) {
    translator.setLanguage(code);
    EXPECT_EQ(translator.translate("x", ""), String("x in ") + code);
  }
}

TEST(Translator, KeepsWhatStandsBeforeADamagedLine) {
  // Parsing ends at the damaged line rather than skipping it: B keeps its own text, though a
  // translation for it follows.
  for (const std::string damaged : {"fr:Bonjour\n", "xx: Hallo\n", "d\n", "de:\n", "\xEF\xBB\xBF"}) {
    Translator translator;
    translator.setLanguage("de");
    parse(translator, "en: A\nde: a\n" + damaged + "en: B\nde: b\n");
    EXPECT_EQ(translator.translate("A", ""), "a") << damaged;
    EXPECT_EQ(translator.translate("B", ""), "B") << damaged;
  }
  Translator translator;
  translator.setLanguage("de");
  parse(translator, "de: a\nen: A\n");  // a translation of nothing
  EXPECT_EQ(translator.translate("A", ""), "A");
  // Of two translations for one language the later one counts.
  parse(translator, "en: A\nde: a\nde: aa\nen: B\nde: b\n");
  EXPECT_EQ(translator.translate("A", ""), "aa");
  parse(translator, "en: A\n");  // replaces the entry and its translations
  EXPECT_EQ(translator.translate("A", ""), "");
  // The length of 14 keeps the zero byte in the string; the translation ends there, before the d.
  parse(translator, std::string("en: C\nde: c\0d\n", 14));
  EXPECT_EQ(translator.translate("C", ""), "c");
}

TEST(Translator, LoadsOnlyResourcesWithAByteOrderMark) {
  const TemporaryFolder folder;
  folder.write("marked.txt",
               "\xEF\xBB\xBF"
               "en: A\nde: a\n");
  folder.write("plain.txt", "en: B\nde: b\n");
  ResourceManager::Instance().SetOverrideFolder(String(folder.path().c_str()));
  Translator translator;
  translator.setLanguage("de");
  for (const char* name : {"marked.txt", "plain.txt", "missing.txt"}) translator.load(name);
  // The manager is shared, so the override has to go before the folder is deleted at the end of
  // this test.
  ResourceManager::Instance().SetOverrideFolder({});
  EXPECT_EQ(translator.translate("A", ""), "a");
  EXPECT_EQ(translator.translate("B", ""), "B");
}

TEST(Translator, ReadsEveryCutOfATableSafely) {
  const std::string table = "#x\nen: Open|menu\nde: Öffnen\n\nen: %1\nde: %1.\n#";
  // Length 0 and the full table are both included; a cut in between may also split the two bytes
  // of the umlaut.
  for (size_t length = 0; length <= table.size(); ++length) {
    // A block of exactly this size, so that reading past its end is caught.
    const std::unique_ptr<char[]> bytes(new char[length]);
    std::memcpy(bytes.get(), table.data(), length);
    Translator translator;
    translator.setLanguage("de");
    translator.parse(bytes.get(), static_cast<uint32_t>(length));
    EXPECT_EQ(translator.translate("None", ""), "None");
  }
}

}  // namespace
