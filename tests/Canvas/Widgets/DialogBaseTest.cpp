#include "Canvas/UI/Widgets/Containers/DialogBase.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Widgets/Buttons/Tab.h"
#include "Canvas/UI/Widgets/Containers/BracketSet.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
namespace Dialog = UI::Dialog;

constexpr unsigned kStage = 155;

/// With one control, or none.
class TestDialog : public Dialog::Base {
 public:
  TestDialog(UI::Frame* frame, const char* name, Dialog::PresentationStyle style, bool withControl = true)
      : Base(frame, nullptr, name, name, style, false) {
    if (!withControl) return;
    control = new UI::Tab(frame, this, "Control", "Control", {});
    control->setRect(20, 50, 60, 20);
  }
  void getTabOrder(std::vector<UI::Window*>& windows) override {
    if (control) windows.push_back(control);
  }

  UI::Tab* control = nullptr;
};

class DialogBaseTest : public testing::Test {
 protected:
  DialogBaseTest() {
    s_reports.clear();
    UI::testAutomationHooks().dialogVisibility = [](const String& dialog, const String& state) {
      s_reports.push_back(std::string(dialog.CStr()) + " " + state.CStr());
    };
  }
  ~DialogBaseTest() override { UI::testAutomationHooks().dialogVisibility = nullptr; }

  static std::vector<std::string> takeReports() { return std::exchange(s_reports, {}); }
  TestDialog* makeDialog(const char* name, Dialog::PresentationStyle style, bool withControl = true) {
    return new TestDialog(&ui.frame, name, style, withControl);
  }
  void finishStages(unsigned count = 3) {
    for (unsigned stage = 0; stage < count; ++stage) ui.advance(kStage);
  }

  static inline std::vector<std::string> s_reports;
  TestCanvas ui{{400, 300}};
};

TEST_F(DialogBaseTest, OpensAndClosesInThreeStages) {
  for (const auto style : {Dialog::kSlideDown, Dialog::kDropDown, Dialog::kZoom}) {
    TestDialog* const dialog = makeDialog("Ask", style);
    int clicks = 0;
    dialog->control->clickedSignal.connect([&] { ++clicks; });
    dialog->show();
    finishStages(2);
    EXPECT_EQ(dialog->getState(), UI::ModalDialog::kOpening);
    EXPECT_EQ(dialog->control->getAlpha(), 0);
    EXPECT_FALSE(ui.click({80, 110}));
    EXPECT_FALSE(ui.key(UI::kKeyEscape));
    EXPECT_THAT(takeReports(), IsEmpty());
    ui.advance(kStage);
    EXPECT_EQ(dialog->getState(), UI::ModalDialog::kFullyVisible);
    EXPECT_EQ(dialog->control->getAlpha(), 255);
    EXPECT_EQ(ui.frame.getFocus(), dialog->control);
    EXPECT_THAT(takeReports(), ElementsAre("Ask FullyVisible"));
    EXPECT_TRUE(ui.click({80, 110}));
    EXPECT_EQ(clicks, 1);

    EXPECT_TRUE(ui.key(UI::kKeyEscape));
    finishStages(2);
    EXPECT_EQ(dialog->getState(), UI::ModalDialog::kClosing);
    ui.advance(kStage);
    EXPECT_EQ(dialog->getState(), UI::ModalDialog::kHidden);
    EXPECT_FALSE(dialog->isVisible());
    EXPECT_EQ(ui.frame.getModalDialog(), nullptr);
    EXPECT_THAT(takeReports(), ElementsAre("Ask FullyHidden"));
    delete dialog;
  }
}

TEST_F(DialogBaseTest, MovesItsPanelByItsStyle) {
  struct Case {
    Dialog::PresentationStyle style;
    UI::Rect start;
    unsigned stages;
  };
  ui.placeMouse({50 + 30, 50 + 40});
  for (const Case& test : {Case{Dialog::kSlideDown, UI::Rect::fromSize(0, 100, 300, 100), 3},
                           Case{Dialog::kSlideUp, UI::Rect::fromSize(0, -100, 300, 100), 2},
                           Case{Dialog::kDropDown, UI::Rect::fromSize(0, 0, 300, 1), 3},
                           Case{Dialog::kZoom, UI::Rect::fromSize(30, 40, 0, 0), 3}}) {
    TestDialog* const dialog = makeDialog("Move", test.style);
    const UI::Window* const box = dialog->findChild("Border Box");
    dialog->show();
    EXPECT_EQ(box->getRect(), test.start) << test.style;
    finishStages(test.stages);
    EXPECT_EQ(box->getRect(), UI::Rect::fromSize(0, 0, 300, 100)) << test.style;
    EXPECT_EQ(dialog->getState(), UI::ModalDialog::kFullyVisible) << test.style;
    dialog->hide(true);
    finishStages(test.stages);
    EXPECT_EQ(dialog->getState(), UI::ModalDialog::kHidden) << test.style;
    delete dialog;
  }
}

