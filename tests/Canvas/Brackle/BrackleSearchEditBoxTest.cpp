#include "Canvas/UI/Brackle/BrackleSearchEditBox.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Widgets/Text/Text.h"
#include "tests/Canvas/Widgets/TestPictures.h"

using UI::Brackle::SearchEditBox;

TEST(BrackleSearchEditBox, ShowsAPromptWhileItIsEmpty) {
  const TestPictures pictures;
  pictures.add("png/Toolbar_Zoom_On.png", {18, 15}, 0x0000FF);
  TestCanvas ui;
  ui.frame.standardColors()[2] = 0xFF808080;
  auto* const box = new SearchEditBox(&ui.frame, nullptr, "Box", "", SearchEditBox::Style::kStandard, false);
  auto* const prompt = dynamic_cast<UI::Text*>(box->findChild("Box Prompt text"));
  ASSERT_TRUE(prompt);
  EXPECT_EQ(prompt->getText(), "Search");
  EXPECT_EQ(prompt->getColorProperty(), 0xFF808080);
  ui.paint();
  EXPECT_TRUE(prompt->isVisible());
  EXPECT_EQ(prompt->getRect().left, 18);
  EXPECT_EQ(ui.pixel({17, 8}), 0xFF0000FF);

  ui.desktop.typedText = String("wax");
  ui.click({40, 8});
  EXPECT_EQ(box->getText(), "wax");
  ui.paint();
  EXPECT_FALSE(prompt->isVisible());
  box->setText("");
  ui.paint();
  EXPECT_TRUE(prompt->isVisible());

  box->SetPropertyValue<String>("Prompt Text", "Find");
  EXPECT_EQ(prompt->getText(), "Find");
  box->setRect(0, 0, 300, 30);
  EXPECT_EQ(prompt->getRect().left, 18);
  // Typed text begins where the prompt does.
  for (UI::Window* child : box->getChildren()) {
    if (!dynamic_cast<UI::Text*>(child)) continue;
    EXPECT_EQ(child->getRect().left, 18);
    EXPECT_EQ(child->getRect().top, prompt->getRect().top);
  }
}

TEST(BrackleSearchEditBox, DoesWithoutItsIcon) {
  TestCanvas ui;
  auto* const box = new SearchEditBox(&ui.frame, nullptr, "Box", "", SearchEditBox::Style::kStandard, false);
  EXPECT_EQ(box->findChild("Box Prompt text")->getRect().left, 0);
  for (const unsigned size : {0u, 1u, 5u}) {
    box->setRect(0, 0, size, size);
    ui.paint();
  }
}
