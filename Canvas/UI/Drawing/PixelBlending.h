#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

/// How colours and pixels mix: the arithmetic that all kernels share, for one pixel and for four at once. The
/// two forms give equal results.
///
/// Pixels are 0xAARRGGBB with straight alpha; strengths and weights are 0 to 255, or 256 where it says so.
namespace UI::Blending {

constexpr uint32_t kOpaque = 0xFF000000;
/// Two channels at a time leave each other 16 bits of room.
constexpr uint32_t kRedBlue = 0x00FF00FF;
constexpr uint32_t kGreen = 0x0000FF00;

// One pixel
// ---------------------------------------------------------------------------------------------------

/// Rounds to the nearest integer, ties to the even one; for values up to 2^22.
inline int32_t roundToEven(float value) {
  // Beyond 2^23 floats are whole numbers, so the addition rounds and leaves the integer in the lowest bits.
  constexpr float kShift = 0x1.8p23f;
  constexpr int32_t kShiftBits = 0x4B400000;
  const float shifted = value + kShift;
  int32_t bits;
  std::memcpy(&bits, &shifted, sizeof bits);
  return bits - kShiftBits;
}

/// a * b / 255, rounded to the nearest integer.
inline uint32_t scaleAlpha(uint32_t a, uint32_t b) {
  const uint32_t product = a * b + 128;
  return (product + (product >> 8)) >> 8;
}

/// The channels of both, weighted in 256ths and rounded; without alpha. The weights add up to 256 at most.
inline uint32_t mix(uint32_t pixel, uint32_t color, uint32_t pixelWeight, uint32_t colorWeight) {
  const uint32_t redBlue =
      ((pixel & kRedBlue) * pixelWeight + (color & kRedBlue) * colorWeight + 0x00800080) >> 8 & kRedBlue;
  const uint32_t green =
      ((pixel & kGreen) * pixelWeight + (color & kGreen) * colorWeight + 0x00008000) >> 8 & kGreen;
  return redBlue | green;
}

/// Blends a colour in and leaves the pixel opaque. Strength 255 stores the colour, 0 leaves the pixel as it
/// is.
inline void blendOpaque(uint32_t& pixel, uint32_t color, uint32_t strength) {
  if (strength == 255)
    pixel = color | kOpaque;
  else if (strength != 0)
    pixel = mix(pixel, color, 255 - strength, strength) | kOpaque;
}

/// Composites a colour over a pixel that may be translucent itself.
inline void blendOver(uint32_t& pixel, uint32_t color, uint32_t strength) {
  const uint32_t alpha = pixel >> 24;
  if (strength == 0 || strength == 255 || alpha == 255) {
    blendOpaque(pixel, color, strength);
    return;
  }
  // What still shows of the pixel counts as much as it is opaque itself.
  const auto shown = static_cast<float>(scaleAlpha(255 - strength, alpha));
  const auto added = static_cast<float>(strength);
  const float factor = 255.0f / (shown + added);
  const auto pixelWeight = static_cast<uint32_t>(roundToEven(shown * factor));
  const auto colorWeight = static_cast<uint32_t>(roundToEven(added * factor));
  const uint32_t newAlpha = 255 - scaleAlpha(255 - alpha, 255 - strength);
  pixel = mix(pixel, color, pixelWeight, colorWeight) | newAlpha << 24;
}

/// Stamps a colour: the pixel ends up as opaque as the more opaque of the two. From the half strength on the
/// colour hides what is below.
inline void blendMaxAlpha(uint32_t& pixel, uint32_t color, uint32_t strength) {
  if (strength == 0) return;
  const uint32_t alpha = std::max(strength, pixel >> 24) << 24;
  const uint32_t weight = 2 * strength;
  pixel = alpha | (strength >= 128 ? color & ~kOpaque : mix(pixel, color, 255 - weight, weight));
}

// Four pixels at once, in the compiler's vectors
// ------------------------------------------------------------------

using Pixels = uint32_t __attribute__((vector_size(16)));
/// Two channels of each pixel, with 16 bits of room.
using Channels = uint16_t __attribute__((vector_size(16)));
using Floats = float __attribute__((vector_size(16)));
using Integers = int32_t __attribute__((vector_size(16)));

inline Pixels load(const uint32_t* pixels) {
  Pixels result;
  std::memcpy(&result, pixels, sizeof result);
  return result;
}
inline void store(uint32_t* pixels, Pixels values) {
  std::memcpy(pixels, &values, sizeof values);
}

inline Pixels broadcast(uint32_t value) {
  return Pixels{value, value, value, value};
}

/// One number for each pixel becomes one for each of its channels.
inline Channels weights(Pixels values) {
  return reinterpret_cast<Channels>(values | values << 16);
}

inline Channels redBlueOf(Pixels pixels) {
  return reinterpret_cast<Channels>(pixels & kRedBlue);
}
inline Channels greenAlphaOf(Pixels pixels) {
  return reinterpret_cast<Channels>(pixels >> 8 & kRedBlue);
}

inline Floats toFloats(Integers values) {
  return __builtin_convertvector(values, Floats);
}
inline Floats toFloats(Pixels values) {
  return toFloats(reinterpret_cast<Integers>(values));
}

inline Integers roundToEven(Floats values) {
  constexpr float kShift = 0x1.8p23f;
  constexpr int32_t kShiftBits = 0x4B400000;
  return reinterpret_cast<Integers>(values + kShift) - kShiftBits;
}

inline Pixels scaleAlpha(Pixels a, Pixels b) {
  const Channels product = reinterpret_cast<Channels>(a) * reinterpret_cast<Channels>(b) + 128;
  return reinterpret_cast<Pixels>((product + (product >> 8)) >> 8);
}

/// As `mix` above; the alpha of the result is undefined.
inline Pixels mix(Pixels pixels, Pixels colors, Channels pixelWeights, Channels colorWeights) {
  const Channels redBlue = (redBlueOf(pixels) * pixelWeights + redBlueOf(colors) * colorWeights + 128) >> 8;
  const Channels green =
      (greenAlphaOf(pixels) * pixelWeights + greenAlphaOf(colors) * colorWeights + 128) & 0xFF00;
  return reinterpret_cast<Pixels>(redBlue) | reinterpret_cast<Pixels>(green);
}

inline Pixels blendOpaque(Pixels pixels, Pixels colors, Pixels strengths) {
  const Channels colorWeights = weights(strengths);
  const Pixels mixed = mix(pixels, colors, 255 - colorWeights, colorWeights) | kOpaque;
  const Pixels stored = strengths == 255 ? colors | kOpaque : mixed;
  return strengths == 0 ? pixels : stored;
}

inline Pixels blendOver(Pixels pixels, Pixels colors, Pixels strengths) {
  const Pixels alphas = pixels >> 24;
  const Floats shown = toFloats(scaleAlpha(255 - strengths, alphas)), added = toFloats(strengths);
  const Floats factor = 255.0f / (shown + added);
  const auto toWeights = [](Floats values) { return weights(reinterpret_cast<Pixels>(roundToEven(values))); };
  const Pixels mixed = mix(pixels, colors, toWeights(shown * factor), toWeights(added * factor));
  const Pixels newAlphas = 255 - scaleAlpha(255 - alphas, 255 - strengths);
  const Pixels composed = (mixed & ~kOpaque) | newAlphas << 24;
  const Pixels stored = strengths == 255 ? colors | kOpaque : composed;
  return strengths == 0 ? pixels : stored;
}

inline bool areOpaque(Pixels pixels) {
  return (pixels[0] & pixels[1] & pixels[2] & pixels[3]) >= kOpaque;
}
inline bool areTransparent(Pixels pixels) {
  return (pixels[0] | pixels[1] | pixels[2] | pixels[3]) < 1u << 24;
}

/// Replaces pixels by what the function makes of them, four at a time.
template <typename Function>
void transformPixels(uint32_t* pixels, int32_t count, Function function) {
  int32_t x = 0;
  for (; x + 4 <= count; x += 4) store(pixels + x, function(load(pixels + x)));
  if (x == count) return;
  uint32_t rest[4] = {};
  std::copy(pixels + x, pixels + count, rest);
  store(rest, function(load(rest)));
  std::copy(rest, rest + (count - x), pixels + x);
}

/// The same with a pixel of a source for each. Where four pixels of the source are transparent, nothing
/// changes.
template <typename Function>
void transformPixels(const uint32_t* source, uint32_t* pixels, int32_t count, Function function) {
  int32_t x = 0;
  for (; x + 4 <= count; x += 4) {
    const Pixels from = load(source + x);
    if (!areTransparent(from)) store(pixels + x, function(from, load(pixels + x)));
  }
  if (x == count) return;
  uint32_t from[4] = {}, rest[4] = {};
  std::copy(source + x, source + count, from);
  std::copy(pixels + x, pixels + count, rest);
  store(rest, function(load(from), load(rest)));
  std::copy(rest, rest + (count - x), pixels + x);
}

// One pixel, with a place for each of its channels
// ----------------------------------------------------------------

using ChannelBytes = uint8_t __attribute__((vector_size(4)));

inline Integers channelsOf(uint32_t pixel) {
  ChannelBytes bytes;
  std::memcpy(&bytes, &pixel, sizeof bytes);
  return __builtin_convertvector(bytes, Integers);
}

/// The channels are 0 to 255.
inline uint32_t pixelOf(Integers channels) {
  const ChannelBytes bytes = __builtin_convertvector(channels, ChannelBytes);
  uint32_t pixel;
  std::memcpy(&pixel, &bytes, sizeof pixel);
  return pixel;
}

}  // namespace UI::Blending
