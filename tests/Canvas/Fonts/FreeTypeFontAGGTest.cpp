#include "Canvas/UI/Fonts/FreeTypeFontAGG.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "Canvas/UI/Basics/DIBSection.h"
#include "tests/Support/FontSurroundings.h"

namespace {

using UI::Font;
using UI::FontDescription;
using UI::Rect;

constexpr int kSize = 80;
constexpr Rect kEverywhere{0, kSize - 1, 0, kSize - 1};

class FreeTypeFontAGGTest : public testing::Test {
 protected:
  /// Black on white, with the pen at the left edge.
  void draw(const FontDescription& outline, const char* text, const Rect& clip = kEverywhere) {
    FontDescription description = outline;
    description.aaMode = 2;
    description.antialias = 1;
    Font font(surroundings, description);
    std::fill_n(target.getPixels(), target.getStride() * kSize, 0xFFFFFFFF);
    font.drawText({0, 0}, text, 0xFF000000, 255, clip, target, 0, 0, {});
  }
  double darkness(int x, int y) const {
    return 1 - (target.getPixels()[y * target.getStride() + x] & 255) / 255.0;
  }
  double columnDarkness(int x) const {
    double sum = 0;
    for (int y = 0; y < kSize; ++y) sum += darkness(x, y);
    return sum;
  }
  double rowDarkness(int y, int fromX, int toX) const {
    double sum = 0;
    for (int x = fromX; x < toX; ++x) sum += darkness(x, y);
    return sum;
  }

  FontSurroundings surroundings;
  UI::Native::DIBSection target{{kSize, kSize}, 1};
};

TEST_F(FreeTypeFontAGGTest, WeightChangesStemsAndBarsAlike) {
  // The left stem and the bar of an "H" of 60 pixels: their thickness along a row and along a column.
  const auto measure = [&](float weight, double& stem, double& bar) {
    draw({.family = "Arial", .size = 60, .weight = weight}, "H");
    stem = rowDarkness(20, 0, 20);
    bar = columnDarkness(22);
  };
  double stem, bar, thinStem, thinBar, boldStem, boldBar;
  measure(0, stem, bar);
  measure(-0.3f, thinStem, thinBar);
  measure(0.5f, boldStem, boldBar);
  ASSERT_GT(bar, 3);
  // A contour of width w moves each of the two edges by w / 2; -0.3 at 60 pixels is a width of -1.2.
  EXPECT_NEAR(stem - thinStem, 1.2, 0.25);
  EXPECT_NEAR(bar - thinBar, 1.2, 0.25);
  EXPECT_NEAR(boldStem - stem, 2, 0.3);
  EXPECT_NEAR(boldBar - bar, 2, 0.3);
}

TEST_F(FreeTypeFontAGGTest, MeasuresWhatItDraws) {
  for (const FontDescription& outline :
       {FontDescription{.family = "Arial", .size = 12},
        FontDescription{.family = "Arial", .size = 20, .letterSpacing = 1}}) {
    FontDescription description = outline;
    description.aaMode = 2;
    Font font(surroundings, description);
    draw(outline, "WAVE");
    int last = kSize - 1;
    while (columnDarkness(last) < 0.05) --last;
    EXPECT_NEAR(font.measureText("WAVE"), last + 1, 1);
    // One line lies below the other.
    EXPECT_EQ(font.measureText("WAVE\nA"), font.measureText("WAVE"));
    // No font has this one.
    EXPECT_EQ(font.measureText("WAVE\xEE\x80\x80"), font.measureText("WAVE"));
    EXPECT_EQ(font.measureText(""), 0);
  }
}

TEST_F(FreeTypeFontAGGTest, DrawsWithinTheClipAlone) {
  for (const Rect& clip : {Rect{5, 12, 8, 20}, Rect{10, 9, 0, 79}, Rect{-50, 3, -5, 100}}) {
    draw({.family = "Arial", .size = 30}, "Wj", clip);
    bool isDrawn = false;
    for (int y = 0; y < kSize; ++y) {
      for (int x = 0; x < kSize; ++x) {
        if (clip.contains({x, y})) {
          isDrawn |= darkness(x, y) > 0;
        } else {
          ASSERT_EQ(darkness(x, y), 0) << x << ", " << y;
        }
      }
    }
    EXPECT_EQ(isDrawn, !clip.isEmpty());
  }
}

}  // namespace
