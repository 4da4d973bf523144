#include "Platform/Locale.h"

#include <gtest/gtest.h>
#include <stdlib.h>

namespace {

TEST(LocaleTest, ListsTheUsersLanguages) {
  struct {
    const char* language;
    const char* all;
    const char* lang;
    std::vector<std::string> expected;
  } cases[] = {{"", "", "de_DE.UTF-8", {"de"}},
               {"fr:en_GB::de", "it_IT", "", {"fr", "en", "de"}},
               {"", "ja_JP@x", "de_DE", {"ja"}},
               {"", "", "C.UTF-8", {}},
               {"", "", "", {}}};
  for (const auto& c : cases) {
    setenv("LANGUAGE", c.language, 1);
    setenv("LC_ALL", c.all, 1);
    setenv("LC_MESSAGES", "", 1);
    setenv("LANG", c.lang, 1);
    EXPECT_EQ(Platform::preferredLanguages(), c.expected) << c.language << c.all << c.lang;
  }
}

TEST(LocaleTest, UnknownLocaleHasADecimalPoint) {
  setenv("LC_ALL", "xx_XX", 1);
  EXPECT_EQ(Platform::decimalSeparator(), '.');
}

}  // namespace
