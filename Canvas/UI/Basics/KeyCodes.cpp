#include "Canvas/UI/Basics/KeyCodes.h"

#include <algorithm>
#include <iterator>

#include "Canvas/UI/Basics/PlatformSupport.h"

namespace UI {

namespace {

constexpr uint16_t kFirstFunctionKey = 0xF704;  // F1

bool isDigitOrCapital(uint32_t code) {
  return (code >= kKey0 && code <= kKey9) || (code >= kKeyA && code <= kKeyZ);
}

struct KeyCharacter {
  uint16_t character;
  uint32_t keyCode;
};

/// On a US keyboard, shifted or not.
constexpr KeyCharacter kTypedKeys[] = {
    {3, kKeyEnter},
    {'+', kKeyEquals},
    {'=', kKeyEquals},  //
    {9, kKeyTab},
    {25, kKeyTab},
    {',', kKeyComma},  //
    {'<', kKeyComma},
    {13, kKeyReturn},
    {'-', kKeyMinus},  //
    {'_', kKeyMinus},
    {27, kKeyEscape},
    {'.', kKeyPeriod},  //
    {'>', kKeyPeriod},
    {32, kKeySpace},
    {'/', kKeySlash},  //
    {'?', kKeySlash},
    {'!', '1'},
    {';', kKeySemicolon},  //
    {'@', '2'},
    {'[', kKeyLeftBracket},
    {'{', kKeyLeftBracket},  //
    {'#', '3'},
    {'\\', kKeyBackslash},
    {'|', kKeyBackslash},  //
    {'$', '4'},
    {']', kKeyRightBracket},
    {'}', kKeyRightBracket},  //
    {'%', '5'},
    {'`', kKeyGraveAccent},
    {'~', kKeyGraveAccent},  //
    {'^', '6'},
    {'\'', kKeyApostrophe},
    {'"', kKeyApostrophe},  //
    {'&', '7'},
    {127, kKeyBackspace},
    {'*', '8'},  //
    {0xF700, kKeyUp},
    {'(', '9'},
    {0xF701, kKeyDown},  //
    {')', '0'},
    {0xF702, kKeyLeft},
    {0xF728, kKeyDelete},  //
    {0xF703, kKeyRight},
    {0xF729, kKeyHome},
    {0xF72B, kKeyEnd},  //
    {0xF72C, kKeyPageUp},
    {0xF72D, kKeyPageDown},
    {0xF746, kKeyInsert},  //
};

constexpr KeyCharacter kMenuKeys[] = {
    {127, kKeyBackspace},    {9, kKeyTab},           {13, kKeyReturn},       {27, kKeyEscape},
    {32, kKeySpace},         {0xF72C, kKeyPageUp},   {0xF72D, kKeyPageDown}, {0xF72B, kKeyEnd},
    {0xF729, kKeyHome},      {0xF702, kKeyLeft},     {0xF700, kKeyUp},       {0xF703, kKeyRight},
    {0xF701, kKeyDown},      {0xF746, kKeyInsert},   {0xF728, kKeyDelete},   {';', kKeySemicolon},
    {'=', kKeyEquals},       {',', kKeyComma},       {'-', kKeyMinus},       {'.', kKeyPeriod},
    {'/', kKeySlash},        {'`', kKeyGraveAccent}, {'[', kKeyLeftBracket}, {'\\', kKeyBackslash},
    {']', kKeyRightBracket}, {'\'', kKeyApostrophe}, {3, kKeyEnter},
};

struct KeyName {
  uint32_t keyCode;
  const char* name;
};

constexpr KeyName kKeyNames[] = {
    {kKeyBackspace, "Bkspce"},  {kKeyTab, "Tab"},           {kKeyReturn, "Return"},
    {kKeyShift, "Shift"},       {kKeyControl, "Ctrl"},      {kKeyAlt, "Alt"},
    {kKeyCapsLock, "CapsLock"}, {kKeyEscape, "Esc"},        {kKeySpace, "Space"},
    {kKeyPageUp, "PageUp"},     {kKeyPageDown, "PageDown"}, {kKeyEnd, "End"},
    {kKeyHome, "Home"},         {kKeyLeft, "Left Arrow"},   {kKeyUp, "Up Arrow"},
    {kKeyRight, "Right Arrow"}, {kKeyDown, "Down Arrow"},   {kKeyInsert, "Ins"},
    {kKeyDelete, "Del"},        {kKeyEnter, "Enter"},       {kKeySemicolon, ";"},
    {kKeyEquals, "="},          {kKeyComma, ","},           {kKeyMinus, "-"},
    {kKeyPeriod, "."},          {kKeySlash, "/"},           {kKeyGraveAccent, "`"},
    {kKeyLeftBracket, "["},     {kKeyBackslash, "\\"},      {kKeyRightBracket, "]"},
    {kKeyApostrophe, "'"},
};

}  // namespace

uint32_t TranslateMacKey(uint16_t character) {
  if (isDigitOrCapital(character)) return character;
  if (character >= 'a' && character <= 'z') return character - 'a' + kKeyA;
  if (character >= kFirstFunctionKey && character <= kFirstFunctionKey + (kKeyF24 - kKeyF1))
    return character - kFirstFunctionKey + kKeyF1;
  const auto* const found = std::find_if(std::begin(kTypedKeys), std::end(kTypedKeys),
                                         [=](const KeyCharacter& key) { return key.character == character; });
  return found != std::end(kTypedKeys) ? found->keyCode : uint32_t{kKeyNone};
}

uint16_t MacKeyEquivalentForKeyCode(uint32_t keyCode) {
  if (isDigitOrCapital(keyCode)) return static_cast<uint16_t>(keyCode);
  if (keyCode >= kKeyF1 && keyCode <= kKeyF24)
    return static_cast<uint16_t>(keyCode - kKeyF1 + kFirstFunctionKey);
  const auto* const found = std::find_if(std::begin(kMenuKeys), std::end(kMenuKeys),
                                         [=](const KeyCharacter& key) { return key.keyCode == keyCode; });
  return found != std::end(kMenuKeys) ? found->character : uint16_t{0};
}

bool IsControlKeyDown() {
  return Native::PlatformSupport::isControlKeyDown();
}
bool IsShiftKeyDown() {
  return Native::PlatformSupport::isShiftKeyDown();
}
bool IsOptionKeyDown() {
  return Native::PlatformSupport::isOptionKeyDown();
}
bool IsCommandKeyDown() {
  return Native::PlatformSupport::isCommandKeyDown();
}
bool IsPrimaryModifierDown() {
  return IsCommandKeyDown();
}
bool IsCapsLockOn() {
  return Native::PlatformSupport::isCapsLockOn();
}

}  // namespace UI

String KeyNameTable(uint32_t keyCode) {
  if (UI::isDigitOrCapital(keyCode)) return String("%1").Arg(static_cast<char>(keyCode));
  if (keyCode >= UI::kKeyF1 && keyCode <= UI::kKeyF24) return String("F%1").Arg(keyCode - UI::kKeyF1 + 1);
  const auto* const found = std::find_if(std::begin(UI::kKeyNames), std::end(UI::kKeyNames),
                                         [=](const UI::KeyName& key) { return key.keyCode == keyCode; });
  return found != std::end(UI::kKeyNames) ? String(found->name) : String();
}
