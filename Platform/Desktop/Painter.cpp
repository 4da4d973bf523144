#include "Platform/Desktop/Painter.h"

#include <algorithm>
#include <cmath>

#include "Platform/Text/TextEncoding.h"

namespace Platform {

Painter::Painter(int width, int height, double scale)
    : m_scale(scale),
      m_width(int(std::lround(width * scale))),
      m_height(int(std::lround(height * scale))),
      m_pixels(size_t(m_width) * size_t(m_height), kPanel) {
  release();
}

void Painter::clip(const PixelRect& area) {
  const auto pixels = [&](int points) { return int(std::lround(points * m_scale)); };
  m_clip = intersect({pixels(area.x), pixels(area.y), pixels(area.width), pixels(area.height)},
                     {0, 0, m_width, m_height});
}

void Painter::release() {
  m_clip = {0, 0, m_width, m_height};
}

void Painter::blend(int x, int y, uint32_t colour, unsigned cover) {
  if (!cover || !m_clip.contains(x, y)) return;
  uint32_t& pixel = m_pixels[size_t(y) * size_t(m_width) + size_t(x)];
  const auto channel = [&](int shift) {
    const int old = int(pixel >> shift & 255);
    const int wanted = int(colour >> shift & 255);
    return uint32_t(old + ((wanted - old) * int(cover) + (wanted < old ? -127 : 127)) / 255) << shift;
  };
  pixel = channel(16) | channel(8) | channel(0);
}

void Painter::fill(const PixelRect& rect, uint32_t colour) {
  fillRounded(rect, 0, colour);
}

void Painter::fillRounded(const PixelRect& rect, double radius, uint32_t colour) {
  const double left = rect.x * m_scale;
  const double top = rect.y * m_scale;
  const double right = rect.right() * m_scale;
  const double bottom = rect.bottom() * m_scale;
  const double corner = radius * m_scale;
  for (int y = int(std::floor(top)); y < bottom; ++y) {
    for (int x = int(std::floor(left)); x < right; ++x) {
      // How far the pixel's middle lies beyond the middle of its corner's circle.
      const double dx = std::max({left + corner - (x + 0.5), x + 0.5 - (right - corner), 0.0});
      const double dy = std::max({top + corner - (y + 0.5), y + 0.5 - (bottom - corner), 0.0});
      const bool isInCorner = dx > 0 && dy > 0;
      const double cover = isInCorner ? std::clamp(corner - std::hypot(dx, dy) + 0.5, 0.0, 1.0) : 1;
      blend(x, y, colour, unsigned(cover * 255));
    }
  }
}

void Painter::frameRounded(const PixelRect& rect, double radius, uint32_t line, uint32_t inside) {
  fillRounded(rect, radius, line);
  fillRounded({rect.x + 1, rect.y + 1, rect.width - 2, rect.height - 2}, std::max(radius - 1, 0.0), inside);
}

void Painter::line(double x1, double y1, double x2, double y2, double width, uint32_t colour) {
  const double half = width * m_scale / 2;
  const double fromX = x1 * m_scale;
  const double fromY = y1 * m_scale;
  const double dx = x2 * m_scale - fromX;
  const double dy = y2 * m_scale - fromY;
  const double length = dx * dx + dy * dy;
  const int left = int(std::floor(std::min(fromX, fromX + dx) - half - 1));
  const int right = int(std::ceil(std::max(fromX, fromX + dx) + half + 1));
  const int top = int(std::floor(std::min(fromY, fromY + dy) - half - 1));
  const int bottom = int(std::ceil(std::max(fromY, fromY + dy) + half + 1));
  for (int y = top; y < bottom; ++y) {
    for (int x = left; x < right; ++x) {
      const double px = x + 0.5 - fromX;
      const double py = y + 0.5 - fromY;
      const double along = length > 0 ? std::clamp((px * dx + py * dy) / length, 0.0, 1.0) : 0;
      const double distance = std::hypot(px - along * dx, py - along * dy);
      blend(x, y, colour, unsigned(std::clamp(half - distance + 0.5, 0.0, 1.0) * 255));
    }
  }
}

void Painter::text(std::u32string_view text, double x, double y, TextFace& face, uint32_t colour) {
  double pen = x * m_scale;
  const int baseline = int(std::lround((y + face.ascender()) * m_scale));
  for (const char32_t character : text) {
    const TextFace::Glyph& glyph = face.glyph(character);
    const int left = int(std::lround(pen)) + glyph.left;
    for (int row = 0; row < glyph.height; ++row) {
      for (int column = 0; column < glyph.width; ++column) {
        blend(left + column, baseline - glyph.top + row, colour,
              glyph.cover[size_t(row) * glyph.width + column]);
      }
    }
    pen += glyph.advance;
  }
}

std::u32string shortened(std::u32string_view text, double width, TextFace& face) {
  std::u32string cut(text);
  if (face.widthOf(cut) <= width) return cut;
  constexpr char32_t kEllipsis = U'…';
  while (!cut.empty() && face.widthOf(cut + kEllipsis) > width) cut.pop_back();
  return cut + kEllipsis;
}

std::u32string decoded(std::string_view text) {
  if (auto valid = utf8ToUtf32(text)) return *valid;
  std::u32string bytes;
  for (const char byte : text) bytes += static_cast<unsigned char>(byte);
  return bytes;
}

}  // namespace Platform
