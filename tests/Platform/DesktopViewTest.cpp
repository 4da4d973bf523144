#include "Platform/Desktop/DesktopView.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "Platform/Desktop/DesktopWindow.h"
#include "Platform/Desktop/Screen.h"
#include "Platform/Headless/HeadlessBackend.h"
#include "RecordingView.h"

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

void* asParent(uint32_t window) {
  return reinterpret_cast<void*>(uintptr_t(window));
}

/// A view of 100 by 80 at the upper left corner of a host's window that begins at 200, 100.
struct Embedded : testing::Test {
  HeadlessBackend& desktop = HeadlessBackend::install();
  uint32_t host = desktop.createHostWindow({200, 100, 300, 200});
  RecordingView delegate;
  std::unique_ptr<DesktopView> view = DesktopView::embed(asParent(host), {0, 120, 100, 80}, &delegate);

  std::vector<std::string> hear() {
    desktop.settle();
    return delegate.take();
  }
  std::string keysOfHost() {
    std::string keys;
    for (const auto& key : desktop.keysOfHost(host)) {
      keys += key.kind == DesktopEvent::Kind::KeyDown ? '+' : '-';
      keys += char(key.character);
    }
    return keys;
  }
};

TEST_F(Embedded, ShowsItsPixelsWhereItLies) {
  desktop.settle();
  const auto picture = desktop.pictureOfScreen();
  EXPECT_EQ(picture.at(200, 100), RecordingView::pixelAt(0, 0));
  EXPECT_EQ(picture.at(299, 179), RecordingView::pixelAt(99, 79));
  EXPECT_EQ(picture.at(300, 179), 0xFF000000);  // the host's own
  EXPECT_EQ(desktop.takeDrawnPixels(), 100 * 80);

  view->setNeedsDisplay({10, 70, 5, 4});
  desktop.settle();
  EXPECT_EQ(desktop.takeDrawnPixels(), 5 * 4);
  desktop.settle();
  EXPECT_EQ(desktop.takeDrawnPixels(), 0);
}

TEST_F(Embedded, CountsClicksAndPlaces) {
  for (int i = 0; i < 3; ++i) desktop.click(210, 100);
  desktop.pause(600);
  desktop.click(210, 100, MouseButton::Right);
  desktop.click(210, 110, MouseButton::Right);  // too far for a double click
  EXPECT_THAT(hear(),
              ElementsAre("down left x1 10,79", "up left x1 10,79", "down left x2 10,79", "up left x2 10,79",
                          "down left x3 10,79", "up left x3 10,79", "down right x1 10,79",
                          "up right x1 10,79", "down right x1 10,69", "up right x1 10,69"));
}

TEST_F(Embedded, KeepsAHeldMouseAndTakesWaitingMovesTogether) {
  desktop.moveMouse(210, 110);
  desktop.pressMouse();
  for (int x = 210; x <= 1200; ++x) desktop.moveMouse(x, 50);
  desktop.releaseMouse();
  desktop.settle();
  EXPECT_THAT(delegate.take(true),
              ElementsAre("exit -200,179",  // it was outside when the view appeared
                          "enter 10,69", "cursor 10,69", "move 10,69", "down left x1 10,69", "exit 10,129",
                          "move drag 1000,129", "up left x1 1000,129"));
}

TEST_F(Embedded, ReleasesAButtonWhoseReleaseWentElsewhere) {
  desktop.moveMouse(210, 110);
  desktop.pressMouse();
  desktop.then([this] { view->setHidden(true); });
  desktop.releaseMouse();
  desktop.then([this] { view->setHidden(false); });
  desktop.moveMouse(220, 110);
  EXPECT_THAT(hear(), ElementsAre("down left x1 10,69", "up left x1 10,69"));
}

TEST_F(Embedded, GivesTheWheelInLinesOrPoints) {
  desktop.moveMouse(210, 110);
  desktop.wheel(1);
  desktop.wheel(0, -1);
  desktop.scroll(2.5, 0);
  EXPECT_THAT(hear(), ElementsAre("wheel 0/1 10,69", "wheel -1/0 10,69", "wheel 0/2.5 10,69"));
}

