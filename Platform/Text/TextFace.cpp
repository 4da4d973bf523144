#include "Platform/Text/TextFace.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <cmath>
#include <tuple>

namespace Platform {
namespace {

constexpr float kSystemSize = 13;
constexpr double kUnits = 64;  // of the library, in a pixel

/// With the letters of many languages.
constexpr const char* kOtherFonts[] = {"DejaVuSans", "ArialUnicodeMS"};

FT_Library library() {
  static const FT_Library library = [] {
    FT_Library made = nullptr;
    FT_Init_FreeType(&made);
    return made;
  }();
  return library;
}

}  // namespace

TextFace& TextFace::find(const NativeFont& font, double scale) {
  using Key = std::tuple<std::string, int, float, double>;
  static auto* const faces = new std::map<Key, std::unique_ptr<TextFace>>;
  auto& face = (*faces)[{font.filePath, font.faceIndex, font.size, scale}];
  if (!face) face.reset(new TextFace(font, scale));
  return *face;
}

TextFace& TextFace::system(double scale, bool isBold) {
  static const NativeFont regular = systemNativeFont(kSystemSize);
  static const NativeFont bold = findNativeFont("Arial-Bold", kSystemSize).value_or(regular);
  return find(isBold ? bold : regular, scale);
}

TextFace::TextFace(const NativeFont& font, double scale)
    : m_size(font.size),
      m_scale(scale),
      m_ascender(font.ascender),
      m_lineHeight(std::ceil(font.ascender - font.descender)) {
  if (!library() || FT_New_Face(library(), font.filePath.c_str(), font.faceIndex, &m_face)) {
    m_face = nullptr;
    return;
  }
  FT_Set_Char_Size(m_face, 0, FT_F26Dot6(std::lround(font.size * scale * kUnits)), 72, 72);
}

TextFace::~TextFace() {
  if (m_face) FT_Done_Face(m_face);
}

bool TextFace::has(char32_t character) const {
  return m_face && FT_Get_Char_Index(m_face, character);
}

const TextFace::Glyph& TextFace::glyph(char32_t character) {
  const auto [entry, isNew] = m_glyphs.try_emplace(character);
  Glyph& glyph = entry->second;
  for (const char* name : kOtherFonts) {
    if (!isNew || has(character)) break;
    const auto other = findNativeFont(name, m_size);
    if (!other || !find(*other, m_scale).has(character)) continue;
    return glyph = find(*other, m_scale).glyph(character);
  }
  if (!isNew || !m_face || FT_Load_Char(m_face, character, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT))
    return glyph;
  const FT_GlyphSlot slot = m_face->glyph;
  glyph.advance = double(slot->advance.x) / kUnits;  // whole pixels, so that letters keep their distances
  if (slot->bitmap.pixel_mode != FT_PIXEL_MODE_GRAY) return glyph;
  glyph.width = int(slot->bitmap.width);
  glyph.height = int(slot->bitmap.rows);
  glyph.left = slot->bitmap_left;
  glyph.top = slot->bitmap_top;
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* row = slot->bitmap.buffer + ptrdiff_t(y) * slot->bitmap.pitch;
    glyph.cover.insert(glyph.cover.end(), row, row + glyph.width);
  }
  return glyph;
}

double TextFace::widthOf(std::u32string_view text) {
  double width = 0;
  for (const char32_t character : text) width += glyph(character).advance;
  return width / m_scale;
}

}  // namespace Platform
