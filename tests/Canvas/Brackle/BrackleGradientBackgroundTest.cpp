#include "Canvas/UI/Brackle/BrackleGradientBackground.h"

#include <gtest/gtest.h>

#include "tests/Canvas/Core/TestCanvas.h"

using UI::Brackle::GradientBackground;
using UI::Brackle::makeGradientTable;

TEST(BrackleGradientTable, RunsThroughTheHues) {
  const UI::Brackle::GradientTable rainbow = makeGradientTable(0xFF0000, 0x0000FF, 40);
  ASSERT_EQ(rainbow.size(), 40u);
  EXPECT_EQ(rainbow[0], 0xFFFF0000);
  EXPECT_EQ(rainbow[10], 0xFFF8FF00);
  EXPECT_EQ(rainbow[13], 0xFFAAFF00);
  EXPECT_EQ(rainbow[20], 0xFF00FF0D);
  EXPECT_EQ(rainbow[39], 0xFF0000FF);
  EXPECT_EQ(makeGradientTable(0x808080, 0x0000FF, 40)[20], 0xFF5EC163);

  EXPECT_TRUE(makeGradientTable(0xFF0000, 0x0000FF, 0).empty());
  EXPECT_EQ(makeGradientTable(0x123456, 0xFEDCBA, 1), UI::Brackle::GradientTable{0xFF123456});
  // Back to red, whose hue is the lowest, whatever the number of steps.
  for (int height = 2; height <= 250; ++height) {
    const auto table = makeGradientTable(0x0000FF, 0xFF0000, height);
    EXPECT_EQ(table.size(), size_t(std::min(height, 100)));
    EXPECT_EQ(table.back(), 0xFFFF0000) << height;
  }
}

TEST(BrackleGradientBackground, FillsItselfWithBands) {
  TestCanvas ui({20, 300});
  auto* const panel = new GradientBackground(&ui.frame, nullptr, "Panel");
  panel->setRect(0, 0, 10, 40);
  EXPECT_EQ(ui.pixel({5, 39}), 0xFFDFDFDF);
  EXPECT_EQ(ui.pixel({5, 40}), 0xFF000000);

  panel->SetPropertyValue<uint32_t>("Color Gradient Start", 0xFF0000);
  panel->SetPropertyValue<uint32_t>("Color Gradient End", 0x0000FF);
  // Bands of two rows, and none for the rest.
  panel->setRect(0, 0, 10, 250);
  EXPECT_EQ(ui.pixel({5, 1}), 0xFFFF0000);
  EXPECT_EQ(ui.pixel({5, 198}), 0xFF0000FF);
  EXPECT_EQ(ui.pixel({5, 199}), 0xFF0000FF);
  EXPECT_EQ(ui.pixel({5, 200}), 0xFF000000);

  // A colour of 0 is none: the gradient stays.
  panel->SetPropertyValue<uint32_t>("Color Gradient Start", 0);
  panel->restyle();
  EXPECT_EQ(ui.pixel({5, 1}), 0xFFFF0000);
  panel->setRect(0, 0, 10, 0);
  EXPECT_EQ(ui.pixel({5, 1}), 0xFF000000);
}
