/*
 * Checks the look and behaviour of check boxes, group check boxes and radio buttons by reading
 * pixels of a test canvas. The pictures are each filled with one colour number, so the value at a
 * point tells which of them was painted there, and 0 that none was. A widget that follows another
 * in a test takes the same place, so the earlier one is deleted first.
 */
#include "Canvas/UI/Brackle/BrackleCheckBox.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Brackle/BrackleGroupCheckBox.h"
#include "Canvas/UI/Brackle/BrackleRadioButton.h"
#include "Canvas/UI/Core/Palette.h"
#include "Controller/Param.h"
#include "tests/Canvas/Widgets/TestPictures.h"

namespace {

using namespace UI::Brackle;

constexpr uint32_t kGround = 1, kTick = 2, kWhiteOn = 3, kWhiteOff = 4, kMixed = 5;

/// Pictures of one colour each, as large as the product's.
class BrackleCheckBoxTest : public testing::Test {
 protected:
  BrackleCheckBoxTest() {
    pictures.add("png/ControlBackground/ControlBackground_CenterFill.png", {1, 1}, kGround);
    pictures.add("png/Checkmark_Blue.png", {15, 15}, kTick);
    pictures.add("png/Checkbox_Popover_On.png", {12, 12}, kWhiteOn);
    pictures.add("png/Checkbox_Popover_Off.png", {12, 12}, kWhiteOff);
    pictures.add("png/AlteredSelectionState.png", {11, 3}, kMixed);
  }
  // Drops the alpha byte, since the colour numbers use only the lower bits.
  uint32_t colorAt(int x, int y) { return ui.pixel({x, y}) & 0xFFFFFF; }
  CheckBox* add(const CheckBox::Options& options = {}, Controller::BoolParam* param = nullptr) {
    return new CheckBox(&ui.frame, nullptr, "Box", "Label", param, options);
  }

  // Declared before the canvas and thus destroyed after it.
  TestPictures pictures;
  TestCanvas ui{{100, 40}};
};

}  // namespace

TEST_F(BrackleCheckBoxTest, DrawsItsStateInBothStyles) {
  CheckBox* const box = add();
  EXPECT_EQ(box->getHeight(), 16u);
  EXPECT_EQ(colorAt(5, 8), kGround);
  ui.click({5, 8});
  EXPECT_TRUE(box->isChecked());
  // The box is 16 high and the tick 15, so row 0 shows the ground and the tick fills rows 1 to 15.
  EXPECT_EQ(colorAt(5, 0), kGround);
  EXPECT_EQ(colorAt(5, 1), kTick);
  EXPECT_EQ(colorAt(5, 15), kTick);

  box->SetPropertyValue<bool>("White Style", true);
  // The white picture starts at row 0 and is 12 high; row 13 lies below it and stays empty, as
  // this style paints no ground.
  EXPECT_EQ(colorAt(5, 0), kWhiteOn);
  EXPECT_EQ(colorAt(5, 13), 0u);
  box->setChecked(false);
  EXPECT_EQ(colorAt(5, 0), kWhiteOff);
  box->SetPropertyValue<bool>("White Style", false);
  EXPECT_EQ(colorAt(5, 8), kGround);
  delete box;

  CheckBox* const inverted = add({.inverted = true});
  EXPECT_EQ(colorAt(5, 8), kTick);
  inverted->setEnabled(false);
  EXPECT_EQ(inverted->getAlpha(), 119);
  ui.click({5, 8});
  EXPECT_FALSE(inverted->isChecked());
}

TEST_F(BrackleCheckBoxTest, TheLabelGlowsInTheUpperHalfOfThePulse) {
  auto palette = std::make_unique<UI::Palette>();
  palette->SetColor("LabelTextColor", 0xFFBBBBBB);
  palette->SetColor("TealColor", 0xFF37C0E7);
  ui.canvas.setPalette(std::move(palette));
  CheckBox* const box = add({.pulsingLabel = true});
  const auto labelColor = [&] { return ui.frame.findWindow("CheckBox Box Label Text")->getColorProperty(); };
  // An unchecked box ignores the pulse, even at its peak.
  box->pulseUpdate(0, 255);
  EXPECT_EQ(labelColor(), 0xFFBBBBBBu);
  box->setChecked(true);
  // Up to 127 the label keeps its own colour, and from there to 255 it moves to teal. At 200 the
  // share is (200 - 127) / 128, about 0.57, which takes red from 187 towards 55 as far as 111, or
  // 0x6F.
  for (const auto& [alpha, color] : {std::pair<uint8_t, uint32_t>(126, 0xFFBBBBBB),
                                     {127, 0xFFBBBBBB},
                                     {200, 0xFF6FBDD3},
                                     {255, 0xFF37C0E7}}) {
    box->pulseUpdate(0, alpha);
    EXPECT_EQ(labelColor(), color) << int(alpha);
  }
  box->setParam(nullptr);
  EXPECT_EQ(labelColor(), 0xFFBBBBBBu);
}