TEST_F(Embedded, TakesKeysAfterAPressAndPassesOnWhatItDoesNotWant) {
  delegate.wantedKeys = "ab";
  desktop.press('x');  // nobody has the keyboard
  desktop.click(210, 110);
  desktop.press('a');
  desktop.press(' ');
  EXPECT_THAT(hear(), ElementsAre("down left x1 10,69", "up left x1 10,69", "key a \"a\"", "key up a",
                                  "key #32 \" \"", "key up #32"));
  EXPECT_EQ(keysOfHost(), "+ - ");

  // A release follows its press, whatever the view says by then.
  desktop.keyDown('y');
  desktop.then([this] { delegate.wantedKeys += 'y'; });
  desktop.keyUp('y');
  desktop.settle();
  EXPECT_EQ(keysOfHost(), "+ - +y-y");
}

TEST_F(Embedded, ReleasesHeldKeysWhenTheKeyboardGoes) {
  delegate.wantedKeys = 'a';
  desktop.click(210, 110);
  desktop.keyDown('a');
  desktop.keyDown('a', true);
  desktop.click(450, 250);  // the host's own content
  desktop.keyUp('a');
  EXPECT_THAT(hear(), ElementsAre("down left x1 10,69", "up left x1 10,69", "key a \"a\"",
                                  "key a \"a\" again", "key up a"));
  EXPECT_EQ(keysOfHost(), "-a");
}

TEST_F(Embedded, HearsAPressAfterAnEarlierViewWentWithTheMouse) {
  desktop.moveMouse(210, 110);
  desktop.pressMouse();
  desktop.settle();
  view.reset();
  desktop.releaseMouse();
  desktop.settle();
  view = DesktopView::embed(asParent(host), {0, 120, 100, 80}, &delegate);
  hear();
  desktop.pressMouse();
  EXPECT_THAT(hear(), ElementsAre("down left x1 10,69"));
}

TEST_F(Embedded, GivesTheKeyboardBackWhenItGoes) {
  desktop.click(450, 250);
  desktop.settle();
  EXPECT_EQ(desktop.focusedSurface(), host);
  desktop.click(210, 110);
  desktop.settle();
  EXPECT_TRUE(view->hasFocus());
  EXPECT_TRUE(view->window()->isKey());
  view.reset();
  EXPECT_EQ(desktop.focusedSurface(), host);
}

TEST_F(Embedded, KnowsItsPlace) {
  EXPECT_EQ(view->frame(), (Rect{0, 120, 100, 80}));
  EXPECT_EQ(view->parentBounds(), (Rect{0, 0, 300, 200}));
  EXPECT_EQ(view->screenRect(), (Rect{200, 720, 100, 80}));
  EXPECT_EQ(view->window()->frame(), (Rect{200, 600, 300, 200}));
  desktop.moveHostWindow(host, {0, 0, 300, 400});
  desktop.moveMouse(7, 9);
  desktop.settle();
  EXPECT_EQ(view->frame(), (Rect{0, 320, 100, 80}));
  EXPECT_EQ(view->screenRect(), (Rect{0, 820, 100, 80}));
  EXPECT_EQ(view->mouseLocation(), (Point{7, 70}));
  EXPECT_EQ(DesktopView::findUnderScreenPoint({7, 900 - 9}), view.get());
  EXPECT_EQ(DesktopView::findUnderScreenPoint({99, 900 - 79}), view.get());
  EXPECT_EQ(DesktopView::findUnderScreenPoint({99, 900 - 80}), nullptr);

  view->setFrame({10, 300, 120, 90});
  EXPECT_THAT(hear(), ElementsAre("size 120x90"));
  EXPECT_EQ(desktop.pictureOfScreen().at(10 + 119, 10 + 89), RecordingView::pixelAt(119, 89));
}

