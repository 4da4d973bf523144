/*
 * Checks the translation between Mac key characters, key codes and key names. One test goes from
 * character to code, the next from code to character and back, the last from code to name. A code
 * or character of 0 means that there is no counterpart.
 */
#include "Canvas/UI/Basics/KeyCodes.h"

#include <gtest/gtest.h>

#include "tests/Support/PrintString.h"

namespace {

using UI::MacKeyEquivalentForKeyCode;
using UI::TranslateMacKey;

TEST(KeyCodes, TellTheKeyThatTypesACharacter) {
  // A shifted character gives the key it is typed with, so '!' gives 49, the code of '1'.
  const std::pair<unsigned, unsigned> cases[] = {
      {'a', 65},     {'Z', 90},     {'7', 55},   {'!', 49},    {')', 48},    {'?', 191},   {'"', 222},
      {':', 0},      {3, 4096},     {13, 13},    {25, 9},      {127, 8},     {0xF700, 38}, {0xF703, 39},
      {0xF704, 112}, {0xF71B, 135}, {0xF71C, 0}, {0xF728, 46}, {0xF746, 45}, {0, 0},       {0x20AC, 0},
  };
  for (const auto& [character, key] : cases)
    EXPECT_EQ(TranslateMacKey(uint16_t(character)), key) << character;
}

TEST(KeyCodes, HaveACharacterForMenus) {
  EXPECT_EQ(MacKeyEquivalentForKeyCode(UI::kKeyBackspace), 127);
  EXPECT_EQ(MacKeyEquivalentForKeyCode(UI::kKeyEnter), 3);
  EXPECT_EQ(MacKeyEquivalentForKeyCode(10), 0);
  // It leads back to the key, for every key that has one.
  unsigned keys = 0;
  // The bound lies above 4096, so that Enter is among the keys counted.
  for (unsigned key = 1; key < 5000; ++key) {
    if (const uint16_t character = MacKeyEquivalentForKeyCode(key)) {
      EXPECT_EQ(TranslateMacKey(character), key);
      ++keys;
    }
  }
  EXPECT_EQ(keys, 10u + 26 + 24 + 27);
}

TEST(KeyCodes, HaveNames) {
  const std::pair<unsigned, const char*> cases[] = {
      {112, "F1"}, {135, "F24"},    {65, "A"},   {48, "0"},     {8, "Bkspce"}, {37, "Left Arrow"},
      {10, ""},    {4096, "Enter"}, {220, "\\"}, {16, "Shift"}, {192, "`"},
  };
  for (const auto& [key, name] : cases) EXPECT_EQ(KeyNameTable(key), name) << key;
}

}  // namespace
