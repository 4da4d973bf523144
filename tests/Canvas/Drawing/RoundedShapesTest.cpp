#include "Canvas/UI/Drawing/RoundedShapes.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/Canvas/Drawing/BlendFormulas.h"
#include "tests/Support/Pixels.h"

namespace {

using UI::Rect;

constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;
const std::map<uint32_t, char> kLegend{{kBlack, '.'}, {kWhite, '#'}};

/// Where a place lies in a rounded rectangle: the strength of its pixel, and whether that is an edge.
struct Coverage {
  unsigned strength = 0;
  bool isEdge = false;
};

/// `x` and `y` count from the corner's centre outwards.
Coverage coverageInCorner(int x, int y, int radius, unsigned alpha) {
  const int rows = int(std::ceil(0.75f * float(radius)));
  const int row = y < rows ? y : x, along = y < rows ? x : y;
  if (row >= rows) return {};
  const float w = std::sqrt(float(radius) * float(radius) - (float(row) + 0.5f) * (float(row) + 0.5f));
  const int whole = int(w);
  if (along < whole) return {alpha, false};
  return along == whole ? Coverage{unsigned(std::nearbyint((w - float(whole)) * float(alpha))), true}
                        : Coverage{};
}

Coverage coverageInRect(int x, int y, const Rect& rect, int radius, bool fill, unsigned alpha) {
  const int fromX = std::min(x - rect.left, rect.right - x), fromY = std::min(y - rect.top, rect.bottom - y);
  if (fromX >= radius && fromY >= radius) return {fill ? alpha : 0, !fill};
  if (fromX >= radius || fromY >= radius) return {alpha, false};
  return coverageInCorner(radius - 1 - fromX, radius - 1 - fromY, radius, alpha);
}

TEST(RoundRect, DrawsEveryPixelOnceInsideTheClip) {
  const Rect rect{2, 57, 1, 49};
  for (const Rect& clip : {Rect{0, 59, 0, 50}, Rect{5, 30, 4, 20}, Rect{50, 59, 40, 50}}) {
    for (const bool fill : {false, true}) {
      for (const unsigned alpha : {255u, 100u}) {
        for (int radius = 0; radius <= 20; ++radius) {
          GuardedPixels actual(60, 51);
          actual.fillWithNoise(unsigned(radius) + 1);
          GuardedPixels expected = actual;
          UI::roundRectPixels(actual.pixels(), actual.stride(), clip, rect, unsigned(radius), fill,
                              0xFF12F7A0, alpha);

          const Rect visible = Rect::intersect(clip, rect);
          for (int y = visible.top; y <= visible.bottom; ++y) {
            for (int x = visible.left; x <= visible.right; ++x) {
              const Coverage coverage = coverageInRect(x, y, rect, radius, fill, alpha);
              uint32_t& pixel = expected.at(x, y);
              if (coverage.isEdge)
                pixel = formulas::over(pixel, 0xFF12F7A0, coverage.strength);
              else if (coverage.strength > 0)
                pixel = formulas::fill(pixel, 0xFF12F7A0, coverage.strength);
            }
          }
          ASSERT_EQ(actual, expected) << "radius " << radius << ", fill " << fill << ", alpha " << alpha;
        }
      }
    }
  }
}

TEST(RoundRect, SoftensTheCornersOfAFrame) {
  GuardedPixels target(5, 4);
  UI::roundRectPixels(target.pixels(), target.stride(), target.rect(), target.rect(), 1, false, kWhite, 255);
  // The corners have the strength 255 * sqrt(0.75) = 221, which makes (255 * 221 + 128) / 256.
  EXPECT_EQ(letters(target, {{kBlack, '.'}, {kWhite, '#'}, {0xFFDCDCDC, '+'}}), R"(
+###+
#...#
#...#
+###+
)");
}

TEST(FrameRoundRect, JoinsThickEdgesWithThinCorners) {
  // The strengths that Wu's circle of radius 5 has around its centre (5, 5), beside edges two pixels thick. 0
  // stands for no pixel, 255 for a full one.
  constexpr unsigned kQuarter[7][7] = {
      {0, 0, 0, 149, 229, 255, 255}, {0, 0, 255, 106, 26, 255, 255}, {0, 255, 0, 0, 0, 0, 0},
      {149, 106, 0, 0, 0, 0, 0},     {229, 26, 0, 0, 0, 0, 0},       {255, 255, 0, 0, 0, 0, 0},
      {255, 255, 0, 0, 0, 0, 0},
  };
  const Rect rect{1, 14, 1, 14};
  for (const Rect& clip : {Rect{0, 15, 0, 15}, Rect{3, 14, 0, 9}}) {
    GuardedPixels actual(16, 16), expected(16, 16);
    UI::frameRoundRectPixels(actual.pixels(), actual.stride(), clip, rect, 5, 2, kWhite, 255);
    for (int y = std::max(1, clip.top); y <= std::min(14, clip.bottom); ++y) {
      for (int x = std::max(1, clip.left); x <= std::min(14, clip.right); ++x) {
        const unsigned strength = kQuarter[std::min(y - 1, 14 - y)][std::min(x - 1, 14 - x)];
        expected.at(x, y) = formulas::over(kBlack, kWhite, strength);
      }
    }
    EXPECT_EQ(actual, expected) << letters(actual, kLegend);
  }

  GuardedPixels target(16, 16);
  UI::frameRoundRectPixels(target.pixels(), target.stride(), target.rect(), rect, 0, 3, kWhite, 255);
  EXPECT_EQ(target, GuardedPixels(16, 16));
}

std::string drawLine(int x1, int y1, int x2, int y2, const Rect& clip = {0, 7, 0, 4}) {
  GuardedPixels target(8, 5);
  UI::drawLinePixels(target.pixels(), target.stride(), clip, x1, y1, x2, y2, kWhite, 255);
  EXPECT_TRUE(target.isFrameIntact());
  return letters(target, kLegend);
}

TEST(Line, IncludesBothEnds) {
  EXPECT_EQ(drawLine(0, 0, 3, 1), R"(
##......
..##....
........
........
........
)");
  EXPECT_EQ(drawLine(6, 4, 6, 1), R"(
........
......#.
......#.
......#.
......#.
)");
  // Far outside, but with the slope of the whole line.
  EXPECT_EQ(drawLine(-20, -20, 30, 30, {1, 7, 0, 3}), R"(
........
.#......
..#.....
...#....
........
)");
}

TEST(Line, AtAlphaZeroDependsOnItsSlope) {
  GuardedPixels target(4, 4, 0x40123456);
  UI::drawLinePixels(target.pixels(), target.stride(), target.rect(), 0, 0, 3, 0, kWhite, 0);
  UI::drawLinePixels(target.pixels(), target.stride(), target.rect(), 0, 1, 2, 3, kWhite, 0);
  EXPECT_EQ(letters(target, {{0x40123456, '.'}, {0xFF123456, 'o'}, {kWhite, '#'}}), R"(
oooo
#...
.#..
..#.
)");
}

TEST(AntiAliasedLine, FadesWithTheDistance) {
  // A pixel at the distance d has the strength 255 - 255 * (2d / 3)²: 142 at 1, 199 at the diagonal's 0.71.
  const auto gray = [](unsigned strength) { return formulas::simple(kBlack, kWhite, strength); };
  const std::map<uint32_t, char> legend{{kBlack, '.'}, {kWhite, '#'}, {gray(142), '-'}, {gray(199), '+'}};
  GuardedPixels flat(6, 5);
  UI::drawLineAntiAliasedPixels(flat.pixels(), flat.stride(), {0, 4, 0, 4}, 1, 2, 9, 2, kWhite, 255);
  EXPECT_EQ(letters(flat, legend), R"(
......
.----.
.####.
.----.
......
)");
  GuardedPixels diagonal(6, 6);
  UI::drawLineAntiAliasedPixels(diagonal.pixels(), diagonal.stride(), diagonal.rect(), 4, 1, 1, 4, kWhite,
                                255);
  EXPECT_TRUE(diagonal.isFrameIntact());
  // Where two neighbours meet, both add to the pixel; the line itself stays full.
  for (int i = 1; i <= 4; ++i) EXPECT_GE(diagonal.at(5 - i, i) & 0xFF, 0xF0u) << i;
  EXPECT_EQ(diagonal.at(4, 0), gray(199));
  EXPECT_EQ(diagonal.at(0, 0), kBlack);
}

}  // namespace
