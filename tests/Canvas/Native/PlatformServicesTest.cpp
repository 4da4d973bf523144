#include <gtest/gtest.h>
#include <signal.h>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/ApplicationMainWindow.h"
#include "Canvas/UI/Native/QBApplicationDelegate.h"
#include "Platform/Desktop/DesktopView.h"
#include "Platform/Desktop/DesktopWindow.h"
#include "Platform/RunLoop.h"
#include "tests/Canvas/Native/NativeDesktop.h"

using UI::Rect;
namespace PlatformSupport = UI::Native::PlatformSupport;

namespace {

TEST(PlatformServices, WaitForAKey) {
  EmbeddedEditor editor;
  editor.desktop.click(230, 120);
  editor.desktop.settle();
  editor.frame->takeLog();
  bool control = true, shift = false, option = true, command = false;
  uint32_t key = 0;
  const auto wait = [&] {
    return PlatformSupport::waitForKeyEvent(editor.frame, 0, control, shift, option, command, key, 0,
                                            nullptr);
  };
  editor.desktop.setModifiers(Platform::kShift | Platform::kCommand);
  editor.desktop.press(0xE000);  // no key that the user interface knows
  editor.desktop.press(Platform::kKeyUp);
  EXPECT_TRUE(wait());
  EXPECT_EQ(key, uint32_t(UI::kKeyUp));
  EXPECT_TRUE(shift && command && !control && !option);

  // The press waits, and acts afterwards.
  editor.desktop.setModifiers(0);
  editor.desktop.pause(1000);
  editor.desktop.click(230, 120);
  EXPECT_FALSE(wait());
  EXPECT_EQ(editor.frame->takeLog(), "");
  editor.desktop.settle();
  EXPECT_EQ(editor.frame->takeLog(), "0 10,10 0; 1 10,10 0");

  editor.desktop.destroyHostWindow(editor.host);
  EXPECT_FALSE(wait());
}

TEST(PlatformServices, KnowWhereThingsAre) {
  EmbeddedEditor editor;
  editor.desktop.moveMouse(225, 116);
  editor.desktop.settle();
  void* const view = editor.hostWindow->getNativeView();
  EXPECT_EQ(PlatformSupport::getMouseLocationInView(editor.frame), (UI::Point{5, 6}));
  EXPECT_EQ(PlatformSupport::convertRectToScreen(view), Rect::fromSize(220, 110, 100, 50));
  EXPECT_EQ(PlatformSupport::getWindowUnderScreenPoint({220, 110}), view);
  EXPECT_EQ(PlatformSupport::getWindowUnderScreenPoint({319, 159}), view);
  EXPECT_EQ(PlatformSupport::getWindowUnderScreenPoint({219, 110}), nullptr);
  EXPECT_EQ(PlatformSupport::getWindowUnderScreenPoint({320, 159}), nullptr);

  editor.desktop.createHostWindow({0, 0, 500, 500});
  EXPECT_EQ(PlatformSupport::getWindowUnderScreenPoint({220, 110}), nullptr) << "another program covers it";
}

TEST(PlatformServices, NeverMakeAWindowInvisible) {
  NativeDesktop desktop;
  const std::unique_ptr<UI::Native::HostWindow> window(
      PlatformSupport::createHostWindow(&desktop.canvas, "Own", nullptr, nullptr));
  window->create(nullptr, nullptr, "", Rect::fromSize(0, 0, 100, 100), false, true, {}, false);
  void* const view = window->getNativeView();
  for (const auto& [alpha, expected] :
       {std::pair(0, 0.2f), {50, 0.2f}, {51, 0.2f}, {102, 0.4f}, {255, 1.0f}}) {
    UI::Native::setWindowOpacity(view, static_cast<uint8_t>(alpha));
    EXPECT_FLOAT_EQ(static_cast<Platform::DesktopView*>(view)->window()->alpha(), expected);
  }
}

TEST(ApplicationDelegate, KeepsDocumentsForTheMainWindow) {
  NativeDesktop desktop;
  QBApplicationDelegate delegate;
  delegate.openFiles({"/a"});
  delegate.openFiles({"/b"});
  desktop.desktop.settle();
  EXPECT_EQ(delegate.pendingOpenedPaths().size(), 2u);

  std::unique_ptr<UI::Native::HostWindow> host(
      PlatformSupport::createHostWindow(&desktop.canvas, "Main", nullptr, nullptr));
  auto* const window = new UI::ApplicationMainWindow(Object("Test"), host.get());
  std::vector<size_t> counts;
  window->PathsOpened.connect([&](const std::vector<String>& paths) { counts.push_back(paths.size()); });
  delegate.setApplicationMainWindow(window);
  delegate.dealWithPendingOpenedFiles();
  delegate.dealWithPendingOpenedFiles();
  delegate.openFiles({"/c"});
  EXPECT_EQ(counts, (std::vector<size_t>{2, 1}));
}

/// The system's wish to end the program is put to those who may object.
TEST(ApplicationDelegate, EndsOnRequest) {
  UI::Native::installPlatformSupport();
  NativeDesktop desktop;
  Application application("Test", "Test", {});
  int requests = 0;
  application.QuitRequested.connect([&] {
    if (++requests == 1) application.vetoQuit();
  });
  const auto again =
      Platform::RunLoop::main().addTimer(std::chrono::milliseconds(20), [] { raise(SIGTERM); });
  EXPECT_EQ(application.run(), 0);
  Platform::RunLoop::main().removeTimer(again);
  EXPECT_EQ(requests, 2);
}

}  // namespace
