#include "Canvas/UI/Fonts/TextRaster.h"

#include <cmath>
#include <cstring>

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

namespace UI {

namespace {

constexpr uint32_t kOpaque = 0xFF000000;

/// The sum of six times the brightness of each pixel. Green counts most, as it does for the eye.
uint64_t sumBrightness(const uint32_t* pixels, int count) {
  uint64_t sum = 0;
  int x = 0;
#if defined(__SSE2__)
  const __m128i none = _mm_setzero_si128();
  const __m128i weights = _mm_setr_epi16(1, 3, 2, 0, 1, 3, 2, 0);
  __m128i sums = none;
  for (; x + 4 <= count; x += 4) {
    const __m128i four = _mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels + x));
    sums = _mm_add_epi32(sums, _mm_madd_epi16(_mm_unpacklo_epi8(four, none), weights));
    sums = _mm_add_epi32(sums, _mm_madd_epi16(_mm_unpackhi_epi8(four, none), weights));
  }
  uint32_t parts[4];
  std::memcpy(parts, &sums, sizeof(parts));
  sum = uint64_t{parts[0]} + parts[1] + parts[2] + parts[3];
#endif
  for (; x < count; ++x) {
    const uint32_t pixel = pixels[x];
    sum += (pixel & 0xFF) + 3 * (pixel >> 8 & 0xFF) + 2 * (pixel >> 16 & 0xFF);
  }
  return sum;
}

#if defined(__SSE2__)
/// Four opaque pixels. Each lane of 16 bits holds one channel, and the weights stand twice for each pixel.
__m128i mixFour(__m128i pixels, __m128i color, __m128i shown, __m128i added) {
  const __m128i lowBytes = _mm_set1_epi16(255);
  const __m128i half = _mm_set1_epi16(128);
  const auto mix = [&](__m128i below, __m128i above) {
    const __m128i sum = _mm_add_epi16(_mm_mullo_epi16(below, shown), _mm_mullo_epi16(above, added));
    return _mm_add_epi16(sum, half);
  };
  const __m128i redBlue = mix(_mm_and_si128(pixels, lowBytes), _mm_and_si128(color, lowBytes));
  const __m128i green = mix(_mm_srli_epi16(pixels, 8), _mm_srli_epi16(color, 8));
  return _mm_or_si128(_mm_srli_epi16(redBlue, 8), _mm_andnot_si128(lowBytes, green));
}

/// `blendOver` for eight pixels with their strengths, when all of them are opaque; false when they aren't.
bool blendEightOpaque(uint32_t* pixels, const uint8_t* strengths, __m128i color) {
  const __m128i none = _mm_setzero_si128();
  const __m128i opaque = _mm_set1_epi32(static_cast<int>(kOpaque));
  auto* quads = reinterpret_cast<__m128i*>(pixels);
  const __m128i left = _mm_loadu_si128(quads);
  const __m128i right = _mm_loadu_si128(quads + 1);
  const __m128i alphas = _mm_and_si128(_mm_and_si128(left, right), opaque);
  if (_mm_movemask_epi8(_mm_cmpeq_epi32(alphas, opaque)) != 0xFFFF) return false;

  // Of 256 parts, so that a strength of 0 keeps the pixel and one of 255 replaces it.
  const __m128i strength =
      _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(strengths)), none);
  const __m128i full = _mm_set1_epi16(255);
  const __m128i added = _mm_sub_epi16(strength, _mm_cmpeq_epi16(strength, full));
  const __m128i shown = _mm_sub_epi16(_mm_sub_epi16(full, strength), _mm_cmpeq_epi16(strength, none));
  const __m128i mixedLeft =
      mixFour(left, color, _mm_unpacklo_epi16(shown, shown), _mm_unpacklo_epi16(added, added));
  const __m128i mixedRight =
      mixFour(right, color, _mm_unpackhi_epi16(shown, shown), _mm_unpackhi_epi16(added, added));
  _mm_storeu_si128(quads, _mm_or_si128(mixedLeft, opaque));
  _mm_storeu_si128(quads + 1, _mm_or_si128(mixedRight, opaque));
  return true;
}
#endif

}  // namespace

Rect TextPlacement::apply(const Size& size) const {
  const bool hasRect = !rect.isEmpty();
  int x = point.x;
  if (horizontalAlignment == 1) {
    x += hasRect ? (1 - size.width + rect.left + rect.right) / 2 : -((size.width + 1) / 2);
  } else if (horizontalAlignment == 2) {
    x -= size.width;
  }
  int y = point.y;
  if (verticalAlignment == 1) {
    y += hasRect ? (2 - size.height + rect.top + rect.bottom) / 2 : -(size.height / 2);
  } else if (verticalAlignment == 2) {
    y -= size.height;
  }
  return Rect::fromSize(x, y, size.width, size.height);
}

unsigned getBrightness(const TextTarget& target, const Rect& area) {
  uint64_t sum = 0;
  for (int y = area.top; y <= area.bottom; ++y) sum += sumBrightness(target.at(area.left, y), area.width());
  return static_cast<unsigned>(sum / (6 * static_cast<uint64_t>(area.width()) * area.height()));
}

uint32_t blendOver(uint32_t pixel, uint32_t color, unsigned strength) {
  constexpr uint32_t kRedBlue = 0xFF00FF;
  constexpr uint32_t kGreen = 0xFF00;
  if (strength == 255) return kOpaque | (color & 0xFFFFFF);

  uint32_t pixelWeight = 255 - strength;
  uint32_t colorWeight = strength;
  uint32_t alpha = 255;
  if (const uint32_t below = pixel >> 24; below != 255) {
    // What still shows of the pixel counts as much as it is opaque itself.
    const double shown = std::rint((255 - strength) * below / 255.0);
    const double factor = 255 / (shown + strength);
    pixelWeight = static_cast<uint32_t>(std::rint(shown * factor));
    colorWeight = static_cast<uint32_t>(std::rint(strength * factor));
    alpha = static_cast<uint32_t>(std::rint(255 - (255 - below) * (255 - strength) / 255.0));
  }
  const uint32_t redBlue =
      ((pixel & kRedBlue) * pixelWeight + (color & kRedBlue) * colorWeight + 0x800080) >> 8 & kRedBlue;
  const uint32_t green =
      ((pixel & kGreen) * pixelWeight + (color & kGreen) * colorWeight + 0x8000) >> 8 & kGreen;
  return alpha << 24 | redBlue | green;
}

void blendRowOver(uint32_t* pixels, const uint8_t* strengths, int count, uint32_t color) {
  const auto blend = [&](int from, int to) {
    for (int x = from; x < to; ++x) {
      if (strengths[x] != 0) pixels[x] = blendOver(pixels[x], color, strengths[x]);
    }
  };
  int x = 0;
#if defined(__SSE2__)
  const __m128i colors = _mm_set1_epi32(static_cast<int>(color));
  for (; x + 8 <= count; x += 8) {
    uint64_t eight;
    std::memcpy(&eight, strengths + x, sizeof(eight));
    if (eight != 0 && !blendEightOpaque(pixels + x, strengths + x, colors)) blend(x, x + 8);
  }
#endif
  blend(x, count);
}

}  // namespace UI
