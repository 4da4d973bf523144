#include "Canvas/UI/Brackle/BrackleMouseOverButton.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Brackle/BrackleExportFormatOnOffButton.h"
#include "Canvas/UI/Brackle/BrackleLinkButton.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "tests/Canvas/Widgets/TestPictures.h"

namespace {

using namespace UI::Brackle;

constexpr uint32_t kNothing = 0xFF000000;
constexpr UI::Point kInside{3, 3};
constexpr UI::Point kOutside{90, 90};

class BrackleMouseOverButtonTest : public testing::Test {
 protected:
  BrackleMouseOverButtonTest() { ui.frame.mouseEntered(); }
  uint32_t shown() { return ui.pixel(kInside) & 0xFFFFFF; }

  TestPictures pictures;
  TestCanvas ui{{100, 100}};
};

}  // namespace

TEST_F(BrackleMouseOverButtonTest, LightsUpUnderTheMouse) {
  pictures.add("png/CloseButtonNormal.png", {18, 17}, 1);
  pictures.add("png/CloseButtonPressed.png", {18, 17}, 2);
  pictures.add("png/CloseButtonMouseOverNormal.png", {18, 17}, 3);
  pictures.add("png/CloseButtonMouseOverPressed.png", {18, 17}, 4);
  auto* const button = new MouseOverButton(&ui.frame, nullptr, "Button", MouseOverButton::Style::kClose);
  EXPECT_EQ(button->getWidth(), 18u);
  EXPECT_EQ(button->getHeight(), 17u);
  EXPECT_EQ(shown(), 1u);
  ui.move(kInside);
  EXPECT_EQ(shown(), 3u);
  ui.press(kInside);
  EXPECT_EQ(shown(), 4u);
  ui.release(kInside);
  ui.move(kOutside);
  EXPECT_EQ(shown(), 1u);

  // All that was shown is kept: nothing is decoded again.
  for (const char* name : {"png/CloseButtonNormal.png", "png/CloseButtonMouseOverNormal.png"})
    pictures.add(name, {18, 17}, 9);
  ui.move(kInside);
  EXPECT_EQ(shown(), 3u);
  ui.move(kOutside);
  EXPECT_EQ(shown(), 1u);

  // Pictures that are missing leave the size, so that the button still has a place for the mouse.
  button->SetPropertyValue<MouseOverButton::Style>("Style", MouseOverButton::Style::kPaperAirplane);
  EXPECT_EQ(button->getWidth(), 18u);
  EXPECT_EQ(ui.pixel(kInside), kNothing);
}

TEST_F(BrackleMouseOverButtonTest, ALinkShowsStateAndMouse) {
  pictures.add("png/Link_Off.png", {20, 8}, 1);
  pictures.add("png/Link_Off_MouseOver.png", {20, 8}, 2);
  pictures.add("png/Link_On.png", {20, 8}, 3);
  pictures.add("png/Link_On_MouseOver.png", {20, 8}, 4);
  auto* const link = new LinkButton(&ui.frame, nullptr, "Link", nullptr);
  EXPECT_EQ(link->getWidth(), 20u);
  EXPECT_EQ(link->getHeight(), 8u);
  EXPECT_EQ(shown(), 1u);
  ui.move(kInside);
  EXPECT_EQ(shown(), 2u);
  ui.click(kInside);
  EXPECT_EQ(shown(), 4u);
  ui.press(kInside);
  EXPECT_EQ(shown(), 4u);
  ui.release(kOutside);
  ui.move(kOutside);
  EXPECT_EQ(shown(), 3u);
  link->setEnabled(false);
  EXPECT_EQ(link->getStateAlpha(), 119);
}

TEST_F(BrackleMouseOverButtonTest, TheTextsFollowStateAndMouse) {
  pictures.add("png/RecordOff.png", {40, 20}, 1);
  pictures.add("png/RecordOffClick.png", {40, 20}, 2);
  pictures.add("png/RecordOn.png", {40, 20}, 3);
  Controller::BoolParamMemory param(false);
  auto* const button =
      new MouseOverOnOffButton(&ui.frame, nullptr, "Button", "", "", "", "", "", "", &param, false);
  button->setRect(0, 0, 60, 20);
  button->setTitle("Title");
  auto* const title = dynamic_cast<UI::Text*>(button->findChild("Title Text"));
  ASSERT_TRUE(title);
  EXPECT_EQ(title->getText(), "Title");
  title->setRect(0, 0, 40, 20);
  const auto drawsSomething = [&] {
    const std::string picture = ui.picture({{kNothing, '.'}});
    return picture.find('?') != std::string::npos;
  };
  EXPECT_FALSE(drawsSomething());
  button->SetPropertyValue<String>("Image Base Name", "png/Record");
  EXPECT_TRUE(drawsSomething());
  EXPECT_EQ(ui.pixel({39, 18}), 0xFF000001);
  ui.press(kInside);
  EXPECT_EQ(ui.pixel({39, 18}), 0xFF000002);
  ui.release(kOutside);

  EXPECT_EQ(title->getColorProperty(), 0xFF7E7E7E);
  ui.move(kInside);
  EXPECT_EQ(title->getColorProperty(), 0xFFFFFFFF);
  // By automation.
  param.SetValue(true);
  EXPECT_EQ(title->getColorProperty(), 0xFF41CAFF);
  ui.move(kOutside);
  EXPECT_EQ(title->getColorProperty(), 0xFF1EA2C9);

  // Another parameter, as a layout binds it.
  Controller::BoolParamMemory other(false);
  button->setParam(&other);
  EXPECT_EQ(title->getColorProperty(), 0xFF7E7E7E);

  button->SetPropertyValue<uint32_t>("Normal Off Color", 0xFF112233);
  EXPECT_EQ(title->getColorProperty(), 0xFF112233);
}

TEST_F(BrackleMouseOverButtonTest, AnExportFormatIgnoresTheMouseAndOptionClicks) {
  pictures.add("Off.png", {10, 10}, 1);
  pictures.add("OffHover.png", {10, 10}, 2);
  pictures.add("png/Wave_On.png", {10, 10}, 3);
  auto* const button = new ExportFormatOnOffButton(&ui.frame, nullptr, "Format", "Off.png", "OffHover.png",
                                                   "", "", "", "", nullptr);
  button->setRect(0, 0, 10, 10);
  ui.move(kInside);
  EXPECT_EQ(shown(), 1u);
  ui.press(kInside);
  EXPECT_EQ(shown(), 2u);
  ui.release(kInside);
  EXPECT_TRUE(button->isOn());
  EXPECT_EQ(ui.pixel(kInside), kNothing);
  button->SetPropertyValue<String>("Image Base Name", "png/Wave");
  EXPECT_EQ(shown(), 3u);
  ui.desktop.optionKey = true;
  EXPECT_TRUE(ui.click(kInside));
  EXPECT_TRUE(button->isOn());
  // In the middle of a larger button.
  button->setRect(0, 0, 31, 10);
  EXPECT_EQ(ui.pixel({9, 3}), kNothing);
  EXPECT_EQ(ui.pixel({10, 3}), 0xFF000003);
}
