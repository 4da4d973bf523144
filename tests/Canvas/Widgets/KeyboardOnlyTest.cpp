#include <gtest/gtest.h>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Lists/SimpleComboBox.h"
#include "Canvas/UI/Widgets/Text/SimpleEdit.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"

/// A form is filled in without the mouse, from the first field to its button.
TEST(KeyboardOnly, FillsInAForm) {
  TestCanvas ui({300, 300});
  auto* const list = new UI::ListBox(&ui.frame, nullptr, "Woods");
  for (const char* wood : {"Walnut", "Maple", "Birch"}) list->addItem(wood);
  auto* const box = new UI::SimpleComboBox(&ui.frame, nullptr, "Speed", "");
  box->setItems({"33", "45", "78"});
  auto* const check =
      new UI::CheckBox(&ui.frame, nullptr, "Spin", "Spin down", static_cast<Controller::BoolParam*>(nullptr));
  auto* const edit = new UI::SimpleEdit(&ui.frame, nullptr, "Title", "");
  auto* const button = new UI::SimplePushButton(&ui.frame, nullptr, "OK", String("OK"));
  int y = 0;
  for (UI::Window* window : std::initializer_list<UI::Window*>{list, box, check, edit, button}) {
    window->setRect(10, y += 50, 100, 40);
  }
  ui.frame.setTabOrder({list, box, check, edit, button});
  int clicks = 0;
  button->clickedSignal.connect([&] { ++clicks; });

  ui.key(UI::kKeyTab);
  ui.key(UI::kKeyDown);
  ui.key(UI::kKeyDown);
  ui.key(UI::kKeyTab);
  ui.key(UI::kKeyUp);
  ui.key(UI::kKeyUp);
  ui.key(UI::kKeyTab);
  ui.key(UI::kKeyEnter);
  ui.key(UI::kKeyTab);
  ui.desktop.typedText = String("Blue Walnut");
  ui.key(UI::kKeyEnter);
  ui.key(UI::kKeyTab);
  ui.key(UI::kKeyEnter);

  EXPECT_EQ(list->getItemText(list->getSelection().value_or(99)), "Maple");
  EXPECT_EQ(box->getSelectedText(), "78");
  EXPECT_TRUE(check->isChecked());
  EXPECT_EQ(edit->getText(), "Blue Walnut");
  EXPECT_EQ(clicks, 1);
}
