#include "Canvas/UI/Core/Canvas.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Basics/Translator.h"
#include "Canvas/UI/Core/DesignTools.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Fonts/FontDescription.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Properties/StyleSheet.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/MakerDomain.h"
#include "qBBase/Util/ResourceManager.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

using UI::Canvas;
using UI::Window;

Canvas::Options withWidthCache() {
  return {.useStringWidthCache = true, .stringCacheFolder = {}};
}

TEST(CanvasTest, ThePlatformsTextSystemNeedsNoWidthCache) {
  Util::ConfigFile preferences(Util::kMakerDomain);
  EXPECT_EQ(Canvas("Main", 1, 0, "", "", {}).getStringWidthCache(), nullptr);
  EXPECT_NE(Canvas("Main", 1, 0, "", "", withWidthCache()).getStringWidthCache(), nullptr);
  preferences.SetBool("ForceSystemFontRenderer", true);
  EXPECT_EQ(Canvas("Main", 1, 0, "", "", withWidthCache()).getStringWidthCache(), nullptr);
  preferences.Remove("ForceSystemFontRenderer");
}

TEST(CanvasTest, OnlyAFolderOfItsOwnOverridesResources) {
  Util::ConfigFile preferences(Util::kMakerDomain);
  ResourceManager& resources = ResourceManager::Instance();
  resources.SetOverrideFolder(String("/product/"));
  preferences.SetString("ResourceOverridePath.Other", "/other");
  preferences.SetString("ResourceOverridePath.Empty", "");
  Canvas("Main", 1, 0, "", "", {});
  Canvas("Empty", 1, 0, "", "", {});
  EXPECT_EQ(resources.GetOverrideFolder(), checked_value<String>("/product/"));
  Canvas("Other", 1, 0, "", "", {});
  EXPECT_EQ(resources.GetOverrideFolder(), checked_value<String>("/other/"));
  resources.SetOverrideFolder({});
}

TEST(CanvasTest, ReadsItsStyleSheet) {
  const TemporaryFolder folder;
  folder.write("UI/StyleSheet.json", R"({"Classes":[{"ClassName":"Window","Properties":[
      {"PropertyName":"ToolTip","PropertyType":"String","Value":"styled"}]}]})");
  ResourceManager::Instance().SetOverrideFolder(String((folder.path().string() + "/").c_str()));
  TestCanvas ui;
  ResourceManager::Instance().SetOverrideFolder({});
  Window* const window = new Window(&ui.frame, nullptr, "Window");
  EXPECT_EQ(window->getToolTipText(), "styled");
  EXPECT_TRUE(ui.canvas.getPropertyTypes().IsRegistered("Checked Color"));
  EXPECT_FALSE(ui.canvas.getPropertyTypes().IsRegistered("FilePaths"));
}

TEST(CanvasTest, FindsFontsById) {
  Canvas canvas("Main", 1, 0, "", "", {});
  EXPECT_EQ(canvas.getFont(), nullptr);
  canvas.setFont(5, UI::FontDescription{.family = "Arial", .size = 11});
  EXPECT_EQ(canvas.getFont(7u), nullptr);
  canvas.setFont(0, UI::FontDescription{.family = "Arial", .size = 12});
  EXPECT_EQ(canvas.getFont(7u), canvas.getFont(0u));
  EXPECT_EQ(canvas.getFont({}), canvas.getFont(0u));
  EXPECT_EQ(canvas.getFont(7u, true), nullptr);
  EXPECT_NE(canvas.getFont(5u), canvas.getFont(0u));
}

TEST(CanvasTest, MakesStandInFontsWhenTheyAreNeeded) {
  Canvas canvas("Main", 1, 0, "", "", {});
  const int before = UI::Font::fontCount;
  EXPECT_EQ(canvas.getFallbackFont(3u), nullptr);
  UI::Font* const second = canvas.getFallbackFont(1u);
  ASSERT_NE(second, nullptr);
  EXPECT_EQ(canvas.getFallbackFont(1u), second);
  UI::Font* const first = canvas.getFallbackFont(0u);
  EXPECT_EQ(canvas.getFallbackFont(3u), first);
  EXPECT_EQ(UI::Font::fontCount - before, 2);
}

TEST(CanvasTest, KeepsTheFirstValueOfAKey) {
  Canvas canvas("Main", 1, 0, "", "", {});
  EXPECT_TRUE(canvas.valueForKey("dsp").empty());
  canvas.setValueForKey("dsp", 1);
  canvas.setValueForKey("dsp", 2);
  EXPECT_EQ(boost::any_cast<int>(canvas.valueForKey("dsp")), 1);
  EXPECT_EQ(canvas.allKeys(), std::set<String>{"dsp"});
  canvas.removeValueForKey("dsp");
  canvas.setValueForKey("dsp", 3);
  EXPECT_EQ(boost::any_cast<int>(canvas.valueForKey("dsp")), 3);
}

TEST(CanvasTest, TranslatorComesIntoBeing) {
  Canvas canvas("Main", 1, 0, "", "", {});
  const auto translator = canvas.getTranslator();
  ASSERT_NE(translator, nullptr);
  EXPECT_EQ(canvas.getTranslator(), translator);
}