TEST_F(Embedded, CountsPointsAtBackingScale2) {
  Screen::setBackingScale(2);
  desktop.click(211, 103);
  EXPECT_THAT(hear(), ElementsAre("scale", "down left x1 5.5,77.5", "up left x1 5.5,77.5"));
  EXPECT_EQ(view->bounds(), (Rect{0, 0, 100, 80}));
  EXPECT_EQ(desktop.pictureOfScreen().at(200 + 199, 100 + 159), RecordingView::pixelAt(199, 159));
  Screen::setBackingScale({});
}

/// Some hosts know nothing of the scale. Others size their window only when they know the editor's size.
TEST(EmbeddedOnFineScreen, TakesItsScaleFromTheRoomThatTheHostMakes) {
  const struct {
    int hostWidth, hostHeight, width, height;
  } kCases[] = {{200, 160, 200, 160}, {100, 80, 100, 80}, {199, 160, 100, 80}, {1, 1, 200, 160}};
  for (const auto& test : kCases) {
    HeadlessBackend& desktop = HeadlessBackend::install({.screens = {}, .backingScale = 2});
    const uint32_t host = desktop.createHostWindow({200, 100, test.hostWidth, test.hostHeight});
    RecordingView delegate;
    const auto view = DesktopView::embed(asParent(host), {0, test.hostHeight / 2.0 - 80, 100, 80}, &delegate);
    EXPECT_EQ(desktop.frameOf(view->nativeId()), (PixelRect{200, 100, test.width, test.height}));
    Screen::setBackingScale({});
  }
}

TEST_F(Embedded, OutlivesItsHostAndTheDisplay) {
  desktop.destroyHostWindow(host);
  EXPECT_THAT(hear(), ElementsAre("removed"));
  EXPECT_FALSE(view->exists());
  EXPECT_EQ(view->window(), nullptr);
  view->setFrame({0, 0, 10, 10});
  view->setNeedsDisplay();
  view->takeFocus();
  EXPECT_EQ(view->screenRect(), Rect());
  EXPECT_EQ(DesktopView::embed(asParent(host), {0, 0, 10, 10}, nullptr), nullptr);

  const uint32_t second = desktop.createHostWindow({0, 0, 50, 50});
  view = DesktopView::embed(asParent(second), {0, 0, 10, 10}, &delegate);
  desktop.die();
  EXPECT_THAT(hear(), ElementsAre("removed"));
  view.reset();
}

TEST_F(Embedded, MayBeDestroyedByWhateverItHears) {
  const struct {
    const char* name;
    std::function<void(HeadlessBackend&)> act;
  } kCases[] = {{"press", [](auto& desktop) { desktop.click(210, 110); }},
                {"key", [](auto& desktop) { desktop.press('a'); }},
                {"move", [](auto& desktop) { desktop.moveMouse(215, 110); }}};
  for (const auto& [name, act] : kCases) {
    SCOPED_TRACE(name);
    view = DesktopView::embed(asParent(host), {0, 120, 100, 80}, &delegate);
    view->takeFocus();
    desktop.settle();
    int events = 0;
    delegate.onEvent = [&](auto&) {
      ++events;
      view.reset();
    };
    act(desktop);
    desktop.settle();
    EXPECT_EQ(events, 1);
    delegate.onEvent = nullptr;
  }
}

TEST_F(Embedded, HearsOfDragsWhoseTypesItRegistered) {
  const std::string list =
      "# from a test\r\nfile:///tmp/two%20words%20%C3%A4.wav\r\nfile://elsewhere.example/x\r\n";
  const std::vector<Pasteboard::Item> files{{Pasteboard::kFiles, {list.begin(), list.end()}}};
  desktop.dragIn(210, 110, files);
  desktop.dropHere();
  EXPECT_THAT(hear(), IsEmpty());
  EXPECT_FALSE(desktop.wasDropTaken());

  view->registerDragTypes({Pasteboard::kFiles});
  desktop.dragIn(210, 110, files);
  desktop.dragIn(450, 110, files);
  desktop.dragIn(210, 110, files);
  desktop.dropHere();
  EXPECT_THAT(hear(),
              ElementsAre("drag in 10,69", "drag out", "drag in 10,69", "drop 10,69 /tmp/two words ä.wav"));
  EXPECT_TRUE(desktop.wasDropTaken());
  desktop.dragIn(210, 110, files, kDragMove);
  desktop.settle();
  EXPECT_EQ(desktop.dragOperation(), kDragNone);
  desktop.dragAway();
  desktop.settle();
}

