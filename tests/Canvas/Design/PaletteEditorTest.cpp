/*
 * Drives the palette editor with simulated mouse and keyboard input and checks the outcome in list
 * rows, palette values, pixels, stored preferences and the clipboard. The fixture builds an
 * embedded editor with a known palette and a box in one of its colours, opens the tool and keeps
 * pointers to it and its list. The input helpers settle the desktop after sending events, so that
 * a check made afterwards sees the result. Calling start() again acts as a restart: stored
 * preferences survive it, pointers to the old windows don't.
 */
#include "Canvas/UI/Design/PaletteEditor.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "Canvas/UI/Core/DesignTools.h"
#include "Canvas/UI/Core/Palette.h"
#include "Canvas/UI/DefaultWidgets.h"
#include "Canvas/UI/Design/InstallDesignTools.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Canvas/UI/Widgets/Containers/Box.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Values/ScrubText.h"
#include "Platform/Folders.h"
#include "Platform/RunLoop.h"
#include "qBBase/Util/Clipboard.h"
#include "qBBase/Util/ConfigFile.h"
#include "tests/Canvas/Native/NativeDesktop.h"
#include "tests/Support/PrintString.h"

namespace UI {

namespace {

// The defaults are picked to tell cases apart: Lamp and Rim are identical, Glow has the same red
// with another alpha, and Wood is both a colour and an alpha.
class LampPalette : public Palette {
 public:
  // Virtual calls in a constructor don't reach derived classes, and the qualified name makes that
  // plain.
  LampPalette() { LampPalette::setDefaults(); }
  std::unique_ptr<Palette> clone() const override { return std::make_unique<LampPalette>(*this); }
  void setDefaults() override {
    SetColor("Lamp", 0xFFFF0000);
    SetColor("Rim", 0xFFFF0000);
    SetColor("Glow", 0x80FF0000);
    SetColor("Wood", 0xFF804020);
    SetAlpha("LampAlpha", 200);
    SetAlpha("Wood", 100);
    SetBool("Dim", true);
    SetInt("LampWidth", -5);
  }
};

constexpr const char* kEnable = "Palette/CustomPaletteEnable";

/// An editor with a lamp in the colour "Lamp", and the palette editor beside it, on a desktop with a mouse.
class PaletteEditorTest : public testing::Test {
 protected:
  PaletteEditorTest() {
    installDefaultWidgets();
    InstallDesignTools();
    start();
  }
  ~PaletteEditorTest() override {
    // This needs the canvas's preferences, so it comes before the editor goes. A palette saved by
    // one test would otherwise still be stored for the next.
    PaletteEditor::clearCustomPalette(editor->canvas.getConfigFile(), kEnable, "Palette");
    editor.reset();
    designTools() = {};
  }

  void start() {
    // Destroys the old editor first. Assigning alone would build the new one while the old one
    // still existed.
    editor.reset();
    editor = std::make_unique<EmbeddedEditor>();
    editor->canvas.setFont(0, FontDescription{.family = "Arial", .size = 11});
    editor->canvas.setPalette(std::make_unique<LampPalette>());
    // The box covers 100x50 from the frame's corner, and lamp() reads its pixel at 50,30.
    new Box(editor->frame, nullptr, "Lamp", false, Window::kNoSave, {}, Rect::fromSize(0, 0, 100, 50),
            "Lamp");
    editor->canvas.showPaletteEditor(editor->frame);
    // Looked up anew on each start, since the former pointers went with the former editor.
    tool = findTool("PaletteEditor");
    tool->getFrame()->getHostWindow()->setFrameRect(700, 100, 410, 400);
    list = dynamic_cast<ListBox*>(tool->findChild("Color ListBox"));
    settle();
  }

  Window* findTool(const char* name) const {
    for (Frame* const frame : editor->canvas.getFrames())
      for (Window* const window : frame->getWindows())
        if (window->GetName() == name) return window;
    // A missing window ends the test with its name as the message, so callers needn't check for
    // null.
    throw std::runtime_error(name);
  }

  // What the user does and sees

