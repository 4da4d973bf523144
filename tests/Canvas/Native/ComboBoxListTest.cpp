/*
 * Checks that a combo box's list opens in a window of its own, takes presses, drags and keys, and
 * closes with or without a choice. The fixture puts one box into an embedded editor on a simulated
 * desktop; its tests send input, let the desktop settle, then read the box's state and the windows
 * on screen. The last test builds the same box in a host window on an X11 server and reads the
 * result back over XCB. Clicks are given in screen positions, so they depend on where the editor
 * and the box lie.
 */
#include <gtest/gtest.h>

#include <array>
#include <cstdlib>

#include "Canvas/UI/DefaultWidgets.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"
#include "Canvas/UI/Widgets/Lists/ComboBoxPopup.h"
#include "Platform/Desktop/DesktopEvent.h"
#include "Platform/Desktop/DesktopView.h"
#include "tests/Canvas/Native/NativeDesktop.h"
#include "tests/Platform/X11Server.h"

namespace {

/// The desktop's own events and windows stand between the user and the list.
class ComboBoxList : public testing::Test {
 protected:
  ComboBoxList() {
    // The editor covers (220, 110) to (319, 159) of the screen.
    comboBox =
        new UI::ComboBox(editor.frame, nullptr, "Choice", "", static_cast<Controller::EnumParam*>(nullptr));
    // Counted from the editor's corner, which puts the box at (230, 130) to (309, 149) of the
    // screen, so a click at (240, 140) hits it.
    comboBox->setRect(10, 20, 80, 20);
    // The list is 80 pixels high, 20 for each row: an offset of 50 falls into row 50 / 20 = 2,
    // counted from zero, which is Three.
    comboBox->setItems({"One", "Two", "Three", "Four"});
    editor.desktop.settle();
  }

