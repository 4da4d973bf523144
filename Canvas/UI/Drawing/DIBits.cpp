#include "Canvas/UI/Drawing/DIBits.h"

#include <algorithm>
#include <array>
#include <new>

namespace UI {

namespace {

/// Rounds half away from zero.
int32_t roundToInt(float value) {
  return static_cast<int32_t>(value < 0 ? value - 0.5f : value + 0.5f);
}

/// A bitmap of a negative size has one word.
size_t wordCount(uint32_t stride, int32_t height) {
  return height < 0 ? 1 : size_t{stride} * static_cast<size_t>(height);
}

}  // namespace

DIBits::DIBits(const Size& size, const checked_value<uint32_t>& fillColor)
    : m_stride(static_cast<uint32_t>(-1)) {
  if (size.width > kLargestExtent || size.height > kLargestExtent) throw std::bad_alloc();
  if (size.width >= 0 && size.height >= 0) {
    m_width = size.width;
    m_height = size.height;
    m_stride = static_cast<uint32_t>(size.width);
  }
  const size_t count = wordCount(m_stride, m_height);
  m_pixels = std::make_unique_for_overwrite<uint32_t[]>(count);
  std::fill_n(m_pixels.get(), count, fillColor.value_or(0));
}

DIBits::DIBits(const uint32_t* pixels, uint32_t stride, const Size& size)
    : m_stride(stride), m_width(size.width), m_height(size.height) {
  if (!pixels) return;
  const size_t count = wordCount(stride, size.height);
  m_pixels = std::make_unique_for_overwrite<uint32_t[]>(count);
  std::copy_n(pixels, count, m_pixels.get());
}

DIBits::DIBits(const DIBits& source)
    : DIBits(source.m_pixels.get(), source.m_stride, {source.m_width, source.m_height}) {
  m_transparent = source.m_transparent;
  m_scale = source.m_scale;
}

DIBits::DIBits(const DIBits& source, const Rect& area) {
  const Rect part = Rect::intersect(area, source.getRect());
  if (part.isEmpty()) return;
  m_width = part.width();
  m_height = part.height();
  m_stride = static_cast<uint32_t>(m_width);
  m_transparent = source.m_transparent;
  m_scale = source.m_scale;
  m_pixels = std::make_unique_for_overwrite<uint32_t[]>(wordCount(m_stride, m_height));
  for (int32_t y = 0; y < m_height; ++y) {
    const uint32_t* const row = source.m_pixels.get() + size_t{source.m_stride} * (part.top + y) + part.left;
    std::copy_n(row, m_width, m_pixels.get() + size_t{m_stride} * y);
  }
}

DIBits::DIBits(const DIBits& source, uint32_t color, bool multiplyAlpha) : DIBits(source) {
  colorize(this, color, multiplyAlpha);
}

Rect DIBits::getLogicalRect() const {
  const float factor = 1.0f / m_scale;
  return Rect::fromSize(0, 0, roundToInt(static_cast<float>(m_width) * factor),
                        roundToInt(static_cast<float>(m_height) * factor));
}

void DIBits::colorize(DIBits* bits, uint32_t color, bool multiplyAlpha) {
  if (!bits) return;
  const float factor = multiplyAlpha ? static_cast<float>(color >> 24) * (1.0f / 255.0f) : 1.0f;
  const uint32_t rgb = color & 0xFFFFFF;
  uint32_t lowestAlpha = 255;
  for (int32_t y = 0; y < bits->m_height; ++y) {
    uint32_t* const row = bits->m_pixels.get() + size_t{bits->m_stride} * y;
    for (int32_t x = 0; x < bits->m_width; ++x) {
      const auto alpha =
          static_cast<uint32_t>(static_cast<int32_t>(static_cast<float>(row[x] >> 24) * factor));
      lowestAlpha = std::min(lowestAlpha, alpha);
      row[x] = alpha << 24 | rgb;
    }
  }
  // Now it has to be blended, even if it was opaque before.
  if (multiplyAlpha && lowestAlpha < 255) bits->m_transparent = true;
}

Native::BorrowedImage DIBits::createCGImage() const {
  return {m_pixels.get(), m_width, m_height, static_cast<int32_t>(m_stride), true};
}

std::shared_ptr<DIBits> Native::DIBSection::copyToDIBits() const {
  return std::shared_ptr<DIBits>(new DIBits(m_pixels.get(), static_cast<uint32_t>(m_stride), m_size));
}

uint32_t GetStandardColor(unsigned index) {
  constexpr std::array<uint32_t, 8> kColors{0xFF000000, 0xFFFFFFFF, 0xFFFF0000, 0xFF00FFFF,
                                            0xFFFF0000, 0xFFFF0000, 0xFFFF0000, 0xFFFFFFFF};
  return kColors[index];
}

}  // namespace UI
