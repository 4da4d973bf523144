#include <gtest/gtest.h>

#include <string>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Widgets/Buttons/SimpleCheckBox.h"
#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Containers/SimpleBannerBG.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Canvas/Widgets/TestPictures.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFFFF;

/// By how much the colour shows over white, 0 to 255; its first channel that isn't 255 tells.
int strengthOverWhite(uint32_t pixel, uint32_t color) {
  for (const int shift : {16, 8, 0}) {
    const int full = 255 - int(color >> shift & 0xFF);
    if (full > 0) return (255 - int(pixel >> shift & 0xFF)) * 255 / full;
  }
  return 0;
}

class SimpleButtonsTest : public testing::Test {
 protected:
  SimpleButtonsTest() { ui.frame.setBackgroundColor(kWhite); }

  TestCanvas ui{{120, 80}};
};

TEST_F(SimpleButtonsTest, TheFaceIsPalerUntilItIsPressed) {
  auto* const button = new UI::SimplePushButton(&ui.frame, nullptr, "Push");
  button->setRect(10, 10, 60, 20);
  const UI::Point face{30, 20};
  EXPECT_NEAR(strengthOverWhite(ui.pixel(face), 0x888888), 191, 2);
  // The shadow covers the last two rows, until the button is pressed.
  EXPECT_NE(ui.pixel({40, 29}), kWhite);
  ui.press(face);
  EXPECT_EQ(ui.pixel(face), 0xFF888888);
  EXPECT_EQ(ui.pixel({40, 29}), kWhite);
  button->setColorFillOn(0xFF0000FF);
  button->setAlpha(200);
  EXPECT_NEAR(strengthOverWhite(ui.pixel(face), 0x0000FF), 200, 2);
  ui.release(face);
  button->setAlpha(40);
  EXPECT_EQ(ui.pixel(face), kWhite);
  button->setColorFillOff(0xFFFF0000);
  EXPECT_NEAR(strengthOverWhite(ui.pixel(face), 0xFF0000), 40, 2);

  // One that toggles at the press shows its state alone.
  button->setAlpha(255);
  button->setMode(UI::Button::Mode::MODE_TOGGLEONMOUSEPRESS);
  ui.frame.setCapture(button);
  EXPECT_EQ(ui.pixel(face), 0xFFFF0000);
  button->setPressed(true);
  EXPECT_EQ(ui.pixel(face), 0xFF0000FF);
}

TEST_F(SimpleButtonsTest, TheCheckBoxFillsWhenChecked) {
  auto* const box = new UI::SimpleCheckBox(&ui.frame, nullptr, "Check");
  box->setRect(0, 0, 40, 20);
  box->SetPropertyValue<uint32_t>("Color", 0xFF000000);
  const auto row = [&](int y) {
    std::string text;
    for (int x = 0; x < 22; ++x) text += ui.pixel({x, y}) == kWhite ? '.' : '#';
    return text;
  };
  EXPECT_EQ(row(0), "####################..");
  EXPECT_EQ(row(10), "#..................#..");
  EXPECT_EQ(row(20), "......................");
  ui.click({5, 5});
  EXPECT_TRUE(box->isChecked());
  EXPECT_EQ(row(10), "####################..");

  box->setEnabled(false);
  EXPECT_NEAR(strengthOverWhite(ui.pixel({0, 10}), 0), 215, 2);
  EXPECT_EQ(ui.pixel({5, 10}), 0xFF000000);

  box->setEnabled(true);
  box->takeFocus();
  EXPECT_FALSE(ui.key(UI::kKeyEnter));
  EXPECT_TRUE(box->isChecked());
  EXPECT_TRUE(box->getFocusRect().isEmpty());
}

TEST_F(SimpleButtonsTest, TheBannerShowsAPictureOnItsColour) {
  const TestPictures pictures;
  pictures.add("UI/png/Banner.png", {10, 5}, 0x00FF00);
  auto* const banner = new UI::SimpleBannerBG(&ui.frame, nullptr, "Banner", 0xFF0000FFu);
  banner->setRect(0, 0, 30, 20);
  EXPECT_EQ(ui.pixel({3, 3}), 0xFF0000FF);
  banner->SetPropertyValue<String>("Image", "UI/png/Banner.png");
  EXPECT_EQ(ui.pixel({9, 4}), 0xFF00FF00);
  EXPECT_EQ(ui.pixel({10, 4}), 0xFF0000FF);
  banner->SetPropertyValue<String>("Image", "UI/png/Missing.png");
  EXPECT_EQ(ui.pixel({3, 3}), 0xFF0000FF);
}

}  // namespace
