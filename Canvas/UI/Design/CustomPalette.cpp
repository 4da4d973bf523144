#include <vector>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Cursor.h"
#include "Canvas/UI/Design/PaletteEditor.h"
#include "Canvas/UI/Properties/PropertyText.h"
#include "qBBase/Util/Clipboard.h"
#include "qBBase/Util/ConfigFile.h"

namespace UI {

namespace {

constexpr const char* kColorPrefix = "Color.";
constexpr const char* kAlphaPrefix = "Alpha.";
constexpr const char* kBoolPrefix = "Bool.";
constexpr const char* kIntPrefix = "Int.";

using KeyLister = void (Canvas::*)(std::vector<String>&) const;

std::vector<String> paletteKeys(const Canvas& canvas, KeyLister list) {
  std::vector<String> keys;
  (canvas.*list)(keys);
  return keys;
}

/// True when the name is that of a palette value, whether it can be read or not.
bool loadPaletteValue(Canvas& canvas, const Util::ConfigFile& store, const String& path, const String& name) {
  const auto keyBehind = [&](const char* prefix) { return name.Mid(String(prefix).Length()); };
  if (name.StartsWith(kColorPrefix)) {
    const checked_value<uint32_t> color = StringToColor(store.GetString(path, String()));
    if (color) canvas.setPaletteColor(keyBehind(kColorPrefix), *color);
  } else if (name.StartsWith(kAlphaPrefix)) {
    canvas.setPaletteAlpha(keyBehind(kAlphaPrefix), static_cast<uint8_t>(store.GetInt(path, 0)));
  } else if (name.StartsWith(kBoolPrefix)) {
    canvas.setPaletteBool(keyBehind(kBoolPrefix), store.GetBool(path, false));
  } else if (name.StartsWith(kIntPrefix)) {
    canvas.setPaletteInt(keyBehind(kIntPrefix), static_cast<int>(store.GetUInt(path, 0)));
  } else {
    return false;
  }
  return true;
}

String colorAsCode(uint32_t color) {
  String text("MakePixel(0x%1,0x%2,0x%3,%4)");
  for (const unsigned shift : {16u, 8u, 0u})
    text = text.Arg(String::Number(color >> shift & 0xFF, 16, 2u).ToUpper());
  return text.Arg(color >> 24);
}

/// A ruler, a sentence and another ruler.
String codeHeading(const String& text) {
  const String ruler = "\t//- -------------------------------------------------------------------------;\n";
  return ruler + "\t//\t" + text + "\n" + ruler;
}

/// A line for each key. The keys are put together with the rest, not inserted, as they may hold a "%1".
template <typename ValueText>
String codeSection(const Canvas& canvas, const char* title, const char* setter, KeyLister list,
                   ValueText valueText) {
  String code = String("\t// ") + title + "\n";
  for (const String& key : paletteKeys(canvas, list))
    code += String("\t") + setter + "( \"" + key + "\", " + valueText(key) + " );\n";
  return code + "\t\n";
}

String paletteAsCode(const Canvas& canvas) {
  return codeHeading("Begin pasted code from palette editor") +
         codeSection(canvas, "Colors", "SetColor", &Canvas::getPaletteColorKeys,
                     [&](const String& key) { return colorAsCode(*canvas.getPaletteColor(key)); }) +
         codeSection(
             canvas, "Alphas", "SetAlpha", &Canvas::getPaletteAlphaKeys,
             [&](const String& key) { return String::Number(unsigned{*canvas.getPaletteAlpha(key)}); }) +
         codeSection(
             canvas, "Bools", "SetBool", &Canvas::getPaletteBoolKeys,
             [&](const String& key) { return String(*canvas.getPaletteBool(key) ? "true" : "false"); }) +
         codeSection(canvas, "Ints", "SetInt", &Canvas::getPaletteIntKeys,
                     [&](const String& key) { return String::Number(*canvas.getPaletteInt(key)); }) +
         codeHeading("End pasted code from palette editor");
}

}  // namespace

bool PaletteEditor::loadCustomPalette(Canvas* canvas, Util::ConfigFile* store) {
  return loadCustomPalette(canvas, store, "Palette/CustomPaletteEnable", "Palette");
}

bool PaletteEditor::loadCustomPalette(Canvas* canvas, Util::ConfigFile* store, const String& enableKey,
                                      const String& paletteKey) {
  if (!store->GetBool(enableKey, false)) return false;
  SetArrowCursor();
  std::vector<String> names;
  store->GetKeys(paletteKey, names);
  bool found = false;
  for (const String& name : names) found |= loadPaletteValue(*canvas, *store, paletteKey + "/" + name, name);
  return found;
}

void PaletteEditor::saveCustomPalette(Canvas* canvas, Util::ConfigFile* store, const String& enableKey,
                                      const String& paletteKey) {
  SetArrowCursor();
  const auto path = [&](const char* prefix, const String& key) { return paletteKey + "/" + prefix + key; };
  store->SetBool(enableKey, true);
  for (const String& key : paletteKeys(*canvas, &Canvas::getPaletteColorKeys))
    store->SetString(path(kColorPrefix, key), ColorToString(*canvas->getPaletteColor(key), true));
  for (const String& key : paletteKeys(*canvas, &Canvas::getPaletteAlphaKeys))
    store->SetInt(path(kAlphaPrefix, key), *canvas->getPaletteAlpha(key));
  for (const String& key : paletteKeys(*canvas, &Canvas::getPaletteBoolKeys))
    store->SetBool(path(kBoolPrefix, key), *canvas->getPaletteBool(key));
  for (const String& key : paletteKeys(*canvas, &Canvas::getPaletteIntKeys))
    store->SetUInt(path(kIntPrefix, key), static_cast<unsigned>(*canvas->getPaletteInt(key)));
}

void PaletteEditor::clearCustomPalette(Util::ConfigFile* store, const String& enableKey,
                                       const String& paletteKey) {
  store->SetBool(enableKey, false);
  std::vector<String> names;
  store->GetKeys(paletteKey, names);
  for (const String& name : names) {
    for (const char* prefix : {kColorPrefix, kAlphaPrefix, kBoolPrefix, kIntPrefix})
      if (name.StartsWith(prefix)) store->Remove(paletteKey + "/" + name);
  }
}

void PaletteEditor::copyCodeToClipboard() {
  if (!IsControlKeyDown() || !IsShiftKeyDown() || !IsOptionKeyDown()) return;
  Util::Clipboard::SetData(nullptr, {}, {}, paletteAsCode(*getCanvas()));
}

}  // namespace UI
