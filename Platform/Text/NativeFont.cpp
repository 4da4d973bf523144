#include "Platform/Text/NativeFont.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <set>
#include <tuple>

namespace Platform {

namespace {

/// The installed fonts and those registered since. The configuration is our own: fontconfig's shared one
/// belongs to the host, whose threads may be reading it.
struct Fonts {
  std::mutex lock;
  FcConfig* config = FcInitLoadConfigAndFonts();
  std::set<std::string> registeredFiles;
};

/// Stays until the process ends. Whoever asks even later finds no font.
Fonts& fonts() {
  static Fonts& fonts = []() -> Fonts& {
    std::atexit([] {
      const std::lock_guard<std::mutex> guard(Platform::fonts().lock);
      if (Platform::fonts().config) FcConfigDestroy(Platform::fonts().config);
      Platform::fonts().config = nullptr;
    });
    return *new Fonts;
  }();
  return fonts;
}

struct Style {
  bool bold = false;
  bool italic = false;
  bool condensed = false;
};

char toLower(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
}

/// Compares names as they are asked for, without regard to case, with names that may have blanks.
bool isSameName(std::string_view name, std::string_view installed) {
  size_t at = 0;
  for (char c : installed) {
    if (c == ' ') continue;
    if (at == name.size() || toLower(name[at]) != toLower(c)) return false;
    ++at;
  }
  return at == name.size();
}

/// Reads the part behind the '-' of a name, such as "BoldItalicMT". Nothing when it holds another word.
std::optional<Style> parseStyle(std::string_view text) {
  Style style;
  struct Word {
    std::string_view text;
    bool Style::*flag;
  };
  static constexpr Word kWords[] = {
      {"Regular", nullptr},
      {"MT", nullptr},
      {"Condensed", &Style::condensed},
      {"Bold", &Style::bold},
      {"Italic", &Style::italic},
      {"Oblique", &Style::italic},
  };
  while (!text.empty()) {
    const auto word = std::find_if(std::begin(kWords), std::end(kWords),
                                   [&](const Word& word) { return text.starts_with(word.text); });
    if (word == std::end(kWords)) return std::nullopt;
    if (word->flag) style.*(word->flag) = true;
    text.remove_prefix(word->text.size());
  }
  return style;
}

struct Substitute {
  std::string_view asked;
  /// In the order of preference.
  std::string_view installed[5];
};

/// Families of other systems and what serves them here: similar faces, or ones of the same script.
constexpr Substitute kSubstitutes[] = {
    {"Arial", {"LiberationSans"}},
    {"ArialMT", {"LiberationSans"}},
    {"Tahoma", {"LiberationSans"}},
    {"Verdana", {"LiberationSans"}},
    {"ArialNarrow", {"LiberationSansNarrow"}},
    {"ArialUnicodeMS", {"NotoSansCJKSC", "NotoSansCJKJP", "WenQuanYiZenHei", "WenQuanYiMicroHei"}},
    {"NewGulim", {"NotoSansCJKKR", "NotoSansCJKSC", "NotoSansCJKJP", "WenQuanYiZenHei", "WenQuanYiMicroHei"}},
    {"MicrosoftJhengHei",
     {"NotoSansCJKTC", "NotoSansCJKSC", "NotoSansCJKJP", "WenQuanYiZenHei", "WenQuanYiMicroHei"}},
};

std::string_view textOf(const FcPattern* font, const char* property, int index = 0) {
  FcChar8* text = nullptr;
  if (FcPatternGetString(font, property, index, &text) != FcResultMatch) return {};
  return reinterpret_cast<const char*>(text);
}

int numberOf(const FcPattern* font, const char* property, int fallback) {
  // Variable fonts have ranges here, which don't convert; their named instances are listed apart.
  int number = 0;
  return FcPatternGetInteger(font, property, 0, &number) == FcResultMatch ? number : fallback;
}

bool isScalable(const FcPattern* font) {
  FcBool scalable = FcFalse;
  return FcPatternGetBool(font, FC_SCALABLE, 0, &scalable) == FcResultMatch && scalable;
}

bool isBold(const FcPattern* font) {
  return numberOf(font, FC_WEIGHT, FC_WEIGHT_NORMAL) >= FC_WEIGHT_DEMIBOLD;
}

bool isItalic(const FcPattern* font) {
  return numberOf(font, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN;
}

bool hasFamily(const FcPattern* font, std::string_view family) {
  for (int i = 0;; ++i) {
    const std::string_view name = textOf(font, FC_FAMILY, i);
    if (name.empty()) return false;
    if (isSameName(family, name)) return true;
  }
}

/// Calls `visit` with every scalable font and whether it was registered, the installed ones first: nobody
/// vouches for a registered file, so it never takes the place of an installed one.
template <typename Visit>
void forEachFont(FcConfig* config, Visit visit) {
  if (!config) return;
  for (FcSetName name : {FcSetSystem, FcSetApplication}) {
    const FcFontSet* set = FcConfigGetFonts(config, name);
    for (int i = 0; set && i < set->nfont; ++i) {
      if (isScalable(set->fonts[i])) visit(set->fonts[i], name == FcSetApplication);
    }
  }
}

/// The face of the family that is nearest to the usual weight and width of the style; null when the family
/// has no face in that style.
const FcPattern* findFace(FcConfig* config, std::string_view family, const Style& style) {
  const FcPattern* best = nullptr;
  // The order of the fonts is that of their folders on the disk, so equal ones are told apart by path.
  std::tuple<bool, int, std::string_view> bestRank;
  forEachFont(config, [&](const FcPattern* font, bool isRegistered) {
    const int width = numberOf(font, FC_WIDTH, FC_WIDTH_NORMAL);
    const bool hasStyle = isBold(font) == style.bold && isItalic(font) == style.italic &&
                          (!style.condensed || width < FC_WIDTH_SEMICONDENSED);
    if (!hasStyle || !hasFamily(font, family)) return;
    const int weight = numberOf(font, FC_WEIGHT, FC_WEIGHT_NORMAL);
    const int distance = std::abs(weight - (style.bold ? FC_WEIGHT_BOLD : FC_WEIGHT_NORMAL)) +
                         std::abs(width - (style.condensed ? FC_WIDTH_CONDENSED : FC_WIDTH_NORMAL));
    const std::tuple rank(isRegistered, distance, textOf(font, FC_FILE));
    if (best && rank >= bestRank) return;
    best = font;
    bestRank = rank;
  });
  return best;
}

const FcPattern* findByPostScriptName(FcConfig* config, std::string_view name) {
  const FcPattern* found = nullptr;
  forEachFont(config, [&](const FcPattern* font, bool) {
    if (!found && isSameName(name, textOf(font, FC_POSTSCRIPT_NAME))) found = font;
  });
  return found;
}

const FcPattern* findFont(FcConfig* config, std::string_view name) {
  const size_t dash = name.find('-');
  const std::string_view family = name.substr(0, dash);
  const std::optional<Style> style =
      parseStyle(dash == std::string_view::npos ? std::string_view() : name.substr(dash + 1));

  for (const Substitute& substitute : kSubstitutes) {
    if (!isSameName(family, substitute.asked)) continue;
    for (std::string_view installed : substitute.installed) {
      const FcPattern* font = style && !installed.empty() ? findFace(config, installed, *style) : nullptr;
      if (font) return font;
    }
    return nullptr;
  }
  if (const FcPattern* font = findByPostScriptName(config, name)) return font;
  return style ? findFace(config, family, *style) : nullptr;
}

/// Fills in the vertical metrics. They stay 0 for a file that can't be read.
void readMetrics(NativeFont& font) {
  FT_Library library = nullptr;
  if (FT_Init_FreeType(&library) != 0) return;
  const std::unique_ptr<FT_LibraryRec_, decltype(&FT_Done_FreeType)> owner(library, &FT_Done_FreeType);
  FT_Face face = nullptr;
  if (FT_New_Face(library, font.filePath.c_str(), font.faceIndex, &face) != 0) return;
  if (face->units_per_EM != 0) {
    const float scale = font.size / face->units_per_EM;
    font.ascender = face->ascender * scale;
    font.descender = face->descender * scale;
    font.leading = std::max(0, face->height - face->ascender + face->descender) * scale;
  }
  FT_Done_Face(face);
}

NativeFont describe(const FcPattern* pattern, float size) {
  NativeFont font;
  font.filePath = textOf(pattern, FC_FILE);
  font.faceIndex = numberOf(pattern, FC_INDEX, 0);
  font.postScriptName = textOf(pattern, FC_POSTSCRIPT_NAME);
  font.size = size;
  font.bold = isBold(pattern);
  font.italic = isItalic(pattern);
  readMetrics(font);
  return font;
}

/// What fontconfig takes for the family "sans-serif", else any font.
const FcPattern* findAnyFont(FcConfig* config) {
  if (!config) return nullptr;
  const FcPattern* found = nullptr;
  if (FcPattern* wanted = FcNameParse(reinterpret_cast<const FcChar8*>("sans-serif:scalable=true"))) {
    FcConfigSubstitute(config, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result = FcResultNoMatch;
    if (FcPattern* match = FcFontMatch(config, wanted, &result)) {
      // The match is a copy that was adapted to what was wanted: take the font itself.
      const std::string_view path = textOf(match, FC_FILE);
      forEachFont(config, [&](const FcPattern* font, bool) {
        if (!found && textOf(font, FC_FILE) == path) found = font;
      });
      FcPatternDestroy(match);
    }
    FcPatternDestroy(wanted);
  }
  forEachFont(config, [&](const FcPattern* font, bool) {
    if (!found) found = font;
  });
  return found;
}

}  // namespace

std::optional<NativeFont> findNativeFont(std::string_view name, float size) {
  if (name.empty()) return std::nullopt;
  const std::lock_guard<std::mutex> guard(fonts().lock);
  const FcPattern* font = findFont(fonts().config, name);
  if (!font) return std::nullopt;
  return describe(font, size);
}

NativeFont systemNativeFont(float size) {
  const std::lock_guard<std::mutex> guard(fonts().lock);
  const FcPattern* font = findFace(fonts().config, "LiberationSans", {});
  if (!font) font = findAnyFont(fonts().config);
  if (font) return describe(font, size);
  NativeFont none;
  none.size = size;
  return none;
}

bool registerFontFile(const std::string& path) {
  const std::lock_guard<std::mutex> guard(fonts().lock);
  if (!fonts().config) return false;
  if (fonts().registeredFiles.contains(path)) return true;
  if (!FcConfigAppFontAddFile(fonts().config, reinterpret_cast<const FcChar8*>(path.c_str()))) return false;
  fonts().registeredFiles.insert(path);
  return true;
}

}  // namespace Platform
