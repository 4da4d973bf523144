#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Canvas/UI/DefaultWidgets.h"
#include "Canvas/UI/Widgets/ComboBox.h"
#include "Canvas/UI/Widgets/ComboBoxPopup.h"
#include "Platform/DesktopEvent.h"
#include "tests/Canvas/Native/NativeDesktop.h"

namespace {

/// The desktop's own events and windows stand between the user and the list.
class ComboBoxList : public testing::Test {
 protected:
  ComboBoxList() {
    // The editor covers (220, 110) to (319, 159) of the screen.
    comboBox =
        new UI::ComboBox(editor.frame, nullptr, "Choice", "", static_cast<Controller::EnumParam*>(nullptr));
    comboBox->setRect(10, 20, 80, 20);
    comboBox->setItems({"One", "Two", "Three", "Four"});
    editor.desktop.settle();
  }

  /// Before the canvas is made.
  const struct DefaultWidgets {
    DefaultWidgets() { UI::installDefaultWidgets(); }
  } defaultWidgets;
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
  EXPECT_EQ(editor.desktop.frameOf(list), (Platform::PixelRect{230, 151, 80, 80}));

  editor.desktop.click(250, 151 + 50);
  editor.desktop.settle();
  EXPECT_EQ(comboBox->getSelectedText(), "Three");
  EXPECT_EQ(editor.desktop.windowsOnScreen().size(), before);
}

TEST_F(ComboBoxList, ClosesByAPressElsewhereAndOnItsBox) {
  const size_t before = editor.desktop.windowsOnScreen().size();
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
  editor.desktop.drag(240, 140, 250, 151 + 30);
  editor.desktop.settle();
  EXPECT_EQ(comboBox->getSelectedText(), "Two");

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
  EXPECT_EQ(editor.desktop.windowsOnScreen().size(), before - 1);
}

}  // namespace
