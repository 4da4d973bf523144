#include "DSP/Processors/PolygonBag.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

const EdgeLoop kSquare = {{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}};
const EdgeLoop kHole = {{1, 1}, {3, 1}, {3, 3}, {1, 3}, {1, 1}};

std::int32_t add(PolygonBag& bag, const EdgeLoop& loop) {
  return bag.AddPolygon(loop.begin(), loop.end(), loop.rend(), loop.rend());
}

TEST(PolygonBag, StoresBothRangesAndTheBoundsOfOuterLoops) {
  PolygonBag bag;
  const EdgeLoop first = {{0, 0}, {1, 0}};
  const EdgeLoop second = {{0, 0}, {kNaN, 7}, {1, 1}};
  EXPECT_EQ(bag.AddPolygon(first.begin(), first.end(), second.rbegin(), second.rend() - 2), 0);
  EXPECT_EQ(bag.loops[0], (EdgeLoop{{0, 0}, {1, 0}, {1, 1}}));

  EXPECT_EQ(add(bag, {{kNaN, 2}, {-3, 5}}), 1);
  EXPECT_EQ(bag.bounds.x, (value_range<double>{-3, 1}));
  EXPECT_EQ(bag.bounds.y, (value_range<double>{0, 5}));

  add(bag, {});
  const EdgeLoop outside = {{90, 90}, {91, 90}, {90, 91}, {90, 90}};
  bag.AddInnerLoop(0, outside.end(), outside.end(), outside.rbegin(), outside.rend());
  EXPECT_EQ(bag.polygons[0].innerLoops, std::vector<std::int32_t>{3});
  EXPECT_EQ(bag.loops[3][1], (FloatPoint{90, 91}));
  EXPECT_EQ(bag.bounds.x, (value_range<double>{-3, 1}));
  EXPECT_FALSE(bag == bag) << "a NaN differs from itself";

  bag.Clear();
  EXPECT_TRUE(bag == PolygonBag());
  EXPECT_EQ(bag.bounds.x, (value_range<double>{1, 0}));
  EXPECT_EQ(bag.bounds.y, (value_range<double>{1, 0}));
}

TEST(PolygonBag, FindsThePolygonAtAPointOutsideOfItsHoles) {
  PolygonBag bag;
  bag.AddInnerLoop(add(bag, kSquare), kHole.begin(), kHole.end(), kHole.rend(), kHole.rend());
  add(bag, {{2.5, 2.5}, {9, 2.5}, {9, 9}, {2.5, 2.5}});
  EXPECT_EQ(bag.FindPolygonAt(0.5, 2), 0u);
  EXPECT_EQ(bag.FindPolygonAt(1.5, 2), checked_value<std::uint32_t>());
  EXPECT_EQ(bag.FindPolygonAt(2.9, 2.6), 1u) << "in the hole of the first";
  EXPECT_EQ(bag.FindPolygonAt(3.5, 3.2), 0u) << "in both";
  EXPECT_EQ(bag.FindPolygonAt(5, 2), checked_value<std::uint32_t>());
  EXPECT_EQ(bag.FindPolygonAt(kNaN, 2), checked_value<std::uint32_t>());
}

TEST(PolygonBag, IntersectsSegments) {
  struct Case {
    FloatPoint a0, a1, b0, b1;
    char code;
    FloatPoint meet;
  };
  const Case cases[] = {
      {{0, 0}, {2, 2}, {0, 2}, {2, 0}, '1', {1, 1}},  // crossing
      {{0, 0}, {2, 0}, {2, 0}, {3, 5}, 'v', {2, 0}},  // common end
      {{0, 0}, {2, 0}, {1, 0}, {1, 3}, 'v', {1, 0}},  // an end within the other
      {{0, 0}, {4, 0}, {2, 0}, {6, 0}, 'e', {2, 0}},  // partial overlap
      {{0, 0}, {4, 0}, {1, 0}, {3, 0}, 'e', {1, 0}},  // one within the other
      {{1, 0}, {3, 0}, {0, 0}, {4, 0}, 'e', {1, 0}},  // the other way round
      {{0, 5}, {0, 1}, {0, 0}, {0, 3}, 'e', {0, 3}},  // upright: the upper end
      {{0, 0}, {4, 0}, {0, 1}, {4, 1}, '0', {}},      // parallel
      {{0, 0}, {1, 0}, {2, 0}, {3, 0}, '0', {}},      // on one line, apart
      {{0, 0}, {1, 1}, {3, 0}, {2, 5}, '0', {}},      // the lines meet elsewhere
      {{0, 0}, {kNaN, 1}, {3, 0}, {2, 5}, '?', {}},
  };
  for (const Case& c : cases) {
    FloatPoint meet;
    EXPECT_EQ(IntersectSegments(&meet, c.a0, c.a1, c.b0, c.b1), c.code) << "case " << &c - cases;
    EXPECT_EQ(meet, c.meet) << "case " << &c - cases;
  }
}

TEST(PolygonBag, CrossesAlmostParallelSegmentsOnBothOfThem) {
  const FloatPoint a0{0.1, 0.3}, a1{50.3, 50.7}, b0{0.1 + 1e-11, 0.3}, b1{50.3 - 1e-11, 50.7 + 1e-11};
  FloatPoint meet;
  ASSERT_EQ(IntersectSegments(&meet, a0, a1, b0, b1), '1');
  EXPECT_NEAR(CrossProduct(a0, a1, meet), 0, 1e-11);
  EXPECT_NEAR(CrossProduct(b0, b1, meet), 0, 1e-11);
}

TEST(DrawnPath, GrowsWithoutRepeats) {
  DrawnPath path({{1, 2}, {3, -4}});
  for (int i = 0; i < 3; ++i) path.AppendPointDistinct({0, 7});
  path.AppendPointDistinct(path.outlines[0].back());
  EXPECT_EQ(path.outlines, (std::vector<EdgeLoop>{{{1, 2}, {3, -4}, {0, 7}}}));
  EXPECT_EQ((std::vector<double>{path.top, path.bottom, path.right, path.left}),
            (std::vector<double>{7, -4, 3, 0}));
}

}  // namespace
