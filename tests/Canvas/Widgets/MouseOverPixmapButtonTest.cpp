#include "Canvas/UI/Widgets/Buttons/MouseOverPixmapButton.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Canvas/UI/Properties/StyleSheet.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Canvas/Widgets/RecordedParam.h"
#include "tests/Canvas/Widgets/TestPictures.h"
#include "tests/Support/PrintString.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Mode = UI::ButtonMode;

constexpr UI::Point kInside{5, 5}, kOutside{35, 5};
constexpr char kIdleImage[] = "Image Button Not Pressed Without Mouse Over";
constexpr char kInvert[] = "Invert UI State (off when controller is on, on when controller is off)";

class MouseOverPixmapButtonTest : public testing::Test {
 protected:
  MouseOverPixmapButtonTest() {
    for (const auto& [name, colour] : std::vector<std::pair<const char*, uint32_t>>{
             {"Off", 0x10}, {"OffOver", 0x20}, {"On", 0x30}, {"OnOver", 0x40}})
      pictures.add(std::string("UI/") + name + ".png", {20, 10}, colour);
    ui.frame.mouseEntered();
    button = new UI::MouseOverPixmapButton(&ui.frame, nullptr, "Button");
    button->setParam(&param);
    param.takeEvents();
  }
  void useFourPictures() {
    button->SetPropertyValue<String>(kIdleImage, "UI/Off.png");
    button->SetPropertyValue<String>("Image Button Not Pressed With Mouse Over", "UI/OffOver.png");
    button->SetPropertyValue<String>("Image Button Pressed Without Mouse Over", "UI/On.png");
    button->SetPropertyValue<String>("Image Button Pressed With Mouse Over", "UI/OnOver.png");
  }
  /// The blue of the picture, off and on, each beside the mouse and under it.
  std::vector<unsigned> shown() {
    std::vector<unsigned> colours;
    for (const bool on : {false, true}) {
      param.SetValue(on);
      for (const UI::Point& mouse : {kOutside, kInside}) {
        ui.move(mouse);
        colours.push_back(ui.pixel(kInside) & 0xFF);
      }
    }
    param.takeEvents();
    return colours;
  }
  void setMode(Mode mode) { button->SetPropertyValue<Mode>("Button Mode", mode); }

  const TestPictures pictures;
  TestCanvas ui{{40, 20}};
  RecordedBool param{false};
  UI::MouseOverPixmapButton* button;
};

TEST_F(MouseOverPixmapButtonTest, HasAPictureForEachState) {
  useFourPictures();
  EXPECT_EQ(button->getWidth(), 20u);
  EXPECT_THAT(shown(), ElementsAre(0x10, 0x20, 0x30, 0x40));
  button->SetPropertyValue<bool>(kInvert, true);
  EXPECT_THAT(shown(), ElementsAre(0x30, 0x40, 0x10, 0x20));
  // A disabled button shows no mouse, and is paler.
  button->SetPropertyValue<bool>(kInvert, false);
  button->SetPropertyValue<uint32_t>("Disabled Alpha Value (0->255)", 255);
  button->setEnabled(false);
  EXPECT_THAT(shown(), ElementsAre(0x10, 0x10, 0x30, 0x30));
  button->SetPropertyValue<uint32_t>("Disabled Alpha Value (0->255)", 135);
  EXPECT_EQ(button->getStateAlpha(), 135);
}

TEST_F(MouseOverPixmapButtonTest, OnePictureMayServeInFourColours) {
  button->SetPropertyValue<String>(kIdleImage, "UI/Off.png");
  EXPECT_THAT(shown(), ElementsAre(0x10, 0x10, 0x10, 0x10));
  button->SetPropertyValue<bool>("Use Color Overlays For Button States", true);
  using Color = checked_value<uint32_t>;
  button->SetPropertyValue<Color>("Color Overlay For Button Not Pressed With Mouse Over", 0xFF000077u);
  button->SetPropertyValue<Color>("Color Overlay For Button Pressed Without Mouse Over", 0xFF000088u);
  EXPECT_THAT(shown(), ElementsAre(0x10, 0x77, 0x88, 0x10));
  button->SetPropertyValue<bool>("Use Color Overlays For Button States", false);
  EXPECT_THAT(shown(), ElementsAre(0x10, 0x10, 0x10, 0x10));
}