TEST_F(Embedded, LetsAFilterDropEventsOrPutThemBack) {
  auto filter = std::make_unique<EventFilter>([](DesktopView&, const DesktopEvent& event) {
    if (event.kind == DesktopEvent::Kind::MouseDown) return EventFilter::Verdict::PutBack;
    return event.character == 'a' ? EventFilter::Verdict::Drop : EventFilter::Verdict::Deliver;
  });
  view->takeFocus();
  desktop.press('a');
  desktop.press('b');
  desktop.click(210, 110);
  desktop.press('c');
  EXPECT_THAT(hear(), ElementsAre("key b \"b\"", "key up b"));
  filter.reset();
  EXPECT_THAT(hear(), ElementsAre("down left x1 10,69", "up left x1 10,69", "key c \"c\"", "key up c"));
}

TEST_F(Embedded, DragsThingsToOtherViews) {
  RecordingView other;
  const auto target = DesktopView::embed(asParent(host), {200, 100, 100, 100}, &other);
  target->registerDragTypes({Pasteboard::kFiles});
  const std::string list = toUriList({"/tmp/two words ä.wav"});
  DragSource source;
  source.items = {{Pasteboard::kFiles, {list.begin(), list.end()}}};
  std::vector<Point> moves;
  unsigned operation = 99;
  source.moved = [&](Point place) { moves.push_back(place); };
  source.ended = [&](Point, unsigned happened) { operation = happened; };
  EXPECT_FALSE(source.run(*view));  // nothing is held
  delegate.onEvent = [&](const DesktopEvent& event) {
    if (event.kind != DesktopEvent::Kind::MouseDown) return;
    EXPECT_TRUE(source.run(*view));
  };
  desktop.drag(210, 110, 410, 120);
  desktop.settle();
  EXPECT_EQ(operation, kDragCopy);
  EXPECT_THAT(moves, ElementsAre(Point{410, 900 - 1 - 120}));
  EXPECT_THAT(other.take(), ElementsAre("drag in 10,79", "drop 10,79 /tmp/two words ä.wav"));

  desktop.drag(210, 110, 350, 120);
  desktop.settle();
  EXPECT_EQ(operation, kDragNone);
}

TEST_F(Embedded, PassesKeysToOtherViews) {
  // An editor inside a window of the same process, whose view is asked last.
  RecordingView outer;
  outer.wantedKeys = 'b';
  DesktopWindow window({600, 300, 200, 200}, kTitled);
  const auto content = DesktopView::fill(window, &outer);
  window.orderFront();
  view = DesktopView::embed(content.get(), {0, 100, 100, 100}, &delegate);
  EXPECT_EQ(view->window(), &window);
  delegate.wantedKeys = 'a';
  desktop.click(610, 900 - 500 + 10);
  desktop.type("ab");
  EXPECT_THAT(hear(), ElementsAre("down left x1 10,89", "up left x1 10,89", "key a \"a\"", "key up a",
                                  "key b \"b\"", "key up b"));
  EXPECT_THAT(outer.take(), ElementsAre("key b \"b\"", "key up b"));

  // By hand, from one window to another.
  DesktopEvent key;
  key.kind = DesktopEvent::Kind::KeyDown;
  key.character = 'x';
  content->sendKey(key);
  EXPECT_THAT(outer.take(), ElementsAre("key x"));
}

}  // namespace