TEST(CanvasTest, KnowsTheDialogOfAWindow) {
  TestCanvas ui;
  Window* const dialog = new Window(&ui.frame, nullptr, "Dialog");
  Window* const button = new Window(&ui.frame, dialog, "Button");
  Window* const other = new Window(&ui.frame, nullptr, "Other");
  ui.canvas.setModalDialog(dialog, true);
  ui.canvas.setModalDialog(dialog, true);
  ui.canvas.setModalDialog(other, false);
  EXPECT_EQ(ui.canvas.getModalDialogs(), std::list<Window*>{dialog});

  Window* found = nullptr;
  EXPECT_TRUE(ui.canvas.findModalDialogOf(button, found));
  EXPECT_EQ(found, dialog);
  EXPECT_FALSE(ui.canvas.findModalDialogOf(other, found));

  ui.canvas.pushDrawingWindow(button);
  ui.canvas.popDrawingWindow(other);
  EXPECT_EQ(ui.canvas.getDialogOfDrawingWindow(), dialog);
  // An open dialog that is destroyed leaves nothing behind.
  delete dialog;
  EXPECT_EQ(ui.canvas.getDialogOfDrawingWindow(), nullptr);
  EXPECT_TRUE(ui.canvas.getModalDialogs().empty());
}

TEST(CanvasTest, BlocksTheInputOfOtherFrames) {
  TestCanvas ui;
  auto second = std::make_unique<TestHostWindow>(&ui.canvas, "Second", nullptr, nullptr);
  second->create(nullptr, nullptr, "", UI::Rect::fromSize(0, 0, 10, 10), false, false, {}, false);
  TestHostWindow hidden(&ui.canvas, "Not open", nullptr, nullptr);
  {
    const Canvas::FrameInputBlocker outer(ui.canvas, &ui.frame);
    {
      const Canvas::FrameInputBlocker inner(ui.canvas, nullptr);
      EXPECT_EQ(second->getFrame()->getInputBlockCount(), 2u);
      EXPECT_EQ(ui.frame.getInputBlockCount(), 1u);
      EXPECT_EQ(hidden.getFrame()->getInputBlockCount(), 0u);
    }
    EXPECT_EQ(second->getFrame()->getInputBlockCount(), 1u);
    EXPECT_EQ(ui.frame.getInputBlockCount(), 0u);
    second.reset();
  }
}

/// Does something when its timer fires.
class TimedWindow : public Window {
 public:
  TimedWindow(UI::Frame* frame, std::function<void()> action)
      : Window(frame, nullptr, "Timed"), m_action(std::move(action)) {
    frame->addTimer(this, 10, false);
  }
  void timerFired(unsigned) override { m_action(); }

 private:
  std::function<void()> m_action;
};

TEST(CanvasTest, ATickMayCloseOtherWindowsAndTheWholeEditor) {
  auto ui = std::make_unique<TestCanvas>();
  auto second = std::make_unique<TestHostWindow>(&ui->canvas, "Second", nullptr, nullptr);
  new TimedWindow(&ui->frame, [&] { second.reset(); });
  new TimedWindow(second->getFrame(), [] { ADD_FAILURE() << "its Frame is gone"; });
  ui->advance(10);
  EXPECT_EQ(ui->canvas.getFrames().size(), 1u);

  new TimedWindow(&ui->frame, [&] { ui.reset(); });
  TestClock::advance(10);
  Canvas& canvas = ui->canvas;
  canvas.tick();
  EXPECT_EQ(ui, nullptr);
}

// Design tools ------------------------------------------------------------------------------------------

/// Puts palette editors that are plain windows in the place of the design tools.
class DesignToolsTest : public testing::Test {
 protected:
  DesignToolsTest() {
    UI::designTools().createPaletteEditor = [](UI::Frame* frame) {
      return new Window(frame, nullptr, "Palette Editor");
    };
  }
  ~DesignToolsTest() override { UI::designTools() = {}; }
};

TEST_F(DesignToolsTest, PaletteEditorOpensOnce) {
  TestCanvas ui;
  for (int times = 0; times < 2; ++times) {
    ui.canvas.showPaletteEditor(&ui.frame);
    ASSERT_EQ(TestHostWindow::all().size(), 2u);
    TestHostWindow* const window = TestHostWindow::all().back();
    EXPECT_TRUE(window->isVisible());
    EXPECT_EQ(window->frameRectangle(), UI::Rect::fromSize(100, 100, 410, 400));
    EXPECT_TRUE(window->givenStyle().utility);
    ASSERT_NE(window->getFrame()->getMainWindow(), nullptr);
    window->hide();
  }
  // The user closes it; the next one is made anew.
  TestHostWindow::all().back()->close();
  ui.canvas.showPaletteEditor(&ui.frame);
  EXPECT_EQ(TestHostWindow::all().size(), 2u);
  EXPECT_TRUE(TestHostWindow::all().back()->isVisible());
}

}  // namespace