  /// Before the canvas is made.
  const struct DefaultWidgets {
    // Done in a member's constructor, because the body of the fixture's constructor runs only when
    // the editor already exists.
    DefaultWidgets() { UI::installDefaultWidgets(); }
  } defaultWidgets;
  // Has to stay below defaultWidgets, as members are constructed in the order of their
  // declaration.
  EmbeddedEditor editor;
  UI::ComboBox* comboBox = nullptr;
};

TEST_F(ComboBoxList, IsAWindowOfItsOwnBeyondTheEditor) {
  const size_t before = editor.desktop.windowsOnScreen().size();
  editor.desktop.click(240, 140);
  editor.desktop.settle();
  ASSERT_TRUE(comboBox->isPopupOpen());
  ASSERT_EQ(editor.desktop.windowsOnScreen().size(), before + 1);
  const uint32_t list = editor.desktop.windowsOnScreen().front();
  // The list begins one pixel below the box: 130 + 20 + 1 = 151.
  EXPECT_EQ(editor.desktop.frameOf(list), (Platform::PixelRect{230, 151, 80, 80}));

  editor.desktop.click(250, 151 + 50);
  editor.desktop.settle();
  EXPECT_EQ(comboBox->getSelectedText(), "Three");
  EXPECT_EQ(editor.desktop.windowsOnScreen().size(), before);
}

TEST_F(ComboBoxList, ClosesByAPressElsewhereAndOnItsBox) {
  const size_t before = editor.desktop.windowsOnScreen().size();
  // 140 presses the box again and 500 lies far below the editor; both have to close the list and
  // leave nothing chosen.
  for (const int y : {140, 500}) {
    editor.desktop.click(240, 140);
    editor.desktop.settle();
    EXPECT_TRUE(comboBox->isPopupOpen()) << y;
    editor.desktop.click(240, y);
    editor.desktop.settle();
    EXPECT_FALSE(comboBox->isPopupOpen()) << y;
    EXPECT_EQ(editor.desktop.windowsOnScreen().size(), before) << y;
  }
  EXPECT_EQ(comboBox->getSelectedText(), "");
}

TEST_F(ComboBoxList, TakesADragAndTheKeyboard) {
  // The press opens the list and the release chooses, 30 pixels down and so in the second row.
  editor.desktop.drag(240, 140, 250, 151 + 30);
  editor.desktop.settle();
  EXPECT_EQ(comboBox->getSelectedText(), "Two");

  // The list starts from the current choice, Two, so one step down and Return give Three.
  editor.desktop.press(Platform::kKeyEnter);
  editor.desktop.settle();
  ASSERT_TRUE(comboBox->isPopupOpen());
  editor.desktop.press(Platform::kKeyDown);
  editor.desktop.press(Platform::kKeyReturn);
  editor.desktop.settle();
  EXPECT_EQ(comboBox->getSelectedText(), "Three");
  EXPECT_FALSE(comboBox->isPopupOpen());
  // The box has the keys again.
  editor.desktop.press(Platform::kKeyDown);
  editor.desktop.settle();
  EXPECT_EQ(comboBox->getSelectedText(), "Four");
}

TEST_F(ComboBoxList, EndsWithTheEditor) {
  const size_t before = editor.desktop.windowsOnScreen().size();
  editor.desktop.click(240, 140);
  editor.desktop.settle();
  EXPECT_EQ(editor.desktop.windowsOnScreen().size(), before + 1);
  editor.desktop.destroyHostWindow(editor.host);
  editor.desktop.settle();
  EXPECT_FALSE(comboBox->isPopupOpen());
  // Two windows fewer than with the list open: the list goes, and so does the host's window, which
  // was counted in before.
  EXPECT_EQ(editor.desktop.windowsOnScreen().size(), before - 1);
}

/// The editor is 100 by 50 pixels in a host's window of another process.
TEST(ComboBoxListOnX11, IsASecondWindowThatTakesADragOutOfTheEditor) {
  X11Server server;
  X11Host host(server);
  Platform::DisplayBackend::install(nullptr);
  UI::Native::PlatformSupport::setInstance(std::make_unique<UI::Native::PlatformSupportFactoryCocoa>());
  UI::installDefaultWidgets();
  UI::Canvas canvas("Test", 1, 0, String(), "UI/Layout", UI::Canvas::Options{});
  auto* const frame = new RecordingFrame(&canvas);
  // Declared after the canvas, and so destroyed before it.
  const std::unique_ptr<UI::Native::HostWindow> hostWindow(
      UI::Native::PlatformSupport::createHostWindow(&canvas, "Editor", frame, nullptr));
  frame->setViewRect(UI::Rect::fromSize(0, 0, 100, 50));
  hostWindow->create(nullptr, host.container(), "Title", UI::Rect::fromSize(0, 0, 100, 50), false, true,
                     UI::HostWindowStyle(), false);
  frame->setDrawingEnabled(true);
  auto* const comboBox =
      new UI::ComboBox(frame, nullptr, "Choice", "", static_cast<Controller::EnumParam*>(nullptr));
  comboBox->setRect(10, 20, 80, 20);
  comboBox->setItems({"One", "Two", "Three", "Four"});
  X11Server::settle();

  const int left = X11Host::kLeft + 10;
  const int listTop = X11Host::kTop + 41;
  server.click(left + 5, X11Host::kTop + 30);
  // Input takes its way through the server, so the test waits for the effect before it goes on.
  ASSERT_TRUE(X11Server::until([&] { return comboBox->isPopupOpen(); }));
  X11Server::settle();
  const auto view = static_cast<Platform::DesktopView*>(comboBox->getPopupHostWindow()->getNativeView());
  const auto geometry = xcb_get_geometry_reply(
      server.connection(), xcb_get_geometry(server.connection(), view->nativeId()), nullptr);
  ASSERT_NE(geometry, nullptr);
  EXPECT_EQ(geometry->root, server.root());
  // X11 gives a window's position relative to its parent, so these screen positions fit a window
  // placed directly on the root.
  EXPECT_EQ((std::array<int, 4>{geometry->x, geometry->y, geometry->width, geometry->height}),
            (std::array<int, 4>{left, listTop, 80, 80}));
  // XCB allocates replies with malloc and leaves freeing them to the caller.
  free(geometry);
  const std::vector<uint32_t> corner = server.picture(view->nativeId(), 1, 1);
  ASSERT_EQ(corner.size(), 1u);
  EXPECT_EQ(corner[0] & 0xFFFFFF, 0x888888u);

  server.click(left + 5, listTop + 70);
  EXPECT_TRUE(X11Server::until([&] { return comboBox->getSelectedText() == "Four"; }));
  X11Server::settle();
  // The host window object outlasts the closing; only its native view is gone.
  EXPECT_EQ(comboBox->getPopupHostWindow()->getNativeView(), nullptr);

  server.move(left + 5, X11Host::kTop + 30);
  server.press();
  EXPECT_TRUE(X11Server::until([&] { return comboBox->isPopupOpen(); }));
  server.move(left + 5, listTop + 20);
  // Both moves stay in the second row, which covers the offsets 20 to 39.
  server.move(left + 5, listTop + 30);
  server.release();
  EXPECT_TRUE(X11Server::until([&] { return comboBox->getSelectedText() == "Two"; }));
  X11Server::settle();
  EXPECT_FALSE(comboBox->isPopupOpen());
}

}  // namespace
