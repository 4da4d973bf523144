#include "DSP/Processors/PolygonSweep.h"

#include <gtest/gtest.h>

namespace {

TEST(PolygonSweep, OrdersEdgesAlongTheSweep) {
  // Two crossing edges, one ending on a third, two horizontal ones.
  const std::vector<EdgeLoop> drawn = {
      {{0, 4}, {4, 0}}, {{4, 4}, {0, 0}}, {{2, 2}, {9, 0}}, {{0, 3}, {5, 3}}, {{1, 3}, {6, 3}}};
  const PolygonBag bag;
  PinnedPoints pinned;
  const EdgeRef falling{-1, 0}, rising{-2, 0}, upper{-4, 0}, lower{-5, 0};
  const auto isBefore = [&](FloatPoint at, EdgeRef a, EdgeRef b) {
    const SweepContext context{at, pinned, {drawn, bag}};
    EXPECT_FALSE(SweepOrder(context, a, a));
    EXPECT_NE(SweepOrder(context, a, b), SweepOrder(context, b, a));
    return SweepOrder(context, a, b);
  };
  EXPECT_TRUE(isBefore({0, 3}, falling, rising));
  EXPECT_TRUE(isBefore({1, 2}, falling, rising)) << "the crossing lies ahead";
  EXPECT_FALSE(isBefore({2, 2}, falling, rising)) << "the crossing is reached";
  EXPECT_FALSE(isBefore({0, 1}, falling, rising));
  EXPECT_TRUE(isBefore({1, 3}, upper, lower)) << "collinear: by the upper end";

  FloatPoint meet, same;
  const SweepContext context{{0, 4}, pinned, {drawn, bag}};
  EXPECT_TRUE(IntersectEdges(context, falling, rising, &meet));
  EXPECT_TRUE(IntersectEdges(context, rising, falling, &same));
  EXPECT_EQ(meet, same);
}

TEST(PolygonSweep, ClassifiesEdgesByTheAreasBesideThem) {
  const auto isInside = [](bool drawn, bool bag, std::uint32_t operation) {
    switch (operation) {
      case PolygonBag::Intersection:
        return drawn && bag;
      case PolygonBag::Union:
        return drawn || bag;
      case PolygonBag::Subtraction:
        return bag && !drawn;
      default:
        return drawn != bag;
    }
  };
  for (std::uint32_t operation = 0; operation < 4; ++operation) {
    for (int flags = 0; flags < 8; ++flags) {
      const bool drawn = flags & 1, bag = flags & 2, isOfBag = flags & 4;
      const bool right = isInside(drawn, bag, operation);
      const bool left = isInside(drawn != !isOfBag, bag != isOfBag, operation);
      const char expected = right == left ? 'I' : right ? 'L' : 'R';
      EXPECT_EQ(
          ClassifyEdge(isOfBag ? 0 : -1, drawn ? 'Y' : 'N', bag ? 'Y' : 'N', PolygonBag::SetOp(operation)),
          expected)
          << operation << ", " << flags;
    }
  }
  EXPECT_EQ(ClassifyEdge(0, 'Y', 'Y', PolygonBag::SetOp(4)), 'I');
  EXPECT_EQ(ClassifyEdge(-1, 'X', 'X', PolygonBag::Union), 'I');
}

}  // namespace
