#include "Canvas/UI/Drawing/ColorQuantizer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <vector>

namespace {

using testing::ElementsAre;
using UI::PNG::Bitmap;

struct Quantized {
  std::vector<uint8_t> palette;
  std::vector<uint8_t> indices;
};

Quantized quantize(Bitmap& bitmap, unsigned k, float dither) {
  Quantized result{std::vector<uint8_t>(k * 3), std::vector<uint8_t>(bitmap.pixelCount())};
  unsigned count = 0;
  UI::quantizeColors(bitmap, k, result.palette.data(), result.indices.data(), &count, 4, nullptr, nullptr,
                     dither);
  result.palette.resize(count * 3);
  return result;
}

/// One row of greys; negative ones are transparent.
Bitmap makeGrays(const std::vector<float>& values, bool withAlpha = false) {
  Bitmap bitmap(0, 0);
  bitmap.resize(static_cast<uint32_t>(values.size()), 1, withAlpha);
  for (size_t i = 0; i < values.size(); ++i) {
    for (const UI::PNG::Channel channel : {UI::PNG::kRed, UI::PNG::kGreen, UI::PNG::kBlue}) {
      bitmap.plane(channel)[i] = std::abs(values[i]);
    }
    if (withAlpha) bitmap.plane(UI::PNG::kAlpha)[i] = values[i] < 0 ? 200 : 254.7f;
  }
  return bitmap;
}

TEST(ColorQuantizerTest, CountsColors) {
  const Bitmap bitmap = makeGrays({5, 5, 7, 9, 7, 5});
  EXPECT_EQ(UI::countDistinctColors(bitmap, 10), 3u);
  EXPECT_EQ(UI::countDistinctColors(bitmap, 3), 3u);
  EXPECT_EQ(UI::countDistinctColors(bitmap, 2), 3u);
  EXPECT_EQ(UI::countDistinctColors(bitmap, 1), 2u);
  EXPECT_EQ(UI::countDistinctColors(Bitmap(0, 0), 5), 0u);
}

TEST(ColorQuantizerTest, FewColorsStayAsTheyAre) {
  Bitmap bitmap = makeGrays({200, 3, 3, 90, 200, 3});
  const Quantized result = quantize(bitmap, 3, 8);
  EXPECT_THAT(result.palette, ElementsAre(200, 200, 200, 3, 3, 3, 90, 90, 90));
  EXPECT_THAT(result.indices, ElementsAre(0, 1, 1, 2, 0, 1));
}

TEST(ColorQuantizerTest, TransparentPixelsTakeTheLastIndex) {
  for (const float dither : {0.0f, 8.0f}) {
    // As many colours as asked for, but one index is taken.
    Bitmap bitmap = makeGrays({0, 10, 200, -210, 0, 10, 200}, true);
    const Quantized result = quantize(bitmap, 3, dither);
    EXPECT_EQ(result.palette.size(), 2 * 3u);
    EXPECT_EQ(result.indices[3], 2);
    EXPECT_EQ(result.indices[0], result.indices[1]);
    EXPECT_NE(result.indices[0], result.indices[2]);
    EXPECT_THAT(bitmap.plane(UI::PNG::kAlpha), ElementsAre(255, 255, 255, 0, 255, 255, 255));
  }
}

Bitmap makeGradient() {
  Bitmap bitmap(64, 64);
  for (uint32_t y = 0; y < 64; ++y) {
    for (uint32_t x = 0; x < 64; ++x) {
      bitmap.row(UI::PNG::kRed, y)[x] = static_cast<float>(x * 4);
      bitmap.row(UI::PNG::kGreen, y)[x] = static_cast<float>(y * 4);
      bitmap.row(UI::PNG::kBlue, y)[x] = 128;
    }
  }
  return bitmap;
}

/// How far the mean colours of blocks of 8 by 8 pixels lie apart: what the eye sees from a distance.
double compareFromAfar(const Bitmap& a, const Bitmap& b) {
  double sum = 0;
  for (uint32_t top = 0; top < 64; top += 8) {
    for (uint32_t left = 0; left < 64; left += 8) {
      for (const UI::PNG::Channel channel : {UI::PNG::kRed, UI::PNG::kGreen}) {
        double difference = 0;
        for (uint32_t i = 0; i < 64; ++i) {
          difference += a.row(channel, top + i / 8)[left + i % 8] - b.row(channel, top + i / 8)[left + i % 8];
        }
        sum += std::abs(difference / 64);
      }
    }
  }
  return sum / 128;
}

TEST(ColorQuantizerTest, FindsAPaletteForManyColors) {
  const Bitmap original = makeGradient();
  Bitmap plain = original;
  const Quantized result = quantize(plain, 16, 0);
  EXPECT_EQ(result.palette.size(), 16 * 3u);
  // A grid of 4 by 4 colours would miss by 32 at most and by 16 on average.
  double error = 0;
  for (size_t i = 0; i < original.pixelCount(); ++i) {
    error += std::abs(original.plane(UI::PNG::kRed)[i] - plain.plane(UI::PNG::kRed)[i]);
    ASSERT_EQ(plain.plane(UI::PNG::kGreen)[i], result.palette[result.indices[i] * 3u + 1]);
  }
  EXPECT_LT(error / static_cast<double>(original.pixelCount()), 20);

  Bitmap dithered = original;
  std::srand(7);
  const int expected = std::rand();
  std::srand(7);
  const Quantized first = quantize(dithered, 16, 32);
  EXPECT_EQ(std::rand(), expected) << "the host's random numbers are not ours";
  EXPECT_LT(compareFromAfar(dithered, original), compareFromAfar(plain, original) / 2);

  Bitmap again = original;
  EXPECT_EQ(quantize(again, 16, 32).indices, first.indices);
}

}  // namespace
