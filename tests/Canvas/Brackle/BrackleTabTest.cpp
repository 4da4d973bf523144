#include "Canvas/UI/Brackle/BrackleTab.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Brackle/BrackleTabView.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "tests/Canvas/Widgets/TestPictures.h"

namespace {

using UI::Brackle::Tab;

class BrackleTabTest : public testing::Test {
 protected:
  BrackleTabTest() {
    pictures.add("png/Tab_Active_Left.png", {10, 25}, 0x000001);
    pictures.add("png/Tab_Active_Center.png", {20, 25}, 0x000002);
    pictures.add("png/Tab_Active_Right.png", {10, 25}, 0x000003);
    pictures.add("png/Tab_Inactive_Left.png", {10, 25}, 0x000004);
    pictures.add("png/Tab_File_Inactive_Left.png", {30, 36}, 0x000005);
    ui.canvas.setPaletteColor("TabTextActiveColor", 0xFF111111);
    ui.canvas.setPaletteColor("TabTextInactiveColor", 0xFF222222);
    tab = new Tab(&ui.frame, nullptr, "Tab", "", Tab::Style::kNormal);
  }
  UI::Text& caption() { return dynamic_cast<UI::Text&>(*tab->findChild("Tab Text")); }

  TestPictures pictures;
  TestCanvas ui;
  Tab* tab;
};

}  // namespace

TEST_F(BrackleTabTest, ShowsWhetherItIsSelected) {
  EXPECT_EQ(tab->getWidth(), 105u);
  EXPECT_EQ(tab->getHeight(), 25u);
  EXPECT_EQ(ui.pixel({5, 5}), 0xFF000004);
  tab->setSelected(true);
  for (const auto& [x, color] : {std::pair{9, 1}, {10, 2}, {94, 2}, {95, 3}, {104, 3}, {105, 0}})
    EXPECT_EQ(ui.pixel({x, 5}), 0xFF000000u + unsigned(color)) << x;
  EXPECT_EQ(caption().getColorProperty(), 0xFF111111);

  // It goes pale, and takes the other colour only with the next selection.
  tab->setEnabled(false);
  EXPECT_EQ(tab->getAlpha(), 153);
  EXPECT_EQ(caption().getAlpha(), 153);
  EXPECT_EQ(caption().getColorProperty(), 0xFF111111);
  tab->setSelected(false);
  EXPECT_EQ(caption().getColorProperty(), 0xFF222222);
}

TEST_F(BrackleTabTest, PlacesItsCaptionByItsStyle) {
  tab->setCaption("Wear and tear");
  const int width = int(caption().getWidth());
  EXPECT_EQ(caption().getRect().left, (105 - width) / 2);
  EXPECT_EQ(caption().getRect().top, 6);
  tab->SetPropertyValue<Tab::Style>("Style", Tab::Style::kFile);
  EXPECT_EQ(tab->getHeight(), 36u);
  EXPECT_EQ(caption().getRect().left, 30);
  EXPECT_EQ(caption().getRect().top, 8);
  EXPECT_EQ(ui.pixel({5, 30}), 0xFF000005);
  // A place of its own survives a change of size.
  tab->SetPropertyValue<int>("Caption X Offset", 40);
  tab->SetPropertyValue<int>("Caption Y Offset", 12);
  tab->setRect(0, 0, 150, 36);
  EXPECT_EQ(caption().getRect().left, 40);
  EXPECT_EQ(caption().getRect().top, 12);
  // Without pictures the height stays.
  tab->SetPropertyValue<Tab::Style>("Style", Tab::Style::kPopover);
  EXPECT_EQ(tab->getHeight(), 36u);
  for (const unsigned size : {0u, 1u, 15u}) {
    tab->setRect(0, 0, size, 25);
    EXPECT_EQ(ui.pixel({int(size), 5}), 0xFF000000);
  }
}

TEST_F(BrackleTabTest, ItsPanelHasAFrameForEachStyle) {
  pictures.add("png/TabView_TopLeft.png", {5, 5}, 0x000006);
  pictures.add("png/TabView_Popover_TopLeft.png", {5, 5}, 0x000007);
  for (const unsigned style : {0u, 1u, 2u}) {
    auto* const view = new UI::Brackle::TabView(&ui.frame, nullptr, "View", style);
    EXPECT_EQ(ui.pixel({2, 2}), style == 1 ? 0xFF000007 : 0xFF000006);
    EXPECT_EQ(view->getRect(), (UI::Rect{0, 99, 0, 99}));
    EXPECT_EQ(view->getLayoutSaveMode(), UI::Window::kSave);
  }
}
