/*
 * Checks an editor embedded in a host's window on a simulated desktop: what it paints, which mouse
 * and key events reach its frame, and how it copes with being closed. The tests send input or
 * change widgets, let the desktop settle, and compare the host's picture or the recorded events.
 * The editor lies at (20, 10) of a host window whose corner is at (200, 100) of the screen, so
 * (225, 116) on the screen is (5, 6) in the editor. Anything queued runs in order when the desktop
 * settles, which is how focus can be set between a click and a key.
 */
#include <gtest/gtest.h>

#include <thread>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/KeyboardMessageHandler.h"
#include "Platform/Desktop/DesktopView.h"
#include "Platform/RunLoop.h"
#include "tests/Canvas/Native/NativeDesktop.h"

using Platform::HeadlessBackend;
using Platform::MouseButton;
using UI::Rect;

namespace {

/// Both show the same, the editor at its place in the host's window.
void expectSamePicture(EmbeddedEditor& editor, int x, int y) {
  const HeadlessBackend::Picture shown = editor.desktop.pictureOf(editor.host);
  // The cast holds only while the frame draws into memory, as it does on this desktop.
  const auto bitmap = static_cast<UI::MemoryDrawContext*>(editor.frame->getDrawContext())->getBitmap();
  // A failed ASSERT leaves only this function, not the test that has called it.
  ASSERT_TRUE(bitmap);
  int different = 0;
  for (int row = 0; row < bitmap->getHeight(); ++row) {
    for (int column = 0; column < bitmap->getWidth(); ++column) {
      // The stride counts pixels here, not bytes, because it indexes 32-bit values.
      const uint32_t painted = bitmap->getPixels()[row * bitmap->getStride() + column];
      // XOR leaves bits only where the two differ, and the mask drops the top byte, so alpha is
      // not compared.
      different += (painted ^ shown.at(x + column, y + row)) & 0xFFFFFF ? 1 : 0;
    }
  }
  // Checked once after counting, so a wrong picture gives one failure and not one for each pixel.
  EXPECT_EQ(different, 0);
}

TEST(EmbeddedEditor, ShowsTheBitmapOfTheFrame) {
  for (const double scale : {1.0, 2.0}) {
    EmbeddedEditor editor({.screens = {}, .backingScale = scale});
    new ColourWindow(editor.frame, Rect::fromSize(10, 5, 30, 20), 0x00FF8040);
    editor.desktop.settle();
    // Place and size in the host grow with the scale, but the host's corner doesn't: at 2.0 the
    // editor is at (240, 120) and measures 200 by 100.
    EXPECT_EQ(editor.desktop.frameOf(editor.view()->nativeId()),
              (Platform::PixelRect{200 + int(20 * scale), 100 + int(10 * scale), int(100 * scale),
                                   int(50 * scale)}));
    expectSamePicture(editor, int(20 * scale), int(10 * scale));
    // (35, 20) in the host is (15, 10) in the editor, inside the coloured window. The colour was
    // given with a zero top byte and is shown opaque.
    EXPECT_EQ(editor.desktop.pictureOf(editor.host).at(int(35 * scale), int(20 * scale)), 0xFFFF8040);
  }
}

TEST(EmbeddedEditor, PaintsOnlyWhatChanges) {
  EmbeddedEditor editor;
  auto* const changing = new ColourWindow(editor.frame, Rect::fromSize(10, 5, 30, 20), 0xFF0000);
  auto* const resting = new ColourWindow(editor.frame, Rect::fromSize(60, 5, 30, 20), 0x00FF00);
  editor.desktop.settle();
  // Taking the count also resets it, which removes the first painting of the whole editor.
  editor.desktop.takeDrawnPixels();
  resting->paints = changing->paints = 0;

  // Lets the timer tick for a while with nothing invalid; the ticks alone must not draw.
  editor.hostWindow->setTimerInterval(1);
  Platform::RunLoop::main().runFor(0.05);
  EXPECT_EQ(editor.desktop.takeDrawnPixels(), 0u);

  changing->colour = 0x0000FF;
  changing->invalidate();
  editor.desktop.settle();
  // Exactly the area of the changed window, 600 pixels; its neighbour is neither drawn nor asked
  // to paint.
  EXPECT_EQ(editor.desktop.takeDrawnPixels(), 30u * 20u);
  EXPECT_EQ(changing->paints, 1u);
  EXPECT_EQ(resting->paints, 0u);
  expectSamePicture(editor, 20, 10);
}

TEST(EmbeddedEditor, MovesThePictureWithItsOrigin) {
  for (const int scale : {1, 2}) {
    EmbeddedEditor editor({.screens = {}, .backingScale = double(scale)});
    editor.frame->setBackgroundColor(0x0000FFu);
    auto* const window = new ColourWindow(editor.frame, Rect::fromSize(0, 0, 10, 10), 0xFF0000);
    editor.desktop.settle();
    // Moves the window's pixels from 0..9 to 16..25 across and 20..29 down, so (25, 29) is its
    // last pixel and (26, 30) is background again.
    editor.frame->setOrigin({16, 20});
    editor.desktop.settle();
    // Takes positions in the editor before scaling and fetches a new picture at each call, so it
    // sees later changes.
    const auto at = [&](int x, int y) {
      return editor.desktop.pictureOf(editor.host).at((20 + x) * scale, (10 + y) * scale);
    };
    EXPECT_EQ(at(5, 5), 0xFF0000FF);
    EXPECT_EQ(at(16, 20), 0xFFFF0000);
    EXPECT_EQ(at(25, 29), 0xFFFF0000);
    EXPECT_EQ(at(26, 30), 0xFF0000FF);
    // A repaint after the move has to land at the moved place as well.
    window->colour = 0x00FF00;
    window->invalidate();
    editor.desktop.settle();
    EXPECT_EQ(at(25, 29), 0xFF00FF00);
  }
}

TEST(EmbeddedEditor, KnowsFromTheStartWhetherTheMouseIsInside) {
  for (const bool isInside : {false, true}) {
    EmbeddedEditor editor;
    // Closes the editor that the constructor has opened, so the mouse is in place before the new
    // one appears and no movement tells it where the mouse is.
    editor.hostWindow.reset();
    editor.desktop.moveMouse(isInside ? 225 : 5, isInside ? 116 : 5);
    editor.desktop.settle();
    editor.open();
    editor.desktop.settle();
    EXPECT_EQ(editor.hostWindow->isMouseInside(), isInside);
  }
}

/// Until the widgets are there the background is all there is, without its alpha.
TEST(EmbeddedEditor, ShowsTheBackgroundBeforeItIsReady) {
  EmbeddedEditor editor;
  editor.frame->setDrawingEnabled(false);
  // The top byte is a half transparent alpha, which the picture shows as fully opaque.
  editor.frame->setBackgroundColor(0x80FF0000u);
  editor.desktop.settle();
  EXPECT_EQ(editor.desktop.pictureOf(editor.host).at(20, 10), 0xFFFF0000);

  editor.frame->setDrawingEnabled(true);
  new ColourWindow(editor.frame, Rect::fromSize(0, 0, 100, 50), 0x0000FF);
  editor.desktop.settle();
  EXPECT_EQ(editor.desktop.pictureOf(editor.host).at(20, 10), 0xFF0000FF);
}

TEST(EmbeddedEditor, TellsTheFrameWhatTheMouseDoes) {
  struct Case {
    const char* what;
    std::function<void(HeadlessBackend&)> input;
    const char* events;
  };
  constexpr int kX = 225;
  constexpr int kY = 116;  // the editor's (5, 6)
  // Each event in the log is its kind, its position in the editor and its flags in hexadecimal,
  // then the amount for a wheel. The kinds seen here are 0 and 1 for the left button's press and
  // release, 2 for a double click, 3 and 4 for the right button, and 7 for the wheel. The flag 4
  // goes with the right button, 8 with kControl, so both together give c.
  const Case cases[] = {
      {"a click", [](auto& user) { user.click(kX, kY); }, "0 5,6 0; 1 5,6 0"},
      {"three clicks in a row",
       [](auto& user) {
         // Only the second press counts as a double click; the third begins again as a plain one.
         for (int i = 0; i < 3; ++i) user.click(kX, kY);
       },
       "0 5,6 0; 1 5,6 0; 2 5,6 0; 1 5,6 0; 0 5,6 0; 1 5,6 0"},
      {"the right button", [](auto& user) { user.click(kX, kY, MouseButton::Right); }, "3 5,6 4; 4 5,6 4"},
      {"the middle button is nobody's", [](auto& user) { user.click(kX, kY, MouseButton::Middle); }, ""},
      {"Shift and Ctrl",
       [](auto& user) {
         user.setModifiers(Platform::kShift | Platform::kCommand);
         user.click(kX, kY);
       },
       "0 5,6 30; 1 5,6 30"},
      {"the Windows key makes it a right click, and it ends as one",
       [](auto& user) {
         user.setModifiers(Platform::kControl);
         user.moveMouse(kX, kY);
         user.pressMouse();
         // Lifted before the release, which still has to arrive as the right button's, 4, now
         // without the flag 8.
         user.setModifiers(0);
         user.releaseMouse();
         user.click(kX, kY, MouseButton::Right);
         // After the pause the last click is expected as a plain press, 0, and not as a double
         // click, 2.
         user.pause(1000);
         user.click(kX, kY);
       },
       "3 5,6 c; 4 5,6 4; 3 5,6 4; 4 5,6 4; 0 5,6 0; 1 5,6 0"},
      {"a wheel counts its notches",
       [](auto& user) {
         user.moveMouse(kX, kY);
         // Only the direction of each turn counts: 0.1 and -3 become 120 and -120, and a turn
         // sideways by 2 becomes 120 too.
         user.wheel(0.1);
         user.wheel(-3);
         user.wheel(0, 2);
       },
       "7 5,6 0 120; 7 5,6 0 -120; 7 5,6 0 120"},
      {"a touch pad counts points, and doesn't roll on",
       [](auto& user) {
         user.moveMouse(kX, kY);
         // Amounts are rounded to whole points, 2.6 to 3 and -2.5 to -3. The two calls with true
         // after them leave a single event without an amount.
         user.scroll(2.6);
         user.scroll(-2.5);
         user.scroll(5, 0, true);
         user.scroll(0, 0, true);
       },
       "7 5,6 0 3; 7 5,6 0 -3; 7 5,6 0"},
      {"a drag ends outside", [](auto& user) { user.drag(kX, kY, 190, 400); }, "0 5,6 0; 1 -30,290 0"},
  };
  for (const Case& test : cases) {
    // A new editor for each case, so neither the log nor the count of clicks carries over.
    EmbeddedEditor editor;
    test.input(editor.desktop);
    editor.desktop.settle();
    EXPECT_EQ(editor.frame->takeLog(), test.events) << test.what;
  }
}

/// A knob would otherwise move from a place where nobody has pressed.
TEST(EmbeddedEditor, DragsAConvertedClickWithTheRightButton) {
  EmbeddedEditor editor;
  editor.desktop.moveMouse(225, 116);
  editor.desktop.settle();
  // Drops what the first movement has caused, since the log is read with true below, which lists
  // movements, kind 6, as well.
  editor.frame->takeLog();
  editor.desktop.setModifiers(Platform::kControl);
  editor.desktop.pressMouse();
  editor.desktop.moveMouse(230, 116);
  editor.desktop.releaseMouse();
  editor.desktop.settle();
  EXPECT_EQ(editor.frame->takeLog(true), "3 5,6 c; 6 10,6 c; 4 10,6 c");
}

TEST(EmbeddedEditor, GivesTheHostTheKeysThatNobodyWants) {
  EmbeddedEditor editor;
  auto* const widget = new ColourWindow(editor.frame, Rect::fromSize(0, 0, 100, 50), 0);
  std::string keys;
  widget->onKey = [&](unsigned key, unsigned flags, bool isPress) {
    keys += (isPress ? "+" : "-") + std::to_string(key) + (flags ? "/" + std::to_string(flags) : "") + " ";
    // Answering false for the space key alone leaves it to the host; the others are used up by the
    // widget.
    return key != UI::kKeySpace;
  };
  editor.desktop.click(230, 120);
  // Queued behind the click, so the widget gets the focus after the click has been handled and
  // before the first key.
  editor.desktop.then([&] { editor.frame->setFocus(widget); });
  editor.desktop.press('a');
  editor.desktop.press(' ');
  editor.desktop.setModifiers(Platform::kCommand);
  editor.desktop.press(Platform::kKeyUp);
  editor.desktop.settle();
  EXPECT_EQ(keys, "+65 -65 +32 -32 +38/32 -38/32 ");
  std::string host;
  // The host has to see both halves of the space key, press and release, and nothing of the
  // others.
  for (const Platform::DesktopEvent& key : editor.desktop.keysOfHost(editor.host))
    host +=
        (key.kind == Platform::DesktopEvent::Kind::KeyDown ? "+" : "-") + std::to_string(key.character) + " ";
  EXPECT_EQ(host, "+32 -32 ");
}

// Stands in for a handler before or after the frame. It notes presses as stage and key, 0:65 for
// the letter a before the frame, and answers as the test has set it.
class KeyLog : public UI::KeyboardMessageHandler {
 public:
  bool handles = false;
  bool swallows = false;
  std::string log;
  bool handleKeyMessage(unsigned stage, unsigned kind, unsigned key, char, unsigned, bool,
                        bool& swallow) override {
    if (kind == UI::kKeyPress) log += std::to_string(stage) + ":" + std::to_string(key) + " ";
    swallow = swallows;
    return handles;
  }
};

TEST(EmbeddedEditor, AsksTheKeyHandlersBeforeAndAfterTheFrame) {
  struct Case {
    bool preHandles, preSwallows, frameHandles;
    const char *pre, *frame, *post;
    size_t hostKeys;
  };
  // A key handled by the first handler or by the frame goes no further. Swallowed but not handled,
  // it skips the frame and the second handler yet still reaches the host. Unwanted by all, it
  // passes through each of them; the host then counts 2, a press and a release.
  for (const Case& test :
       {Case{false, false, false, "0:65 ", "65", "1:65 ", 2}, Case{true, false, false, "0:65 ", "", "", 0},
        Case{false, true, false, "0:65 ", "", "", 2}, Case{false, false, true, "0:65 ", "65", "", 0}}) {
    EmbeddedEditor editor;
    auto* const widget = new ColourWindow(editor.frame, Rect::fromSize(0, 0, 100, 50), 0);
    std::string frameLog;
    widget->onKey = [&](unsigned key, unsigned, bool isPress) {
      if (isPress) frameLog += std::to_string(key);
      return test.frameHandles;
    };
    KeyLog pre, post;
    pre.handles = test.preHandles;
    pre.swallows = test.preSwallows;
    editor.hostWindow->keyPreHandler = &pre;
    editor.hostWindow->keyPostHandler = &post;
    editor.desktop.click(230, 120);
    editor.desktop.then([&] { editor.frame->setFocus(widget); });
    editor.desktop.press('a');
    editor.desktop.settle();
    EXPECT_EQ(pre.log, test.pre);
    EXPECT_EQ(frameLog, test.frame);
    EXPECT_EQ(post.log, test.post);
    EXPECT_EQ(editor.desktop.keysOfHost(editor.host).size(), test.hostKeys);
  }
}

/// From the upper left corner of the host's view, whatever its size.
TEST(EmbeddedEditor, StaysAtItsPlaceAndTakesItsSizeFromTheView) {
  EmbeddedEditor editor;
  // The view's frame is measured from the lower edge of the host's view, which is 200 high: 200
  // less the offset of 10 and the height of 50 gives 140.
  EXPECT_EQ(editor.view()->frame(), (Platform::Rect{20, 200 - 10 - 50, 100, 50}));
  EXPECT_EQ(editor.frame->getScreenOrigin(), (UI::Point{220, 110}));

  editor.view()->setFrame({0, 0, 120, 80});
  EXPECT_EQ(editor.frame->getViewRect(), Rect::fromSize(0, 0, 120, 80));
  // The stored rectangle counts from the top again: with its lower edge at 0 and a height of 80,
  // the view begins at 200 - 80 = 120.
  EXPECT_EQ(editor.hostWindow->getStoredRect(), Rect::fromSize(0, 120, 120, 80));

  editor.hostWindow->minWidth = 110;
  editor.hostWindow->maxHeight = 60;
  // 50 by 100 breaks both limits, so the width is raised to 110 and the height cut to 60.
  editor.view()->setFrame({0, 0, 50, 100});
  EXPECT_EQ(editor.frame->getViewRect(), Rect::fromSize(0, 0, 110, 60));
}

TEST(EmbeddedEditor, OutlivesTheWindowAroundIt) {
  EmbeddedEditor editor;
  new ColourWindow(editor.frame, Rect::fromSize(0, 0, 100, 50), 0xFF0000);
  editor.hostWindow->setTimerInterval(1);
  // Kept beyond the view's life on purpose, to post an event to a view that is gone.
  void* const oldView = editor.hostWindow->getNativeView();
  editor.desktop.destroyHostWindow(editor.host);
  editor.desktop.settle();
  EXPECT_EQ(editor.hostWindow->getNativeView(), nullptr);
  EXPECT_EQ(editor.frame->getNativeView(), nullptr);
  UI::Native::PlatformSupport::postCustomEvent(oldView, 0, 0, 1, nullptr);
  editor.hostWindow->invalidateRect({0, 5, 0, 5});
  editor.desktop.settle();

  editor.host = editor.desktop.createHostWindow({0, 0, 300, 200});
  // The same window object is opened a second time and has to show its frame in the new host, now
  // at the corner.
  editor.hostWindow->create(nullptr, editor.parentView(), "Title", Rect::fromSize(0, 0, 100, 50), false, true,
                            UI::HostWindowStyle(), false);
  editor.desktop.settle();
  expectSamePicture(editor, 0, 0);
}

TEST(EmbeddedEditor, IsNotMadeInAWindowThatIsGone) {
  EmbeddedEditor editor;
  editor.hostWindow->close();
  EXPECT_EQ(editor.hostWindow->getNativeView(), nullptr);
  editor.desktop.destroyHostWindow(editor.host);
  editor.desktop.settle();
  // Opening in a destroyed host leaves a window object without a native view; the timer and show
  // calls below must bear that.
  editor.open();
  EXPECT_EQ(editor.hostWindow->getNativeView(), nullptr);
  editor.hostWindow->setTimerInterval(1);
  editor.hostWindow->show(true);
  editor.desktop.settle();
}

TEST(EmbeddedEditor, MayBeClosedAtAnyEvent) {
  // Closes the editor in the middle of one kind of event per round, through the whole range of
  // kinds.
  for (unsigned kind = UI::kLeftMouseDown; kind <= UI::kCursorUpdate; ++kind) {
    EmbeddedEditor editor;
    bool isClosed = false;
    editor.frame->onEvent = [&](unsigned event) {
      if (event != kind || isClosed) return;
      // Set before the reset, because the frame holds this callback and its captures may go with
      // it. It also keeps events raised by the closing from starting a second one.
      isClosed = true;
      editor.hostWindow.reset();
    };
    // Together the input has to raise each kind at least once: pairs of clicks for the double
    // clicks, then a wheel and a key. The check on isClosed fails for a kind that didn't come.
    editor.desktop.click(230, 120);
    editor.desktop.click(230, 120);
    editor.desktop.click(230, 120, MouseButton::Right);
    editor.desktop.click(230, 120, MouseButton::Right);
    editor.desktop.wheel(1);
    editor.desktop.press('a');
    editor.desktop.settle();
    EXPECT_TRUE(isClosed) << kind;
  }
  EmbeddedEditor editor;
  auto* const widget = new ColourWindow(editor.frame, Rect::fromSize(0, 0, 100, 50), 0);
  widget->onKey = [&](unsigned, unsigned, bool) {
    // The widget's own key handler closes the editor, so nothing captured is used after this line.
    editor.hostWindow.reset();
    return true;
  };
  editor.desktop.click(230, 120);
  editor.desktop.then([&] { editor.frame->setFocus(widget); });
  editor.desktop.press('a');
  editor.desktop.settle();
  EXPECT_EQ(editor.hostWindow, nullptr);
}

TEST(EmbeddedEditor, HandsEventsOfOtherThreadsToItsHandler) {
  EmbeddedEditor editor;
  void* const view = editor.hostWindow->getNativeView();
  // Without a handler the answer is 0.
  EXPECT_EQ(UI::Native::PlatformSupport::sendCustomEvent(view, 0, 7, nullptr), 0);
  std::vector<unsigned long> ids;
  editor.hostWindow->setCustomEventHandler(
      [&](unsigned long id, unsigned long data) {
        ids.push_back(id + data);
        return 42ul;
      },
      {7});
  UI::Native::PlatformSupport::postCustomEvent(view, 0, 0, 7, reinterpret_cast<void*>(100));
  // Posting only queues the event; the handler runs when the desktop settles and gets 7 + 100 =
  // 107.
  EXPECT_TRUE(ids.empty());
  editor.desktop.settle();
  EXPECT_EQ(ids, std::vector<unsigned long>{107});

  int64_t answer = 0;
  std::thread other([&] { answer = UI::Native::PlatformSupport::sendCustomEvent(view, 0, 8, nullptr); });
  // The sender waits for the handler's answer, so this thread has to run its loop before it joins;
  // joining first would leave both waiting. The answer is read only after the join.
  Platform::RunLoop::main().runUntil([&] { return ids.size() == 2; });
  other.join();
  EXPECT_EQ(answer, 42);
}

}  // namespace
