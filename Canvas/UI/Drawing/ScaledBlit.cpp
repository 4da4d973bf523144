#include "Canvas/UI/Drawing/ScaledBlit.h"

#include <algorithm>
#include <array>
#include <limits>

#include "Canvas/UI/Drawing/PixelBlending.h"
#include "Canvas/UI/Drawing/RasterKernels.h"

namespace UI {

using namespace Blending;

namespace {

/// As many columns are worked on at once: what is known of them stays on the stack.
constexpr int32_t kBlockWidth = 256;

/// The source rectangle, and how many of its pixels go into one of the destination.
struct Source {
  const uint32_t* pixels;
  int32_t stride;
  int32_t width, height;
  float scaleX, scaleY;

  const uint32_t* row(int32_t y) const { return pixels + ptrdiff_t{stride} * y; }
};

// Area average
// ------------------------------------------------------------------------------------------------

/// The source pixels that fall into one of the destination, in one direction.
struct Span {
  int32_t first, last;
  int32_t count() const { return last + 1 - first; }
};

Span averagedSpan(int32_t place, float scale, int32_t length) {
  const float start = (static_cast<float>(place) - 0.5f) * scale, end = start + scale;
  Span span{std::clamp(static_cast<int32_t>(start), 0, length - 1),
            std::clamp(static_cast<int32_t>(end), 0, length - 1)};
  // A pixel on the border belongs to the side that has more of it.
  if (span.first != span.last) {
    const auto border = static_cast<float>(span.last);
    if (border - start <= end - border)
      ++span.first;
    else
      --span.last;
  }
  return span;
}

uint32_t averageOf(const Source& source, const Span& columns, const Span& rows) {
  Integers sum{};
  for (int32_t y = rows.first; y <= rows.last; ++y) {
    const uint32_t* const row = source.row(y);
    for (int32_t x = columns.first; x <= columns.last; ++x) sum += channelsOf(row[x]);
  }
  const float factor = 1.0f / static_cast<float>(columns.count() * rows.count());
  return pixelOf(__builtin_convertvector(__builtin_convertvector(sum, Floats) * factor, Integers));
}

class AreaAverage {
 public:
  AreaAverage(const Source& source, int32_t firstColumn, int32_t count) : m_source(source), m_count(count) {
    for (int32_t i = 0; i < count; ++i) {
      m_columns[i] = averagedSpan(firstColumn + i, source.scaleX, source.width);
      m_isReduced |= m_columns[i].count() > 1;
    }
  }

  void sampleRow(int32_t place, uint32_t* result) const {
    const Span rows = averagedSpan(place, m_source.scaleY, m_source.height);
    if (!m_isReduced && rows.count() == 1) {
      const uint32_t* const row = m_source.row(rows.first);
      for (int32_t i = 0; i < m_count; ++i) result[i] = row[m_columns[i].first];
      return;
    }
    for (int32_t i = 0; i < m_count; ++i) result[i] = averageOf(m_source, m_columns[i], rows);
  }

 private:
  const Source& m_source;
  const int32_t m_count;
  bool m_isReduced = false;
  std::array<Span, kBlockWidth> m_columns;
};

// Bilinear
// ------------------------------------------------------------------------------------------------------

/// The two source pixels between which one of the destination lies, in one direction.
struct Neighbours {
  int32_t first, second;
  float firstWeight, secondWeight;
};

Neighbours neighboursOf(int32_t place, float scale, int32_t length) {
  const float wanted = (static_cast<float>(place) + (0.5f - 0.5f / scale)) * scale;
  const float position = std::clamp(wanted, 0.0f, static_cast<float>(length - 1));
  const auto first = static_cast<int32_t>(position);
  return {first, std::min(first + 1, length - 1), static_cast<float>(first + 1) - position,
          position - static_cast<float>(first)};
}

class Bilinear {
 public:
  Bilinear(const Source& source, int32_t firstColumn, int32_t count) : m_source(source), m_count(count) {
    for (int32_t i = 0; i < count; ++i)
      m_columns[i] = neighboursOf(firstColumn + i, source.scaleX, source.width);
  }

  void sampleRow(int32_t place, uint32_t* result) const {
    const Neighbours rows = neighboursOf(place, m_source.scaleY, m_source.height);
    const uint32_t *const upper = m_source.row(rows.first), *const lower = m_source.row(rows.second);
    for (int32_t i = 0; i < m_count; ++i) {
      const Neighbours& column = m_columns[i];
      const Floats sum =
          toFloats(channelsOf(lower[column.second])) * (column.secondWeight * rows.secondWeight) +
          toFloats(channelsOf(lower[column.first])) * (column.firstWeight * rows.secondWeight) +
          toFloats(channelsOf(upper[column.second])) * (column.secondWeight * rows.firstWeight) +
          toFloats(channelsOf(upper[column.first])) * (column.firstWeight * rows.firstWeight);
      result[i] = pixelOf(roundToEven(sum));
    }
  }

