#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

/// The two-pass text rendering written down once more, as plainly as possible and on FreeType alone: one
/// face, no clip, the line's corner at the corner of the pixels. What the product draws must equal it to the
/// bit.
class TwoPassText {
 public:
  TwoPassText(const char* fontFile, double size, double scale) {
    FT_Init_FreeType(&m_library);
    FT_New_Face(m_library, fontFile, 0, &m_face);
    // The metrics are those at scale 1, the glyphs those of the larger size.
    FT_Set_Char_Size(m_face, 0, std::lround(size * 64), 72, 72);
    const double ascent = (m_face->size->metrics.ascender + 63) / 64.0;
    const double descent = (63 - m_face->size->metrics.descender) / 64.0;
    m_baseline = static_cast<int>(ascent * scale);
    m_lineHeight = static_cast<int>((ascent + descent) * scale);
    FT_Set_Char_Size(m_face, 0, std::lround(size * 64), 0, static_cast<FT_UInt>(72 * scale));
  }
  ~TwoPassText() { FT_Done_FreeType(m_library); }
  TwoPassText(const TwoPassText&) = delete;
  TwoPassText& operator=(const TwoPassText&) = delete;

  int lineHeight() const { return m_lineHeight; }

  int width(const std::string& text) {
    int width = 0, advance = 0;
    for (size_t i = 0; i < text.size(); ++i) {
      const FT_UInt glyph = load(text[i]);
      const FT_BBox box = boxOf(m_face->glyph);
      width += i == 0 ? -static_cast<int>(box.xMin) : kerning(text[i - 1], glyph) + advance;
      advance = (m_face->glyph->advance.x + 32) >> 6;
      if (i + 1 == text.size()) width += static_cast<int>(box.xMax);
    }
    return width;
  }

  /// `greyPart` 0 to 1; the pixels are `stride` apart and at least the line's size.
  void draw(const std::string& text, double greyPart, unsigned color, unsigned alpha, unsigned* pixels,
            int stride) {
    const int w = width(text), h = lineHeight();
    unsigned long sum = 0;
    for (int y = 0; y < h; ++y) {
      for (int x = 0; x < w; ++x) {
        const unsigned p = pixels[y * stride + x];
        sum += (p & 255) + 2 * (p >> 16 & 255) + 3 * (p >> 8 & 255);
      }
    }
    long background = static_cast<long>(sum / (6ul * w * h));
    if (background == 0) background = 64;
    const long level = std::max({color & 255, color >> 8 & 255, color >> 16 & 255}) - background;
    const double gamma = 1 - 0.3 * static_cast<double>(level) / 255;

    std::vector<int> coverage(static_cast<size_t>(w) * h);
    forEachPixel(text, FT_RENDER_MODE_NORMAL, w, h, [&](int x, int y, int value) {
      coverage[y * w + x] = std::max(coverage[y * w + x], value);
    });
    forEachPixel(text, FT_RENDER_MODE_MONO, w, h, [&](int x, int y, int m) {
      const double v = (m + (coverage[y * w + x] - m) * greyPart) / 255;
      const double c = std::rint(255 * std::pow(v, gamma));
      put(pixels[y * stride + x], color, static_cast<unsigned>(std::rint(c * alpha / 255.0)));
    });
  }

 private:
  FT_UInt load(char character) {
    const FT_UInt glyph = FT_Get_Char_Index(m_face, static_cast<unsigned char>(character));
    FT_Load_Glyph(m_face, glyph, FT_LOAD_TARGET_MONO | FT_LOAD_MONOCHROME);
    return glyph;
  }

  static FT_BBox boxOf(FT_GlyphSlot slot) {
    FT_Glyph glyph;
    FT_Get_Glyph(slot, &glyph);
    FT_BBox box;
    FT_Glyph_Get_CBox(glyph, FT_GLYPH_BBOX_PIXELS, &box);
    FT_Done_Glyph(glyph);
    return box;
  }

  int kerning(char before, FT_UInt glyph) {
    FT_Vector distance;
    FT_Get_Kerning(m_face, FT_Get_Char_Index(m_face, static_cast<unsigned char>(before)), glyph,
                   FT_KERNING_DEFAULT, &distance);
    return static_cast<int>((distance.x + 32) >> 6);
  }

  template <typename Visit>
  void forEachPixel(const std::string& text, FT_Render_Mode mode, int w, int h, Visit visit) {
    int pen = 0;
    for (size_t i = 0; i < text.size(); ++i) {
      const FT_UInt glyph = load(text[i]);
      if (i == 0) pen = -static_cast<int>(boxOf(m_face->glyph).xMin);
      if (i > 0) pen += kerning(text[i - 1], glyph);
      const int advance = (m_face->glyph->advance.x + 32) >> 6;
      FT_Render_Glyph(m_face->glyph, mode);
      const FT_Bitmap& bitmap = m_face->glyph->bitmap;
      for (int row = 0; row < static_cast<int>(bitmap.rows); ++row) {
        for (int column = 0; column < static_cast<int>(bitmap.width); ++column) {
          const int x = pen + m_face->glyph->bitmap_left + column;
          const int y = m_baseline - m_face->glyph->bitmap_top + row;
          const unsigned char* bytes = bitmap.buffer + row * bitmap.pitch;
          const int value =
              mode == FT_RENDER_MODE_MONO ? (bytes[column / 8] >> (7 - column % 8) & 1) * 255 : bytes[column];
          if (x >= 0 && x < w && y >= 0 && y < h) visit(x, y, value);
        }
      }
      pen += advance;
    }
  }

  /// The colour at the strength `a` over a pixel, neither multiplied by its alpha.
  static void put(unsigned& pixel, unsigned color, unsigned a) {
    if (a == 0) return;
    if (a == 255) {
      pixel = 0xFF000000 | (color & 0xFFFFFF);
      return;
    }
    const double d = pixel >> 24;
    const double da = std::rint((255 - a) * d / 255);
    const double k = 255 / (da + a);
    const unsigned wd = static_cast<unsigned>(std::rint(da * k));
    const unsigned ws = static_cast<unsigned>(std::rint(a * k));
    const unsigned alpha = static_cast<unsigned>(std::rint(255 - (255 - d) * (255 - a) / 255));
    unsigned result = alpha << 24;
    for (int shift : {0, 8, 16}) {
      result |= (((pixel >> shift & 255) * wd + (color >> shift & 255) * ws + 128) >> 8) << shift;
    }
    pixel = result;
  }

  FT_Library m_library = nullptr;
  FT_Face m_face = nullptr;
  int m_baseline, m_lineHeight;
};
