#include "Canvas/UI/Widgets/Values/ScrubText.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Widgets/Lists/Menu.h"
#include "qBBase/Util/Clipboard.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Canvas/Widgets/RecordedParam.h"
#include "tests/Support/PrintString.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr UI::Point kText{20, 15};

class TestScrubText : public UI::ScrubText {
 public:
  using ScrubText::ScrubText;
  void copy() { onClipboardMenu(ClipboardAction::kCopy); }
  void paste() { onClipboardMenu(ClipboardAction::kPaste); }
};

class ScrubTextTest : public testing::Test {
 protected:
  ScrubTextTest() {
    text->setRect(10, 10, 60, 14);
    text->KeyboardMessage.connect([this](const String& message) { messages.push_back(message.CStr()); });
    text->SetPropertyValue<String>("UndoPrefix", "Level");
  }
  void bind(float min, float max, float value) {
    param.SetRange({min, max});
    param.SetValue(value);
    text->updateFromParam();
    param.takeEvents();
  }
  /// What the action adds to the value.
  template <typename Action>
  float change(const Action& action) {
    const float old = param.GetValue();
    action();
    return param.GetValue() - old;
  }
  void drag(int right, int up, unsigned flags = 0) {
    ui.press(kText);
    ui.move({kText.x + right, kText.y - up}, UI::kButtonFlag | flags);
    ui.release(kText);
  }

  TestCanvas ui{{120, 40}};
  RecordedFloat param{"", 50.0f, value_range<float>{0.0f, 100.0f}};
  std::vector<std::string> messages;
  TestScrubText* const text = new TestScrubText(&ui.frame, nullptr, "Scrub", &param);
};

TEST_F(ScrubTextTest, TheRangeSetsDecimalsAndSpeed) {
  const struct {
    float min, max, value;
    const char* text;
    float changeOfTwentyPixels;
  } cases[] = {{0, 1, 0.5f, "0.50", 0.2f},
               {0, 10, 5, "5.00", 2},
               {0, 100, 50, "50.0", 20},
               {20, 20000, 1000, "1000", 200}};
  for (const auto& test : cases) {
    bind(test.min, test.max, test.value);
    EXPECT_EQ(text->getText(), test.text);
    EXPECT_NEAR(change([&] { drag(10, 10); }), test.changeOfTwentyPixels, 1e-4);
  }
  bind(0, 1000, 500);
  text->setDecimalPlaces(1);
  EXPECT_EQ(text->getText(), "500.0");
}

TEST_F(ScrubTextTest, StepsOfMouseWheelAndKeys) {
  bind(0, 400, 200);
  EXPECT_FLOAT_EQ(change([&] { drag(10, -4); }), 6);
  EXPECT_FLOAT_EQ(change([&] { drag(0, 10, UI::kShiftFlag); }), 100);
  EXPECT_FLOAT_EQ(change([&] { drag(0, -10, UI::kCommandFlag); }), -1);
  bind(0, 400, 200);
  EXPECT_FLOAT_EQ(change([&] { ui.wheel(kText, 2); }), 2);
  EXPECT_FLOAT_EQ(change([&] { ui.wheel(kText, -1, UI::kShiftFlag); }), -10);
  text->setWheelDeltaMultiplier(5);
  EXPECT_FLOAT_EQ(change([&] { ui.wheel(kText, 1); }), 5);
  text->takeFocus();
  EXPECT_FLOAT_EQ(change([&] { ui.key(UI::kKeyUp); }), 1);
  EXPECT_FLOAT_EQ(change([&] { ui.key(UI::kKeyPageDown); }), -10);
  text->keyStep = 3.0f;
  EXPECT_FLOAT_EQ(change([&] { ui.key(UI::kKeyLeft, UI::kShiftFlag); }), -30);
  ui.key(UI::kKeyEnd);
  EXPECT_EQ(param.GetValue(), 400);
  ui.key(UI::kKeyHome);
  EXPECT_EQ(param.GetValue(), 0);
  EXPECT_FALSE(ui.keyDown(UI::kKeyA));

  text->wheelEnabled = false;
  int presses = 0;
  text->pressed.connect([&] { ++presses; });
  EXPECT_FALSE(ui.wheel(kText, 1));
  EXPECT_EQ(param.GetValue(), 0);
  EXPECT_EQ(presses, 1);
}

TEST_F(ScrubTextTest, OnALogarithmicScaleStepsGrowWithTheValue) {
  bind(20, 20000, 1000);
  text->setLogarithmic(true);
  // With a hundred steps for the whole range, a step of 1 is a factor of 1000 to the power of 0.01.
  text->setWheelDeltaMultiplier(0.1f);
  EXPECT_NEAR(change([&] { ui.wheel(kText, 1); }), 71.5, 0.05);
  drag(1000, 0);
  EXPECT_NEAR(param.GetValue(), 20000, 0.01);
  drag(-2000, 0);
  EXPECT_NEAR(param.GetValue(), 20, 0.01);

  const struct {
    float value;
    const char* text;
  } texts[] = {{20, "20.0"}, {99, "99.0"}, {500, "500"}, {2000, "2000"}};
  for (const auto& test : texts) {
    param.SetValue(test.value);
    EXPECT_EQ(text->getText(), test.text);
  }
  text->setMaxDecimals(0);
  param.SetValue(20);
  EXPECT_EQ(text->getText(), "20");
}

