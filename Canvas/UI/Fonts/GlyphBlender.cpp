#include "Canvas/UI/Fonts/GlyphBlender.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstring>
#include <map>

#include "Canvas/UI/Drawing/PixelBlending.h"

namespace UI {

namespace {

using StrengthTable = GlyphSet::StrengthTable;

/// Stays where it is: there are few, one for each contrast and mix that has been drawn.
const StrengthTable& getStrengthTable(float gamma, float greyPart) {
  static std::map<std::pair<float, float>, StrengthTable> tables;
  const auto [entry, isNew] = tables.try_emplace({gamma, greyPart});
  if (isNew) {
    for (int filled : {0, 1}) {
      const double mask = filled ? 255 : 0;
      for (int grey = 0; grey < 256; ++grey) {
        const double mixed = (mask + (grey - mask) * greyPart) / 255;
        entry->second[filled][grey] = static_cast<uint8_t>(std::rint(255 * std::pow(mixed, gamma)));
      }
    }
  }
  return entry->second;
}

/// The rows of a bitmap that lie in an area of the height when its first one is at `top`.
struct VisibleRows {
  VisibleRows(int top, int rowCount, int height)
      : first(std::max(0, -top)), end(std::min(rowCount, height - top)) {}
  int first;
  int end;
};

}  // namespace

void GlyphBlender::place(const GlyphSet::freetype_glyph& glyph, int x) {
  const GlyphSet::Bitmap& grey = glyph.grey;
  const GlyphSet::Bitmap& mask = glyph.mask;
  if (mask.pixels.empty()) return;
  const int left = grey.pixels.empty() ? mask.left : std::min(mask.left, grey.left);
  const int right = std::max(mask.left + mask.width, grey.left + grey.width);
  m_glyphs.push_back({&glyph, x, x + left, x + right});
}

void GlyphBlender::findSharedColumns() {
  int right = INT_MIN;
  for (PlacedGlyph& placed : m_glyphs) {
    if (placed.left < right) placed.isShared = true;
    right = std::max(right, placed.right);
  }
  int left = INT_MAX;
  for (auto placed = m_glyphs.rbegin(); placed != m_glyphs.rend(); ++placed) {
    if (placed->right > left) placed->isShared = true;
    left = std::min(left, placed->left);
  }
}

void GlyphBlender::draw(const TextTarget& target, const Rect& visible, int baseline, const Look& look) {
  m_width = visible.width();
  m_height = visible.height();
  m_pitch = m_width + 8;
  m_strengths.assign(static_cast<size_t>(m_pitch) * m_height, 0);
  m_pendingLeft = m_width;
  m_pendingRight = 0;

  findSharedColumns();
  collectCoverage(baseline);
  const StrengthTable& table = getStrengthTable(look.gamma, look.greyPart);
  for (const PlacedGlyph& placed : m_glyphs) {
    if (placed.right <= 0 || placed.left >= m_width) continue;
    // Where two glyphs meet, the colour goes over the pixels twice.
    if (placed.isShared && placed.left < m_pendingRight) blendPending(target, visible, look);
    m_pendingLeft = std::min(m_pendingLeft, std::max(0, placed.left));
    m_pendingRight = std::max(m_pendingRight, std::min(m_width, placed.right));
    if (placed.isShared) {
      addMixed(placed, baseline, table);
    } else {
      addShade(placed, baseline, table);
    }
  }
  blendPending(target, visible, look);
}

void GlyphBlender::collectCoverage(int baseline) {
  bool isCleared = false;
  for (const PlacedGlyph& placed : m_glyphs) {
    if (!placed.isShared) continue;
    if (!isCleared) m_coverage.assign(static_cast<size_t>(m_width) * m_height, 0);
    isCleared = true;
    const GlyphSet::Bitmap& grey = placed.glyph->grey;
    const int left = placed.x + grey.left;
    const int top = baseline - grey.top;
    const VisibleRows rows(top, grey.height, m_height);
    for (int row = rows.first; row < rows.end; ++row) {
      const uint8_t* source = &grey.pixels[static_cast<size_t>(row) * grey.width];
      uint8_t* coverage = &m_coverage[static_cast<size_t>(top + row) * m_width];
      for (int x = std::max(0, left); x < std::min(m_width, left + grey.width); ++x) {
        coverage[x] = std::max(coverage[x], source[x - left]);
      }
    }
  }
}

/// A glyph alone in its columns: its shade can be used as it is.
void GlyphBlender::addShade(const PlacedGlyph& placed, int baseline, const StrengthTable& table) {
  const GlyphSet::Bitmap& mask = placed.glyph->mask;
  const uint8_t* shade = placed.glyph->getShade(table);
  const int pitch = placed.glyph->getShadePitch();
  const int left = placed.x + mask.left;
  const int top = baseline - mask.top;
  const VisibleRows rows(top, mask.height, m_height);
  const bool isWhole = left >= 0 && left + pitch <= m_pitch;
  for (int row = rows.first; row < rows.end; ++row) {
    const uint8_t* source = shade + static_cast<size_t>(row) * pitch;
    uint8_t* strengths = &m_strengths[static_cast<size_t>(top + row) * m_pitch];
    if (!isWhole) {
      for (int x = std::max(0, left); x < std::min(m_width, left + mask.width); ++x)
        strengths[x] = source[x - left];
      continue;
    }
    // Eight pixels at a time; the zeros behind the row leave what a neighbour may have there.
    for (int x = 0; x < pitch; x += 8) {
      uint64_t added, present;
      std::memcpy(&added, source + x, sizeof(added));
      std::memcpy(&present, strengths + left + x, sizeof(present));
      present |= added;
      std::memcpy(strengths + left + x, &present, sizeof(present));
    }
  }
}

void GlyphBlender::addMixed(const PlacedGlyph& placed, int baseline, const StrengthTable& table) {
  const GlyphSet::Bitmap& mask = placed.glyph->mask;
  const int left = placed.x + mask.left;
  const int top = baseline - mask.top;
  const VisibleRows rows(top, mask.height, m_height);
  for (int row = rows.first; row < rows.end; ++row) {
    const uint8_t* filled = &mask.pixels[static_cast<size_t>(row) * mask.width];
    const uint8_t* coverage = &m_coverage[static_cast<size_t>(top + row) * m_width];
    uint8_t* strengths = &m_strengths[static_cast<size_t>(top + row) * m_pitch];
    for (int x = std::max(0, left); x < std::min(m_width, left + mask.width); ++x) {
      strengths[x] = table[filled[x - left] != 0][coverage[x]];
    }
  }
}

void GlyphBlender::blendPending(const TextTarget& target, const Rect& visible, const Look& look) {
  const int count = m_pendingRight - m_pendingLeft;
  if (count <= 0) return;
  for (int row = 0; row < m_height; ++row) {
    uint8_t* strengths = &m_strengths[static_cast<size_t>(row) * m_pitch + m_pendingLeft];
    if (look.alpha != 255) {
      for (int x = 0; x < count; ++x) {
        strengths[x] = static_cast<uint8_t>(std::rint(strengths[x] * (look.alpha / 255.0)));
      }
    }
    Blending::paintRow(strengths, target.at(visible.left + m_pendingLeft, visible.top + row), count,
                       look.color);
    std::memset(strengths, 0, count);
  }
  m_pendingLeft = m_width;
  m_pendingRight = 0;
}

}  // namespace UI
