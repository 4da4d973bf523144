#include "Canvas/UI/Widgets/Text/Legend.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Canvas/UI/Fonts/FontDescription.h"
#include "Canvas/UI/Widgets/Containers/BracketSet.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"

namespace {

constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF, kWhite = 0xFFFFFFFF, kGround = 0xFF00FF00,
                   kBlack = 0xFF000000;

class LegendTest : public testing::Test {
 protected:
  LegendTest() {
    ui.frame.setBackgroundColor(kGround);
    legend->setRect(0, 0, 300, 50);
    legend->addItem(kRed, "First", kGround);
    legend->addItem(kBlue, "Second", kGround);
    legend->setEnabled(true);
  }
  UI::Rect label(int index) const { return legend->getChild(unsigned(index))->getRect(); }
  /// The row of pixels in the middle of the swatches.
  std::string row(int from, int count) {
    std::string text;
    for (int x = from; x < from + count; ++x) {
      const uint32_t colour = ui.pixel({x, int(legend->getHeight()) / 2});
      text += colour == kRed     ? 'r'
              : colour == kBlue  ? 'b'
              : colour == kWhite ? 'w'
              : colour == kBlack ? '|'
                                 : '.';
    }
    return text;
  }

  TestCanvas ui{{300, 50}};
  UI::Legend* const legend = new UI::Legend(&ui.frame, nullptr, "Legend");
};

TEST_F(LegendTest, StandsAtTheRight) {
  // The last swatch ends 14 pixels and the spare one before the edge.
  const int total = label(0).width() + label(1).width() + 2 * (8 + 15) + 12 + 1;
  const int start = 299 - 13 - total;
  EXPECT_EQ(label(0).left, start);
  EXPECT_EQ(label(1).left, start + label(0).width() + 8 + 15 + 12);
  EXPECT_EQ(row(label(0).right + 8, 17), "|rrrrrrrrrrrrrrr|");
  legend->setAlignRight(false);
  legend->layoutItems();
  EXPECT_EQ(label(0).left, 14);
  legend->SetPropertyValue<bool>("Place Text on Left", false);
  EXPECT_EQ(label(0).left, 14 + 15 + 8);
  EXPECT_EQ(row(13, 17), "|rrrrrrrrrrrrrrr|");
  const int top = label(0).top;
  legend->SetPropertyValue<int>("Text Labels Y Offset", 3);
  EXPECT_EQ(label(0).top, top + 3);
}

TEST_F(LegendTest, SwatchesShowTheirState) {
  const int left = label(0).right + 8;
  legend->setItemColors(0, {kRed, kBlue});
  EXPECT_EQ(row(left, 17), "|rrrrrrrbbbbbbbb|");
  legend->setItemFillFraction(0, 0.5f);
  EXPECT_EQ(row(left, 17), "|rrrrbbbb.......|");
  for (const float fraction : {-1.0f, 0.0f, std::numeric_limits<float>::quiet_NaN()}) {
    legend->setItemFillFraction(0, fraction);
    EXPECT_EQ(row(left, 17), "|...............|");
  }
  legend->setItemFillFraction(0, {});
  legend->setItemChecked(0, false);
  EXPECT_EQ(row(left, 17), ".w.............w.");
  legend->setItemChecked(7, false);
  {
    Controller::BoolParamMemory param(true);
    legend->setItemParam(&param, 0);
    EXPECT_EQ(row(left, 17), "|rrrrrrrbbbbbbbb|");
    param.SetValue(false);
    EXPECT_EQ(row(left, 17), ".w.............w.");
  }
  // The parameter is gone, and the entry has its own again.
  legend->setItemChecked(0, true);
  EXPECT_EQ(row(left, 17), "|rrrrrrrbbbbbbbb|");
}

TEST_F(LegendTest, ReportsClicks) {
  std::vector<unsigned> clicks;
  legend->itemClicked.connect([&](unsigned index) { clicks.push_back(index); });
  const int end = label(0).right + 1 + 8 + 15;
  for (const int x : {0, end + 6, end + 7}) EXPECT_TRUE(ui.click({x, 5}));
  EXPECT_FALSE(ui.click({299, 5}));
  EXPECT_THAT(clicks, testing::ElementsAre(0, 0, 1));
  // Too narrow for its entries it shows texts alone.
  legend->setRect(0, 0, 40, 50);
  EXPECT_TRUE(ui.click({5, 5}));
  EXPECT_EQ(clicks.size(), 3u);
  legend->clearItems();
  EXPECT_TRUE(legend->getChildren().empty());
  EXPECT_FALSE(ui.click({5, 5}));
}

// Brackets ------------------------------------------------------------------------------------------------

TEST(BracketSet, OpensFromTheMiddle) {
  TestCanvas ui({120, 130});
  auto* const set = new UI::BracketSet(&ui.frame, nullptr, "Set", "");
  set->setRect(10, 20, 100, 100);
  const auto row = [&](int y) {
    std::string text;
    for (int x = 10; x < 110; ++x) text += ui.pixel({x, y}) == 0xFF808080 ? '#' : '.';
    return text;
  };
  const std::string gap(60, '.'), arm(20, '#'), inner(88, '.'), upright(6, '#');
  EXPECT_EQ(row(20), arm + gap + arm);
  EXPECT_EQ(row(119), arm + gap + arm);
  EXPECT_EQ(row(60), upright + inner + upright);

  set->animateShow({}, 1000, {});
  ui.advance(500);
  const UI::Window* const brackets = set->getChild(0);
  EXPECT_EQ(brackets->getRect().left, 25);
  EXPECT_NEAR(brackets->getAlpha(), 128, 1);
  ui.advance(500);
  EXPECT_EQ(row(60), upright + inner + upright);
}

TEST(BracketSet, ItsCaptionStandsOnTheUpperEdge) {
  TestCanvas ui({120, 130});
  auto* const set = new UI::BracketSet(&ui.frame, nullptr, "Set", "Caption");
  set->setRect(10, 20, 100, 100);
  auto* const caption = ui.frame.findWindow("BracketSet Set Caption Text");
  ASSERT_NE(caption, nullptr);
  EXPECT_EQ(caption->getRect().left, 10 + 50 - int(caption->getWidth()) / 2);
  EXPECT_EQ(caption->getRect().top, 20 - int(caption->getHeight()) / 2);
  ui.canvas.setFont(UI::DEFAULTFONT_HUGE, UI::FontDescription{.family = "Arial", .size = 24});
  set->setCaptionFont(UI::DEFAULTFONT_HUGE);
  EXPECT_EQ(caption->getRect().left, 10 + 50 - int(caption->getWidth()) / 2);
  set->SetPropertyValue<uint32_t>("Color", kRed);
  EXPECT_EQ(caption->getColor(), kRed);
  set->hide();
  EXPECT_FALSE(caption->isVisible());
  delete set;
  EXPECT_EQ(ui.frame.findWindow("BracketSet Set Caption Text"), nullptr);
}

}  // namespace
