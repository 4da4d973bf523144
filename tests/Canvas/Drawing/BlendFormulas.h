#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

/// The blend formulas as they are written down, one channel at a time and in floating point where they say
/// so. The kernels compute them in other ways and must agree to the bit.
namespace formulas {

constexpr float kBelow = 0.0039215684f;  // one step below 1/255
constexpr float kAbove = 0.0039215698f;  // two steps above

inline unsigned channel(uint32_t pixel, int index) {
  return pixel >> (8 * index) & 0xFF;
}
inline unsigned alphaOf(uint32_t pixel) {
  return channel(pixel, 3);
}

template <typename Function>
uint32_t makePixel(unsigned alpha, Function colorChannel) {
  uint32_t pixel = alpha << 24;
  for (int index = 0; index < 3; ++index) pixel |= uint32_t(colorChannel(index)) << (8 * index);
  return pixel;
}

/// Simple blends and stores.
inline uint32_t simple(uint32_t pixel, uint32_t color, unsigned a) {
  if (a == 255) return color;
  if (a == 0) return pixel;
  return makePixel(255,
                   [&](int i) { return (channel(color, i) * a + channel(pixel, i) * (255 - a) + 128) >> 8; });
}

inline uint32_t fill(uint32_t pixel, uint32_t color, unsigned a) {
  if (a == 255) return color;
  const unsigned k = a == 0 ? 255 : 256 - a;
  return makePixel(
      255, [&](int i) { return std::min(255u, channel(pixel, i) * k / 255 + channel(color, i) * a / 255); });
}

inline uint32_t frame(uint32_t pixel, uint32_t color, unsigned a) {
  if (a == 255) return color;
  if (a == 0) return pixel;
  return makePixel(255,
                   [&](int i) { return (channel(pixel, i) * (256 - a) + channel(color, i) * a + 128) >> 8; });
}

/// Over pixels that may be translucent.
inline uint32_t over(uint32_t pixel, uint32_t color, unsigned s) {
  if (s == 255) return color | 0xFF000000;
  if (s == 0) return pixel;
  const float d = float(alphaOf(pixel));
  const float d1 = std::nearbyint(float(255 - s) * d * kBelow);
  const float f = 255.0f / (d1 + float(s));
  const unsigned wd = unsigned(std::nearbyint(d1 * f)) % 256,
                 ws = unsigned(std::nearbyint(float(s) * f)) % 256;
  const unsigned alpha = unsigned(std::nearbyint(255.0f - (255.0f - d) * float(255 - s) * kBelow));
  return makePixel(alpha,
                   [&](int i) { return (channel(pixel, i) * wd + channel(color, i) * ws + 128) >> 8; });
}

/// The source's alpha at a strength below 255.
inline uint32_t faded(uint32_t pixel, uint32_t source, unsigned alpha) {
  const unsigned a = unsigned(std::nearbyint(float(alphaOf(source)) * kAbove * float(alpha)));
  return a == 255 ? source : simple(pixel, source, a);
}

inline uint32_t maxAlpha(uint32_t pixel, uint32_t source) {
  const unsigned sa = alphaOf(source), alpha = std::max(sa, alphaOf(pixel)), w = 2 * sa;
  if (sa == 0) return pixel;
  return makePixel(alpha, [&](int i) {
    return sa >= 128 ? channel(source, i)
                     : (channel(source, i) * w + channel(pixel, i) * (255 - w) + 128) >> 8;
  });
}

}  // namespace formulas
