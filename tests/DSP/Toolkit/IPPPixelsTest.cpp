#include "DSP/Toolkit/IPPPixels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {

std::uint32_t channel(std::uint32_t pixel, int shift) {
  return (pixel >> shift) & 0xFFu;
}

// Every value of a channel meets every other one, next to neighbours that would show a carry.
TEST(IPPPixels, AddsAndScalesEveryPairOfBytes) {
  for (std::uint32_t a = 0; a < 256; ++a) {
    for (std::uint32_t b = 0; b < 256; ++b) {
      std::uint32_t sum = 0x40000000u | a << 16 | b << 8 | 255;
      IPP::AddSaturate_Pixel32(b << 16 | a << 8 | a, &sum, 0, 1, 1);
      const std::uint32_t both = std::min(a + b, 255u);
      ASSERT_EQ(sum, 0xFF000000u | both << 16 | both << 8 | 255) << a << " " << b;

      std::uint32_t scaled = 0x40000000u | a << 16 | 255 << 8 | a;
      IPP::ScaleChannels_Pixel32(0xABCDEF00u | b, &scaled, 0, 1, 1);
      ASSERT_EQ(scaled, 0xFF000000u | a * b / 255 << 16 | b << 8 | a * b / 255) << a << " " << b;
    }
  }
}

TEST(IPPPixels, TouchesItsRectangleOnly) {
  constexpr std::int32_t kStride = 13, kRows = 5;
  for (std::int32_t start = 0; start < 4; ++start) {
    for (std::int32_t width = -1; width <= 9; ++width) {
      for (const bool upwards : {false, true}) {
        std::vector<std::uint32_t> pixels(kStride * kRows, 0x01020304u);
        std::uint32_t* const first = pixels.data() + start + (upwards ? 3 : 1) * kStride;
        IPP::AddSaturate_Pixel32(0x101010u, first, upwards ? -kStride : kStride, width, 3);
        for (std::int32_t i = 0; i < kStride * kRows; ++i) {
          const std::int32_t x = i % kStride, y = i / kStride;
          const bool inside = x >= start && x < start + width && y >= 1 && y <= 3;
          ASSERT_EQ(channel(pixels[i], 0), inside ? 0x14u : 0x04u) << start << " " << width << " at " << i;
        }
      }
    }
  }
  std::uint32_t pixel = 5;
  IPP::ScaleChannels_Pixel32(0, &pixel, 1, 1, 0);
  IPP::ScaleChannels_Pixel32(0, &pixel, 1, 1, -1);
  EXPECT_EQ(pixel, 5u);
}

}  // namespace