TEST_F(DialogBaseTest, JumpsWithoutAnimations) {
  TestDialog* dialog = makeDialog("Plain", Dialog::kNoAnimation);
  for (int round = 0; round < 2; ++round) {
    dialog->show();
    dialog->show();
    EXPECT_EQ(dialog->getState(), UI::ModalDialog::kFullyVisible);
    dialog->hide(true);
    dialog->hide(true);
    EXPECT_THAT(takeReports(), ElementsAre("Plain FullyVisible", "Plain FullyHidden"));
    dialog = makeDialog("Plain", Dialog::kSlideDown);
    dialog->setAnimated(false);
  }
}

TEST_F(DialogBaseTest, OpensWithoutControlsAndWhenTheyAreDestroyed) {
  TestDialog* const empty = makeDialog("Empty", Dialog::kSlideDown, false);
  empty->show();
  finishStages();
  EXPECT_EQ(empty->getState(), UI::ModalDialog::kFullyVisible);
  empty->hide(false);

  TestDialog* const dialog = makeDialog("Robbed", Dialog::kSlideDown);
  dialog->show();
  ui.advance(kStage);
  delete std::exchange(dialog->control, nullptr);
  finishStages(2);
  EXPECT_EQ(dialog->getState(), UI::ModalDialog::kFullyVisible);
}

TEST_F(DialogBaseTest, GivesWayToAnotherDialog) {
  TestDialog* const first = makeDialog("First", Dialog::kSlideDown);
  TestDialog* const second = makeDialog("Second", Dialog::kSlideDown);
  first->show();
  finishStages();
  first->hide(true);
  second->show();
  EXPECT_EQ(first->getState(), UI::ModalDialog::kHidden);
  EXPECT_EQ(ui.frame.getModalDialog(), second);
  finishStages();
  EXPECT_EQ(second->getState(), UI::ModalDialog::kFullyVisible);
  // Shown again while it closes, it stays.
  second->hide(true);
  ui.advance(kStage);
  second->show();
  finishStages();
  EXPECT_EQ(second->getState(), UI::ModalDialog::kFullyVisible);
  EXPECT_EQ(second->control->getAlpha(), 255);
}

TEST_F(DialogBaseTest, MayBeDestroyedAtAnyTime) {
  TestDialog* dialog = makeDialog("Opening", Dialog::kSlideDown);
  dialog->setRegistersWithCanvas(true);
  dialog->show();
  ui.advance(kStage);
  delete dialog;
  EXPECT_EQ(ui.frame.getModalDialog(), nullptr);
  EXPECT_THAT(ui.canvas.getModalDialogs(), IsEmpty());
  finishStages();

  dialog = makeDialog("Closing", Dialog::kSlideDown);
  dialog->hiddenSignal.connect([dialog] { delete dialog; });
  dialog->show();
  finishStages();
  dialog->cancel();
  finishStages();
  EXPECT_EQ(ui.frame.findWindow("Dialog Closing"), nullptr);
  EXPECT_EQ(ui.frame.getModalDialog(), nullptr);
  EXPECT_THAT(takeReports(), ElementsAre("Closing FullyVisible", "Closing FullyHidden"));
  // By those who hear that it shows, or that another one makes room for it.
  for (const bool byOther : {false, true}) {
    TestDialog* const other = makeDialog("Other", Dialog::kNoAnimation);
    other->show();
    dialog = makeDialog("Shown", Dialog::kNoAnimation);
    (byOther ? other : dialog)->VisibilitySignal.connect([dialog](bool) { delete dialog; });
    dialog->show();
    EXPECT_EQ(ui.frame.getModalDialog(), byOther ? nullptr : other);
    delete other;
  }
  // The windows below get input again.
  auto* const tab = new UI::Tab(&ui.frame, nullptr, "Below", "Below", {});
  tab->setRect(0, 0, 50, 20);
  EXPECT_TRUE(ui.press({10, 10}));
}

TEST_F(DialogBaseTest, LetsBracketSetsGrow) {
  TestDialog* const dialog = makeDialog("Group", Dialog::kSlideDown);
  auto* const brackets = new UI::BracketSet(&ui.frame, dialog, "Set", "Caption");
  brackets->setRect(10, 20, 100, 60);
  const UI::Text* const caption = static_cast<UI::Text*>(dialog->findChild("BracketSet Set Caption Text"));
  EXPECT_EQ(caption->getRect().left, 10 + 50 - int(caption->getWidth()) / 2);
  EXPECT_EQ(caption->getRect().top, 20 - int(caption->getHeight()) / 2);
  dialog->show();
  const UI::Window* const window = brackets->findChild("Bracket Window");
  EXPECT_EQ(window->getRect(), (UI::Rect{50, 50, 0, 59}));
  finishStages();
  EXPECT_EQ(window->getRect(), (UI::Rect{0, 99, 0, 59}));
  EXPECT_EQ(ui.pixel({50 + 10 + 5, 50 + 20 + 30}), 0xFF808080);
  EXPECT_EQ(ui.pixel({50 + 10 + 19, 50 + 20}), 0xFF808080);
  EXPECT_NE(ui.pixel({50 + 10 + 6, 50 + 20 + 30}), 0xFF808080);
}

}  // namespace
