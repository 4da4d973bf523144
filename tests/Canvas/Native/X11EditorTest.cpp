#include <gtest/gtest.h>
#include <time.h>

#include <algorithm>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Native/MessageBox.h"
#include "Canvas/UI/Native/PopupMenu.h"
#include "Platform/Desktop/DesktopView.h"
#include "Platform/Desktop/Pasteboard.h"
#include "Platform/RunLoop.h"
#include "tests/Canvas/Design/InstalledTools.h"
#include "tests/Canvas/Native/NativeDesktop.h"
#include "tests/Platform/X11DragSource.h"
#include "tests/Platform/X11Server.h"

using UI::Rect;
using UI::Native::PopupMenu;
namespace PlatformSupport = UI::Native::PlatformSupport;

namespace {

enum KeyCode {
  kKeyCodeA = 38,
  kKeyCodeV = 55,
  kKeyCodeSpace = 65,
  kKeyCodeControl = 37,
  kKeyCodeReturn = 36,
  kKeyCodeCapsLock = 66
};

/// An editor at the upper left corner of a window that belongs to another process.
class X11Editor : public testing::Test {
 protected:
  X11Server server;
  std::unique_ptr<X11Host> host = std::make_unique<X11Host>(server);
  UI::Canvas canvas{"Test", 1, 0, String(), "UI/Layout", UI::Canvas::Options{}};
  std::unique_ptr<UI::Native::HostWindow> hostWindow;
  RecordingFrame* frame = nullptr;
  ColourWindow* widget = nullptr;