TEST_F(BrackleCheckBoxTest, AGroupShowsAndSwitchesAllOfItsMembers) {
  Controller::BoolParamMemory params[]{Controller::BoolParamMemory(false), Controller::BoolParamMemory(false),
                                       Controller::BoolParamMemory(false)};
  Controller::BoolParamMemory other(true);
  auto* const group = new GroupCheckBox(&ui.frame, nullptr, "Group");
  // Parent of the members, so that the pixels read come from the group box alone.
  auto* const hidden = new UI::Window(&ui.frame, nullptr, "Hidden");
  hidden->hide();
  std::vector<UI::CheckBox*> boxes;
  for (Controller::BoolParam& param : params)
    boxes.push_back(new CheckBox(&ui.frame, hidden, "Box", "", &param, {}));
  group->setGroup(boxes);
  const UI::Point middle{5, 8};
  EXPECT_EQ(colorAt(middle.x, middle.y), kGround);
  params[1].SetValue(true);
  EXPECT_EQ(colorAt(middle.x, middle.y), kMixed);
  ui.click(middle);
  for (const auto& param : params) EXPECT_TRUE(param.GetValue());
  EXPECT_EQ(colorAt(middle.x, middle.y), kTick);
  ui.click(middle);
  for (const auto& param : params) EXPECT_FALSE(param.GetValue());

  // A member is bound anew, and another one is destroyed.
  boxes[0]->setParam(&other);
  // The first box now reads true from its new parameter while the other two are false, so the
  // group is mixed.
  EXPECT_EQ(colorAt(middle.x, middle.y), kMixed);
  other.SetValue(false);
  EXPECT_EQ(colorAt(middle.x, middle.y), kGround);
  // The group has to forget the destroyed box, since the next click switches its members.
  delete boxes[2];
  ui.click(middle);
  EXPECT_TRUE(other.GetValue());
  EXPECT_FALSE(params[0].GetValue());
  EXPECT_FALSE(params[2].GetValue());

  // An empty group shows the ground, although the last click had switched its members on.
  group->setGroup({});
  EXPECT_FALSE(group->isEnabled());
  EXPECT_EQ(colorAt(middle.x, middle.y), kGround);
}

TEST_F(BrackleCheckBoxTest, ARadioButtonIsAsHighAsItsPicture) {
  pictures.add("png/RadioButton_On.png", {15, 15}, 6);
  pictures.add("png/RadioButton_Off.png", {15, 15}, 7);
  pictures.add("png/RadioButton_Popover_Off.png", {12, 12}, 8);
  pictures.add("Large.png", {20, 20}, 9);
  auto* const button =
      new RadioButton(&ui.frame, nullptr, "Button", "45", nullptr, 1, RadioButton::Style::kStandard);
  EXPECT_EQ(button->getHeight(), 15u);
  EXPECT_EQ(colorAt(5, 5), 7u);
  ui.click({5, 5});
  EXPECT_EQ(colorAt(5, 5), 6u);
  const unsigned width = button->getWidth();
  // The size follows the picture for off, even though the button is on: the height becomes 20, and
  // the width grows by 20 - 15.
  button->SetPropertyValue<String>("Radio Button Off Bits", "Large.png");
  EXPECT_EQ(button->getHeight(), 20u);
  EXPECT_EQ(button->getWidth(), width + 5);
  button->SetPropertyValue<String>("Radio Button On Bits", "Missing.png");
  EXPECT_EQ(colorAt(5, 5), 0u);
  delete button;
  new RadioButton(&ui.frame, nullptr, "Button", "A", nullptr, 1, RadioButton::Style::kPopover);
  EXPECT_EQ(colorAt(5, 5), 8u);
}
