#include "Canvas/UI/Widgets/Buttons/Tab.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

class TabTest : public testing::Test {
 protected:
  TabTest() {
    tab->setRect(10, 10, 80, 20);
    tab->clickedSignal.connect([this] { ++clicks; });
  }

  TestCanvas ui;
  UI::Tab* tab = new UI::Tab(&ui.frame, nullptr, "Tab", "First", {});
  UI::Window* caption = tab->findChild("Tab Text");
  int clicks = 0;
};

TEST_F(TabTest, ClicksByEveryPressAndTheEnterKey) {
  ui.press({20, 20});
  EXPECT_EQ(clicks, 1);
  ui.release({20, 20});
  tab->click();
  EXPECT_EQ(clicks, 2);
  tab->takeFocus();
  EXPECT_TRUE(ui.key(UI::kKeyEnter));
  EXPECT_FALSE(ui.key(UI::kKeyReturn));
  EXPECT_EQ(clicks, 3);
  tab->clickedSignal.connect([this] { delete tab; });
  tab->click();
  EXPECT_EQ(ui.frame.findWindow("Tab"), nullptr);
}

TEST_F(TabTest, IsBrightWhileItIsSelectedAndEnabled) {
  EXPECT_EQ(caption->getColorProperty(), 0xFFAFAFAF);
  tab->setSelected(true);
  EXPECT_EQ(caption->getColorProperty(), 0xFFFFFFFF);
  tab->setEnabled(false);
  EXPECT_EQ(caption->getColorProperty(), 0xFFAFAFAF);
}

TEST_F(TabTest, PlacesItsCaptionByItsOffsets) {
  EXPECT_EQ(tab->getCaption(), "First");
  tab->SetPropertyAnyByName("Caption X Offset", 12);
  tab->SetPropertyAnyByName("Caption Y Offset", 3);
  const unsigned width = caption->getWidth();
  tab->setCaption("First and last");
  EXPECT_GT(caption->getWidth(), width);
  EXPECT_EQ(caption->getRect().left, 12);
  EXPECT_EQ(caption->getRect().top, 3);
}

}  // namespace