  void SetUp() override {
    Platform::DisplayBackend::install(nullptr);
    PlatformSupport::setInstance(std::make_unique<UI::Native::PlatformSupportFactoryCocoa>());
    open(200, 150);
  }
  void open(int width, int height) {
    frame = new RecordingFrame(&canvas);
    hostWindow.reset(PlatformSupport::createHostWindow(&canvas, "Editor", frame, nullptr));
    frame->setViewRect(Rect::fromSize(0, 0, width, height));
    hostWindow->create(nullptr, host->container(), "Title", Rect::fromSize(0, 0, width, height), false, true,
                       UI::HostWindowStyle(), false);
    ASSERT_TRUE(hostWindow->getNativeView());
    widget = new ColourWindow(frame, Rect::fromSize(10, 20, 50, 30), 0x3060C0);
    frame->setDrawingEnabled(true);
    EXPECT_TRUE(X11Server::until([&] { return showsBitmap(); }));
  }
  uint32_t viewNumber() {
    return static_cast<Platform::DesktopView*>(hostWindow->getNativeView())->nativeId();
  }
  /// As far as the host's container, of 300 by 200, lets it be seen.
  bool showsBitmap() {
    const auto bitmap = static_cast<UI::MemoryDrawContext*>(frame->getDrawContext())->getBitmap();
    if (!bitmap) return false;
    const int width = std::min(bitmap->getWidth(), 300);
    const int height = std::min(bitmap->getHeight(), 200);
    const std::vector<uint32_t> shown = server.picture(viewNumber(), width, height);
    for (int y = 0; y < height && !shown.empty(); ++y) {
      for (int x = 0; x < width; ++x) {
        const uint32_t painted = bitmap->getPixels()[y * bitmap->getStride() + x];
        if ((painted ^ shown[size_t(y) * width + x]) & 0xFFFFFF) return false;
      }
    }
    return !shown.empty();
  }
  void click(int x, int y, int button = 1) { server.click(X11Host::kLeft + x, X11Host::kTop + y, button); }
  void runLater(std::function<void()> work) {
    Platform::RunLoop::main().runAfter(std::chrono::milliseconds(100), std::move(work));
  }
};

class X11DesignedEditor : private InstalledTools, public X11Editor {};

// Caps Lock is pressed while the host has the keyboard, and the tools leave it there.
TEST_F(X11DesignedEditor, CanBeChangedWhileCapsLockIsOn) {
  hostWindow->setTimerInterval(33);
  server.setFocus(host->window());
  X11Server::settle();

  server.key(kKeyCodeCapsLock);
  EXPECT_TRUE(X11Server::until([&] { return frame->isDesignActive(); }));
  X11Server::settle();
  EXPECT_EQ(server.focus(), host->window());
  server.move(X11Host::kLeft + 30, X11Host::kTop + 35);
  server.press();
  server.move(X11Host::kLeft + 50, X11Host::kTop + 40);
  server.release();
  EXPECT_TRUE(X11Server::until([&] { return widget->getRect() == Rect::fromSize(30, 25, 50, 30); }));

  server.key(kKeyCodeCapsLock);
  EXPECT_TRUE(X11Server::until([&] { return !frame->isDesignActive(); }));
}

TEST_F(X11Editor, ShowsWhatTheFramePaintsAndThenRests) {
  widget->colour = 0xC06030;
  widget->invalidate();
  EXPECT_TRUE(X11Server::until([&] { return showsBitmap() && widget->paints > 1; }));

  hostWindow->setTimerInterval(33);
  X11Server::settle();
  widget->paints = 0;
  const clock_t before = clock();
  Platform::RunLoop::main().runFor(1);
  EXPECT_LT(double(clock() - before) / CLOCKS_PER_SEC, 0.02);
  EXPECT_EQ(widget->paints, 0u);
}

TEST_F(X11Editor, HearsTheMouse) {
  click(15, 25);
  click(15, 25);
  click(15, 25, 3);
  click(15, 25, 4);
  click(15, 25, 5);
  X11Server::settle();
  EXPECT_EQ(
      frame->takeLog(),
      "0 15,25 0; 1 15,25 0; 2 15,25 0; 1 15,25 0; 3 15,25 4; 4 15,25 4; 7 15,25 0 120; 7 15,25 0 -120");
}

TEST_F(X11Editor, LeavesTheHostTheKeysThatNobodyWants) {
  std::string keys;
  widget->onKey = [&](unsigned key, unsigned, bool isPress) {
    if (isPress) keys += std::to_string(key) + " ";
    return key == 'A';
  };
  click(15, 25);
  X11Server::settle();
  frame->setFocus(widget);
  ASSERT_EQ(frame->getFocus(), widget);
  server.key(kKeyCodeA);
  server.key(kKeyCodeSpace);
  X11Server::settle();
  EXPECT_EQ(keys, "65 32 ");
  EXPECT_EQ(host->takeKeys(), (std::vector<int>{kKeyCodeSpace, -kKeyCodeSpace}));
}

TEST_F(X11Editor, TypesAndPastesText) {
  Platform::Pasteboard::general().setText("42");
  String text = "1";
  click(15, 25);
  X11Server::settle();
  runLater([&] {
    server.keyDown(kKeyCodeControl);
    server.key(kKeyCodeV);
    server.keyUp(kKeyCodeControl);
    server.key(kKeyCodeA);
    server.key(kKeyCodeReturn);
  });
  EXPECT_TRUE(PlatformSupport::runInlineTextEditor(frame, {100, 75}, text, {}, {}, false, 1));
  EXPECT_STREQ(text.CStr(), "42a");
}

TEST_F(X11Editor, TakesDroppedFiles) {
  hostWindow->acceptFileDrops();
  std::vector<String> dropped;
  hostWindow->filesDropped.connect([&](const std::vector<String>& paths) { dropped = paths; });
  X11Server::settle();
  X11DragSource source(server, "file:///tmp/two%20words.wav\r\nfile:///tmp/b.wav\r\n");
  EXPECT_TRUE(source.moveOver(host->window(), X11Host::kLeft + 20, X11Host::kTop + 20));
  EXPECT_TRUE(source.drop());
  ASSERT_EQ(dropped.size(), 2u);
  EXPECT_STREQ(dropped[0].CStr(), "/tmp/two words.wav");
}

/// Whatever waits for the user ends with the editor or with the host's window, and the next editor works.
TEST_F(X11Editor, ClosesWhileSomethingIsOpen) {
  const auto openMenu = [&] {
    const std::unique_ptr<PopupMenu> menu(PlatformSupport::createPopupMenu());
    menu->addItem(false, "Item", false, 0, 0, nullptr, {}, {});
    EXPECT_FALSE(menu->popUp(hostWindow->getNativeView(), {150, 150}));
  };
  const auto openField = [&] {
    String text;
    EXPECT_FALSE(PlatformSupport::runInlineTextEditor(frame, {100, 75}, text, {}, {}, false, 0));
  };
  const auto openQuestion = [&] { EXPECT_FALSE(UI::Native::askQuestion("", "Sure?", false, 3)); };
  for (const std::function<void()>& open : {std::function<void()>(openMenu), std::function<void()>(openField),
                                            std::function<void()>(openQuestion)}) {
    for (const bool hostGoesFirst : {false, true}) {
      click(15, 25);
      X11Server::settle();
      runLater([&] {
        if (hostGoesFirst)
          host.reset();
        else
          hostWindow.reset();
      });
      open();
      X11Server::settle();
      EXPECT_TRUE(!hostWindow || !hostWindow->getNativeView());
      hostWindow.reset();
      if (!host) host = std::make_unique<X11Host>(server);
      this->open(200, 150);
    }
  }
}

TEST_F(X11Editor, MayBeLargerThanTheScreen) {
  hostWindow.reset();
  open(3000, 2000);
  EXPECT_EQ(frame->getViewRect(), Rect::fromSize(0, 0, 3000, 2000));
}

TEST_F(X11Editor, OutlivesTheServer) {
  server.kill();
  EXPECT_TRUE(X11Server::until([&] { return !hostWindow->getNativeView(); }));
  hostWindow->invalidateRect({0, 5, 0, 5});
  hostWindow->show(true);
  hostWindow.reset();
}

}  // namespace
