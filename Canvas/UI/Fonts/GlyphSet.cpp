#include "Canvas/UI/Fonts/GlyphSet.h"

#include FT_BITMAP_H
#include FT_GLYPH_H

#include <cmath>

namespace UI {

namespace {

/// A glyph of a damaged font may claim to be larger than any memory.
constexpr FT_Pos kMaxGlyphPixels = 1 << 22;
constexpr size_t kMaxKeptPixels = 1 << 23;
/// In points and in pixels per point.
constexpr float kMaxSize = 4096;
constexpr float kMaxScale = 64;

/// Ideographs and their neighbours begin here. Few of their fonts come with instructions, and strokes between
/// two pixels get lost in small sizes.
constexpr uint32_t kFirstIdeograph = 0x2E80;

constexpr int toWholePixels(FT_Pos distance) {
  return static_cast<int>((distance + 32) >> 6);
}

struct GlyphDeleter {
  void operator()(FT_Glyph glyph) const { FT_Done_Glyph(glyph); }
};
using OwnedGlyph = std::unique_ptr<FT_GlyphRec_, GlyphDeleter>;

/// Copies a bitmap of any format into one of a byte for each pixel. False when that failed.
bool copyPixels(FT_Library library, const FT_BitmapGlyph source, GlyphSet::Bitmap& target) {
  FT_Bitmap bytes;
  FT_Bitmap_Init(&bytes);
  const bool isCopied = FT_Bitmap_Convert(library, &source->bitmap, &bytes, 1) == 0;
  if (isCopied) {
    target.left = source->left;
    target.top = source->top;
    target.width = static_cast<int>(bytes.width);
    target.height = static_cast<int>(bytes.rows);
    target.pixels.reserve(size_t{bytes.width} * bytes.rows);
    // One-bit bitmaps come out as 0 and 1.
    const unsigned full = bytes.num_grays > 1 ? bytes.num_grays - 1u : 1u;
    for (unsigned y = 0; y < bytes.rows; ++y) {
      const uint8_t* row = bytes.buffer + static_cast<ptrdiff_t>(y) * bytes.pitch;
      for (unsigned x = 0; x < bytes.width; ++x) {
        target.pixels.push_back(static_cast<uint8_t>(row[x] * 255u / full));
      }
    }
  }
  FT_Bitmap_Done(library, &bytes);
  return isCopied;
}

/// Renders a copy of the glyph. Bitmap fonts give the same picture in both modes.
bool render(FT_Library library, FT_Glyph glyph, FT_Render_Mode mode, GlyphSet::Bitmap& target) {
  FT_Glyph rendered = glyph;
  if (glyph->format == FT_GLYPH_FORMAT_BITMAP) {
    return copyPixels(library, reinterpret_cast<FT_BitmapGlyph>(glyph), target);
  }
  if (FT_Glyph_To_Bitmap(&rendered, mode, nullptr, /*destroy=*/0) != 0) return false;
  const OwnedGlyph owner(rendered);
  return copyPixels(library, reinterpret_cast<FT_BitmapGlyph>(rendered), target);
}

}  // namespace

const uint8_t* GlyphSet::freetype_glyph::getShade(const StrengthTable& table) const {
  for (const Shade& shade : m_shades) {
    if (shade.table == &table) return shade.strengths.data();
  }
  Shade& shade = m_shades[m_oldestShade];
  m_oldestShade = (m_oldestShade + 1) % m_shades.size();
  shade.table = &table;
  shade.strengths.assign(static_cast<size_t>(getShadePitch()) * mask.height, 0);
  for (int row = 0; row < mask.height; ++row) {
    for (int column = 0; column < mask.width; ++column) {
      const int greyRow = row - mask.top + grey.top;
      const int greyColumn = column + mask.left - grey.left;
      const bool isCovered =
          greyRow >= 0 && greyRow < grey.height && greyColumn >= 0 && greyColumn < grey.width;
      const uint8_t coverage = isCovered ? grey.pixels[greyRow * grey.width + greyColumn] : 0;
      const bool isFilled = mask.pixels[row * mask.width + column] != 0;
      shade.strengths[row * getShadePitch() + column] = table[isFilled][coverage];
    }
  }
  return shade.strengths.data();
}

GlyphSet::GlyphSet(SharedFace face, float size, float scale, FT_Int32 loadFlags)
    : m_face(face), m_size(std::move(face)), m_loadFlags(loadFlags) {
  // Written so that numbers which aren't any are refused, too.
  m_isValid = size > 0 && size <= kMaxSize && scale > 0 && scale <= kMaxScale &&
              m_size.set(0, std::lround(size * 64), 0, static_cast<FT_UInt>(72 * scale));
}

const GlyphSet::freetype_glyph* GlyphSet::find(uint32_t character) {
  if (!m_isValid) return nullptr;
  if (character < m_ascii.size() && m_ascii[character]) return m_ascii[character];
  const FT_UInt index = m_face->Access([&](FT_Face handle) { return FT_Get_Char_Index(handle, character); });
  if (index == 0) return nullptr;
  const FT_Int32 hinting = character >= kFirstIdeograph ? FT_LOAD_FORCE_AUTOHINT : 0;
  const freetype_glyph* glyph = load(index, m_loadFlags | hinting);
  if (character < m_ascii.size()) m_ascii[character] = glyph;
  return glyph;
}

const GlyphSet::freetype_glyph* GlyphSet::load(uint32_t index, FT_Int32 loadFlags) {
  std::unique_ptr<freetype_glyph>& kept = m_glyphs[index];
  if (kept) return kept.get();
  kept = std::make_unique<freetype_glyph>();
  kept->index = index;

  const FT_Face face = m_size.activate();
  FT_Glyph copy = nullptr;
  if (FT_Load_Glyph(face, index, loadFlags) != 0 || FT_Get_Glyph(face->glyph, &copy) != 0) return kept.get();
  const OwnedGlyph glyph(copy);
  FT_BBox box;
  FT_Glyph_Get_CBox(copy, FT_GLYPH_BBOX_PIXELS, &box);
  const FT_Pos width = box.xMax - box.xMin;
  const FT_Pos height = box.yMax - box.yMin;
  if (width < 0 || height < 0 || (height > 0 && width > kMaxGlyphPixels / height)) return kept.get();

  const FT_Library library = face->glyph->library;
  if (!render(library, copy, FT_RENDER_MODE_NORMAL, kept->grey) ||
      !render(library, copy, FT_RENDER_MODE_MONO, kept->mask)) {
    return kept.get();
  }
  kept->left = static_cast<int>(box.xMin);
  kept->right = static_cast<int>(box.xMax);
  kept->advance = toWholePixels(face->glyph->advance.x);
  kept->isRendered = true;
  m_pixelCount += kept->grey.pixels.size() + kept->mask.pixels.size();
  return kept.get();
}

int GlyphSet::getKerning(uint32_t leftIndex, uint32_t rightIndex) {
  KernedPair& pair = m_kernedPairs[(leftIndex * 61 + rightIndex) % m_kernedPairs.size()];
  if (pair.left == leftIndex && pair.right == rightIndex) return pair.distance;
  FT_Vector distance{};
  FT_Get_Kerning(m_size.activate(), leftIndex, rightIndex, FT_KERNING_DEFAULT, &distance);
  pair = {leftIndex, rightIndex, toWholePixels(distance.x)};
  return pair.distance;
}

void GlyphSet::dropWhenLarge() {
  if (m_pixelCount <= kMaxKeptPixels) return;
  m_glyphs.clear();
  m_ascii.fill(nullptr);
  m_pixelCount = 0;
}

}  // namespace UI
