#include "Canvas/UI/Widgets/Buttons/PushButton.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Fonts/FontDescription.h"
#include "Canvas/UI/Properties/StyleSheet.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Canvas/Widgets/TestPictures.h"
#include "tests/Support/PrintString.h"

namespace {

constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF, kBlack = 0xFF000000,
                   kWhite = 0xFFFFFFFF;

class TestPushButton : public UI::PushButton {
 public:
  using PushButton::getLabel;
  using PushButton::getRenderedCaption;
  using PushButton::PushButton;
};

class PushButtonTest : public testing::Test {
 protected:
  template <typename... Args>
  TestPushButton* make(const Args&... args) {
    auto* const button = new TestPushButton(&ui.frame, nullptr, "Push", args...);
    button->setRect(10, 30, 60, 20);
    return button;
  }

  TestCanvas ui{{120, 80}};
};

TEST_F(PushButtonTest, IsBlackWithAWhiteBorder) {
  auto* const button = new TestPushButton(&ui.frame, nullptr, "Push");
  EXPECT_EQ(button->getRect(), (UI::Rect{0, 99, 0, 19}));
  EXPECT_EQ(button->getLabel(), nullptr);
  EXPECT_EQ(ui.pixel({0, 0}), kWhite);
  EXPECT_EQ(ui.pixel({99, 19}), kWhite);
  EXPECT_EQ(ui.pixel({50, 10}), kBlack);
  delete button;

  make("", "", kRed, kGreen);
  EXPECT_EQ(ui.pixel({10, 30}), kRed);
  EXPECT_EQ(ui.pixel({11, 31}), kGreen);
}

/// The style sheet's colours show from the first change on.
TEST_F(PushButtonTest, TakesItsColoursFromTheirProperties) {
  ui.canvas.getStyleSheet()->SetProperty("Window", "Fill Color", "Color", kBlue);
  TestPushButton* const button = make("", "", kRed, kGreen);
  EXPECT_EQ(button->GetProperty<uint32_t>("Fill Color"), checked_value<uint32_t>(kBlue));
  EXPECT_EQ(button->getFillColor(), kGreen);
  EXPECT_EQ(ui.pixel({20, 40}), kGreen);
  button->SetPropertyValue<uint32_t>("Fill Color", kBlue);
  button->SetPropertyValue<uint32_t>("Border Color", kWhite);
  EXPECT_EQ(ui.pixel({20, 40}), kBlue);
  EXPECT_EQ(ui.pixel({10, 40}), kWhite);
}

TEST_F(PushButtonTest, TheCaptionStandsInTheMiddle) {
  TestPushButton* const button = make("H");
  // The rectangle around everything that is neither ground nor border.
  const auto inked = [&] {
    UI::Rect ink{1000, -1, 1000, -1};
    for (int y = 31; y < 49; ++y)
      for (int x = 11; x < 69; ++x)
        if (ui.pixel({x, y}) != kBlack)
          ink = {std::min(ink.left, x), std::max(ink.right, x), std::min(ink.top, y),
                 std::max(ink.bottom, y)};
    return ink;
  };
  const UI::Rect ink = inked();
  ASSERT_FALSE(ink.isEmpty());
  EXPECT_NEAR((ink.left + ink.right) / 2.0, 39.5, 1.5);
  EXPECT_NEAR((ink.top + ink.bottom) / 2.0, 39.5, 3);
  button->SetPropertyValue<UI::Point>("Caption Offset", {7, -2});
  EXPECT_EQ(inked(), ink.movedBy(7, -2));
  button->setCaptionText("");
  EXPECT_TRUE(inked().isEmpty());

  button->setCaptionText("HHH");
  const int width = button->getCaptionWidth();
  button->setFont(12345);
  EXPECT_EQ(button->getCaptionWidth(), width);
}

TEST_F(PushButtonTest, KeepsAPictureOfTheCaption) {
  TestPushButton* const button = make("Hi");
  ui.paint();
  EXPECT_FALSE(button->getRenderedCaption());
  button->SetPropertyValue<bool>("Enable Pre-rendered Caption Text", true);
  button->SetPropertyValue<uint32_t>("Caption Color", kRed);
  ui.paint();
  const std::shared_ptr<UI::DIBits> picture = button->getRenderedCaption();
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->getWidth(), button->getCaptionWidth());
  EXPECT_TRUE(picture->isTransparent());
  unsigned strongest = 0;
  for (int i = 0; i < picture->getWidth() * picture->getHeight(); ++i) {
    const uint32_t pixel =
        picture->getPixels()[i / picture->getWidth() * int(picture->getStride()) + i % picture->getWidth()];
    ASSERT_EQ(pixel & 0xFFFFFF, kRed & 0xFFFFFF);
    strongest = std::max(strongest, pixel >> 24);
  }
  EXPECT_GT(strongest, 150u);

