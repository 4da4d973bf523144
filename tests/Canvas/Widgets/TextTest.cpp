#include "Canvas/UI/Widgets/Text/Text.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"
#include "Canvas/UI/Fonts/Font.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

/// The sum of all that is drawn, white on black.
unsigned inkOf(UI::DIBits& picture) {
  unsigned ink = 0;
  for (int i = 0; i < picture.getWidth() * picture.getHeight(); ++i) ink += picture.getPixels()[i] & 0xFF;
  return ink;
}

TEST(TextTest, HasRoomForTheAccentsOfCapitals) {
  for (const float scale : {1.0f, 2.0f}) {
    TestHostWindow::initialScale = scale;
    for (const float size : {8.0f, 9.0f, 10.0f, 11.0f, 12.0f}) {
      for (const bool preRendered : {false, true}) {
        TestCanvas ui{{100, 50}};
        UI::FontDescription description{.family = "Arial", .size = size, .antialias = 1};
        ui.canvas.setFont(0u, description);
        const String word = "\u00C9\u0160\u017D";
        UI::Text& text = *new UI::Text(&ui.frame, nullptr, "Text", word, 0u);
        text.SetPropertyValue<uint32_t>("Color", 0xFFFFFFFF);
        text.setPreRendered(preRendered);
        const auto draw = [&](const UI::Size& area, const auto& drawIt) {
          UI::MemoryDrawContext context("Text");
          context.resize(area, scale);
          context.fillRect({0, area.width - 1, 0, area.height - 1}, 1, 0xFF000000, 255);
          drawIt(context);
          return inkOf(*context.copyToDIBits());
        };
        const UI::Size own{static_cast<int>(text.getWidth()), static_cast<int>(text.getHeight())};
        const unsigned whole = draw({100, 50}, [&](UI::DrawContext& context) {
          context.drawText(*ui.canvas.getFont(0u), UI::Point{0, 10}, word, 0xFFFFFFFF, 255);
        });
        EXPECT_GT(whole, 0u);
        EXPECT_NEAR(draw(own, [&](UI::DrawContext& context) { text.draw(context); }), whole, whole / 50)
            << size << " points, scale " << scale << ", pre-rendered " << preRendered;
      }
    }
  }
  TestHostWindow::initialScale = 1;
}

}  // namespace
