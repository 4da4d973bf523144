#include "Canvas/UI/Brackle/BrackleSliderGroup.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Canvas/UI/Core/Palette.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Canvas/Widgets/RecordedParam.h"
#include "tests/Canvas/Widgets/TestPictures.h"
#include "tests/Support/PrintString.h"

namespace {

using UI::Brackle::Slider;

class TestGroup : public UI::Brackle::SliderGroup {
 public:
  using SliderGroup::label;
  using SliderGroup::secondLabel;
  using SliderGroup::SliderGroup;
  using SliderGroup::unitLabel;
};

class BrackleSliderGroupTest : public testing::Test {
 protected:
  BrackleSliderGroupTest() { window->setRect(0, 0, 400, 300); }
  ~BrackleSliderGroupTest() override { String::SetDecimalSeparator('.'); }
  TestGroup* add(UI::Orientation orientation, const char* label) {
    return new TestGroup(&ui.frame, window, "Group", label, orientation, &param, false,
                         Slider::Style::kNormal);
  }

  TestCanvas ui{{400, 300}};
  struct MarkedParam : RecordedFloat {
    using RecordedFloat::RecordedFloat;
    bool GetFlag() const override { return marked; }
    bool marked = false;
  } param{"", 5.0f, value_range<float>{-80.0f, 12.4f}};
  UI::Window* const window = new UI::Window(&ui.frame, nullptr, "Window");
};

}  // namespace

TEST_F(BrackleSliderGroupTest, PlacesItsTextsAroundTheSlider) {
  TestGroup* const level = add(UI::kHorizontal, "Gain");
  level->setRect(10, 20, 100, 21);
  EXPECT_FALSE(level->secondLabel);
  const int height = level->label->getRect().height();
  EXPECT_EQ(level->label->getRect().left, 12);
  EXPECT_EQ(level->label->getRect().top, 29 - height / 2);
  EXPECT_EQ(level->unitLabel->getRect().left, 110);

  level->setLabel("Output\nGain");
  ASSERT_TRUE(level->secondLabel);
  EXPECT_EQ(level->label->getText(), "Output");
  EXPECT_EQ(level->secondLabel->getText(), "Gain");
  EXPECT_GE(level->secondLabel->getRect().top, level->label->getRect().top + height / 2);
  level->setLabel("Gain");
  EXPECT_FALSE(level->secondLabel);

  TestGroup* const upright = add(UI::kVertical, "Gain");
  upright->setRect(10, 20, 41, 100);
  const UI::Rect& label = upright->label->getRect();
  EXPECT_EQ(label.top, 19);
  EXPECT_EQ(label.left + label.width() / 2, 30);
  EXPECT_EQ(upright->unitLabel->getRect().top, 120);
  // The slider stands in the middle of it, too.
  auto* const slider = static_cast<Slider*>(upright->getSlider());
  EXPECT_EQ(slider->getChildren().front()->getFrameRect().left, 10 + 13);

  delete level;
  delete upright;
  EXPECT_TRUE(window->getChildren().empty());
}

TEST_F(BrackleSliderGroupTest, WritesTheEndsOfItsRange) {
  const TestPictures pictures;
  pictures.add("png/SliderHandleHorizontal.png", {30, 21}, 0x800000);
  TestGroup* const group = add(UI::kHorizontal, "");
  group->setRect(0, 0, 200, 21);
  group->SetPropertyValue<bool>("Draw Min/Max Value Labels", true);
  auto* const minimum = dynamic_cast<UI::Text*>(group->getSlider()->findChild("Min Label"));
  auto* const maximum = dynamic_cast<UI::Text*>(group->getSlider()->findChild("Max Label"));
  EXPECT_EQ(minimum->getText(), "-80");
  EXPECT_EQ(maximum->getText(), "12");
  EXPECT_EQ(maximum->getRect().right, 199);
  group->setRect(0, 0, 300, 21);
  EXPECT_EQ(maximum->getRect().right, 299);
  // The slider's ground doesn't cover them, but its handle does.
  const auto pixelsOf = [&](UI::Text* text) {
    std::vector<uint32_t> pixels;
    const UI::Rect area = text->getFrameRect();
    for (int y = area.top; y <= area.bottom; ++y)
      for (int x = area.left; x <= area.right; ++x) pixels.push_back(ui.pixel({x, y}));
    return pixels;
  };
  for (const bool covered : {false, true}) {
    param.SetValue(covered ? 12.4f : 0.0f);
    const auto written = pixelsOf(maximum);
    maximum->hide();
    EXPECT_EQ(pixelsOf(maximum) == written, covered);
    maximum->show();
  }
  // They leave the mouse to the slider.
  const UI::Point onMinimum{minimum->getRect().right - 2, 5};
  ui.press(onMinimum);
  EXPECT_EQ(ui.frame.getCapture(), group->getSlider());
  ui.release(onMinimum);
  for (const value_range<float> range :
       {value_range<float>{0.0000001f, 5.0f}, value_range<float>{-0.0000001f, 5.0f}}) {
    param.SetRange(range);
    group->updateFromParam();
    EXPECT_EQ(minimum->getText(), "0");
  }
}

