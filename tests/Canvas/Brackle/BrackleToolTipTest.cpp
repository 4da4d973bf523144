#include "Canvas/UI/Brackle/BrackleToolTip.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Fonts/Font.h"
#include "tests/Canvas/Core/TestCanvas.h"

TEST(BrackleToolTip, FramesItsLines) {
  TestCanvas ui;
  auto* const toolTip = new UI::Brackle::ToolTip(&ui.frame);
  toolTip->setText("One\nTwo and more\nThree");
  const unsigned line = unsigned(ui.canvas.getFont()->getLineHeight());
  EXPECT_EQ(toolTip->getHeight(), 3 * (line + 2) + 2);
  EXPECT_EQ(toolTip->getWidth(), unsigned(ui.canvas.getFont()->measureText("Two and more")) + 8);
  // Colours that the palette lacks are transparent.
  EXPECT_EQ(ui.pixel({0, 0}), 0xFF000000);

  ui.canvas.setPaletteColor("ToolTipBorderColor", 0xFF102030);
  ui.canvas.setPaletteColor("TooltTipFillColor", 0xFF405060);
  toolTip->notifyPaletteChanged(false);
  const int right = int(toolTip->getWidth()) - 1;
  const int bottom = int(toolTip->getHeight()) - 1;
  for (const UI::Point& corner : {UI::Point{0, 0}, {right, 0}, {0, bottom}, {right, bottom}})
    EXPECT_EQ(ui.pixel(corner), 0xFF102030);
  EXPECT_EQ(ui.pixel({1, 1}), 0xFF405060);
  EXPECT_EQ(ui.pixel({right - 1, bottom - 1}), 0xFF405060);
}
