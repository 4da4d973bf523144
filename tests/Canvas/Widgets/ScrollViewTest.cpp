#include "Canvas/UI/Widgets/Containers/ScrollView.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "Canvas/UI/Widgets/Containers/SimpleScrollBar.h"
#include "Canvas/UI/Widgets/Containers/Splitter.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using UI::Rect;
using UI::ScrollView;

/// The scroll bars are 12 pixels thick.
class ScrollViewTest : public testing::Test {
 protected:
  ScrollViewTest() {
    ui.canvas.getWidgetCreators().setScrollBarCreator(
        [](UI::Frame* frame, UI::Window* parent, const String& name, UI::Orientation orientation) {
          return new UI::SimpleScrollBar(frame, parent, name, orientation, UI::SimpleScrollBar::kFlat);
        });
  }

  ScrollView* make(ScrollView::Arrangement arrangement,
                   ScrollView::ScrollBarPolicy horizontal = ScrollView::kAutomatic,
                   ScrollView::ScrollBarPolicy vertical = ScrollView::kAutomatic) {
    return new ScrollView(&ui.frame, nullptr, "View", arrangement, horizontal, vertical);
  }
  /// A window with a size along and across the stack.
  UI::Window* add(ScrollView* view, unsigned width, unsigned height) {
    auto* const window = new UI::Window(&ui.frame, view, String("Window %1").Arg(view->getWindowCount()));
    window->setRect(0, 0, width, height);
    view->insertWindow(view->getWindowCount(), window);
    return window;
  }
  static std::string bars(const ScrollView* view) {
    std::string shown;
    if (view->getHorizontalScrollBar()->isVisible()) shown += 'h';
    if (view->getVerticalScrollBar()->isVisible()) shown += 'v';
    return shown;
  }

  TestCanvas ui{{300, 300}};
};

TEST_F(ScrollViewTest, ShowsTheBarsThatAreNeeded) {
  using enum ScrollView::ScrollBarPolicy;
  const struct {
    ScrollView::ScrollBarPolicy horizontal, vertical;
    UI::Size content;
    const char* bars;
  } cases[] = {
      {kAutomatic, kAutomatic, {100, 100}, ""},  {kAutomatic, kAutomatic, {101, 88}, "h"},
      {kAutomatic, kAutomatic, {88, 101}, "v"},  {kAutomatic, kAutomatic, {101, 89}, "hv"},
      {kAutomatic, kAutomatic, {89, 101}, "hv"}, {kAlways, kAutomatic, {10, 88}, "h"},
      {kAlways, kAutomatic, {10, 89}, "hv"},     {kAutomatic, kAlways, {88, 10}, "v"},
      {kAutomatic, kAlways, {89, 10}, "hv"},     {kNever, kAutomatic, {500, 100}, ""},
      {kNever, kAutomatic, {500, 101}, "v"},     {kNever, kNever, {500, 500}, ""},
      {kAlways, kAlways, {1, 1}, "hv"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << test.horizontal << test.vertical << " " << test.content.width << "x"
                                    << test.content.height);
    ScrollView* const view = make(ScrollView::kFree, test.horizontal, test.vertical);
    view->setContentSize(test.content);
    EXPECT_EQ(bars(view), test.bars);
    delete view;
  }
}

TEST_F(ScrollViewTest, PlacesItsBars) {
  ScrollView* const view = make(ScrollView::kFree);
  view->setContentSize({200, 400});
  view->setScrollBarInset(2);
  view->setScrollBarEndInsets(10, 20);
  const UI::ScrollBar& horizontal = *view->getHorizontalScrollBar();
  const UI::ScrollBar& vertical = *view->getVerticalScrollBar();
  EXPECT_EQ(horizontal.getRect(), Rect::fromSize(2, 86, 88 - 4 - 10, 12));
  EXPECT_EQ(vertical.getRect(), Rect::fromSize(86, 2, 12, 88 - 4 - 20));
  EXPECT_EQ(horizontal.getRange().max, 200 - 88);
  EXPECT_EQ(vertical.getRange().max, 400 - 88);
  EXPECT_EQ(horizontal.getPageSize(), 78);
  EXPECT_EQ(vertical.getPageSize(), 68);
}

