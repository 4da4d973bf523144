#include "Canvas/UI/Brackle/BrackleLabel.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Brackle/BrackleDialogButtonGroup.h"
#include "Canvas/UI/Brackle/BrackleFocusIndicator.h"
#include "Canvas/UI/Brackle/BrackleListBox.h"
#include "Canvas/UI/Brackle/BrackleMultiText.h"
#include "Canvas/UI/Core/Palette.h"
#include "tests/Canvas/Widgets/TestPictures.h"

namespace {

using namespace UI::Brackle;

class BrackleLabelTest : public testing::Test {
 protected:
  void setPalette(uint32_t normal, uint32_t blue) {
    auto palette = std::make_unique<UI::Palette>();
    palette->SetColor("LabelTextColor", normal);
    palette->SetColor("LabelBlueTextColor", blue);
    palette->SetColor("FocusIndicatorColor", 0xFF0000FF);
    ui.canvas.setPalette(std::move(palette));
  }
  BrackleLabelTest() { setPalette(0xFF111111, 0xFF2222EE); }

  TestCanvas ui{{24, 14}};
};

}  // namespace

TEST_F(BrackleLabelTest, TakesItsColourFromThePalette) {
  Label label(&ui.frame, nullptr, "Label", "Text", Label::Style::kNormal, false);
  MultiText text(&ui.frame, nullptr, "Text", "Text", MultiText::Style::kNormal);
  const auto change = [&](uint32_t normal, uint32_t blue) {
    setPalette(normal, blue);
    for (UI::Window* window : {static_cast<UI::Window*>(&label), static_cast<UI::Window*>(&text)})
      window->notifyPaletteChanged(true);
  };
  EXPECT_EQ(label.getRect(), UI::Rect::fromSize(0, 0, 100, 14));
  EXPECT_EQ(text.getRect(), UI::Rect::fromSize(0, 0, 100, 28));
  EXPECT_EQ(label.getColorProperty(), 0xFF111111u);
  for (UI::Window* window : {static_cast<UI::Window*>(&label), static_cast<UI::Window*>(&text)}) {
    window->SetPropertyValue<LabelStyle>("Style", LabelStyle::kBlue);
    EXPECT_EQ(window->getColorProperty(), 0xFF2222EEu);
  }
  change(0xFF333333, 0xFF4444EE);
  EXPECT_EQ(label.getColorProperty(), 0xFF4444EEu);
  EXPECT_EQ(text.getColorProperty(), 0xFF4444EEu);

  // A disabled label stays dim whatever the palette says.
  label.setEnabled(false);
  EXPECT_EQ(label.getAlpha(), 102);
  change(0xFF555555, 0xFF6666EE);
  EXPECT_EQ(label.getAlpha(), 102);
  label.setEnabled(true);
  EXPECT_EQ(label.getAlpha(), 255);

  // It keeps the colour of its last style, and follows that.
  label.SetPropertyValue<bool>("Use Color Styles", false);
  label.SetPropertyValue<LabelStyle>("Style", LabelStyle::kNormal);
  EXPECT_EQ(label.getColorProperty(), 0xFF6666EEu);
  change(0xFF777777, 0xFF8888EE);
  EXPECT_EQ(label.getColorProperty(), 0xFF8888EEu);

  text.SetPropertyValue<int>("Font", 3);
  text.SetPropertyValue<int>("Font", -1);
  EXPECT_EQ(text.getFont(), 3u);
}

TEST_F(BrackleLabelTest, BracketsMarkTheFocus) {
  auto* const indicator = new FocusIndicator(&ui.frame, nullptr);
  UI::Rect rect = UI::Rect::fromSize(4, 4, 16, 6);
  indicator->adjustRect(rect);
  indicator->setRect(rect);
  EXPECT_EQ(letters(ui, {{0xFF000000, '.'}, {0xFF0000FF, '#'}}), R"(
........................
........................
..######........######..
..#..................#..
..#..................#..
..#..................#..
..#..................#..
..#..................#..
..#..................#..
..#..................#..
..#..................#..
..######........######..
........................
........................
)");
}

TEST_F(BrackleLabelTest, AListKeepsItsRowsInsideTheBackground) {
  const TestPictures pictures;
  for (const auto& [light, content] :
       {std::pair(true, UI::Rect{4, 95, 4, 45}), {false, UI::Rect{5, 94, 6, 45}}}) {
    ListBox list(&ui.frame, nullptr, "List", light);
    list.setRect(0, 0, 100, 50);
    EXPECT_EQ(list.findChild("Scroll View")->getRect(), content);
    EXPECT_EQ(list.getChild(0)->GetName(), "List Background");
  }
}

TEST_F(BrackleLabelTest, ADialogKeepsItsButtonsAtTheEdges) {
  auto* const first = new UI::Window(&ui.frame, nullptr, "First");
  auto* const second = new UI::Window(&ui.frame, nullptr, "Second");
  first->setRect(3, 3, 60, 20);
  second->setRect(3, 3, 80, 20);
  DialogButtonGroup group(&ui.frame, nullptr, "Group", first, nullptr);
  group.setRect(0, 0, 200, 25);
  EXPECT_EQ(first->getRect().left, 3);
  group.setSecondButton(second);
  EXPECT_EQ(first->getRect().left, 140);
  EXPECT_EQ(second->getRect().left, 0);
  delete first;
  group.setRect(0, 0, 300, 25);
  EXPECT_EQ(second->getRect().left, 0);
}
