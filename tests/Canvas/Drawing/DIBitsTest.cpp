#include "Canvas/UI/Drawing/DIBits.h"

#include <gtest/gtest.h>

#include <new>
#include <vector>

namespace {

using UI::DIBits;
using UI::Rect;
using Pixels = std::vector<uint32_t>;

Pixels pixelsOf(const DIBits& bits) {
  return {bits.getPixels(), bits.getPixels() + bits.getStride() * uint32_t(bits.getHeight())};
}

/// The pixel (x, y) is 0xFF000000 + 16 y + x.
DIBits makeNumbered(int width, int height) {
  DIBits bits({width, height});
  for (int i = 0; i < width * height; ++i)
    bits.getPixels()[i] = 0xFF000000u + uint32_t(16 * (i / width) + i % width);
  return bits;
}

TEST(DIBits, TakesOddSizes) {
  const DIBits filled({3, 2}, 0xFF000000u);
  EXPECT_EQ(pixelsOf(filled), Pixels(6, 0xFF000000));
  EXPECT_EQ(filled.getStride(), 3u);
  EXPECT_FALSE(filled.isTransparent());

  const DIBits negative({-5, 7}, 1u);
  EXPECT_EQ(negative.getRect(), (Rect{0, -2, 0, -2}));
  EXPECT_EQ(negative.getStride(), 0xFFFFFFFFu);
  EXPECT_EQ(*DIBits(negative).getPixels(), 1u);

  DIBits flat({0, 10});
  EXPECT_EQ(flat.getRect(), (Rect{0, -1, 0, 9}));
  DIBits::colorize(&flat, 0, true);
  EXPECT_THROW(DIBits({32768, 1}), std::bad_alloc);
  EXPECT_THROW(DIBits({65536, 65536}), std::bad_alloc);
}

TEST(DIBits, CopiesAPart) {
  DIBits source = makeNumbered(10, 10);
  source.setScale(2);
  source.setTransparent(true);
  const DIBits part(source, {8, 20, -3, 1});
  EXPECT_EQ(pixelsOf(part), (Pixels{0xFF000008, 0xFF000009, 0xFF000018, 0xFF000019}));
  EXPECT_EQ(part.getScale(), 2.0f);
  EXPECT_TRUE(part.isTransparent());

  const DIBits nothing(source, {10, 12, 0, 0});
  EXPECT_EQ(nothing.getWidth(), -1);
  EXPECT_EQ(nothing.getScale(), 1.0f);
}

TEST(DIBits, TakesAColour) {
  const auto colorized = [](uint32_t pixel, uint32_t color, bool multiplyAlpha) {
    DIBits bits({1, 1}, pixel);
    DIBits::colorize(&bits, color, multiplyAlpha);
    return std::pair(*bits.getPixels(), bits.isTransparent());
  };
  EXPECT_EQ(colorized(0xFF00FF00, 0x80FF0000, false), std::pair(0xFFFF0000u, false));
  // It is translucent now and has to be blended.
  EXPECT_EQ(colorized(0xFF00FF00, 0x80FF0000, true), std::pair(0x80FF0000u, true));
  EXPECT_EQ(colorized(0xFE000000, 0x80000000, true).first, 0x7F000000u);
  EXPECT_EQ(colorized(0x80000000, 0x80000000, true).first, 0x40000000u);
  EXPECT_EQ(colorized(0x01000000, 0x80000000, true).first, 0u);
  DIBits::colorize(nullptr, 0, true);
}

TEST(DIBits, MeasuresInLogicalPixels) {
  DIBits bits({300, 100});
  bits.setScale(2);
  EXPECT_EQ(bits.getLogicalWidth(), 150.0f);
  EXPECT_EQ(bits.getLogicalRect(), (Rect{0, 149, 0, 49}));
  bits.setScale(3);
  EXPECT_EQ(bits.getLogicalRect(), (Rect{0, 99, 0, 32}));
}

TEST(DIBSection, PadsItsRows) {
  for (const auto& [width, stride] : {std::pair(0, 0), {1, 16}, {16, 16}, {17, 32}}) {
    const UI::Native::DIBSection section({width, 2}, 2.0f);
    EXPECT_EQ(section.getStride(), stride);
    EXPECT_EQ(Pixels(section.getPixels(), section.getPixels() + 2 * stride), Pixels(size_t(2 * stride), 0u));
  }
  EXPECT_EQ(UI::Native::DIBSection({-1, 5}, 1).getPixels(), nullptr);
  EXPECT_THROW(UI::Native::DIBSection({40000, 1}, 1), std::bad_alloc);

  UI::Native::DIBSection section({17, 2}, 2.0f);
  section.getPixels()[33] = 5;
  const std::shared_ptr<DIBits> copy = section.copyToDIBits();
  EXPECT_EQ(copy->getStride(), 32u);
  EXPECT_EQ(copy->getPixels()[33], 5u);
  EXPECT_EQ(copy->getScale(), 1.0f);
  EXPECT_TRUE(section.createImageWithAlpha().hasAlpha);
  EXPECT_EQ(section.createImage().pixels, section.getPixels());
}

}  // namespace
