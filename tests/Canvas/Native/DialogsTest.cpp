/*
 * Checks the menus, the inline text field, the message boxes and the file panels against a
 * simulated desktop. These calls return only when the user has answered, so the tests queue the
 * keys and clicks first and then make the call, which consumes them. Actions passed to then() run
 * in the same order as the input, which lets a test destroy the editor while a menu or field is
 * still open. Hooks for test automation are global, and the tests that set them clear them again.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Core/Menu.h"
#include "Canvas/UI/Native/FilePanels.h"
#include "Canvas/UI/Native/MessageBox.h"
#include "Canvas/UI/Native/PopupMenu.h"
#include "qBBase/Util/Clock.h"
#include "tests/Canvas/Native/NativeDesktop.h"
#include "tests/Support/TemporaryFolder.h"

using UI::Native::PopupMenu;
namespace PlatformSupport = UI::Native::PlatformSupport;

namespace {

// Adds an ordinary item; the first argument of the menu's own addItem is true for a separator.
// Without an id the item is numbered by its place. The returned signal fires when the item is
// chosen.
Signal<>* addItem(PopupMenu& menu, const char* text, const std::shared_ptr<PopupMenu>& submenu = nullptr,
                  const checked_value<unsigned>& id = {}) {
  return menu.addItem(false, text, false, 0, 0, submenu, {}, id);
}

class Menus : public testing::Test {
 protected:
  EmbeddedEditor editor;
  // Takes over the raw pointer that createPopupMenu returns, so the menu lives until the last
  // reference is dropped.
  std::shared_ptr<PopupMenu> menu{PlatformSupport::createPopupMenu()};

  checked_value<unsigned> popUp() { return menu->popUp(editor.hostWindow->getNativeView(), {300, 200}); }
};

TEST_F(Menus, AnswerTheChosenItem) {
  addItem(*menu, "First");
  int chosen = 0;
  addItem(*menu, "Second")->connect([&] { ++chosen; });
  menu->addItem(true, "", false, 0, 0, nullptr, {}, {});
  addItem(*menu, "Fourth", nullptr, 7u);

  // The first Down selects First, the second Second. That item has no id of its own, so the answer
  // is its place counted from zero, 1.
  editor.desktop.press(Platform::kKeyDown);
  editor.desktop.press(Platform::kKeyDown);
  editor.desktop.press(Platform::kKeyReturn);
  EXPECT_EQ(popUp(), checked_value<unsigned>(1u));
  EXPECT_EQ(chosen, 1);

  // With nothing selected yet, Up begins at the last item, whose own id of 7 is the answer.
  editor.desktop.press(Platform::kKeyUp);
  editor.desktop.press(Platform::kKeyReturn);
  EXPECT_EQ(popUp(), checked_value<unsigned>(7u));

  // Escape and a click outside the menu both give an empty value, which differs from the valid
  // answer 0, and no signal fires.
  editor.desktop.press(Platform::kKeyEscape);
  EXPECT_EQ(popUp(), checked_value<unsigned>());
  editor.desktop.click(1000, 800);
  EXPECT_EQ(popUp(), checked_value<unsigned>());
  EXPECT_EQ(chosen, 1);
}

/// The widget that has opened the menu dies with the editor, and the menu with the widget.
TEST_F(Menus, CloseWithTheEditor) {
  addItem(*menu, "First");
  // Runs while the menu is open and drops the test's only reference to it, so popUp has to return
  // properly although its menu has been given up.
  editor.desktop.then([&] {
    editor.hostWindow.reset();
    menu.reset();
  });
  PopupMenu* const open = menu.get();
  EXPECT_EQ(open->popUp(editor.hostWindow->getNativeView(), {300, 200}), checked_value<unsigned>());

  editor.open();
  menu.reset(PlatformSupport::createPopupMenu());
  addItem(*menu, "First");
  // This time the host's window goes, while the editor's own window object and the menu are still
  // held by the test.
  editor.desktop.destroyHostWindow(editor.host);
  EXPECT_EQ(popUp(), checked_value<unsigned>());
}

// Items are numbered from 1 through the popups added with true: first those of a menu, then those
// of its submenu, then the next menu. So a1 and a2 get 1 and 2, s1 and s2 get 3 and 4, and b1 gets
// 5. A separator answers 0 and uses up no number.
TEST_F(Menus, OfABarAreNumberedThroughoutIt) {
  const std::unique_ptr<UI::Native::Menu> bar(PlatformSupport::createMenu());
  const auto makeMenu = [] { return std::shared_ptr<PopupMenu>(PlatformSupport::createPopupMenu()); };
  const auto a = makeMenu(), sub = makeMenu(), b = makeMenu(), apart = makeMenu();
  int chosen = 0;
  addItem(*sub, "s1");
  addItem(*sub, "s2")->connect([&] { ++chosen; });
  addItem(*a, "a1");
  a->addItem(true, "", false, 0, 0, nullptr, {}, {});
  addItem(*a, "a2", sub);
  addItem(*b, "b1");
  addItem(*apart, "c1", nullptr, 30u);
  bar->addPopup("&A", a, true);
  // Added with false, this menu stays out of the count and keeps its id; getItemId answers one
  // more than the id given, 30 + 1 = 31.
  bar->addPopup("Apart", apart, false);
  bar->addPopup("B", b, true);
  EXPECT_EQ(a->getItemId(0), 1u);
  EXPECT_EQ(a->getItemId(1), 0u);
  EXPECT_EQ(a->getItemId(2), 2u);
  EXPECT_EQ(sub->getItemId(0), 3u);
  EXPECT_EQ(sub->getItemId(1), 4u);
  EXPECT_EQ(b->getItemId(0), 5u);
  EXPECT_EQ(apart->getItemId(0), 31u);

  // Static, because a lambda without captures can't reach a local variable; cleared, because it
  // keeps its content when the test is repeated in one process.
  static std::string words;
  words.clear();
  UI::testAutomationHooks().event = [](const String&, const String& word, int) {
    words += word.CStr() + std::string(";");
  };
  EXPECT_TRUE(bar->invokeItem(4));
  // An unknown number is still announced as Invoking before it ends as Not Handled.
  EXPECT_FALSE(bar->invokeItem(99));
  UI::testAutomationHooks().event = nullptr;
  EXPECT_EQ(chosen, 1);
  EXPECT_EQ(words, "Invoking;Handled;Invoking;Not Handled;");
}

class TextEditor : public testing::Test {
 protected:
  EmbeddedEditor editor;
  String text = "12";

  // Opens the field with the current text and returns whether the input was accepted; only then
  // does text change. Characters in refused are dropped as they are typed.
  bool run(const std::vector<char>& refused = {}) {
    return PlatformSupport::runInlineTextEditor(editor.frame, {50, 25}, text, {}, refused, false, 0);
  }
};

TEST_F(TextEditor, AnswersWhatIsTyped) {
  // The typed text replaces the 12 instead of following it, and the refused point is left out: 3.4
  // becomes 34.
  editor.desktop.type("3.4");
  editor.desktop.press(Platform::kKeyReturn);
  EXPECT_TRUE(run({'.'}));
  EXPECT_STREQ(text.CStr(), "34");

  editor.desktop.type("9");
  editor.desktop.press(Platform::kKeyEscape);
  EXPECT_FALSE(run());
  EXPECT_STREQ(text.CStr(), "34");

  // A press beside the field keeps the text, and acts.
  editor.desktop.settle();
  // Empties the log, so that what is compared below comes from the press beside the field alone.
  editor.frame->takeLog();
  editor.desktop.type("5");
  // Lies at (221 - 220, 111 - 110) = (1, 1) of the editor, which is where the log expects press
  // and release.
  editor.desktop.click(221, 111);
  EXPECT_TRUE(run());
  EXPECT_STREQ(text.CStr(), "5");
  editor.desktop.settle();
  EXPECT_EQ(editor.frame->takeLog(), "0 1,1 0; 1 1,1 0");
}

TEST_F(TextEditor, ClosesWithTheEditor) {
  editor.desktop.type("5");
  // Unlike a press beside the field, losing the editor counts as giving up: the typed 5 is
  // discarded.
  editor.desktop.then([&] { editor.hostWindow.reset(); });
  EXPECT_FALSE(run());
  EXPECT_STREQ(text.CStr(), "12");
}

/// As controls do whose value is typed.
class TypedValue : public ColourWindow {
 public:
  using ColourWindow::ColourWindow;
  // The field runs inside the mouse handler, and the widget may be destroyed before the call
  // returns. So the text is a local variable and no member is used afterwards.
  bool leftMouseDown(const UI::Point&, unsigned) override {
    String text;
    return PlatformSupport::runInlineTextEditor(getFrame(), {50, 25}, text, {}, {}, false, 0);
  }
};

TEST_F(TextEditor, ClosesWithTheWidgetThatHasOpenedIt) {
  new TypedValue(editor.frame, UI::Rect::fromSize(0, 0, 100, 50), 0);
  editor.desktop.click(230, 120);
  editor.desktop.type("5");
  editor.desktop.then([&] { editor.hostWindow.reset(); });
  editor.desktop.settle();
  EXPECT_FALSE(editor.hostWindow);
}

TEST(MessageBox, AnswersWhetherTheUserAgrees) {
  using Ask = bool (*)(const String&, const String&, bool, unsigned);
  struct Case {
    Ask ask;
    bool secondIsDefault;
    char32_t key;
    bool answer;
  };
  constexpr Ask kQuestion = UI::Native::askQuestion;
  constexpr Ask kOkCancel = UI::Native::askOkCancel;
  // Return takes the default button, so secondIsDefault turns the answer of askQuestion round.
  // Escape refuses whichever button is the default. For askRetryCancel, Return is expected to
  // agree even with the flag set.
  for (const Case& test : {Case{kQuestion, false, Platform::kKeyReturn, true},
                           Case{kQuestion, true, Platform::kKeyReturn, false},
                           Case{kOkCancel, false, Platform::kKeyReturn, true},
                           Case{kOkCancel, false, Platform::kKeyEscape, false},
                           Case{kOkCancel, true, Platform::kKeyEscape, false},
                           Case{UI::Native::askRetryCancel, true, Platform::kKeyReturn, true}}) {
    // A desktop for each case, so no key is left over for the next one.
    NativeDesktop desktop;
    desktop.desktop.press(test.key);
    EXPECT_EQ(test.ask("Caption", "Sure?", test.secondIsDefault, 3), test.answer);
  }

  bool cancelled = true;
  // Return agrees and sets cancelled to false; Escape answers false as well as setting cancelled,
  // which tells it apart from a plain No.
  for (const char32_t key : {Platform::kKeyReturn, Platform::kKeyEscape}) {
    NativeDesktop desktop;
    desktop.desktop.press(key);
    EXPECT_EQ(UI::Native::askYesNoCancel(cancelled, "Caption", "Save?", false, 3),
              key == Platform::kKeyReturn);
    EXPECT_EQ(cancelled, key == Platform::kKeyEscape);
  }

  // With nobody to answer, no key is queued and the questions have to return by themselves, as
  // refused.
  const NativeDesktop nobody({.screens = {}, .hasUser = false});
  EXPECT_FALSE(UI::Native::askQuestion("", "Sure?", false, 3));
  EXPECT_FALSE(UI::Native::askYesNoCancel(cancelled, "", "Sure?", false, 3));
  EXPECT_TRUE(cancelled);
}

TEST(MessageBox, ShowsATimeThatWasMeasured) {
  UI::Native::installPlatformSupport();
  NativeDesktop desktop;
  static String shown;
  UI::testAutomationHooks().dialogOpened = [](const String&, const String& message) { shown = message; };
  // Queued before Toc, which shows the measured time in a box that waits for an answer.
  desktop.desktop.press(Platform::kKeyReturn);
  Util::Tic();
  Util::Toc(nullptr);
  UI::testAutomationHooks().dialogOpened = nullptr;
  EXPECT_TRUE(shown.StartsWith("Time elapsed: ")) << shown.CStr();
}

TEST(FilePanels, AskForANameInAFormat) {
  const TemporaryFolder folder;
  NativeDesktop desktop;
  // A value that is no index of a format, to show that without a list of formats the output is
  // left alone.
  uint32_t format = 9;
  UI::Native::SaveFileRequest request;
  request.folder = folder.path().c_str();
  request.fileName = "take";
  request.pattern = "*.png;*.gif";
  request.title = "Save";
  request.selectedFormatOut = &format;
  // The name has no extension, so it gets the first one of the pattern: take becomes take.png.
  desktop.desktop.press(Platform::kKeyReturn);
  EXPECT_STREQ(UI::Native::runSaveFileDialog(request).CStr(), (folder.path().string() + "/take.png").c_str());
  EXPECT_EQ(format, 9u);

  request.formats = {{"WAVE", "*.wav"}, {"AIFF", "*.aif"}};
  // Counted from zero, so this is AIFF; its pattern now supplies the extension in place of
  // request.pattern, and the index is written to format.
  request.selectedFormat = 1;
  desktop.desktop.press(Platform::kKeyReturn);
  EXPECT_STREQ(UI::Native::runSaveFileDialog(request).CStr(), (folder.path().string() + "/take.aif").c_str());
  EXPECT_EQ(format, 1u);

  desktop.desktop.press(Platform::kKeyEscape);
  EXPECT_TRUE(UI::Native::runSaveFileDialog(request).IsEmpty());
}

TEST(FilePanels, AnswerFoldersWithASeparator) {
  const TemporaryFolder folder;
  NativeDesktop desktop;
  desktop.desktop.press(Platform::kKeyReturn);
  EXPECT_STREQ(UI::Native::chooseFolder(folder.path().c_str(), "Anything", nullptr).CStr(),
               (folder.path().string() + "/").c_str());
}

TEST(FilePanels, BeginAtHomeWithoutAFolder) {
  NativeDesktop desktop;
  desktop.desktop.press(Platform::kKeyReturn);
  // The expected path is built from HOME, so the test needs that variable in its environment.
  EXPECT_EQ(UI::Native::chooseFolder("", "Anything", nullptr), String(std::getenv("HOME")) + "/");
}

}  // namespace
