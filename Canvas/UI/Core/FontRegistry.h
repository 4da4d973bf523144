#pragma once

#include <cstdint>

#include "Canvas/UI/Fonts/FontDescription.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/array_ref.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

class Canvas;

/// The uses of text that a property of the type "Dunvale Font" can name.
enum class DunvaleFont : uint32_t {
  FONT_TINY,
  FONT_SMALL,
  FONT_NORMAL,
  FONT_LARGE,
  FONT_FIFTEEN_POINT,
  FONT_LARGER,
  FONT_LARGER_BOLD,
  FONT_EVEN_LARGER,
  FONT_HUGE,
  FONT_READOUT,
  FONT_SUPER_HUGE,
  FONT_EVEN_LARGER_BOLD,
};
/// Eight more values have the empty name.
array_ref<const char* const> ValueNames(DunvaleFont);

/// Fills thirteen font ids of the canvas with the typeface of the product family and makes the property type
/// "Dunvale Font" known. May be called again; the fonts are then made anew.
void setUpDunvaleFonts(Canvas& canvas);
/// The description that all of these fonts start from. An empty path finds the file by name.
FontDescription makeDunvaleFontDescription(const String& filePath, float size);

/// In points.
float getDefaultFontSize(uint32_t fontId);

/// What `applyGlobalFontSettings` applied last, for all canvases of the process.
struct GlobalFontSettings {
  String fontFamily = "Arial";
  /// "none" draws without anti-aliasing, "simple" with grey coverage alone, all others with the mixed mask.
  String aaModeName = "agg";
  bool useFreeType = true;
  checked_value<bool> autoHinting = false;
  /// Added to the default size of every font, in points.
  float sizeOffset = 0;
};

/// Makes the fonts 0 to 19 of the canvas anew from one family. Settings that are absent repeat the last ones
/// and come back filled in, except for `autoHinting`. Does nothing without a canvas.
void applyGlobalFontSettings(Canvas* canvas, checked_value<String>& family, checked_value<String>& aaModeName,
                             checked_value<bool>& useFreeType, checked_value<bool>& autoHinting,
                             checked_value<float>& sizeOffset);

/// The settings line by line for a reader, and in one line as a key.
String describeGlobalFontSettings();
String getGlobalFontSettingsKey();

}  // namespace UI