TEST_F(BrackleSliderGroupTest, TakesValuesThroughTheirText) {
  TestGroup* const group = add(UI::kHorizontal, "");
  for (const char separator : {'.', ','}) {
    String::SetDecimalSeparator(separator);
    group->setValue(1.25f);
    group->setValue(7.5f);
    EXPECT_EQ(param.GetValue(), 7.5f);
    EXPECT_EQ(group->getSlider()->getReadoutText(), separator == '.' ? "7.5" : "7,5");
  }
  param.takeEvents();
  for (const float value : {NAN, INFINITY, -INFINITY}) group->setValue(value);
  group->setValueMapping([](float) { return NAN; }, [](float) { return NAN; });
  group->getSlider()->setPosition(20);
  EXPECT_EQ(param.GetValue(), 7.5f);
  group->setValueMapping({}, {});

  group->SetPropertyValue<float>("Snap Step While Dragging", 5.0f);
  group->getSlider()->setPosition(group->getSlider()->getPositionCount() - 8);
  EXPECT_EQ(param.GetValue(), 5.0f);
  group->setValue(6.0f);
  EXPECT_EQ(param.GetValue(), 6.0f);
  group->SetPropertyValue<bool>("Snap While Editing", true);
  group->setValue(-6.0f);
  EXPECT_EQ(param.GetValue(), -5.0f);
  group->SetPropertyValue<float>("Snap Step While Dragging", NAN);
  group->setValue(2.0f);
  EXPECT_EQ(param.GetValue(), 2.0f);

  param.marked = true;
  group->updateFromParam();
  group->getSlider()->setPosition(0);
  EXPECT_EQ(param.GetValue(), -80.0f);
  EXPECT_EQ(group->getSlider()->getReadoutText(), "-Inf");
}

TEST_F(BrackleSliderGroupTest, SurvivesAnyRange) {
  TestGroup* const group = add(UI::kHorizontal, "");
  group->SetPropertyValue<bool>("Draw Min/Max Value Labels", true);
  for (const value_range<float> range :
       {value_range<float>{0, 0}, value_range<float>{5, -5}, value_range<float>{-INFINITY, INFINITY},
        value_range<float>{NAN, 1}}) {
    param.SetRange(range);
    group->updateFromParam();
    ui.click({30, 10});
    ui.wheel({30, 10}, 1);
    ui.paint();
    EXPECT_TRUE(std::isfinite(param.GetValue()));
  }
}

TEST_F(BrackleSliderGroupTest, ShowsUnitsAtTheReadoutAndPassesClicksOn) {
  TestGroup* const group = add(UI::kHorizontal, "Gain");
  group->setRect(60, 20, 100, 21);
  group->SetPropertyValue<String>("Text Of Units Label", "Hz");
  group->SetPropertyValue<bool>("Show Label For Units", true);
  auto* const units = dynamic_cast<UI::Text*>(window->findChild("Group Slider Readout Units Label"));
  auto* const slider = static_cast<Slider*>(group->getSlider());
  EXPECT_EQ(units->getText(), "Hz");
  EXPECT_TRUE(units->isVisible());
  EXPECT_EQ(units->getRect().left, slider->getReadout()->getRect().right + 5);
  group->SetPropertyValue<int>("Unit Label X Offset", 4);
  EXPECT_EQ(units->getRect().left, slider->getReadout()->getRect().right + 9);

  int clicks = 0;
  group->sliderReadoutClicked.connect([&] { ++clicks; });
  const UI::Rect readout = slider->getReadout()->getFrameRect();
  ui.click({readout.left + 5, readout.top + 5});
  EXPECT_EQ(clicks, 1);

  group->setEnabled(false);
  EXPECT_EQ(slider->getEffectiveAlpha(), 120);
  EXPECT_EQ(group->label->getEffectiveAlpha(), 255);
  ui.click({readout.left + 5, readout.top + 5});
  ui.click({110, 30});
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(param.GetValue(), 5.0f);
}
