#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "Canvas/UI/Fonts/FreeTypeFaces.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

/// The glyphs of one face at one pixel size. Each is loaded and rendered when it is first asked for and then
/// kept, so that text in a steady size costs FreeType nothing. User-interface thread only.
class GlyphSet : public noncopyable {
 public:
  /// Coverage from 0 to 255. `left` and `top` lead from the pen on the baseline to the first column and up to
  /// the first row.
  struct Bitmap {
    int left = 0;
    int top = 0;
    int width = 0;
    int height = 0;
    std::vector<uint8_t> pixels;
  };

  /// How strongly the colour of the text goes over a pixel: by whether the hinted shape fills it, and by its
  /// grey coverage.
  using StrengthTable = std::array<std::array<uint8_t, 256>, 2>;

  struct freetype_glyph {
    uint32_t index = 0;
    /// The edges of the pixels that the outline touches, from the pen.
    int left = 0;
    int right = 0;
    /// The way to the next pen position in whole pixels.
    int advance = 0;
    /// False when FreeType couldn't load or render the glyph; it then takes no room.
    bool isRendered = false;
    /// Smooth coverage, and the hinted shape in full and empty pixels.
    Bitmap grey;
    Bitmap mask;

    /// The strengths of the mask's pixels by a table, which must stay where it is. The rows are
    /// `getShadePitch()` apart, with zeros behind each.
    const uint8_t* getShade(const StrengthTable& table) const;
    int getShadePitch() const { return (mask.width + 7) / 8 * 8; }

   private:
    struct Shade {
      const StrengthTable* table = nullptr;
      std::vector<uint8_t> strengths;
    };
    /// For the tables used lately.
    mutable std::array<Shade, 4> m_shades;
    mutable unsigned m_oldestShade = 0;
  };

  /// `size` in points, one of which is `scale` pixels. The flags are those of `FT_Load_Glyph`.
  GlyphSet(SharedFace face, float size, float scale, FT_Int32 loadFlags);

  /// False when the face doesn't come in the size; it then has no glyphs.
  bool isValid() const { return m_isValid; }
  /// The highest and the lowest edge of the face, upwards from the baseline, in 1/64 pixels.
  int getAscender() const { return static_cast<int>(m_size.getMetrics().ascender); }
  int getDescender() const { return static_cast<int>(m_size.getMetrics().descender); }

  /// Null when the face lacks the character. The glyph is good until `dropWhenLarge`.
  const freetype_glyph* find(uint32_t character);
  /// What the face adds between two of its glyphs, in whole pixels.
  int getKerning(uint32_t leftIndex, uint32_t rightIndex);

  /// Forgets all glyphs when they have taken much memory.
  void dropWhenLarge();

 private:
  struct KernedPair {
    uint32_t left = 0;
    uint32_t right = 0;
    int distance = 0;
  };

  const freetype_glyph* load(uint32_t index, FT_Int32 loadFlags);

  SharedFace m_face;
  FaceSize m_size;
  bool m_isValid;
  FT_Int32 m_loadFlags;
  std::unordered_map<uint32_t, std::unique_ptr<freetype_glyph>> m_glyphs;
  size_t m_pixelCount = 0;
  /// The most frequent characters, so that they aren't looked up in the face each time.
  std::array<const freetype_glyph*, 128> m_ascii{};
  /// Pairs seen lately, each in the place that its indexes give.
  std::array<KernedPair, 1024> m_kernedPairs{};
};

}  // namespace UI
