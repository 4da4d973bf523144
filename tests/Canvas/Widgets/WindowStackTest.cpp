/*
 * Checks a container that shows one child page at a time and gives each page an id. The fixture
 * builds a stack of three pages, records both change signals as text and turns the visibility of
 * the pages into a string such as "x..". The tests switch, delete, resize and renumber pages
 * against these records.
 */
#include "Canvas/UI/Widgets/Containers/WindowStack.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/Canvas/Core/TestCanvas.h"

namespace {

using testing::ElementsAre;

class WindowStackTest : public testing::Test {
 protected:
  WindowStackTest() {
    stack->setRect(0, 0, 80, 60);
    for (unsigned i = 0; i < 3; ++i) pages[i] = new UI::Window(&ui.frame, stack, String("Page %1").Arg(i));
    // Connected only after the pages are added, so the first showing of page 0 is not recorded and
    // the events begin with "2".
    stack->currentIdChanged.connect([this](unsigned id) { events.push_back(std::to_string(id)); });
    stack->currentWindowChanged.connect(
        [this](UI::Window* window) { events.push_back(window ? window->GetName().CStr() : "none"); });
  }
  std::string shown() const {
    std::string letters;
    for (const UI::Window* page : pages) letters += page->isVisible() ? 'x' : '.';
    return letters;
  }

  TestCanvas ui;
  UI::WindowStack* const stack = new UI::WindowStack(&ui.frame, nullptr, "Stack");
  UI::Window* pages[3];
  std::vector<std::string> events;
};

TEST_F(WindowStackTest, ShowsOnePage) {
  EXPECT_EQ(shown(), "x..");
  stack->showWindowById(2);
  EXPECT_EQ(shown(), "..x");
  EXPECT_EQ(*stack->getCurrentId(), 2u);
  stack->showWindow(pages[1]);
  EXPECT_EQ(shown(), ".x.");
  // No page has id 7, so the stack goes blank. Only the window signal reports this, with null,
  // since an unsigned id cannot say "none".
  stack->showWindowById(7);
  EXPECT_EQ(shown(), "...");
  EXPECT_FALSE(stack->getCurrentId());
  EXPECT_EQ(stack->getCurrentWindow(), nullptr);
  EXPECT_THAT(events, ElementsAre("2", "Page 2", "1", "Page 1", "none"));

  stack->showWindow(pages[1]);
  delete pages[1];
  EXPECT_FALSE(stack->getCurrentId());
}

TEST_F(WindowStackTest, PagesAreAsLargeAsTheStack) {
  pages[1]->setRect(5, 5, 10, 10);
  stack->restyle();
  EXPECT_EQ(pages[1]->getRect(), UI::Rect::fromSize(0, 0, 80, 60));
  stack->setRect(10, 10, 30, 20);
  for (const UI::Window* page : pages) EXPECT_EQ(page->getRect(), UI::Rect::fromSize(0, 0, 30, 20));
}

TEST_F(WindowStackTest, IdsBelongToOnePage) {
  stack->addWindow(pages[0], 10u);
  EXPECT_EQ(*stack->getWindowId(pages[0]), 10u);
  EXPECT_EQ(stack->getWindow(0), nullptr);
  EXPECT_EQ(shown(), "...");
  // The new page gets 10 + 1, one above the highest id, although 0 is free again.
  const auto* const next = new UI::Window(&ui.frame, stack, "Next");
  EXPECT_EQ(*stack->getWindowId(next), 11u);

  // An id that is taken changes nothing.
  stack->addWindow(pages[1], 10u);
  EXPECT_EQ(*stack->getWindowId(pages[1]), 1u);
  auto* const stranger = new UI::Window(&ui.frame, nullptr, "Stranger");
  stack->addWindow(stranger, 10u);
  EXPECT_EQ(stranger->getParent(), nullptr);
  stack->addWindow(stranger, 3u);
  EXPECT_EQ(stranger->getParent(), stack);
  EXPECT_FALSE(stranger->isVisible());
}

TEST_F(WindowStackTest, HandlersMayDestroyTheStack) {
  // Runs after the fixture's recorder, so "2" is already noted; the window signal with "Page 2"
  // must not follow from a stack that is gone.
  stack->currentIdChanged.connect([this](unsigned) { delete stack; });
  stack->showWindow(pages[2]);
  EXPECT_THAT(events, ElementsAre("2"));
}

}  // namespace
