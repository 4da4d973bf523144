#include "Canvas/UI/Design/DesignHandle.h"

#include <gtest/gtest.h>

#include "tests/Support/PrintString.h"

namespace UI {

TEST(DesignHandleTest, HandlesLieAlongTheEdges) {
  const Rect rect = Rect::fromSize(10, 20, 40, 30);
  const struct {
    Point point;
    uint32_t free, fixedWidth, fixedBoth;
  } cases[] = {
      {{10, 20}, kTopLeftHandle, kTopLeftHandle, kMoveHandle},
      {{14, 35}, kLeftHandle, kMoveHandle, kMoveHandle},
      {{15, 35}, kMoveHandle, kMoveHandle, kMoveHandle},
      {{12, 49}, kBottomLeftHandle, kBottomLeftHandle, kMoveHandle},
      {{30, 45}, kBottomHandle, kBottomHandle, kMoveHandle},
      {{30, 44}, kMoveHandle, kMoveHandle, kMoveHandle},
      {{49, 49}, kBottomRightHandle, kBottomRightHandle, kMoveHandle},
      {{45, 35}, kRightHandle, kMoveHandle, kMoveHandle},
      {{49, 20}, kTopRightHandle, kTopRightHandle, kMoveHandle},
      {{30, 24}, kTopHandle, kTopHandle, kMoveHandle},
  };
  for (const auto& [point, free, fixedWidth, fixedBoth] : cases) {
    SCOPED_TRACE(testing::Message() << point.x << "," << point.y);
    EXPECT_EQ(findHandle(rect, point, false, false), free);
    EXPECT_EQ(findHandle(rect, point, true, false), fixedWidth);
    EXPECT_EQ(findHandle(rect, point, true, true), fixedBoth);
  }
}

TEST(DesignHandleTest, EachHandleMovesItsEdges) {
  const DesignCorners start{{10, 20}, {49, 39}};
  const struct {
    uint32_t handle;
    DesignCorners moved;
  } cases[] = {
      {kMoveHandle, {{13, 27}, {52, 46}}},   {kTopLeftHandle, {{13, 27}, {49, 39}}},
      {kLeftHandle, {{13, 20}, {49, 39}}},   {kBottomLeftHandle, {{13, 20}, {49, 46}}},
      {kBottomHandle, {{10, 20}, {49, 46}}}, {kBottomRightHandle, {{10, 20}, {52, 46}}},
      {kRightHandle, {{10, 20}, {52, 39}}},  {kTopRightHandle, {{10, 27}, {52, 39}}},
      {kTopHandle, {{10, 27}, {49, 39}}},
  };
  for (const auto& [handle, moved] : cases)
    EXPECT_TRUE(dragCorners(start, handle, {3, 7}) == moved) << handle;
}

// The window spans 100 to 119, its centre is 110.
TEST(DesignHandleTest, SnapsToTheMostImportantTarget) {
  const EdgeMoves moved{true, true, false};
  const EdgeMoves right{false, true, true};
  const EdgeMoves left{true, false, true};
  const struct {
    const char* what;
    int delta;
    EdgeMoves moves;
    SnapTargets targets;
    int expected;
  } cases[] = {
      {"nothing near", 10, moved, {{104}, {}, {}}, 10},
      {"first edge, 5 away", 10, moved, {{115}, {}, {}}, 15},
      {"6 away", 10, moved, {{116}, {}, {}}, 10},
      {"last edge", 10, moved, {{}, {}, {131}}, 12},
      {"centre", 10, moved, {{}, {118}, {}}, 8},
      {"the last target of a list wins", 10, moved, {{112, 109}, {}, {}}, 9},
      {"the first edge wins over the others", 10, moved, {{111}, {118}, {131}}, 11},
      {"a pulled right edge, not the left one", 10, right, {{110}, {}, {131}}, 12},
      {"a pulled left edge, not the right one", 10, left, {{112}, {}, {129}}, 12},
      {"the centre of a pulled window moves half as far", 10, right, {{}, {117}, {}}, 14},
  };
  for (const auto& [what, delta, moves, targets, expected] : cases)
    EXPECT_EQ(snapDelta(delta, {100, 119}, moves, targets), expected) << what;
}

TEST(DesignHandleTest, SizesGrowInTens) {
  for (const auto& [size, delta, expected] : {std::array{23, 0, 20}, {23, 2, 30}, {23, 1, 20}, {40, -14, 30}})
    EXPECT_EQ(size + roundDeltaToTens(delta, size), expected) << size << " " << delta;
}

TEST(DesignHandleTest, KeepsWindowsInside) {
  const DesignBounds parent{{0, 0}, {100, 50}};
  const DesignBounds frame{{-30, -10}, {200, 150}};
  const struct {
    const char* what;
    DesignCorners corners;
    uint32_t handle;
    DesignBounds bounds;
    Rect expected;
  } cases[] = {
      {"inside", {{10, 5}, {29, 14}}, kMoveHandle, parent, Rect::fromSize(10, 5, 20, 10)},
      {"past the right edge", {{95, 5}, {114, 14}}, kMoveHandle, parent, Rect::fromSize(80, 5, 20, 10)},
      {"past the top left corner", {{-5, -9}, {14, 0}}, kMoveHandle, parent, Rect::fromSize(0, 0, 20, 10)},
      {"wider than the parent", {{10, 5}, {159, 14}}, kMoveHandle, parent, Rect::fromSize(0, 5, 100, 10)},
      {"out of the parent", {{-60, 5}, {-41, 14}}, kMoveHandle, frame, Rect::fromSize(-30, 5, 20, 10)},
      {"never out of the Frame", {{190, 5}, {209, 14}}, kMoveHandle, frame, Rect::fromSize(150, 5, 20, 10)},
      {"right edge over the parent's",
       {{10, 5}, {120, 14}},
       kRightHandle,
       parent,
       Rect::fromSize(10, 5, 90, 10)},
      {"left edge over the parent's", {{-8, 5}, {29, 14}}, kLeftHandle, parent, Rect::fromSize(0, 5, 30, 10)},
      {"left edge over the right one",
       {{40, 5}, {29, 14}},
       kLeftHandle,
       parent,
       Rect::fromSize(29, 5, 1, 10)},
      {"bottom edge over the top one",
       {{10, 5}, {29, 2}},
       kBottomHandle,
       parent,
       Rect::fromSize(10, 5, 20, 1)},
  };
  for (const auto& [what, corners, handle, bounds, expected] : cases)
    EXPECT_EQ(fitIntoBounds(corners, handle, bounds), expected) << what;
}

}  // namespace UI
