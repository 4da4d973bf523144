#include "Canvas/UI/Brackle/BracklePushButton.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Brackle/BrackleButtonBackground.h"
#include "Canvas/UI/Brackle/BrackleOnOffPushButton.h"
#include "tests/Canvas/Widgets/TestPictures.h"

namespace {

using namespace UI::Brackle;

/// Left end, middle and right end of a row have the colours n + 1, n + 2 and n + 3.
class BracklePushButtonTest : public testing::Test {
 protected:
  void addRow(const std::string& name, uint32_t color, int height = 25) {
    pictures.add("png/PushButton_" + name + "_Left.png", {3, height}, color + 1);
    pictures.add("png/PushButton_" + name + "_Center.png", {4, height}, color + 2);
    pictures.add("png/PushButton_" + name + "_Right.png", {3, height}, color + 3);
  }
  uint32_t colorAt(int x, int y = 0) { return ui.pixel({x, y}) & 0xFFFFFF; }

  TestPictures pictures;
  TestCanvas ui{{100, 40}};
};

}  // namespace

TEST_F(BracklePushButtonTest, ShowsItsStateInTheHeightOfItsStyle) {
  addRow("Unpressed", 0x10);
  addRow("Pressed", 0x20);
  addRow("Popover_Unpressed", 0x30, 18);
  addRow("Popover_Pressed", 0x40, 18);
  auto* const button = new PushButton(&ui.frame, nullptr, "Button", "", PushButton::Style::kLight, 0);
  EXPECT_EQ(button->getRect(), UI::Rect::fromSize(0, 0, 62, 25));
  for (const auto& [x, color] :
       {std::pair(2, 0x11u), {3, 0x12u}, {58, 0x12u}, {59, 0x13u}, {61, 0x13u}, {62, 0u}})
    EXPECT_EQ(colorAt(x), color) << x;
  ui.press({30, 10});
  EXPECT_EQ(colorAt(0), 0x21u);
  ui.release({30, 10});
  EXPECT_EQ(colorAt(0), 0x11u);

  button->SetPropertyValue<PushButton::Style>("Style", PushButton::Style::kPopover);
  EXPECT_EQ(button->getHeight(), 18u);
  EXPECT_EQ(colorAt(0), 0x31u);
  ui.press({30, 10});
  EXPECT_EQ(colorAt(0), 0x41u);
  ui.release({30, 10});

  // Narrower than its ends: the right one lies over the left one.
  button->setRect(0, 0, 4, 18);
  EXPECT_EQ(colorAt(0), 0x31u);
  EXPECT_EQ(colorAt(1), 0x33u);
}

TEST_F(BracklePushButtonTest, IsDimWithItsPictureOnlyWhileItIsDisabled) {
  addRow("Unpressed", 0x90);
  PushButton button(&ui.frame, nullptr, "Button", "", PushButton::Style::kLight, 0);
  button.setImage(plainBits({10, 25}, 0xFFFFFFFF));
  for (const bool enabled : {true, false, true}) {
    button.setEnabled(enabled);
    if (enabled) {
      EXPECT_EQ(colorAt(5, 10), 0xFFFFFFu);
      EXPECT_EQ(colorAt(30, 10), 0x92u);
    } else {
      EXPECT_LT(colorAt(5, 10) & 0xFF, 0x80u);
      EXPECT_GT(colorAt(5, 10) & 0xFF00, 0u);
      EXPECT_LT(colorAt(30, 10), 0x60u);
      EXPECT_GT(colorAt(30, 10), 0u);
    }
  }
}

TEST_F(BracklePushButtonTest, GlowsWhileItIsOn) {
  addRow("Unpressed", 0x10);
  addRow("Pressed", 0x20);
  addRow("Blue_Unpressed", 0x30);
  addRow("Blue_Pressed", 0x40);
  addRow("Red_Unpressed", 0x50);
  addRow("Red_Pressed", 0x60);
  pictures.add("png/PushButton_Red_Unpressed_Left_Square.png", {3, 25}, 0x99);
  using Variant = OnOffPushButton::Variant;
  for (const auto& [variant, lit, litPressed] :
       {std::tuple(Variant::kBlueRounded, 0x31u, 0x41u), {Variant::kRedRounded, 0x51u, 0x61u}}) {
    OnOffPushButton button(&ui.frame, nullptr, "Button", "", nullptr, variant);
    EXPECT_EQ(colorAt(0), 0x11u);
    ui.press({30, 10});
    EXPECT_EQ(colorAt(0), 0x21u);
    ui.release({30, 10});
    EXPECT_TRUE(button.isOn());
    EXPECT_EQ(colorAt(0), lit);
    ui.press({30, 10});
    EXPECT_EQ(colorAt(0), litPressed);
    ui.release({30, 10});
    EXPECT_EQ(colorAt(0), 0x11u);
    // Not while nobody can switch it.
    button.setEnabled(false);
    const uint32_t off = colorAt(0);
    button.setOn(true);
    EXPECT_EQ(colorAt(0), off);
  }
  OnOffPushButton square(&ui.frame, nullptr, "Button", "", nullptr, Variant::kRedSquare);
  square.setOn(true);
  EXPECT_EQ(colorAt(0), 0x99u);
}

/// With the product's pictures. A missing one would be reported.
TEST(BrackleButtonBackground, HasAPictureForEveryRowAndCorner) {
  ResourceManager::Instance().SetOverrideFolder(TARVO_SOURCE_DIR "/resources");
  UI::diagnosticSink = [](const String& message) { ADD_FAILURE() << message.CStr(); };
  for (const float scale : {1.0f, 2.0f}) {
    TestCanvas ui({62, 25}, scale);
    for (unsigned corners = 0; corners < 4; ++corners) {
      ButtonBackground background(&ui.frame, nullptr, "Background", 0, corners);
      background.setRect(0, 0, 62, 25);
      for (unsigned row = 0; row < 11; ++row) {
        background.setImageRow(row);
        background.invalidate();
        const int y = int(8 * scale);
        for (const int x : {2, 30, 59})
          EXPECT_NE(ui.pixel({int(float(x) * scale), y}), 0xFF000000u) << "row " << row << " x " << x;
      }
      background.setImageRow(11);
      background.invalidate();
      EXPECT_EQ(ui.pixel({30, 8}), 0xFF000000u);
    }
  }
  UI::diagnosticSink = nullptr;
  ResourceManager::Instance().SetOverrideFolder({});
}
