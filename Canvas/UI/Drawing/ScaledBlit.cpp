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

// Area average --------------------------------------------------------------------------------------------

/// The source pixels that fall into one of the destination, in one direction.
struct Span {
  int32_t first = 0, last = -1;
  int32_t count() const { return last + 1 - first; }
  friend bool operator==(const Span&, const Span&) = default;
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

/// Resamples the rows of some columns of the destination.
class AreaAverage {
 public:
  AreaAverage(const Source& source, int32_t firstColumn, int32_t count) : m_source(source), m_count(count) {
    for (int32_t i = 0; i < count; ++i)
      m_columns[i] = averagedSpan(firstColumn + i, source.scaleX, source.width);
    m_isEnlarged = source.scaleX <= 1 && source.scaleY <= 1;
  }

  const uint32_t* row(int32_t place) {
    const Span rows = averagedSpan(place, m_source.scaleY, m_source.height);
    // When it is enlarged, several rows are the same.
    if (rows == m_rows) return m_result.data();
    m_rows = rows;
    const uint32_t* const first = m_source.row(rows.first);
    for (int32_t i = 0; i < m_count; ++i)
      m_result[i] = m_isEnlarged ? first[m_columns[i].first] : average(m_columns[i]);
    return m_result.data();
  }

 private:
  uint32_t average(const Span& columns) const {
    Integers sum{};
    for (int32_t y = m_rows.first; y <= m_rows.last; ++y) {
      const uint32_t* const row = m_source.row(y);
      for (int32_t x = columns.first; x <= columns.last; ++x) sum += channelsOf(row[x]);
    }
    const Floats average = toFloats(sum) * (1.0f / static_cast<float>(columns.count() * m_rows.count()));
    return pixelOf(__builtin_convertvector(average, Integers));
  }

  const Source& m_source;
  const int32_t m_count;
  /// Then every box is a single pixel.
  bool m_isEnlarged = false;
  std::array<Span, kBlockWidth> m_columns;
  /// Those of `m_result`.
  Span m_rows;
  std::array<uint32_t, kBlockWidth> m_result;
};

// The same at the scales between screens ------------------------------------------------------------------

/// `AreaAverage` at twice the size: each pixel four times.
class Doubled {
 public:
  Doubled(const Source& source, int32_t firstColumn, int32_t count)
      : m_source(source), m_firstColumn(firstColumn), m_count(count) {}

  const uint32_t* row(int32_t place) {
    const int32_t skipped = m_firstColumn % 2;
    if (place / 2 != m_row) {
      m_row = place / 2;
      const uint32_t* const pixels = m_source.row(m_row) + m_firstColumn / 2;
      for (int32_t i = 0; i < (m_count + skipped + 1) / 2; ++i)
        m_result[2 * i] = m_result[2 * i + 1] = pixels[i];
    }
    return m_result.data() + skipped;
  }

 private:
  const Source& m_source;
  const int32_t m_firstColumn, m_count;
  int32_t m_row = -1;
  std::array<uint32_t, kBlockWidth + 2> m_result;
};

/// `AreaAverage` at half the size. The pixel i comes of 2i - 1 and 2i in both directions, the first one of
/// the first alone, which then counts twice.
class Halved {
 public:
  Halved(const Source& source, int32_t firstColumn, int32_t count)
      : m_source(source), m_firstColumn(firstColumn), m_count(count) {}

  const uint32_t* row(int32_t place) {
    const uint32_t* const upper = m_source.row(std::max(2 * place - 1, 0));
    const uint32_t* const lower = m_source.row(2 * place);
    int32_t i = 0;
    const auto averageOne = [&] {
      const int32_t right = 2 * (m_firstColumn + i), left = std::max(right - 1, 0);
      const Integers sum = channelsOf(upper[left]) + channelsOf(upper[right]) + channelsOf(lower[left]) +
                           channelsOf(lower[right]);
      m_result[i++] = pixelOf(sum >> 2);
    };
    if (m_firstColumn == 0) averageOne();
    for (; i + 4 <= m_count; i += 4) {
      const int32_t left = 2 * (m_firstColumn + i) - 1;
      store(&m_result[i],
            pixelsOf(averageTwo(upper + left, lower + left), averageTwo(upper + left + 4, lower + left + 4)));
    }
    while (i < m_count) averageOne();
    return m_result.data();
  }

 private:
  static Channels averageTwo(const uint32_t* upper, const uint32_t* lower) {
    const Channels a = channelsOfTwo(upper) + channelsOfTwo(lower);
    const Channels b = channelsOfTwo(upper + 2) + channelsOfTwo(lower + 2);
    return (firstsOf(a, b) + secondsOf(a, b)) >> 2;
  }