  void settle() { editor->desktop.settle(); }
  /// On the screen.
  static Point middleOf(const Window* window) {
    const Point origin = Native::PlatformSupport::viewOriginToScreen(window->getFrame());
    const Rect rect = window->getFrameRect();
    return {origin.x + rect.left + rect.width() / 2, origin.y + rect.top + rect.height() / 2};
  }
  void click(const Window* window) {
    const Point point = middleOf(window);
    editor->desktop.click(point.x, point.y);
    settle();
  }
  void click(const char* name) { click(tool->findChild(name)); }
  /// Replaces the text of a field.
  void type(const Window* field, const char* text) {
    const Point point = middleOf(field);
    editor->desktop.click(point.x, point.y);
    editor->desktop.type(text);
    // Return commits the text. The click before it gives the field the focus.
    editor->desktop.press(Platform::kKeyReturn);
    settle();
  }
  // The key must be listed at this moment, as the result of the search is dereferenced unchecked.
  // A search text can hide rows.
  void clickRow(const char* key) { click(list->getItem(*list->findItem(key))); }
  /// Windows hear of changes a quarter of a second later at most.
  uint32_t lamp() {
    // 0.3 s is longer than that quarter second, so the new colour has arrived before the picture
    // is taken.
    Platform::RunLoop::main().runFor(0.3);
    settle();
    return editor->desktop.pictureOf(editor->host).at(50, 30);
  }
  std::string selection() const {
    std::string keys;
    for (const ListBoxItem* const item : list->getSelectedItems())
      keys += (keys.empty() ? "" : " ") + std::string(item->getText().CStr());
    return keys;
  }
  // Presses on the button, drags and releases at the point, which is in screen coordinates.
  void grabFrom(const char* button, const Point& point) {
    const Point start = middleOf(tool->findChild(button));
    editor->desktop.drag(start.x, start.y, point.x, point.y);
    settle();
  }
  // One character for each button in the order Set, Grab, Reset: "--+" means that only Reset is
  // enabled.
  std::string enabledButtons() const {
    std::string text;
    for (const char* name : {"Color Set PushButton", "Color Grab PushButton", "Color Reset PushButton"})
      text += tool->findChild(name)->isEnabled() ? '+' : '-';
    return text;
  }

