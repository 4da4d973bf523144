#include "Canvas/UI/Widgets/Buttons/CheckBox.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Fonts/FontDescription.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Canvas/Widgets/RecordedParam.h"
#include "tests/Support/PrintString.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00;

class TestCheckBox : public UI::CheckBox {
 public:
  using CheckBox::CheckBox;
  using CheckBox::getLabel;
};

class CheckBoxTest : public testing::Test {
 protected:
  TestCheckBox* make(const char* label = "Label",
                     UI::CheckBox::OptionClick optionClick = UI::CheckBox::kResets) {
    auto* const box = new TestCheckBox(&ui.frame, nullptr, "Box", label, &param, optionClick);
    box->setRect(10, 10, 100, 12);
    box->autoSize();
    box->SetPropertyValue<uint32_t>("Color", kGreen);
    box->SetPropertyValue<String>("UndoPrefix", "Box");
    box->KeyboardMessage.connect([this](const String& text) { messages.push_back(text.CStr()); });
    return box;
  }
  std::vector<std::string> takeMessages() { return std::exchange(messages, {}); }

  TestCanvas ui{{150, 60}};
  RecordedBool param{false};
  std::vector<std::string> messages;
};

constexpr UI::Point kBox{15, 15};

TEST_F(CheckBoxTest, AClickIsOneGesture) {
  TestCheckBox* const box = make();
  std::string signals;
  box->toggledSignal.connect([&] { signals += 't'; });
  box->valueChangedSignal.connect([&] { signals += 'v'; });
  ui.click(kBox);
  EXPECT_TRUE(box->isChecked());
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=1", "end"));
  EXPECT_THAT(takeMessages(), ElementsAre("Box: On"));
  ui.key(UI::kKeyEnter);
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=0", "end"));
  EXPECT_THAT(takeMessages(), ElementsAre("Box: Off"));
  EXPECT_EQ(std::exchange(signals, {}), "tvtv");

  // In a gesture of somebody else's.
  param.editing = true;
  ui.click(kBox);
  EXPECT_THAT(param.takeEvents(), ElementsAre("=1"));
  param.editing = false;
  signals.clear();
  takeMessages();

  // By code and from elsewhere.
  box->setChecked(true);
  EXPECT_THAT(param.takeEvents(), IsEmpty());
  box->setChecked(false);
  EXPECT_EQ(std::exchange(signals, {}), "t");
  param.takeEvents();
  param.SetValue(true);
  EXPECT_TRUE(box->isChecked());
  EXPECT_THAT(param.takeEvents(), ElementsAre("=1"));
  EXPECT_EQ(signals, "");
  EXPECT_THAT(takeMessages(), IsEmpty());
}

TEST_F(CheckBoxTest, AnOptionClickRestoresTheDefault) {
  TestCheckBox* const box = make();
  ui.desktop.optionKey = true;
  ui.click(kBox);
  EXPECT_THAT(param.takeEvents(), IsEmpty());
  param.SetValue(true);
  param.takeEvents();
  ui.click(kBox);
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=0", "end"));
  EXPECT_THAT(takeMessages(), ElementsAre("Box: Off"));
  delete box;

  TestCheckBox* const other = make("Label", UI::CheckBox::kIgnored);
  param.SetValue(true);
  param.takeEvents();
  ui.click(kBox);
  EXPECT_THAT(param.takeEvents(), IsEmpty());
  other->getLabel()->clicked();
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=0", "end"));
}

TEST_F(CheckBoxTest, ALabelOfSeveralLinesBelongsToTheBox) {
  TestCheckBox* const box = make("One\nTwo\nThree");
  const UI::Rect label = box->getLabel()->getRect();
  ASSERT_LT(label.top, 10);
  const UI::Point above{label.left + 2, label.top + 1};
  ui.click(above);
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=1", "end"));
  EXPECT_EQ(ui.frame.getFocus(), box);
  ui.mouse(UI::kLeftMouseDoubleClick, above);
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=0", "end"));
  EXPECT_EQ(box->getFocusRect(), (UI::Rect{10, box->getRect().right, label.top + 2, label.bottom - 2}));

  box->setEnabled(false);
  ui.click(above);
  ui.click(kBox);
  box->getLabel()->clicked();
  box->click();
  EXPECT_THAT(param.takeEvents(), IsEmpty());
}

TEST_F(CheckBoxTest, MakesRoomForItsLabel) {
  TestCheckBox* const box = make();
  const UI::MultiText* const label = box->getLabel();
  const int width = int(label->getWidth());
  EXPECT_EQ(int(box->getWidth()), 12 + 4 + width);
  EXPECT_EQ(label->getRect().left, 10 + 12 + 4);
  EXPECT_EQ(label->getRect().top, 10 + 6 - int(label->getHeight()) / 2 + 1);
  box->setLabelSpacing(10);
  box->setLabelOffsetX(2);
  box->setLabelOffsetY(-3);
  EXPECT_EQ(int(box->getWidth()), 12 + 10 + width);
  EXPECT_EQ(label->getRect().left, 10 + 12 + 10 + 2);
  EXPECT_EQ(label->getRect().top, 10 + 6 - int(label->getHeight()) / 2 + 1 - 3);
  ui.canvas.setFont(UI::DEFAULTFONT_HUGE, UI::FontDescription{.family = "Arial", .size = 24});
  box->setLabelFont(unsigned{UI::DEFAULTFONT_HUGE});
  EXPECT_GT(int(label->getWidth()), width);
  EXPECT_EQ(box->getWidth(), 12 + 10 + label->getWidth());
  box->setLabelFont(unsigned{UI::DEFAULTFONT_NORMAL});
  box->setLabelText("");
  EXPECT_EQ(box->getWidth(), 12u);

  box->setLabelText("Label");
  box->setRect(10, 10, 91, 12);
  box->setLabelOffsetX(0);
  box->setLabelCentred(true);
  box->setRect(10, 10, 91, 12);
  EXPECT_EQ(label->getRect().left, 10 + (91 - width) / 2);
  EXPECT_FALSE(label->isEnabled());
  // The box lies directly above the label.
  EXPECT_EQ(*box->getIndexInParent(), *label->getIndexInParent() + 1);
}

