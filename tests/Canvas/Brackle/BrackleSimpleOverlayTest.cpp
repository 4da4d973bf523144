#include "Canvas/UI/Brackle/BrackleSimpleOverlay.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Widgets/Containers/Line.h"
#include "tests/Canvas/Core/TestCanvas.h"

TEST(BrackleSimpleOverlay, TintsWhatLiesBeneath) {
  TestCanvas ui;
  auto* const overlay = new UI::Brackle::SimpleOverlay(&ui.frame, nullptr, "Overlay");
  overlay->setRect(10, 10, 20, 20);
  new UI::Line(&ui.frame, overlay, "Line", UI::Window::kNoSave, UI::Rect{0, 19, 5, 5}, 0xFFFF0000);
  EXPECT_EQ(ui.pixel({9, 15}), 0xFF000000);
  EXPECT_EQ(ui.pixel({10, 15}), 0xFF444444);
  EXPECT_EQ(ui.pixel({29, 29}), 0xFF444444);

  const struct { uint32_t alpha, pixel; } cases[] = {{0, 0xFF000000}, {255, 0xFF102030}, {256, 0xFF000000}};
  overlay->SetPropertyValue<uint32_t>("Color Overlay", 0x00102030);
  for (const auto& test : cases) {
    overlay->SetPropertyValue<uint32_t>("Color Alpha", test.alpha);
    overlay->invalidate();
    EXPECT_EQ(ui.pixel({15, 15}), test.pixel) << test.alpha;
  }
}
