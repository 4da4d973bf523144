#pragma once

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

class Font;
class FreeTypeFontFaceCache;
class StringWidthCache;
class TextBitmapCache;
class Window;

/// What a font needs of the canvas that owns it, so that text can be measured and drawn without one.
/// It outlives its fonts. User-interface thread only.
class FontEnvironment {
 public:
  /// The fonts 0, 1 and 2 stand in, in this order, for characters that a font lacks. Null when there is none.
  virtual Font* getFallbackFont(const checked_value<unsigned>& index) = 0;

  /// Every text passes the filter before it is measured or drawn; widths aren't cached meanwhile.
  virtual bool hasTextFilter() const = 0;
  /// The text itself without a filter.
  virtual String filterText(const String& text) const = 0;

  /// Null when measured widths are not kept.
  virtual StringWidthCache* getStringWidthCache() = 0;
  /// The open faces that the fonts share. Never null.
  virtual FreeTypeFontFaceCache* getFontFaceCache() = 0;

  /// The open dialog that holds the window being drawn; null outside of dialogs. Its address is only a name
  /// for the texts in the dialog text cache.
  virtual Window* getDialogOfDrawingWindow() = 0;
  /// The rendered texts of open dialogs. Never null.
  virtual TextBitmapCache* getDialogTextCache() = 0;

 protected:
  ~FontEnvironment() = default;
};

}  // namespace UI
