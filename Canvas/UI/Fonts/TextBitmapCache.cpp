#include "Canvas/UI/Fonts/TextBitmapCache.h"

#include <cstring>

namespace UI {

namespace {

/// In one font. A value that keeps changing would otherwise fill the memory while its dialog is open.
constexpr size_t kMaxTexts = 1000;

}  // namespace

bool TextBitmapCache::TextAndColor::operator<(const TextAndColor& other) const {
  const int order = std::strcmp(text.CStr(), other.text.CStr());
  return order != 0 ? order < 0 : color < other.color;
}

void TextBitmapCache::setDialog(const Window* dialog, bool added) {
  if (added) {
    m_dialogs[dialog].clear();
  } else {
    m_dialogs.erase(dialog);
  }
}

std::shared_ptr<DIBits> TextBitmapCache::lookup(const Window* dialog, uint32_t textKey,
                                                const FontDescription& description, const String& text,
                                                uint32_t color) const {
  const auto texts = m_dialogs.find(dialog);
  if (texts == m_dialogs.end()) return nullptr;
  const auto sameKey = texts->second.find(textKey);
  if (sameKey == texts->second.end()) return nullptr;
  const auto entry = sameKey->second.find({text, color});
  if (entry == sameKey->second.end() || !(entry->second.description == description)) return nullptr;
  return entry->second.bitmap;
}

void TextBitmapCache::insert(const Window* dialog, uint32_t textKey, const FontDescription& description,
                             const String& text, uint32_t color, std::shared_ptr<DIBits> bitmap) {
  const auto texts = m_dialogs.find(dialog);
  if (texts == m_dialogs.end()) return;
  Texts& sameKey = texts->second[textKey];
  if (sameKey.size() >= kMaxTexts) sameKey.clear();
  sameKey.insert_or_assign(TextAndColor{text, color}, Entry{description, std::move(bitmap)});
}

}  // namespace UI