TEST_F(ScrubTextTest, WritesWholeGestures) {
  bind(0, 100, 50);
  ui.press(kText);
  ui.move({kText.x + 1, kText.y}, UI::kButtonFlag);
  ui.move({kText.x + 1, kText.y}, UI::kButtonFlag);
  ui.move({kText.x + 3, kText.y}, UI::kButtonFlag);
  ui.release(kText);
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=51", "=53", "end"));
  for (int i = 0; i < 3; ++i) ui.keyDown(UI::kKeyDown, 0, i > 0);
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=52", "=51", "=50"));
  ui.frame.setFocus(nullptr);
  EXPECT_THAT(param.takeEvents(), ElementsAre("end"));
  ui.wheel(kText, 1);
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=51", "end"));
  EXPECT_THAT(messages, ElementsAre("Level: 53.0", "Level: 50.0", "Level: 51.0"));

  ui.press(kText);
  text->setEnabled(false);
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "end"));
  ui.move({kText.x + 9, kText.y}, UI::kButtonFlag);
  ui.release(kText);
  text->setEnabled(true);
  ui.press(kText);
  text->setParam(nullptr);
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "end"));
  ui.release(kText);
  text->setParam(&param);
  ui.press(kText);
  delete text;
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "end"));
}

TEST_F(ScrubTextTest, RestoresValues) {
  bind(0, 100, 20);
  ui.desktop.optionKey = true;
  ui.click(kText);
  ui.desktop.optionKey = false;
  EXPECT_EQ(param.GetValue(), 50);
  ui.click(kText, UI::kShiftFlag);
  EXPECT_EQ(param.GetValue(), 20);
  ui.click(kText, UI::kShiftFlag);
  EXPECT_EQ(param.GetValue(), 50);
}

TEST_F(ScrubTextTest, TakesTypedValues) {
  bind(20, 20000, 1000);
  const struct {
    const char* typed;
    float value;
  } cases[] = {{"1.5k", 1500}, {"1.5kHz", 1500}, {"1.5KHZ", 1500}, {"440Hz", 440}, {"  2 kHz ", 2000},
               {"1", 20},      {"1e9", 20000},   {"1.5x", 777},    {"nan", 777},   {"inf", 777},
               {"infk", 777},  {"", 777},        {"Hz", 777},      {"k", 777}};
  for (const auto& test : cases) {
    param.SetValue(777);
    ui.desktop.typedText = String(test.typed);
    ui.mouse(UI::kLeftMouseDoubleClick, kText);
    EXPECT_EQ(param.GetValue(), test.value) << test.typed;
  }
  // Nothing typed: the text that was offered has no decimals.
  param.SetValue(777.75f);
  ui.desktop.typedText = String("778");
  ui.mouse(UI::kLeftMouseDoubleClick, kText);
  EXPECT_EQ(param.GetValue(), 777.75f);
}

TEST_F(ScrubTextTest, WritesTheValueInOtherWays) {
  bind(0, 1000, 0.25f);
  text->reciprocalDisplay = true;
  text->refresh();
  EXPECT_EQ(text->getText(), "(4)");
  param.SetValue(2);
  EXPECT_EQ(text->getText(), "2");
  param.SetValue(0);
  EXPECT_EQ(text->getText(), "0");
  text->reciprocalDisplay = false;

  text->setMinimumDigits(3);
  for (const auto& [value, expected] :
       std::vector<std::pair<float, const char*>>{{50, "50.0"}, {5, "5"}, {500, "500"}}) {
    param.SetValue(value);
    EXPECT_EQ(text->getText(), expected);
  }
  text->setMinimumDigits(0);
  text->setFrequencyDisplay(true);
  for (const auto& [value, expected] :
       std::vector<std::pair<float, const char*>>{{1, "1.00"}, {99, "99.0"}, {100, "100"}}) {
    param.SetValue(value);
    EXPECT_EQ(text->getText(), expected);
  }
}

TEST_F(ScrubTextTest, CopiesAndPastes) {
  bind(0, 100, 33.25f);
  EXPECT_FALSE(ui.mouse(UI::kRightMouseDown, kText)) << "there is no menu";
  text->copy();
  EXPECT_EQ(Util::Clipboard::GetText(nullptr, 100), "33.25000");
  param.SetValue(1);
  param.takeEvents();
  text->paste();
  EXPECT_THAT(param.takeEvents(), ElementsAre("begin", "=33.25", "end"));
  text->paste();
  EXPECT_THAT(param.takeEvents(), IsEmpty());
  Util::Clipboard::SetData(nullptr, {}, {}, "nan");
  text->paste();
  EXPECT_THAT(param.takeEvents(), IsEmpty());

  auto* const menu = new UI::Menu(&ui.frame, nullptr, "Menu", UI::kMenuFramed);
  menu->hide();
  ui.frame.setContextMenu(menu);
  EXPECT_TRUE(ui.mouse(UI::kRightMouseDown, kText));
  EXPECT_EQ(menu->getItemCount(), 1u);
  menu->close();
  Util::Clipboard::SetData(nullptr, {}, {}, "7");
  ui.mouse(UI::kRightMouseDown, kText);
  EXPECT_EQ(menu->getItemCount(), 2u);
  menu->close();
}

}  // namespace
