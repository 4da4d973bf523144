#include "Canvas/UI/Brackle/BrackleProgressBar.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Canvas/UI/Widgets/Containers/ScrollView.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

using UI::Brackle::ProgressBar;

constexpr uint32_t kNothing = 0xFF000000;

/// The background has no pictures here, so that only the bar itself is seen.
class BrackleProgressBarTest : public testing::Test {
 protected:
  ProgressBar* add(UI::Window* parent = nullptr) {
    auto* const bar = new ProgressBar(&ui.frame, parent, "Bar");
    bar->SetPropertyValue<uint32_t>("Color", 0xFF3060C0);
    bar->setRect(0, 0, 100, 13);
    return bar;
  }
  /// The first and the last column that is painted in the row.
  std::pair<int, int> extent(int y) {
    std::pair<int, int> columns{-1, -1};
    for (int x = 0; x < 200; ++x) {
      if (ui.pixel({x, y}) == kNothing) continue;
      if (columns.first < 0) columns.first = x;
      columns.second = x;
    }
    return columns;
  }

  TestCanvas ui;
};

}  // namespace

TEST_F(BrackleProgressBarTest, ShowsAFraction) {
  ProgressBar* const bar = add();
  EXPECT_EQ(bar->getHeight(), 13u);
  EXPECT_EQ(extent(6).first, -1);
  bar->setProgress(0.5f);
  const std::pair<int, int> none{-1, -1}, inner{2, 49}, outer{3, 48};
  for (int y = 0; y < 14; ++y)
    EXPECT_EQ(extent(y), y < 2 || y > 10 ? none : y == 2 || y == 10 ? outer : inner) << y;
  EXPECT_EQ(ui.pixel({20, 2}), 0xFF97AFDF);
  EXPECT_EQ(ui.pixel({20, 10}), 0xFF3B68C3);
  bar->setProgress(1.0f);
  EXPECT_EQ(extent(6).second, 97);
}

TEST_F(BrackleProgressBarTest, StaysInItsWindowWhateverItIsGiven) {
  ProgressBar* const bar = add();
  for (const float nothing : {0.0f, 0.02f, -1.0f, -1e30f, NAN, INFINITY, -INFINITY}) {
    bar->setProgress(0.5f);
    bar->setProgress(nothing);
    EXPECT_EQ(extent(6).first, -1) << nothing;
  }
  for (const float much : {1.5f, 1e30f}) {
    bar->setProgress(much);
    EXPECT_EQ(extent(6).second, 99) << much;
  }
  for (const unsigned height : {0u, 1u, 4u}) {
    bar->setHeight(height);
    EXPECT_EQ(extent(2).first, -1);
  }
}

TEST_F(BrackleProgressBarTest, IsCutOffWhereItIsScrolledOutOfView) {
  auto* const view = new UI::ScrollView(&ui.frame, nullptr, "View", UI::ScrollView::kFree,
                                        UI::ScrollView::kNever, UI::ScrollView::kNever);
  view->setRect(30, 0, 40, 8);
  ProgressBar* const bar = add(view);
  bar->setProgress(1.0f);
  view->setContentSize({100, 13});
  view->insertWindowAt(0, bar, {0, 0}, true);
  view->setOffsetClamped({20, 0});
  EXPECT_EQ(extent(5), std::pair(30, 69));
  EXPECT_EQ(extent(7), std::pair(30, 69));
  EXPECT_EQ(extent(8).first, -1);
}
