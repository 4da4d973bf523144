#include "DSP/Toolkit/IPPPixels.h"

#include <cstddef>

namespace IPP {
namespace {

constexpr std::uint32_t kOpaque = 0xFF000000u;

// Red and blue, or green alone, leave each other room for 16 bits, so that they are computed in one word.
constexpr std::uint32_t kRedBlue = 0x00FF00FFu;

std::uint32_t addSaturated(std::uint32_t a, std::uint32_t b) {
  const std::uint32_t sum = a + b;
  const std::uint32_t carries = sum & 0x01000100u;
  return (sum | (carries - (carries >> 8))) & kRedBlue;
}

// The division by 255 is exact for all products of two bytes.
std::uint32_t scale(std::uint32_t channels, std::uint32_t factor) {
  const std::uint32_t next = channels * factor + 0x00010001u;
  return ((next + ((next >> 8) & kRedBlue)) >> 8) & kRedBlue;
}

template <typename Operation>
void forEachPixel(std::uint32_t* pixels, std::int32_t stride, std::int32_t width, std::int32_t rows,
                  Operation operation) {
  for (std::ptrdiff_t row = 0; row < rows; ++row) {
    std::uint32_t* const first = pixels + row * stride;
    for (std::ptrdiff_t i = 0; i < width; ++i) first[i] = operation(first[i]);
  }
}

}  // namespace

void AddSaturate_Pixel32(std::uint32_t colour, std::uint32_t* pixels, std::int32_t stride, std::int32_t width,
                         std::int32_t rows) {
  const std::uint32_t redBlue = colour & kRedBlue, green = (colour >> 8) & 0xFFu;
  forEachPixel(pixels, stride, width, rows, [=](std::uint32_t pixel) {
    return kOpaque | addSaturated(pixel & kRedBlue, redBlue) | addSaturated((pixel >> 8) & 0xFFu, green) << 8;
  });
}

void ScaleChannels_Pixel32(std::uint32_t factor, std::uint32_t* pixels, std::int32_t stride,
                           std::int32_t width, std::int32_t rows) {
  forEachPixel(pixels, stride, width, rows, [m = factor & 0xFFu](std::uint32_t pixel) {
    return kOpaque | scale(pixel & kRedBlue, m) | scale((pixel >> 8) & 0xFFu, m) << 8;
  });
}

}  // namespace IPP
