#include "Canvas/UI/Core/FontRegistry.h"

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Properties/PropertySerializer.h"

namespace UI {

namespace {

constexpr char kRegular[] = "SourceSansPro-Regular";
constexpr char kBold[] = "SourceSansPro-Bold";
constexpr char kSemibold[] = "SourceSansPro-Semibold";

struct FontRow {
  uint32_t id;
  const char* family;
  float size;
  bool autoHinting = false;
  /// Left as the family draws itself: neither thinned nor spaced.
  bool isPlain = false;
  const char* fallbackFamily = nullptr;
};

constexpr FontRow kFonts[] = {
    {.id = 11, .family = kBold, .size = 16, .isPlain = true},
    {.id = 17, .family = kBold, .size = 20, .isPlain = true},
    {.id = 3, .family = kRegular, .size = 10},
    {.id = 1, .family = kRegular, .size = 12},
    {.id = 0, .family = kRegular, .size = 13, .autoHinting = true},
    {.id = 4, .family = kRegular, .size = 14, .autoHinting = true},
    {.id = 18, .family = kRegular, .size = 15},
    {.id = 5, .family = kRegular, .size = 16},
    {.id = 6, .family = kRegular, .size = 20},
    {.id = 7, .family = kRegular, .size = 22},
    {.id = 19, .family = kSemibold, .size = 24},
    {.id = 8, .family = kRegular, .size = 35},
    {.id = 13, .family = kRegular, .size = 13, .fallbackFamily = "Tahoma"},
};

constexpr float kDefaultSizes[] = {13, 12, 12, 10, 14, 16, 20, 22, 35, 12, 12, 16, 12, 12, 12, 12, 12, 20};
constexpr float kOtherSize = 12;
constexpr uint32_t kGlobalFontCount = 20;

GlobalFontSettings& globalSettings() {
  static GlobalFontSettings settings;
  return settings;
}

/// An absent argument takes the last setting, a present one becomes it.
template <typename T>
void exchange(checked_value<T>& argument, T& setting) {
  if (!argument) argument = setting;
  setting = *argument;
}

const char* asDigit(bool value) {
  return value ? "1" : "0";
}

}  // namespace

array_ref<const char* const> ValueNames(DunvaleFont) {
  static constexpr const char* kNames[20] = {
      "FONT_TINY",          "FONT_SMALL",   "FONT_NORMAL",      "FONT_LARGE",
      "FONT_FIFTEEN_POINT", "FONT_LARGER",  "FONT_LARGER_BOLD", "FONT_EVEN_LARGER",
      "FONT_HUGE",          "FONT_READOUT", "FONT_SUPER_HUGE",  "FONT_EVEN_LARGER_BOLD",
  };
  return kNames;
}

void setUpDunvaleFonts(Canvas& canvas) {
  for (const FontRow& row : kFonts) {
    FontDescription description = makeDunvaleFontDescription(String(), row.size);
    description.family = row.family;
    if (row.fallbackFamily) description.fallbackFamily = row.fallbackFamily;
    description.autoHinting = row.autoHinting;
    if (row.isPlain) description.weight = description.letterSpacing = 0;
    canvas.setFont(row.id, description);
  }
  canvas.getPropertyTypes().EnsureNamedEnumType<DunvaleFont>("Dunvale Font");
}

FontDescription makeDunvaleFontDescription(const String& filePath, float size) {
  return {.filePath = filePath,
          .family = kRegular,
          .fallbackFamily = "Arial Unicode",
          .size = size,
          .weight = -0.3f,
          .letterSpacing = 0.1f,
          .antialias = 1,
          .aaMode = 2};
}

float getDefaultFontSize(uint32_t fontId) {
  return fontId < std::size(kDefaultSizes) ? kDefaultSizes[fontId] : kOtherSize;
}

void applyGlobalFontSettings(Canvas* canvas, checked_value<String>& family, checked_value<String>& aaModeName,
                             checked_value<bool>& useFreeType, checked_value<bool>& autoHinting,
                             checked_value<float>& sizeOffset) {
  if (!canvas) return;
  GlobalFontSettings& settings = globalSettings();
  exchange(family, settings.fontFamily);
  exchange(aaModeName, settings.aaModeName);
  exchange(useFreeType, settings.useFreeType);
  exchange(sizeOffset, settings.sizeOffset);
  if (autoHinting) settings.autoHinting = autoHinting;

  for (uint32_t id = 0; id < kGlobalFontCount; ++id) {
    const FontDescription description{.family = *family,
                                      .size = getDefaultFontSize(id) + *sizeOffset,
                                      .useSystemRenderer = *useFreeType ? 0u : 1u,
                                      .antialias = *aaModeName == "none" ? 0u : 1u,
                                      .aaMode = *aaModeName == "simple" ? 1u : 0u,
                                      .autoHinting = autoHinting.value_or(false)};
    canvas->setFont(id, description);
  }
}

String describeGlobalFontSettings() {
  const GlobalFontSettings& settings = globalSettings();
  return String("Family: %1\nAAMode: %2\nFreetype: %3\nAutoHinting: %4 - %5\nSize Offset: %6\n")
      .Arg(settings.fontFamily)
      .Arg(settings.aaModeName)
      .Arg(asDigit(settings.useFreeType))
      .Arg(asDigit(*settings.autoHinting))
      .Arg(settings.autoHinting ? "Valid" : "Invalid")
      .Arg(settings.sizeOffset);
}

String getGlobalFontSettingsKey() {
  const GlobalFontSettings& settings = globalSettings();
  return String("%1:%2:%3:%4:%5:%6")
      .Arg(settings.fontFamily)
      .Arg(settings.aaModeName)
      .Arg(asDigit(settings.useFreeType))
      .Arg(asDigit(settings.autoHinting.has_value()))
      .Arg(asDigit(*settings.autoHinting))
      .Arg(settings.sizeOffset);
}

}  // namespace UI
