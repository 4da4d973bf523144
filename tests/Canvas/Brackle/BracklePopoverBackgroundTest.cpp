#include "Canvas/UI/Brackle/BracklePopoverBackground.h"

#include <gtest/gtest.h>

#include "tests/Canvas/Widgets/TestPictures.h"

namespace {

using UI::Brackle::PopoverBackground;
using ArrowStyle = PopoverBackground::ArrowStyle;

}  // namespace

TEST(BracklePopoverBackground, LeavesRoomForItsArrow) {
  const TestPictures pictures;
  for (const char* piece : {"TopLeft", "TopFill", "TopRight", "LeftFill", "CenterFill", "RightFill",
                            "BottomLeft", "BottomFill", "BottomRight"})
    pictures.add("png/PopoverBackground_" + std::string(piece) + ".png", {2, 2},
                 piece == std::string("RightFill") ? 0x00FF00 : 0xFFFFFF);
  pictures.add("png/Popover_Arrow_Left.png", {13, 4}, 0x0000FF);
  pictures.add("png/Popover_Arrow_Right.png", {13, 4}, 0x0000FF);
  pictures.add("png/Popover_Arrow_Down.png", {4, 12}, 0x0000FF);
  pictures.add("png/Popover_Arrow_DownRight.png", {4, 13}, 0x0000FF);

  const struct {
    ArrowStyle style;
    /// Where the frame is seen, and the arrow; without one {99, 0, 99, 0}.
    UI::Rect frame, arrow;
  } cases[] = {
      {ArrowStyle::kNone, {0, 39, 0, 29}, {99, 0, 99, 0}},
      {ArrowStyle::kLeft, {13, 39, 0, 29}, {0, 12, 5, 8}},
      {ArrowStyle::kRight, {0, 26, 0, 29}, {27, 39, 5, 8}},
      {ArrowStyle::kBottom, {0, 39, 0, 17}, {5, 8, 18, 29}},
      {ArrowStyle::kBottomRight, {0, 39, 0, 17}, {5, 8, 17, 29}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(int(test.style));
    TestCanvas ui({50, 40});
    auto* const panel = new PopoverBackground(&ui.frame, nullptr, "Panel", test.style, 5);
    EXPECT_EQ(panel->getWidth(), 100u);
    panel->setRect(0, 0, 40, 30);
    UI::Rect frame{99, 0, 99, 0}, arrow{99, 0, 99, 0};
    for (int y = 0; y < 40; ++y) {
      for (int x = 0; x < 50; ++x) {
        const uint32_t pixel = ui.pixel({x, y});
        if (pixel == 0xFF000000) continue;
        UI::Rect& rect = pixel == 0xFF0000FF ? arrow : frame;
        rect = {std::min(rect.left, x), std::max(rect.right, x), std::min(rect.top, y),
                std::max(rect.bottom, y)};
      }
    }
    EXPECT_EQ(frame, test.frame);
    EXPECT_EQ(arrow, test.arrow);
    // The right edge goes on down to the arrow.
    EXPECT_EQ(ui.pixel({39, 17}), test.style == ArrowStyle::kBottomRight ? 0xFF00FF00 : ui.pixel({38, 17}));

    for (const unsigned kind :
         {UI::kLeftMouseDown, UI::kLeftMouseUp, UI::kLeftMouseDoubleClick, UI::kRightMouseDown,
          UI::kRightMouseUp, UI::kRightMouseDoubleClick, UI::kMouseMove, UI::kMouseWheel})
      EXPECT_TRUE(ui.mouse(kind, {2, 28}, UI::kButtonFlag, 120)) << kind;

    for (const unsigned size : {0u, 1u, 5u}) {
      panel->setRect(0, 0, size, size);
      ui.paint();
      EXPECT_EQ(ui.pixel({int(size), 0}), 0xFF000000);
    }
  }
}