TEST_F(MouseOverPixmapButtonTest, ClicksWriteTheParameterWhereTheStateIsKept) {
  useFourPictures();
  const auto click = [&] {
    ui.click(kInside);
    return param.takeEvents();
  };
  for (const Mode mode : {Mode::MODE_DEFAULT, Mode::MODE_EMITONMOUSEPRESS}) {
    setMode(mode);
    EXPECT_THAT(click(), IsEmpty());
  }
  for (const Mode mode : {Mode::MODE_TOGGLEONMOUSEPRESS, Mode::MODE_TOGGLEONMOUSERELEASE}) {
    setMode(mode);
    EXPECT_THAT(click(), ElementsAre("begin", "=1", "end"));
    EXPECT_TRUE(button->isPressed());
    EXPECT_THAT(click(), ElementsAre("begin", "=0", "end"));
  }
  // A release beside the button changes nothing.
  ui.press(kInside);
  ui.move(kOutside, UI::kButtonFlag);
  ui.release(kOutside);
  EXPECT_FALSE(button->isPressed());
  EXPECT_THAT(param.takeEvents(), IsEmpty());

  button->SetPropertyValue<bool>(kInvert, true);
  EXPECT_TRUE(button->isOn());
  EXPECT_TRUE(button->isPressed());
  EXPECT_THAT(click(), ElementsAre("begin", "=1", "end"));
  button->setOn(true);
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=0", "end"));
  button->setOn(true);
  EXPECT_THAT(param.takeEvents(), IsEmpty());
  param.SetValue(true);
  EXPECT_FALSE(button->isPressed());
  EXPECT_THAT(param.takeEvents(), ElementsAre("=1"));
}

TEST_F(MouseOverPixmapButtonTest, TheIdlePictureSizesTheButton) {
  pictures.add("UI/Small.png", {7, 3}, 0);
  useFourPictures();
  button->SetPropertyValue<String>("Image Button Pressed With Mouse Over", "UI/Small.png");
  EXPECT_EQ(button->getWidth(), 20u);
  button->SetPropertyValue<bool>("Auto-resize when \"Not Pressed Without Mouse Over\" image is changed.",
                                 false);
  button->SetPropertyValue<String>(kIdleImage, "UI/Small.png");
  EXPECT_EQ(button->getWidth(), 20u);
  EXPECT_EQ(button->getInternalPixmap()->getWidth(), 7u);
  button->SetPropertyValue<String>(kIdleImage, "UI/Missing.png");
  EXPECT_EQ(button->getInternalPixmap()->getWidth(), 7u);
  ui.paint();
}

/// The style sheet's pictures count at once, its mode only after a change.
TEST_F(MouseOverPixmapButtonTest, StartsFromTheStyleSheet) {
  Util::StyleSheet& sheet = *ui.canvas.getStyleSheet();
  sheet.SetProperty("MouseOverPixmapButton", kIdleImage, "Image", String("UI/On.png"));
  sheet.SetProperty("MouseOverPixmapButton", "Button Mode", "Button Mode", Mode::MODE_STICKY);
  const UI::MouseOverPixmapButton* const styled = new UI::MouseOverPixmapButton(&ui.frame, nullptr, "Styled");
  EXPECT_EQ(styled->getWidth(), 20u);
  EXPECT_EQ(styled->GetProperty<Mode>("Button Mode"), checked_value<Mode>(Mode::MODE_STICKY));
  EXPECT_EQ(styled->getMode(), Mode::MODE_DEFAULT);
}

}  // namespace