TEST_F(ScrollViewTest, StacksWindows) {
  ScrollView* const view = make(ScrollView::kVerticalStack);
  UI::Window* const windows[] = {add(view, 5, 20), add(view, 500, 30), add(view, 50, 40)};
  EXPECT_EQ(view->getContentSize(), (UI::Size{100, 90}));
  EXPECT_EQ(bars(view), "");
  EXPECT_EQ(windows[0]->getRect(), Rect::fromSize(0, 0, 100, 20));
  EXPECT_EQ(windows[1]->getRect(), Rect::fromSize(0, 20, 100, 30));
  EXPECT_EQ(windows[2]->getRect(), Rect::fromSize(0, 50, 100, 40));

  view->setRect(0, 0, 100, 60);
  EXPECT_EQ(bars(view), "v");
  EXPECT_EQ(windows[1]->getWidth(), 88u);
  view->setOffsetClamped({0, 25});
  EXPECT_FALSE(windows[0]->isVisible());
  EXPECT_EQ(windows[1]->getRect().top, -5);
  EXPECT_EQ(windows[2]->getRect().top, 25);
  view->setOffsetClamped({7, 45});
  EXPECT_EQ(view->getOffset(), (UI::Point{0, 30}));

  view->setTrailingSpace(0, 15);
  EXPECT_EQ(view->getScrollExtent(), (UI::Size{1, 46}));
  view->setMinimumCrossSize(150u);
  EXPECT_EQ(windows[1]->getWidth(), 150u);
  view->setMinimumCrossSize({});
  view->setCrossSizeReductions(10u, {});
  EXPECT_EQ(windows[1]->getWidth(), 78u);

  // What leaves the view leaves the stack; what the view forgets stays.
  delete windows[0];
  EXPECT_EQ(view->getWindowCount(), 2u);
  view->setOffsetClamped({0, 0});
  EXPECT_EQ(windows[1]->getRect().top, 0);
  view->removeAllWindows();
  EXPECT_EQ(windows[1]->getParent(), view);
  EXPECT_EQ(windows[1]->getRect().top, 0);

  ScrollView* const row = make(ScrollView::kHorizontalStack);
  add(row, 80, 5);
  UI::Window* const second = add(row, 60, 5);
  EXPECT_EQ(bars(row), "h");
  EXPECT_EQ(second->getRect(), Rect::fromSize(80, 0, 60, 88));
}

/// Adding to the end leaves everything as a whole layout pass would.
TEST_F(ScrollViewTest, AppendsWindowsInPlace) {
  std::mt19937 random(7);
  for (const auto arrangement : {ScrollView::kVerticalStack, ScrollView::kHorizontalStack}) {
    ScrollView* const view = make(arrangement);
    const auto state = [&] {
      std::string text = bars(view) + std::to_string(view->getVerticalScrollBar()->getRange().max) + " " +
                         std::to_string(view->getHorizontalScrollBar()->getRange().max);
      for (const UI::Window* child : view->getChildren())
        if (child->isVisible()) text += Rect::toString(child->getRect()).CStr() + std::string("\n");
      return text;
    };
    for (int i = 0; i < 60; ++i) {
      auto* const window = new UI::Window(&ui.frame, view, String("Window %1").Arg(i));
      window->setRect(0, 0, random() % 20, random() % 20);
      view->appendWindow(window);
      const std::string appended = state();
      view->relayout();
      ASSERT_EQ(appended, state()) << i;
      view->scrollBy(int(random() % 9) - 3, int(random() % 9) - 3);
    }
    delete view;
  }
}

TEST_F(ScrollViewTest, ScrollsNoFurtherThanNeeded) {
  const struct {
    int offset;
    value_range<int> range;
    int expected;
  } cases[] = {
      {30, {10, 19}, 10},  // Above.
      {30, {70, 99}, 50},  // Below.
      {30, {30, 79}, 30},  // Just in view.
      {30, {0, 199}, 30},  // All around.
      {30, {0, 59}, 10},   // Larger than the view: the end that is nearer.
      {30, {70, 129}, 70}, {0, {195, 199}, 150},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << test.range.min << ".." << test.range.max);
    ScrollView* const view = make(ScrollView::kFree, ScrollView::kNever, ScrollView::kNever);
    view->setRect(0, 0, 50, 50);
    view->setContentSize({200, 200});
    view->setOffsetClamped({test.offset, test.offset});
    view->scrollRectIntoView(test.range, test.range);
    EXPECT_EQ(view->getOffset(), (UI::Point{test.expected, test.expected}));
    delete view;
  }
}

TEST_F(ScrollViewTest, ScrollsByWheelAndBars) {
  ScrollView* const view = make(ScrollView::kFree);
  view->setContentSize({400, 400});
  auto* const window = new UI::Window(&ui.frame, view, "Content");
  window->setRect(0, 0, 20, 20);
  view->insertWindowAt(0, window, {150, 150}, true);
  EXPECT_FALSE(window->isVisible());

  std::vector<int> scrolled;
  view->wheelScrolled.connect([&](const UI::Point& offset) { scrolled.push_back(offset.y); });
  EXPECT_TRUE(ui.wheel({10, 10}, -2));
  EXPECT_THAT(scrolled, ElementsAre(80));
  // A page beyond the thumb.
  ui.click({70, 95});
  EXPECT_EQ(view->getOffset(), (UI::Point{88, 80}));
  EXPECT_EQ(window->getRect(), Rect::fromSize(62, 70, 20, 20));
  EXPECT_TRUE(window->isVisible());
  view->setWindowFlags(window, false);
  EXPECT_FALSE(window->isVisible());

  view->setLeavesControlShiftWheel(true);
  EXPECT_FALSE(ui.wheel({10, 10}, 1, UI::kControlFlag | UI::kShiftFlag));
  view->setVerticalScrollBarPolicy(ScrollView::kNever);
  EXPECT_FALSE(ui.wheel({10, 10}, 1));
  EXPECT_EQ(view->getOffset().y, 80);
}

