#include "Canvas/UI/Drawing/StretchableBits.h"

#include <array>

#include "Canvas/UI/Drawing/EmbeddedImages.h"
#include "Canvas/UI/Drawing/ScaledBlit.h"

namespace UI {

StretchableBits::StretchableBits(const String& name, int left, int right, int top, int bottom)
    : m_source(getEmbeddedImage(name)),
      m_rendered(m_source),
      m_name(name),
      m_left(left),
      m_right(right),
      m_top(top),
      m_bottom(bottom) {
  const Size size = getSourceSize();
  setSize(size.width, size.height);
}

void StretchableBits::setSize(int width, int height) {
  const Size size{width, height};
  if (!m_source || m_left + m_right > width || m_top + m_bottom > height || size == m_lastSize) return;
  m_lastSize = size;
  render(size);
}

void StretchableBits::setGamma(float gamma) {
  if (!m_source) return;
  const Size size = getSize();
  m_source = getEmbeddedImage(m_name, true, gamma);
  if (m_source) render(size);
}

void StretchableBits::colorize(uint32_t color, bool multiplyAlpha) {
  DIBits::colorize(m_source.get(), color, multiplyAlpha);
  if (m_rendered != m_source) DIBits::colorize(m_rendered.get(), color, multiplyAlpha);
}

Size StretchableBits::sizeOf(const std::shared_ptr<DIBits>& bits) {
  return bits ? Size{bits->getWidth(), bits->getHeight()} : Size{};
}

void StretchableBits::render(const Size& size) {
  m_rendered = std::make_shared<DIBits>(size, 0u);

  /// A column or row of pieces, in the source and in the result.
  struct Span {
    int32_t sourceFirst, sourceLast, first, last;
    bool isWanted;
  };
  const auto spans = [](int32_t source, int32_t result, int before, int after) {
    return std::array<Span, 3>{{{0, before - 1, 0, before - 1, before > 0},
                                {source - after, source - 1, result - after, result - 1, after > 0},
                                {before, source - 1 - after, before, result - 1 - after, true}}};
  };
  const auto columns = spans(m_source->getWidth(), size.width, m_left, m_right);
  const auto rows = spans(m_source->getHeight(), size.height, m_top, m_bottom);
  for (const Span& row : rows) {
    for (const Span& column : columns) {
      if (!row.isWanted || !column.isWanted) continue;
      scaleDIBits(m_source, {column.sourceFirst, column.sourceLast, row.sourceFirst, row.sourceLast},
                  m_rendered, {column.first, column.last, row.first, row.last}, kStretchAverage);
    }
  }
}

}  // namespace UI