  ui.frame.invalidateRect({0, 119, 0, 79}, true);
  ui.paint();
  EXPECT_EQ(button->getRenderedCaption(), picture);
  const std::vector<std::function<void()>> changes = {
      [&] { button->setCaptionText("Ho"); },
      [&] { button->SetPropertyValue<uint32_t>("Caption Color", kBlue); },
      [&] { button->notifyPaletteChanged(false); }, [&] { ui.frame.scaleFactorDidChange(); }};
  for (const auto& change : changes) {
    const std::shared_ptr<UI::DIBits> old = button->getRenderedCaption();
    change();
    ui.paint();
    EXPECT_TRUE(button->getRenderedCaption());
    EXPECT_NE(button->getRenderedCaption(), old);
  }
  button->setCaptionText("");
  ui.paint();
  EXPECT_FALSE(button->getRenderedCaption());
}

TEST_F(PushButtonTest, ShowsAPictureForEachState) {
  TestPushButton* const button = make();
  const auto normal = plainBits({4, 4}, kRed), pressed = plainBits({2, 2}, kBlue);
  const auto middle = [&](bool down) {
    button->setPressed(down);
    button->invalidate();
    return ui.pixel({40, 40});
  };
  const struct {
    std::shared_ptr<UI::DIBits> normal, pressed;
    uint32_t idle, held;
  } cases[] = {
      {normal, pressed, kRed, kBlue},
      {normal, nullptr, kRed, kBlack},
      {nullptr, pressed, kBlue, kBlue},
      {nullptr, nullptr, kBlack, kBlack},
  };
  for (const auto& test : cases) {
    button->setImages(test.normal, test.pressed, {0, 0}, {0, 0});
    EXPECT_EQ(middle(false), test.idle);
    EXPECT_EQ(middle(true), test.held);
  }
  button->setImages(normal, pressed, {0, 0}, {10, 5});
  EXPECT_EQ(middle(true), kBlack);
  EXPECT_EQ(ui.pixel({49, 44}), kBlue);
  EXPECT_EQ(ui.pixel({50, 45}), kBlue);
  EXPECT_EQ(ui.pixel({51, 46}), kBlack);
}

TEST_F(PushButtonTest, TheLabelStandsAbove) {
  TestPushButton* const button = make("", "Label");
  UI::MultiText* const label = button->getLabel();
  ASSERT_NE(label, nullptr);
  // Three free rows lie between the two.
  EXPECT_EQ(label->getRect().bottom, 26);
  EXPECT_EQ(label->getRect().left, 11);
  EXPECT_EQ(button->getLabelWidth(), label->getWidth());
  button->SetPropertyValue<UI::Point>("Label Offset", {3, -5});
  EXPECT_EQ(label->getRect().bottom, 21);
  EXPECT_EQ(label->getRect().left, 14);

  const unsigned width = label->getWidth();
  button->SetPropertyValue<String>("Label Text", "Label Label");
  EXPECT_GT(label->getWidth(), width);
  const UI::Rect normal = label->getRect();
  ui.canvas.setFont(UI::DEFAULTFONT_HUGE, UI::FontDescription{.family = "Arial", .size = 24});
  button->setLabelFont(UI::DEFAULTFONT_HUGE);
  EXPECT_GT(label->getRect().width(), normal.width());
  EXPECT_EQ(label->getRect().bottom, normal.bottom);
  button->hide();
  EXPECT_FALSE(label->isVisible());
  button->show();
  button->setEnabled(false);
  EXPECT_EQ(label->getEffectiveAlpha(), 150);
  button->setAlpha(200);
  EXPECT_EQ(label->getEffectiveAlpha(), 95);
  button->setAlpha(255);
  EXPECT_EQ(button->getStateAlpha(), 135);

  TestPushButton* const bare = make();
  bare->SetPropertyValue<String>("Label Text", "");
  EXPECT_EQ(bare->getLabel(), nullptr);
  bare->SetPropertyValue<uint32_t>("Label Color", kRed);
  bare->SetPropertyValue<String>("Label Text", "New");
  ASSERT_NE(bare->getLabel(), nullptr);
  EXPECT_EQ(bare->getLabel()->getColor(), kRed);

  TestPushButton* const hidden = make();
  hidden->hide();
  hidden->setEnabled(false);
  hidden->SetPropertyValue<String>("Label Text", "New");
  EXPECT_FALSE(hidden->getLabel()->isVisible());
  EXPECT_EQ(hidden->getLabel()->getEffectiveAlpha(), 150);
}

/// The label is a child of the parent and belongs to the button.
TEST_F(PushButtonTest, TheLabelGoesWithTheButton) {
  for (const bool parentFirst : {true, false}) {
    auto* const parent = new UI::Window(&ui.frame, nullptr, "Parent");
    auto* const button = new TestPushButton(&ui.frame, parent, "Push", "Caption", "Label");
    EXPECT_EQ(parent->getChildren().size(), 2u);
    if (!parentFirst) {
      delete button;
      EXPECT_TRUE(parent->getChildren().empty());
    }
    delete parent;
  }
}

TEST_F(PushButtonTest, TellsOfItsRelease) {
  TestPushButton* const button = make("Go");
  std::vector<std::string> messages;
  button->KeyboardMessage.connect([&](const String& text) { messages.push_back(text.CStr()); });
  ui.click({20, 40});
  EXPECT_TRUE(messages.empty());
  button->SetPropertyValue<String>("UndoPrefix", "Reset");
  button->SetPropertyValue<String>("UndoUnits", "done");
  ui.click({20, 40});
  EXPECT_EQ(messages, std::vector<std::string>{"Reset: done"});
}

}  // namespace