TEST_F(ScrollViewTest, WorksWithoutBars) {
  ui.canvas.getWidgetCreators().setScrollBarCreator({});
  ScrollView* const view = make(ScrollView::kVerticalStack, ScrollView::kAlways, ScrollView::kAlways);
  UI::Window* const window = add(view, 10, 300);
  EXPECT_EQ(window->getWidth(), 100u);
  view->scrollBy(0, 50);
  EXPECT_EQ(window->getRect().top, -50);
  EXPECT_FALSE(ui.wheel({10, 10}, 1));
}

/// Fills itself with red.
class RedWindow : public UI::Window {
 public:
  using Window::Window;
  void draw(UI::DrawContext& context) override {
    context.fillRect({0, int(getWidth()) - 1, 0, int(getHeight()) - 1}, 1, 0xFFFF0000, 255);
  }
};

TEST_F(ScrollViewTest, KeepsTheContentInsideItsBorder) {
  ScrollView* const view = make(ScrollView::kVerticalStack);
  auto* const window = new RedWindow(&ui.frame, view, "Red");
  window->setRect(0, 0, 10, 300);
  view->insertWindow(0, window);
  view->setBorderColor(0xFF00FF00u);
  EXPECT_EQ(ui.pixel({0, 50}), 0xFF00FF00);
  EXPECT_EQ(ui.pixel({1, 50}), 0xFFFF0000);
  view->setBorderStyle(UI::BorderStyle::kShadowFromTop);
  view->relayout();
  EXPECT_EQ(window->getRect().left, 2);
  EXPECT_EQ(ui.pixel({2, 50}), 0xFFFF0000);
  EXPECT_NE(ui.pixel({1, 50}), 0xFFFF0000);
}

// Splitters -----------------------------------------------------------------------------------------------

class SplitterTest : public ScrollViewTest {
 protected:
  /// Below a window of 40 pixels that may have 20 to 60.
  UI::Splitter* stack(bool live) {
    view = make(ScrollView::kVerticalStack);
    before = new UI::Window(&ui.frame, view, "Before");
    before->setRect(0, 0, 10, 40);
    view->insertWindow(0, before, 20u, 60u);
    auto* const splitter = new UI::Splitter(&ui.frame, view, "Splitter", UI::kVertical, live);
    view->insertWindow(1, splitter);
    add(view, 10, 20);
    splitter->moved.connect([this](UI::Splitter*, int position) { moves.push_back(position); });
    return splitter;
  }

  ScrollView* view;
  UI::Window* before;
  std::vector<int> moves;
};

TEST_F(SplitterTest, ResizesTheWindowBefore) {
  const UI::Splitter* const splitter = stack(true);
  EXPECT_EQ(splitter->getRect(), Rect::fromSize(0, 40, 100, 3));
  ui.press({50, 41});
  ui.move({50, 51}, UI::kButtonFlag);
  EXPECT_EQ(before->getHeight(), 50u);
  EXPECT_EQ(splitter->getRect().top, 50);
  ui.move({50, 90}, UI::kButtonFlag);
  EXPECT_EQ(before->getHeight(), 60u);
  ui.move({50, -30}, UI::kButtonFlag);
  EXPECT_EQ(before->getHeight(), 20u);
  ui.release({50, 21});
  ui.move({50, 60});
  EXPECT_EQ(before->getHeight(), 20u);
  EXPECT_THAT(moves, ElementsAre(50, 89, -31));
}

TEST_F(SplitterTest, AnotherOneWaitsForTheRelease) {
  stack(false);
  ui.press({50, 41});
  ui.move({50, 51}, UI::kButtonFlag);
  EXPECT_EQ(before->getHeight(), 40u);
  ui.release({50, 51});
  EXPECT_EQ(before->getHeight(), 50u);
  EXPECT_THAT(std::exchange(moves, {}), ElementsAre(50));

  // When another window takes the mouse, the drag is over without a result.
  ui.press({50, 51});
  ui.move({50, 31}, UI::kButtonFlag);
  ui.frame.setCapture(view);
  ui.frame.releaseCapture();
  ui.release({50, 31});
  EXPECT_THAT(moves, IsEmpty());
  EXPECT_EQ(before->getHeight(), 50u);
}

TEST_F(SplitterTest, MayDieInItsHandler) {
  UI::Splitter* const splitter = stack(true);
  splitter->moved.connect([&](UI::Splitter*, int) { delete view; });
  ui.press({50, 41});
  ui.move({50, 51}, UI::kButtonFlag);
  EXPECT_EQ(ui.frame.getCapture(), nullptr);
}

}  // namespace