 private:
  const Source& m_source;
  const int32_t m_count;
  std::array<Neighbours, kBlockWidth> m_columns;
};

// Both
// ------------------------------------------------------------------------------------------------------------

/// Composites a row of resampled pixels.
void composeRow(uint32_t* destination, const uint32_t* resampled, int32_t count, uint32_t alpha) {
  const Pixels strength = broadcast(alpha);
  transformPixels(resampled, destination, count, [=](Pixels from, Pixels to) {
    if (alpha != 255) return blendOpaque(to, from, scaleAlpha(from >> 24, strength));
    // Over opaque pixels, as most are, both come to the same, but this one needs no division.
    return areOpaque(to) ? blendOpaque(to, from, from >> 24) : blendOver(to, from, from >> 24);
  });
}

/// `visible` is the part of the destination rectangle that is drawn.
template <typename Filter>
void stretch(const Source& source, uint32_t* destination, int32_t stride, const Rect& rect,
             const Rect& visible, bool blend, uint32_t alpha) {
  std::array<uint32_t, kBlockWidth> resampled;
  for (int32_t left = visible.left; left <= visible.right; left += kBlockWidth) {
    const int32_t count = std::min(kBlockWidth, visible.right + 1 - left);
    const Filter filter(source, left - rect.left, count);
    for (int32_t y = visible.top; y <= visible.bottom; ++y) {
      uint32_t* const row = destination + ptrdiff_t{stride} * y + left;
      filter.sampleRow(y - rect.top, blend ? resampled.data() : row);
      if (blend) composeRow(row, resampled.data(), count, alpha);
    }
  }
}

/// Cuts away what lies left, right or above of a buffer, which is what a stride tells.
Rect cutToBuffer(const Rect& rect, int32_t stride) {
  return {std::clamp(rect.left, 0, stride - 1), std::clamp(rect.right, 0, stride - 1), std::max(rect.top, 0),
          rect.bottom};
}

}  // namespace

void stretchPixels(const uint32_t* source, int32_t sourceStride, const Rect& sourceRect,
                   uint32_t* destination, int32_t destinationStride, const Rect& destinationRect,
                   const checked_value<Rect>& clip, uint8_t blend, uint32_t alpha, uint32_t filter) {
  const Rect& rect = destinationRect;
  if (sourceRect.isEmpty() || rect.isEmpty()) return;
  const Rect wanted = clip ? Rect::intersect(rect, *clip) : rect;
  if (sourceRect.width() == rect.width() && sourceRect.height() == rect.height()) {
    const Rect part = wanted.movedBy(sourceRect.left - rect.left, sourceRect.top - rect.top);
    blendPixels(blend, source, sourceStride, part, destination, destinationStride, {wanted.left, wanted.top},
                alpha);
    return;
  }

  const Rect from = cutToBuffer(sourceRect, sourceStride);
  const Rect visible =
      Rect::intersect(wanted, {0, destinationStride - 1, 0, std::numeric_limits<int32_t>::max() - 1});
  if (from.isEmpty() || visible.isEmpty()) return;
  const Source part{source + ptrdiff_t{sourceStride} * from.top + from.left,
                    sourceStride,
                    from.width(),
                    from.height(),
                    static_cast<float>(from.width()) / static_cast<float>(rect.width()),
                    static_cast<float>(from.height()) / static_cast<float>(rect.height())};
  const auto draw = filter == kStretchBilinear ? stretch<Bilinear> : stretch<AreaAverage>;
  draw(part, destination, destinationStride, rect, visible, blend != 0, alpha);
}

void scaleDIBits(const std::shared_ptr<DIBits>& source, const Rect& sourceRect,
                 const std::shared_ptr<DIBits>& destination, const Rect& destinationRect, uint32_t filter) {
  if (!source || !destination) return;
  destination->setTransparent(source->isTransparent());
  const Rect from = Rect::intersect(sourceRect, source->getRect());
  const Rect to = Rect::intersect(destinationRect, destination->getRect());
  if (from.isEmpty() || to.isEmpty()) return;
  stretchPixels(source->getPixels(), static_cast<int32_t>(source->getStride()), from,
                destination->getPixels(), static_cast<int32_t>(destination->getStride()), to, {}, 0, 255,
                filter);
}

}  // namespace UI