/// A hidden label has no lines to measure.
TEST_F(CheckBoxTest, MakesRoomForALabelThatWasSetWhileHidden) {
  TestCheckBox* const seen = make("Another");
  const UI::Rect expected = seen->getRect();
  const UI::Rect expectedLabel = seen->getLabel()->getRect();
  const std::vector<std::pair<uint32_t, char>> letters{{ui.pixel({0, 0}), '.'}};
  const std::string picture = ui.picture(letters);
  delete seen;

  auto* const panel = new UI::Window(&ui.frame, nullptr, "Panel");
  panel->setRect(0, 0, 150, 60);
  panel->hide();
  auto* const box = new TestCheckBox(&ui.frame, panel, "Box", "One", &param);
  box->setRect(10, 10, 100, 12);
  box->SetPropertyValue<uint32_t>("Color", kGreen);
  box->setLabelText("Another");
  panel->show();
  EXPECT_EQ(ui.picture(letters), picture);
  EXPECT_EQ(box->getRect(), expected);
  EXPECT_EQ(box->getLabel()->getRect(), expectedLabel);
}

TEST_F(CheckBoxTest, DrawsItsStateInItsColour) {
  TestCheckBox* const box = make("");
  box->setRect(1, 1, 6, 6);
  const auto corner = [&] {
    std::string text = "\n";
    for (int y = 0; y < 8; ++y) {
      for (int x = 0; x < 8; ++x) {
        const uint32_t colour = ui.pixel({x, y});
        text += colour == kGreen ? '#' : colour == 0xFF004400 ? '+' : colour == 0xFF000000 ? '.' : '?';
      }
      text += '\n';
    }
    return text;
  };
  EXPECT_EQ(corner(), R"(
........
.######.
.#....#.
.#....#.
.#....#.
.#....#.
.######.
........
)");
  param.SetValue(true);
  EXPECT_EQ(corner(), R"(
........
.######.
.#....#.
.#.##.#.
.#.##.#.
.#....#.
.######.
........
)");
  box->setEnabled(false);
  EXPECT_EQ(box->getLabel()->getEffectiveAlpha(), 135);
  EXPECT_EQ(corner(), R"(
........
.++++++.
.+....+.
.+.++.+.
.+.++.+.
.+....+.
.++++++.
........
)");
}

TEST_F(CheckBoxTest, HighlightsItsLabelWhileChecked) {
  TestCheckBox* const box = make();
  const auto color = [&] { return box->getLabel()->getColor() == kRed ? 'R' : 'G'; };
  box->setHighlightColor(kRed);
  EXPECT_EQ(color(), 'G');
  param.SetValue(true);
  EXPECT_EQ(color(), 'R');
  box->setEnabled(false);
  EXPECT_EQ(color(), 'G');
  box->setEnabled(true);

  UI::PulseOverlayTimer timer(&ui.frame, nullptr, "Timer");
  box->setPulseTimer(&timer);
  const auto pulse = [&] {
    std::string text;
    for (int i = 0; i < 8; ++i) {
      text += color();
      ui.advance(250);
    }
    return text;
  };
  // Dark is the time of the highlight.
  EXPECT_EQ(pulse(), "RRRGGGGG");
  box->hide();
  EXPECT_EQ(timer.getClientPhase(box), UI::PulseOverlayTimer::kIdle);
  box->show();
  EXPECT_EQ(timer.getClientPhase(box), UI::PulseOverlayTimer::kHoldDark);
  param.SetValue(false);
  EXPECT_EQ(timer.getClientPhase(box), UI::PulseOverlayTimer::kIdle);
  EXPECT_EQ(pulse(), "GGGGGGGG");
}

TEST_F(CheckBoxTest, DiesInAnyOrderWithParentLabelAndTimer) {
  for (int order = 0; order < 4; ++order) {
    auto* const parent = new UI::Window(&ui.frame, nullptr, "Parent");
    auto* const box = new TestCheckBox(&ui.frame, parent, "Box", "Label", &param);
    auto* const timer = new UI::PulseOverlayTimer(&ui.frame, nullptr, "Timer");
    box->setHighlightColor(kRed);
    param.SetValue(true);
    box->setPulseTimer(timer);
    if (order & 1) delete timer;
    if (order & 2) delete box;
    delete parent;
    if (!(order & 1)) delete timer;
    param.SetValue(false);
  }
  // A listener of the parameter or of the signals.
  TestCheckBox* const box = make();
  box->valueChangedSignal.connect([&] { delete box; });
  ui.click(kBox);
  TestCheckBox* const other = make();
  const ScopedConnection connection = param.ValueChangedSignal.connect([&](bool) { delete other; });
  ui.click(kBox);
}

}  // namespace
