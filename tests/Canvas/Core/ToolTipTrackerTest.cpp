#include "Canvas/UI/Core/ToolTipTracker.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Core/ModalDialog.h"
#include "Canvas/UI/Core/ToolTip.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"

namespace {

using UI::Rect;
using UI::Window;

class PlainToolTip : public UI::ToolTip {
 public:
  using ToolTip::ToolTip;
  void draw(UI::DrawContext&) override {}
  void resizeToFit() override { setRect(0, 0, 120, 16); }
};

class Dialog : public Window, public UI::ModalDialog {
 public:
  using Window::Window;
  Window* getDialogWindow() override { return this; }
  State getState() const override { return kFullyVisible; }
  bool confinesInput() const override { return false; }
  void hide(bool) override { Window::hide(); }
  bool handleKey(unsigned, unsigned, bool) override { return false; }
  bool handleKeyUp(unsigned, unsigned) override { return false; }
};

class ToolTipTrackerTest : public testing::Test {
 protected:
  ToolTipTrackerTest() {
    UI::Frame* const hostFrame = m_ui.canvas.getToolTipHostFrame();
    m_tip = new PlainToolTip(hostFrame, nullptr);
    m_ui.canvas.setToolTip(m_tip);
    m_host = static_cast<TestHostWindow*>(hostFrame->getHostWindow());
    m_left = add(nullptr, "Left", Rect::fromSize(0, 0, 50, 50));
    m_right = add(nullptr, "Right", Rect::fromSize(50, 0, 50, 50));
  }

  Window* add(Window* parent, const char* toolTip, const Rect& rect) {
    Window* const window = new Window(&m_ui.frame, parent, toolTip);
    window->setRect(rect);
    window->setToolTip(toolTip);
    return window;
  }
  /// The tip that shows; empty without one.
  String shown() const { return m_host->isVisible() ? m_tip->getText() : String(); }
  /// The tip that shows when the mouse has rested there.
  String tipAt(const UI::Point& point) {
    m_ui.mouse(UI::kMouseWheel, {199, 99});
    m_ui.move(point);
    m_ui.advance(750);
    return shown();
  }

  TestCanvas m_ui;
  PlainToolTip* m_tip;
  TestHostWindow* m_host;
  Window* m_left;
  Window* m_right;
};

TEST_F(ToolTipTrackerTest, ShowsWhenTheMouseHasRested) {
  m_ui.move({10, 10});
  m_ui.advance(749);
  EXPECT_EQ(shown(), "");
  m_ui.move({10, 10});
  m_ui.advance(1);
  EXPECT_EQ(shown(), "Left");
  EXPECT_EQ(m_host->frameRectangle(), Rect::fromSize(310, 230, 120, 16));
  EXPECT_EQ(m_ui.desktop.keyView, m_ui.hostWindow.getNativeView()) << "the editor keeps the keys";

  m_ui.move({20, 20});
  EXPECT_EQ(shown(), "Left") << "within the window it stays";
  m_ui.press({20, 20});
  EXPECT_EQ(shown(), "");
  m_ui.advance(5000);
  EXPECT_EQ(shown(), "") << "the same window gets no second one";
}

TEST_F(ToolTipTrackerTest, TheNextOneComesAtOnce) {
  EXPECT_EQ(tipAt({10, 10}), "Left");
  m_ui.move({60, 10});
  EXPECT_EQ(shown(), "");
  m_ui.advance(1);
  EXPECT_EQ(shown(), "Right");

  // Not after a click, nor after a while.
  m_ui.click({60, 10});
  m_ui.move({10, 10});
  m_ui.advance(749);
  EXPECT_EQ(shown(), "");
  m_ui.advance(1);
  EXPECT_EQ(shown(), "Left");
  m_ui.move({150, 10});
  m_ui.advance(1001);
  m_ui.move({60, 10});
  m_ui.advance(1);
  EXPECT_EQ(shown(), "");
}

TEST_F(ToolTipTrackerTest, HidesWhenTheMouseLeftWithoutAnEvent) {
  EXPECT_EQ(tipAt({10, 10}), "Left");
  m_ui.placeMouse({500, 500});
  m_ui.advance(999);
  EXPECT_EQ(shown(), "Left");
  m_ui.advance(1);
  EXPECT_EQ(shown(), "");
}

TEST_F(ToolTipTrackerTest, FindsTheWindowThatIsMeant) {
  Window* const part = add(m_left, "", Rect::fromSize(10, 10, 10, 10));
  EXPECT_EQ(tipAt({12, 12}), "Left") << "a part without a tip shows that of its parent";
  part->setToolTipSource(m_right);
  EXPECT_EQ(tipAt({12, 12}), "Right");
  part->setToolTipSource(nullptr);
  part->setCatchesToolTipSearch(true);
  EXPECT_EQ(tipAt({12, 12}), "");
  part->hide();
  EXPECT_EQ(tipAt({12, 12}), "Left");

  Dialog* const dialog = new Dialog(&m_ui.frame, nullptr, "Dialog");
  dialog->setRect(0, 0, 30, 30);
  EXPECT_EQ(tipAt({12, 12}), "");
  EXPECT_EQ(tipAt({40, 40}), "Left");
  Window* const button = add(dialog, "Button", Rect::fromSize(0, 0, 30, 30));
  EXPECT_EQ(tipAt({12, 12}), "Button");
  button->hide();
  dialog->hide(false);
  EXPECT_EQ(tipAt({12, 12}), "Left");
}

TEST_F(ToolTipTrackerTest, StaysOnTheScreen) {
  m_ui.hostWindow.setFrameRect(1340, 870, 200, 100);
  EXPECT_EQ(tipAt({40, 10}), "Left");
  EXPECT_EQ(m_host->frameRectangle(), Rect::fromSize(1320, 884, 120, 16));
}

TEST_F(ToolTipTrackerTest, SlotsMayCancelTheTipOrDestroyItsWindow) {
  int announced = 0;
  m_left->ToolTipSignal.connect([&](Window*) {
    ++announced;
    m_ui.canvas.cancelToolTip();
  });
  EXPECT_EQ(tipAt({10, 10}), "");
  EXPECT_EQ(announced, 1);
  m_right->ToolTipSignal.connect([](Window* window) { delete window; });
  EXPECT_EQ(tipAt({60, 10}), "");
}

TEST_F(ToolTipTrackerTest, SurvivesItsWindowAndItsTip) {
  EXPECT_EQ(tipAt({10, 10}), "Left");
  delete m_left;
  EXPECT_EQ(shown(), "");
  EXPECT_EQ(tipAt({60, 10}), "Right");
  delete m_tip;
  m_ui.move({10, 10});
  m_ui.advance(5000);
  m_tip = new PlainToolTip(m_ui.canvas.getToolTipHostFrame(), nullptr);
  m_ui.canvas.setToolTip(m_tip);
  EXPECT_EQ(tipAt({60, 10}), "Right");
}

}  // namespace