  std::unique_ptr<EmbeddedEditor> editor;
  // Both pointers lead into the editor and are valid until the next start().
  Window* tool = nullptr;
  ListBox* list = nullptr;
};

}  // namespace

TEST_F(PaletteEditorTest, SelectsIdenticalColorsAndSaysWhatCanBeDone) {
  EXPECT_EQ(list->getItemTexts(),
            (std::vector<String>{"Dim", "Glow", "Lamp", "LampAlpha", "LampWidth", "Rim", "Wood"}));
  EXPECT_EQ(enabledButtons(), "---");
  clickRow("Lamp");
  // Rim joins because it is 0xFFFF0000 too. Glow, 0x80FF0000, stays out as its alpha differs.
  EXPECT_EQ(selection(), "Lamp Rim");
  EXPECT_EQ(enabledButtons(), "+++");
  EXPECT_EQ(tool->findChild("Num Colors Label")->getTextProperty(), "2 colors selected");
  clickRow("LampWidth");
  // A number has no colour to set or grab, but it can be reset.
  EXPECT_EQ(enabledButtons(), "--+");
  EXPECT_EQ(tool->findChild("Num Colors Label")->getTextProperty(), "");

  // The search ignores case and finds the text anywhere in the name. Afterwards nothing can be
  // done until a row is clicked again, although LampWidth is still listed.
  type(tool->findChild("Search Edit"), "AMP");
  EXPECT_EQ(list->getItemTexts(), (std::vector<String>{"Lamp", "LampAlpha", "LampWidth"}));
  EXPECT_EQ(enabledButtons(), "---");
}

TEST_F(PaletteEditorTest, ColorsOfThePickerShowAtOnceAndCancelRestoresEachItsOwn) {
  EXPECT_EQ(lamp(), 0xFFFF0000);
  // Without this, Rim would be selected along with Lamp.
  click("Auto-Select Similar CheckBox");
  clickRow("Lamp");
  // With Command held, the click adds Wood to the selection instead of replacing it.
  editor->desktop.setModifiers(Platform::kCommand);
  clickRow("Wood");
  editor->desktop.setModifiers(0);
  EXPECT_EQ(selection(), "Lamp Wood");
  EXPECT_EQ(lamp(), 0xFFFF0000);
  click("Color Set PushButton");
  Window* const picker = findTool("ColorPicker");
  type(picker->findChild("Color Edit"), "00FF00");
  EXPECT_EQ(lamp(), 0xFF00FF00);
  EXPECT_EQ(editor->canvas.getPaletteColor("Wood"), 0xFF00FF00u);
  click(picker->findChild("Reject Button"));
  // Rejecting hides the picker but keeps its window, so the pointer serves for the rounds below.
  EXPECT_FALSE(picker->getFrame()->getHostWindow()->isVisible());
  EXPECT_EQ(lamp(), 0xFFFF0000);
  EXPECT_EQ(editor->canvas.getPaletteColor("Wood"), 0xFF804020u);

  // What was accepted stays when the same colours are edited once more.
  for (const auto& [color, button] : {std::pair{"00FF00", "Accept Button"}, {"0000FF", "Reject Button"}}) {
    click("Color Set PushButton");
    type(picker->findChild("Color Edit"), color);
    click(picker->findChild(button));
  }
  // The first round accepts 00FF00, the second rejects 0000FF. Cancelling therefore returns to the
  // green accepted last, not to the defaults 0xFFFF0000 and 0xFF804020.
  EXPECT_EQ(lamp(), 0xFF00FF00);
  EXPECT_EQ(editor->canvas.getPaletteColor("Wood"), 0xFF00FF00u);
}

TEST_F(PaletteEditorTest, TakesThePickerAlongWhenItCloses) {
  clickRow("Lamp");
  click("Color Set PushButton");
  // Taken before the close, because the host window is still asked for its visibility afterwards.
  const Native::HostWindow* const picker = findTool("ColorPicker")->getFrame()->getHostWindow();
  EXPECT_TRUE(picker->isVisible());
  tool->getFrame()->getHostWindow()->close();
  settle();
  EXPECT_FALSE(picker->isVisible());
  editor->canvas.showPaletteEditor(editor->frame);
  settle();
  EXPECT_TRUE(findTool("PaletteEditor")->getFrame()->getHostWindow()->isVisible());
}

TEST_F(PaletteEditorTest, RowsChangeNumbersAndSwitches) {
  const auto row = [&](const char* key) { return list->getItem(*list->findItem(key)); };
  const auto scrub = [&](const char* key, float value) {
    dynamic_cast<ScrubText&>(*row(key)->findChild("Scrub Text")).getParam()->SetValueAsEdit(value);
  };
  const Canvas& canvas = editor->canvas;
  // Halves round away from zero: 2.5 gives 3 and -2.5 gives -3, while 2.4 gives 2.
  for (const auto& [moved, stored] : {std::pair{2.5f, 3}, {-2.5f, -3}, {2.4f, 2}}) {
    scrub("LampWidth", moved);
    EXPECT_EQ(canvas.getPaletteInt("LampWidth"), stored);
  }
  scrub("LampAlpha", 254.5f);
  EXPECT_EQ(canvas.getPaletteAlpha("LampAlpha"), uint8_t{255});
  dynamic_cast<CheckBox&>(*row("Dim")->findChild("Checkbox")).toggle();
  EXPECT_EQ(canvas.getPaletteBool("Dim"), false);
  EXPECT_EQ(canvas.getPaletteAlpha("Wood"), uint8_t{100}) << "listed as a colour only";

  clickRow("LampWidth");
  click("Color Reset PushButton");
  EXPECT_EQ(canvas.getPaletteInt("LampWidth"), -5);
  // Reset touches the selected rows only, so the switch changed above stays off.
  EXPECT_EQ(canvas.getPaletteBool("Dim"), false);
}

TEST_F(PaletteEditorTest, TakesColorsFromTheWholeScreen) {
  new ColourWindow(editor->frame, Rect::fromSize(0, 0, 20, 20), 0x804020);
  settle();
  // A screen point that has to lie within the 20x20 window just created.
  const Point wood{230, 120};
  // Find works from a row without a colour, where Grab is disabled.
  clickRow("LampWidth");
  grabFrom("Color Find PushButton", wood);
  EXPECT_EQ(selection(), "Wood");
  EXPECT_EQ(enabledButtons(), "+++");
  clickRow("Lamp");
  grabFrom("Color Grab PushButton", wood);
  EXPECT_EQ(lamp(), 0xFF804020);
  // Rim was selected with Lamp, so both take the grabbed colour, with full alpha.
  EXPECT_EQ(editor->canvas.getPaletteColor("Rim"), 0xFF804020u);
  // The mouse must be free again once the drag has ended.
  EXPECT_EQ(tool->getFrame()->getCapture(), nullptr);
  click("Color Reset PushButton");
  EXPECT_EQ(lamp(), 0xFFFF0000);
}

TEST_F(PaletteEditorTest, ASavedPaletteIsThereAtTheNextStart) {
  editor->canvas.setPaletteColor("Lamp", 0x8000FF00);
  editor->canvas.setPaletteColor("Wood", 0xFF0000FF);
  // Zero, false and a negative number must come back as stored values, not be taken for missing
  // ones.
  editor->canvas.setPaletteAlpha("LampAlpha", 0);
  editor->canvas.setPaletteBool("Dim", false);
  editor->canvas.setPaletteInt("LampWidth", -7);
  click("Save PushButton");
  Util::ConfigFile& store = *editor->canvas.getConfigFile();
  // The alpha follows the dot in hex, here 80. An opaque colour such as Wood is written without
  // it.
  EXPECT_EQ(store.GetString("Palette/Color.Lamp", ""), "#00FF00.80");
  EXPECT_EQ(store.GetString("Palette/Color.Wood", ""), "#0000FF");
  store.SetString("Palette/Color.Rim", "F00F");

  start();
  // A new start shows the defaults until Load is clicked.
  EXPECT_EQ(lamp(), 0xFFFF0000);
  click("Load PushButton");
  // Bound after start(), which replaces the canvas.
  const Canvas& canvas = editor->canvas;
  EXPECT_EQ(canvas.getPaletteColor("Lamp"), 0x8000FF00u);
  EXPECT_EQ(canvas.getPaletteColor("Rim"), 0xFFFF0000u) << "what can't be read changes nothing";
  EXPECT_EQ(canvas.getPaletteAlpha("LampAlpha"), uint8_t{0});
  EXPECT_EQ(canvas.getPaletteBool("Dim"), false);
  EXPECT_EQ(canvas.getPaletteInt("LampWidth"), -7);

  click("Reset PushButton");
  EXPECT_EQ(canvas.getPaletteInt("LampWidth"), -5);
  EXPECT_EQ(lamp(), 0xFFFF0000);
  // Reset also drops the stored palette, so there is nothing left to load.
  EXPECT_FALSE(PaletteEditor::loadCustomPalette(&editor->canvas, editor->canvas.getConfigFile()));
}

TEST_F(PaletteEditorTest, AFailedSaveSaysSoAndLeavesTheOldFile) {
  click("Save PushButton");
  const std::string file = Platform::folderPath(Platform::Folder::kConfiguration) +
                           editor->canvas.getConfigFile()->GetDomain().CStr() + ".preferences";
  const auto content = [&] {
    std::ifstream stream(file);
    return std::string(std::istreambuf_iterator<char>(stream), {});
  };
  const std::string before = content();
  // An unreadable file gives an empty string, and comparing two of those would prove nothing.
  ASSERT_NE(before.find("Color.Lamp"), std::string::npos);
  editor->canvas.setPaletteInt("LampWidth", 1234);
  // A directory under this name makes the next save fail.
  std::filesystem::create_directory(file + ".new");

  const Point save = middleOf(tool->findChild("Save PushButton"));
  const size_t windows = editor->desktop.windowsOnScreen().size();
  size_t windowsWhileAsked = 0;
  // The fixture's click() would settle at once, but the count and the Return must come while the
  // message is open. The Return then dismisses it.
  editor->desktop.click(save.x, save.y);
  editor->desktop.then([&] { windowsWhileAsked = editor->desktop.windowsOnScreen().size(); });
  editor->desktop.press(Platform::kKeyReturn);
  settle();
  EXPECT_EQ(windowsWhileAsked, windows + 1);
  EXPECT_EQ(content(), before);
  std::filesystem::remove(file + ".new");
}

TEST_F(PaletteEditorTest, CopiesThePaletteAsCode) {
  // An empty palette, so that just the three entries below are in the text.
  editor->canvas.setPalette(std::make_unique<Palette>());
  // Alpha 0x80 comes out as 128, after red, green and blue in hex. The percent sign in the name
  // must not act as a format.
  editor->canvas.setPaletteColor("A%1\"", 0x80FF0A00);
  editor->canvas.setPaletteAlpha("B", 7);
  editor->canvas.setPaletteInt("C", -5);
  const auto rightClick = [&] {
    const Point save = middleOf(tool->findChild("Save PushButton"));
    editor->desktop.click(save.x, save.y, Platform::MouseButton::Right);
    settle();
  };
  // A known text shows that a right click without modifiers copies nothing.
  Util::Clipboard::SetData(nullptr, {}, {}, "before");
  rightClick();
  EXPECT_EQ(Util::Clipboard::GetText(nullptr, 9999), "before");
  editor->desktop.setModifiers(Platform::kControl | Platform::kShift | Platform::kOption);
  rightClick();
  EXPECT_EQ(Util::Clipboard::GetText(nullptr, 9999),
            "\t//- -------------------------------------------------------------------------;\n"
            "\t//\tBegin pasted code from palette editor\n"
            "\t//- -------------------------------------------------------------------------;\n"
            "\t// Colors\n\tSetColor( \"A%1\"\", MakePixel(0xFF,0x0A,0x00,128) );\n\t\n"
            "\t// Alphas\n\tSetAlpha( \"B\", 7 );\n\t\n"
            "\t// Bools\n\t\n"
            "\t// Ints\n\tSetInt( \"C\", -5 );\n\t\n"
            "\t//- -------------------------------------------------------------------------;\n"
            "\t//\tEnd pasted code from palette editor\n"
            "\t//- -------------------------------------------------------------------------;\n");
}

}  // namespace UI
