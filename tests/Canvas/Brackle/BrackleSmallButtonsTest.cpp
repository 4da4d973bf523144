#include <gtest/gtest.h>

#include "Canvas/UI/Brackle/BrackleSmallOnOffButton.h"
#include "Canvas/UI/Brackle/BrackleSmallPushButton.h"
#include "tests/Canvas/Widgets/TestPictures.h"

namespace {

using namespace UI::Brackle;

class BrackleSmallButtonsTest : public testing::Test {
 protected:
  BrackleSmallButtonsTest() {
    const std::string folder = "png/PushButton_StretchableBits/";
    pictures.add(folder + "Unpressed.png", {5, 5}, 1);
    pictures.add(folder + "Pressed.png", {5, 5}, 2);
    pictures.add(folder + "Blue_Unpressed.png", {5, 5}, 3);
    pictures.add(folder + "Blue_Pressed.png", {5, 5}, 4);
  }
  /// In its lower right corner.
  uint32_t shown(UI::Window* button) {
    return ui.pixel({int(button->getWidth()) - 1, int(button->getHeight()) - 1}) & 0xFFFFFF;
  }

  TestPictures pictures;
  TestCanvas ui;
};

}  // namespace

TEST_F(BrackleSmallButtonsTest, TheSwitchLightsUp) {
  auto* const button = new SmallOnOffButton(&ui.frame, nullptr, "Button", "M", nullptr, 0);
  EXPECT_EQ(button->getRect(), (UI::Rect{0, 24, 0, 24}));
  button->setRect(0, 0, 60, 20);
  EXPECT_EQ(shown(button), 1u);
  ui.press({5, 5});
  EXPECT_EQ(shown(button), 2u);
  ui.release({5, 5});
  EXPECT_EQ(shown(button), 3u);
  ui.press({5, 5});
  EXPECT_EQ(shown(button), 4u);
  ui.release({5, 5});
  button->setEnabled(false);
  EXPECT_EQ(button->getAlpha(), 119);
  EXPECT_EQ(button->getEffectiveAlpha(), 119);
  button->setEnabled(true);
  EXPECT_EQ(button->getEffectiveAlpha(), 255);

  auto* const plain = new SmallOnOffButton(&ui.frame, nullptr, "Plain", "", nullptr, 1);
  plain->setRect(100, 0, 20, 20);
  EXPECT_EQ(ui.pixel({110, 10}), 0xFF000001);
  plain->setOn(true);
  EXPECT_EQ(ui.pixel({110, 10}), 0xFF000000);
}

TEST_F(BrackleSmallButtonsTest, ThePushButtonIsStretchedToItsSize) {
  auto* const button = new SmallPushButton(&ui.frame, nullptr, "Button", "");
  EXPECT_EQ(button->getRect(), (UI::Rect{0, 99, 0, 19}));
  EXPECT_EQ(shown(button), 1u);
  ui.press({5, 5});
  EXPECT_EQ(shown(button), 2u);
  ui.release({5, 5});
  button->setEnabled(false);
  EXPECT_EQ(button->getEffectiveAlpha(), 119);
  // Smaller than the borders of its picture.
  for (const unsigned size : {3u, 1u, 0u}) {
    button->setRect(0, 0, size, size);
    EXPECT_EQ(ui.pixel({int(size), int(size)}), 0xFF000000);
  }
}
