#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "Canvas/UI/Fonts/FontDescription.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

class DIBits;
class Window;

/// The texts of open dialogs as bitmaps, so that each is rendered once while its dialog is open.
///
/// A dialog's address only names its texts; the window is never looked at. User-interface thread only.
class TextBitmapCache : public noncopyable {
 public:
  /// To be called when a dialog has opened or closed; closing drops its bitmaps.
  void setDialog(const Window* dialog, bool added);

  /// `textKey` tells font and scale apart: `FreeTypeFont::getTextCacheKey`. Fonts may share a key, so the
  /// description decides. Null when there is no such bitmap.
  std::shared_ptr<DIBits> lookup(const Window* dialog, uint32_t textKey, const FontDescription& description,
                                 const String& text, uint32_t color) const;
  /// Does nothing for a dialog that isn't open.
  void insert(const Window* dialog, uint32_t textKey, const FontDescription& description, const String& text,
              uint32_t color, std::shared_ptr<DIBits> bitmap);

 private:
  struct TextAndColor {
    String text;
    uint32_t color;
    bool operator<(const TextAndColor& other) const;
  };
  struct Entry {
    FontDescription description;
    std::shared_ptr<DIBits> bitmap;
  };
  using Texts = std::map<TextAndColor, Entry>;

  std::map<const Window*, std::map<uint32_t, Texts>> m_dialogs;
};

}  // namespace UI