  const Source& m_source;
  const int32_t m_firstColumn, m_count;
  std::array<uint32_t, kBlockWidth> m_result;
};

// Bilinear ------------------------------------------------------------------------------------------------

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

/// As `AreaAverage`, with another filter.
class Bilinear {
 public:
  Bilinear(const Source& source, int32_t firstColumn, int32_t count) : m_source(source), m_count(count) {
    for (int32_t i = 0; i < count; ++i) {
      const Neighbours column = neighboursOf(firstColumn + i, source.scaleX, source.width);
      m_columns[i] = {Floats{} + column.firstWeight, Floats{} + column.secondWeight, slotOf(column.first),
                      slotOf(column.second)};
    }
  }

  const uint32_t* row(int32_t place) {
    const Neighbours rows = neighboursOf(place, m_source.scaleY, m_source.height);
    const Row &upper = converted(rows.first, rows.second), &lower = converted(rows.second, rows.first);
    const Floats above = Floats{} + rows.firstWeight, below = Floats{} + rows.secondWeight;
    const auto at = [&](int32_t i) {
      const Column& column = m_columns[i];
      return roundToEven(lower.pixels[column.second] * (column.secondWeight * below) +
                         lower.pixels[column.first] * (column.firstWeight * below) +
                         upper.pixels[column.second] * (column.secondWeight * above) +
                         upper.pixels[column.first] * (column.firstWeight * above));
    };
    for (int32_t i = 0; i < m_count; i += 4)
      store(&m_result[i], pixelsOf(at(i), at(i + 1), at(i + 2), at(i + 3)));
    return m_result.data();
  }

 private:
  struct Column {
    Floats firstWeight, secondWeight;
    int32_t first, second;
  };
  /// The pixels of a source row that are needed, by slot.
  struct Row {
    int32_t y = -1;
    std::array<Floats, 2 * kBlockWidth> pixels;
  };

  int32_t slotOf(int32_t sourceColumn) {
    // Columns come in order, except that neighbours share pixels.
    for (int32_t slot = m_slotCount - 1; slot >= std::max(0, m_slotCount - 2); --slot)
      if (m_slots[slot] == sourceColumn) return slot;
    m_slots[m_slotCount] = sourceColumn;
    return m_slotCount++;
  }

  /// Two rows are kept, as rows of the destination share them. `other` is in use, too.
  const Row& converted(int32_t y, int32_t other) {
    for (const Row& row : m_rows)
      if (row.y == y) return row;
    Row& row = m_rows[m_rows[0].y == other ? 1 : 0];
    row.y = y;
    const uint32_t* const pixels = m_source.row(y);
    for (int32_t slot = 0; slot < m_slotCount; ++slot)
      row.pixels[slot] = toFloats(channelsOf(pixels[m_slots[slot]]));
    return row;
  }

  const Source& m_source;
  const int32_t m_count;
  std::array<Column, kBlockWidth> m_columns{};
  int32_t m_slotCount = 0;
  std::array<int32_t, 2 * kBlockWidth> m_slots;
  std::array<Row, 2> m_rows;
  std::array<uint32_t, kBlockWidth> m_result;
};

// Both ----------------------------------------------------------------------------------------------------

/// Composites resampled pixels.
void composeRow(const uint32_t* resampled, uint32_t* pixels, int32_t count, uint32_t alpha) {
  if (alpha != 255) {
    drawFadedRow(resampled, pixels, count, alpha);
    return;
  }
  drawRow(resampled, pixels, count, copyPicture,
          [](Pixels picture, Pixels below) { return blendOver(below, picture, picture >> 24); });
}

/// `visible` is the part of the destination rectangle that is drawn.
template <typename Filter>
void stretch(const Source& source, uint32_t* destination, int32_t stride, const Rect& rect,
             const Rect& visible, bool blend, uint32_t alpha) {
  for (int32_t left = visible.left; left <= visible.right; left += kBlockWidth) {
    const int32_t count = std::min(kBlockWidth, visible.right + 1 - left);
    Filter filter(source, left - rect.left, count);
    for (int32_t y = visible.top; y <= visible.bottom; ++y) {
      const uint32_t* const resampled = filter.row(y - rect.top);
      uint32_t* const row = destination + ptrdiff_t{stride} * y + left;
      if (blend)
        composeRow(resampled, row, count, alpha);
      else
        std::copy_n(resampled, count, row);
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
  const auto isScaledBy = [&](float factor) { return part.scaleX == factor && part.scaleY == factor; };
  const auto draw = filter == kStretchBilinear ? stretch<Bilinear>
                    : isScaledBy(0.5f)         ? stretch<Doubled>
                    : isScaledBy(2.0f)         ? stretch<Halved>
                                               : stretch<AreaAverage>;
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
