#include "Canvas/UI/Drawing/ScaledBlit.h"

#include <gtest/gtest.h>

#include "tests/Canvas/Drawing/BlendFormulas.h"
#include "tests/Support/Pixels.h"

namespace {

using formulas::channel;
using UI::Point;
using UI::Rect;

/// The resampled pixel at (i, j) of the destination rectangle, by the definition of the filter.
uint32_t resample(const GuardedPixels& source, const Rect& part, const Rect& rect, int i, int j,
                  unsigned filter) {
  const float sx = float(part.width()) / float(rect.width()),
              sy = float(part.height()) / float(rect.height());
  const int W = part.width(), H = part.height();
  const auto hold = [](float value, int length) {
    return std::min(std::max(value, 0.0f), float(length - 1));
  };
  const auto at = [&](int x, int y) { return source.at(part.left + x, part.top + y); };
  uint32_t pixel = 0;
  if (filter == UI::kStretchBilinear) {
    const float x = hold((float(i) + (0.5f - 0.5f / sx)) * sx, W),
                y = hold((float(j) + (0.5f - 0.5f / sy)) * sy, H);
    const int x0 = int(x), y0 = int(y), x1 = std::min(x0 + 1, W - 1), y1 = std::min(y0 + 1, H - 1);
    const float u0 = float(x0 + 1) - x, u1 = x - float(x0), v0 = float(y0 + 1) - y, v1 = y - float(y0);
    for (int c = 0; c < 4; ++c) {
      const float sum = float(channel(at(x1, y1), c)) * (u1 * v1) +
                        float(channel(at(x0, y1), c)) * (u0 * v1) +
                        float(channel(at(x1, y0), c)) * (u1 * v0) + float(channel(at(x0, y0), c)) * (u0 * v0);
      pixel |= uint32_t(std::nearbyint(sum)) << (8 * c);
    }
    return pixel;
  }
  const auto span = [&](int place, float scale, int length, int& first, int& last) {
    const float start = (float(place) - 0.5f) * scale, end = start + scale;
    first = int(hold(std::trunc(start), length));
    last = int(hold(std::trunc(end), length));
    if (first != last) {
      if (float(last) - start <= end - float(last))
        ++first;
      else
        --last;
    }
  };
  int x0, x1, y0, y1;
  span(i, sx, W, x0, x1);
  span(j, sy, H, y0, y1);
  const int n = (x1 + 1 - x0) * (y1 + 1 - y0);
  for (int c = 0; c < 4; ++c) {
    unsigned sum = 0;
    for (int y = y0; y <= y1; ++y)
      for (int x = x0; x <= x1; ++x) sum += channel(at(x, y), c);
    pixel |= uint32_t(float(sum) * (1.0f / float(n))) << (8 * c);
  }
  return pixel;
}

uint32_t meet(uint32_t pixel, uint32_t resampled, bool blend, unsigned alpha) {
  if (!blend) return resampled;
  return alpha == 255 ? formulas::over(pixel, resampled, formulas::alphaOf(resampled))
                      : formulas::faded(pixel, resampled, alpha);
}

TEST(StretchPixels, FollowsItsFormulas) {
  GuardedPixels source(300, 40), before(620, 50);
  source.fillWithNoise(1);
  before.fillWithNoise(2);
  const Rect clip{4, 600, 3, 46};
  struct {
    Rect from, to;
  } const cases[] = {
      {{2, 250, 1, 17}, {5, 502, 4, 37}},   // twice as large
      {{0, 299, 0, 39}, {10, 159, 5, 24}},  // half
      {{0, 299, 0, 39}, {7, 76, 8, 20}},    // less
      {{9, 30, 3, 9}, {-8, 70, -5, 90}},    // over the edges of the clip
      {{5, 5, 5, 5}, {20, 22, 20, 22}},    {{0, 200, 3, 30}, {40, 240, 2, 17}},
  };
  for (const auto& test : cases) {
    for (const unsigned filter : {UI::kStretchAverage, UI::kStretchBilinear}) {
      for (const bool blend : {false, true}) {
        for (const unsigned alpha : {255u, 254u, 100u, 1u, 0u}) {
          if (!blend && alpha != 255) continue;
          GuardedPixels actual = before, expected = before;
          UI::stretchPixels(source.pixels(), source.stride(), test.from, actual.pixels(), actual.stride(),
                            test.to, clip, blend, alpha, filter);
          const Rect visible = Rect::intersect(clip, test.to);
          for (int y = visible.top; y <= visible.bottom; ++y) {
            for (int x = visible.left; x <= visible.right; ++x) {
              const uint32_t q =
                  resample(source, test.from, test.to, x - test.to.left, y - test.to.top, filter);
              expected.at(x, y) = meet(expected.at(x, y), q, blend, alpha);
            }
          }
          ASSERT_EQ(actual, expected)
              << Rect::toString(test.from).CStr() << " " << Rect::toString(test.to).CStr() << " filter "
              << filter << " blend " << blend << " alpha " << alpha;
        }
      }
    }
  }
}

std::vector<uint32_t> stretchRow(const std::vector<uint32_t>& row, int width, unsigned filter) {
  std::vector<uint32_t> result(size_t(width), 0u);
  UI::stretchPixelsCopy(row.data(), int(row.size()), Rect::fromSize(0, 0, int(row.size()), 1), result.data(),
                        width, Rect::fromSize(0, 0, width, 1), filter);
  return result;
}

TEST(StretchPixels, GivesTheKnownFigures) {
  using Row = std::vector<uint32_t>;
  // The first pixel is alone, unlike with a common box filter.
  EXPECT_EQ(stretchRow({10, 20, 31, 40}, 2, UI::kStretchAverage), (Row{10, 25}));
  EXPECT_EQ(stretchRow({0, 255}, 4, UI::kStretchBilinear), (Row{0, 64, 191, 255}));
  EXPECT_EQ(stretchRow({7}, 3, UI::kStretchAverage), (Row{7, 7, 7}));
  EXPECT_EQ(stretchRow({1, 2, 3}, 3, UI::kStretchBilinear), (Row{1, 2, 3}));
}

TEST(StretchPixels, KeepsTheScaleWhenItHangsOverTheEdge) {
  // A picture of four columns, twice as large and half outside on the left: its right half shows.
  const std::vector<uint32_t> source{1, 2, 3, 4};
  GuardedPixels target(8, 1, 0);
  UI::stretchPixels(source.data(), 4, {0, 3, 0, 0}, target.pixels(), target.stride(), {-4, 3, 0, 0},
                    target.rect(), 0, 255, UI::kStretchAverage);
  EXPECT_EQ(letters(target, {{0, '.'}, {1, 'a'}, {2, 'b'}, {3, 'c'}, {4, 'd'}}), "\nccdd....\n");
  EXPECT_TRUE(target.isFrameIntact());
}

TEST(ScaleDIBits, SamplesOnlyWhatExists) {
  const auto source = std::make_shared<UI::DIBits>(UI::Size{2, 1}, 0x80112233u);
  source->setTransparent(true);
  source->getPixels()[1] = 0xFF445566;
  const auto target = std::make_shared<UI::DIBits>(UI::Size{4, 1}, 0u);
  UI::scaleDIBits(source, {0, 9, 0, 9}, target, {0, 3, 0, 0}, UI::kStretchAverage);
  EXPECT_EQ(target->getPixels()[1], 0x80112233);
  EXPECT_EQ(target->getPixels()[2], 0xFF445566);
  EXPECT_TRUE(target->isTransparent());
  UI::scaleDIBits(nullptr, {0, 1, 0, 0}, target, {0, 3, 0, 0}, UI::kStretchAverage);
  UI::scaleDIBits(source, {0, 1, 0, 0}, nullptr, {0, 3, 0, 0}, UI::kStretchAverage);
}

}  // namespace
