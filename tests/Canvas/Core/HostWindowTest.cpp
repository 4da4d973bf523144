#include "Canvas/UI/Core/HostWindow.h"

#include <gtest/gtest.h>

#include "Platform/RunLoop.h"
#include "qBBase/Util/ConfigFile.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"

namespace {

using UI::Rect;

class HostWindowTest : public testing::Test {
 protected:
  HostWindowTest() {
    m_window = std::make_unique<TestHostWindow>(&m_ui.canvas, "Tools", nullptr, &m_preferences);
  }

  void restore(bool positionOnly = false, bool maximized = false) {
    m_window->restoreGeometry(nullptr, nullptr, "Title", kGiven, maximized, true, {}, positionOnly, false);
  }

  static constexpr Rect kGiven{0, 299, 0, 399};
  static constexpr char kKey[] = "HostWindowGeometry/Tools.Geometry";
  TestCanvas m_ui;
  Util::ConfigFile m_preferences{"test.tarvo.hostwindow"};
  std::unique_ptr<TestHostWindow> m_window;
};

TEST_F(HostWindowTest, ComesBackWhereItWas) {
  struct Case {
    const char* saved;
    bool positionOnly;
    Rect expected;
  };
  const Case kCases[] = {
      {"[(10,20)-(109,219) 100x200]", false, {10, 109, 20, 219}},
      {"[(10,20)-(109,219) 100x200]", true, {10, 309, 20, 419}},
      {"[(10,20)-(109,219) 99x200]", false, kGiven},
      {"[(10,20)-(9,219) 0x200]", false, kGiven},
      {"[(0,0)-(16383,99) 16384x100]", false, kGiven},
      {"[(0,0)-(2147483647,99) -2147483648x100]", false, kGiven},
      {"somewhere", false, kGiven},
      {"", false, kGiven},
  };
  for (const Case& test : kCases) {
    m_preferences.SetString(kKey, test.saved);
    restore(test.positionOnly);
    EXPECT_EQ(m_window->frameRectangle(), test.expected) << test.saved;
    EXPECT_TRUE(m_window->isVisible());
    m_window->destroyNative(true);
  }
}

TEST_F(HostWindowTest, RemembersItsPlaceButNotThatOfAFullScreen) {
  m_preferences.Remove(kKey);
  restore();
  m_window->setFrameRect(5, 6, 70, 80);
  m_window->setMaximized(true);
  m_window->destroyNative(true);
  EXPECT_EQ(m_preferences.GetString(kKey, ""), "[(5,6)-(74,85) 70x80]");
  EXPECT_TRUE(m_preferences.GetBool("HostWindowGeometry/Tools.Maximized", false));
  EXPECT_FALSE(m_window->isMaximized());

  restore();
  EXPECT_TRUE(m_window->isMaximized());
  m_window->setFrameRect(0, 0, 1440, 900);
  m_window->fullScreen = true;
  m_window->destroyNative(true);
  EXPECT_EQ(m_preferences.GetString(kKey, ""), "[(5,6)-(74,85) 70x80]");
  EXPECT_TRUE(m_preferences.GetBool("HostWindowGeometry/Tools.FullScreen", false));

  // A window that was merely created writes no place.
  TestHostWindow other(&m_ui.canvas, "Tools", nullptr, &m_preferences);
  other.create(nullptr, nullptr, "Title", kGiven, false, true, {}, false);
  other.destroyNative(true);
  EXPECT_EQ(m_preferences.GetString(kKey, ""), "[(5,6)-(74,85) 70x80]");
}

TEST_F(HostWindowTest, KeepsTheContentWithinItsLimits) {
  m_window->create(nullptr, nullptr, "Title", kGiven, false, false, {}, false);
  m_window->applyMinimumSize();
  EXPECT_EQ(m_window->frameRectangle(), kGiven);
  m_window->maxWidth = 500;
  m_window->minHeight = 100;
  m_window->setFrameRect(10, 20, 800, 50);
  EXPECT_EQ(m_window->frameRectangle(), Rect::fromSize(10, 20, 500, 100 + TestDesktop::kTitleHeight));
  m_window->setSize({200, 150});
  EXPECT_EQ(m_window->frameRectangle(), Rect::fromSize(10, 20, 200, 150 + TestDesktop::kTitleHeight));
  EXPECT_EQ(m_window->getFrame()->getHeight(), 150u);

  // A saved size is limited, too.
  m_window->destroyNative(true);
  m_preferences.SetString(kKey, Rect::toString(Rect::fromSize(10, 20, 800, 50)));
  restore();
  EXPECT_EQ(m_window->frameRectangle(), Rect::fromSize(10, 20, 500, 100 + TestDesktop::kTitleHeight));
}

TEST_F(HostWindowTest, NeedsPreferencesToRestoreAnything) {
  TestHostWindow window(&m_ui.canvas, "Tools", nullptr, nullptr);
  window.restoreGeometry(nullptr, nullptr, "Title", kGiven, false, true, {}, false, false);
  EXPECT_EQ(window.getNativeView(), nullptr);
  window.create(nullptr, nullptr, "Title", kGiven, false, false, {}, false);
  ASSERT_NE(window.getNativeView(), nullptr);
  window.setVisible(true, true);
  EXPECT_TRUE(window.isVisible());
  EXPECT_NE(m_ui.desktop.keyView, window.getNativeView()) << "only recorded";
}

TEST_F(HostWindowTest, TakesAnotherFrameAndNone) {
  m_window->create(nullptr, nullptr, "Title", kGiven, false, false, {}, false);
  auto* frame = new UI::Frame(&m_ui.canvas, nullptr, nullptr, {}, "Other", {});
  m_window->setFrame(frame);
  EXPECT_EQ(frame->getNativeView(), m_window->getNativeView());
  EXPECT_EQ(frame->getWidth(), 300u);
  EXPECT_EQ(m_ui.canvas.getFrames().size(), 2u) << "the old one is gone";
  m_window->setFrame(nullptr);
  EXPECT_EQ(m_ui.canvas.getFrames().size(), 1u);
  EXPECT_FALSE(m_window->isMouseInside());
  m_window->destroyNative(true);
}

/// Counts ticks of the Canvas by those of a window's timer.
class TickCounter : public UI::Window {
 public:
  explicit TickCounter(UI::Frame* frame) : Window(frame, nullptr, "Counter") {
    frame->addTimer(this, 0, false);
  }
  void timerFired(unsigned) override { ++ticks; }
  int ticks = 0;
};

TEST_F(HostWindowTest, TicksTheCanvasAfterItsOwnersWork) {
  TickCounter& counter = *new TickCounter(&m_ui.frame);
  struct Work {
    UI::Native::HostWindow* window;
    TickCounter& counter;
    std::vector<int> seen;
  } work{m_window.get(), counter, {}};
  m_window->idleContext = &work;
  m_window->idleCallback = [](void* context) {
    Work& work = *static_cast<Work*>(context);
    // As if the work had pumped the run loop.
    work.window->onTimer();
    work.seen.push_back(work.counter.ticks);
  };
  m_window->onTimer();
  m_window->onTimer();
  EXPECT_EQ(work.seen, (std::vector<int>{0, 1}));
  EXPECT_EQ(counter.ticks, 2);
}

TEST_F(HostWindowTest, MayGoDuringItsOwnTick) {
  m_window->setTimerInterval(1);
  m_window->idleContext = &m_window;
  m_window->idleCallback = [](void* context) {
    static_cast<std::unique_ptr<TestHostWindow>*>(context)->reset();
  };
  Platform::RunLoop::main().runUntil([this] { return m_window == nullptr; });
  EXPECT_EQ(m_ui.canvas.getFrames().size(), 1u);
}

}  // namespace
