#include "Canvas/UI/Core/Screenshot.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/PNGCodec.h"
#include "Platform/Desktop/Pasteboard.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/MakerDomain.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

/// Answers as a test says and remembers what it was asked.
struct Answers {
  String path;
  bool overwrite = false;
  std::function<void()> whileAsked = [] {};
  UI::ScreenshotDialogs::SavePanel panel;
  String question;
  String error;

  UI::ScreenshotDialogs dialogs() {
    return {.choosePath =
                [this](const UI::ScreenshotDialogs::SavePanel& asked) {
                  panel = asked;
                  whileAsked();
                  return path;
                },
            .ask =
                [this](const String&, const String& asked) {
                  question = asked;
                  return overwrite;
                },
            .showError = [this](const String&, const String& message) { error = message; }};
  }
};

class ScreenshotTest : public testing::Test {
 protected:
  void save(const UI::Rect& rect) { UI::saveScreenshot(ui.frame, rect, answers.dialogs()); }

  static std::string readSize(const std::string& path) {
    UI::PNG::Bitmap bitmap(0, 0);
    if (UI::PNG::readFile(path.c_str(), bitmap, false) != UI::PNG::Result::kDone) return "no picture";
    return std::to_string(bitmap.width()) + " x " + std::to_string(bitmap.height());
  }
  static String preference(const char* key) {
    return Util::ConfigFile(Util::kMakerDomain).GetString(key, "none");
  }

  const TemporaryFolder folder;
  TestCanvas ui{{40, 30}, 2.0f};
  Answers answers;
};

TEST_F(ScreenshotTest, GrabsDevicePixels) {
  EXPECT_FALSE(UI::grabFrameBits(ui.frame, {0, 9, 0, 9})) << "nothing was painted yet";
  ui.frame.setBackgroundColor(0x123456u);
  ui.paint();
  const std::shared_ptr<UI::DIBits> bits = UI::grabFrameBits(ui.frame, {30, 60, -5, 9});
  ASSERT_TRUE(bits);
  EXPECT_EQ(bits->getRect(), UI::Rect::fromSize(0, 0, 20, 20));
  EXPECT_EQ(bits->getScale(), 2.0f);
  EXPECT_EQ(bits->getPixels()[5], 0xFF123456u);
  EXPECT_FALSE(UI::grabFrameBits(ui.frame, {5, 4, 0, 9}));
  EXPECT_LE(UI::grabFrameBits(ui.frame, {100, 110, 0, 9})->getWidth(), 0);
}

TEST_F(ScreenshotTest, SavesUnderTheChosenName) {
  ui.paint();
  answers.path = (folder / "a.jpg").c_str();
  save({0, 9, 0, 4});
  EXPECT_EQ(readSize(folder / "a.jpg.png"), "20 x 10");
  EXPECT_EQ(preference("LastScreenShotFilename"), "a.jpg.png");
  EXPECT_EQ(preference("LastScreenShotFolder"), (folder.path().string() + "/").c_str());

  answers.path = (folder / "b.PNG").c_str();
  save({0, 19, 0, 4});
  EXPECT_EQ(readSize(folder / "b.PNG"), "40 x 10");
  EXPECT_EQ(answers.panel.fileName, "a.jpg.png");
  EXPECT_EQ(answers.panel.folder, (folder.path().string() + "/").c_str());
  EXPECT_TRUE(answers.question.IsEmpty());

  save({0, 4, 0, 4});
  EXPECT_EQ(answers.question, "The file b.PNG already exists, are you sure you want to overwrite it?");
  EXPECT_EQ(readSize(folder / "b.PNG"), "40 x 10");
  answers.overwrite = true;
  save({0, 4, 0, 4});
  EXPECT_EQ(readSize(folder / "b.PNG"), "10 x 10");
  EXPECT_TRUE(answers.error.IsEmpty());
}

TEST_F(ScreenshotTest, CancellingChangesNothing) {
  ui.paint();
  const String before = preference("LastScreenShotFilename");
  save({0, 9, 0, 4});
  EXPECT_EQ(preference("LastScreenShotFilename"), before);
}

TEST_F(ScreenshotTest, ReportsAFileThatCanNotBeWritten) {
  ui.paint();
  answers.path = (folder / "missing/a.png").c_str();
  save({0, 9, 0, 4});
  EXPECT_THAT(answers.error.CStr(), testing::HasSubstr("missing/a.png"));
}

TEST_F(ScreenshotTest, TheFrameMayEndWhileTheUserIsAsked) {
  ui.paint();
  answers.path = (folder / "a.png").c_str();
  answers.whileAsked = [this] { ui.hostWindow.setFrame(nullptr); };
  save({0, 9, 0, 4});
  EXPECT_EQ(readSize(folder / "a.png"), "no picture");
}

TEST_F(ScreenshotTest, CopiesAFreshPictureToTheClipboard) {
  ui.frame.setBackgroundColor(0xAA0000u);
  ui.paint();
  ui.frame.setBackgroundColor(0x0000BBu);
  UI::renderFrameToBits(ui.frame, {0, 9, 0, 4});
  const auto file = Platform::Pasteboard::general().read(Platform::Pasteboard::kPicture);
  ASSERT_TRUE(file);
  UI::PNG::Bitmap bitmap(0, 0);
  ASSERT_EQ(UI::PNG::readMemory(file->data(), static_cast<uint32_t>(file->size()), bitmap),
            UI::PNG::Result::kDone);
  EXPECT_EQ(bitmap.width(), 20u);
  EXPECT_EQ(bitmap.plane(UI::PNG::kBlue)[0], 0xBB);
  EXPECT_FALSE(ui.frame.isRuntimeDesignPrevented());
}

TEST_F(ScreenshotTest, ReadsPixelsOfTheScreen) {
  ui.screen.createHostWindow({100, 50, 20, 10});
  ui.screen.settle();
  const auto screen = ui.screen.pictureOfScreen();
  ASSERT_NE(screen.at(100, 50), screen.at(99, 50));
  // Around two corners of the window.
  for (const UI::Point& point : {UI::Point{100, 50}, {99, 50}, {100, 49}, {119, 59}, {120, 59}, {119, 60}}) {
    EXPECT_EQ(UI::grabScreenPixels(point), screen.at(point.x, point.y)) << point.x << ", " << point.y;
  }
  EXPECT_EQ(UI::grabScreenPixels({-1, 50}), 0xFF000000u);
  EXPECT_EQ(UI::grabScreenPixels({{100, 50}, {99, 49}, {101, 51}, {99, 51}}),
            (std::vector{screen.at(100, 50), screen.at(99, 49), screen.at(101, 51), screen.at(99, 51)}));
}

}  // namespace
