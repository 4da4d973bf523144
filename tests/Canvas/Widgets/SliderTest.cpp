#include "Canvas/UI/Widgets/Values/Slider.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class TestSlider : public UI::Slider {
 public:
  using Slider::getReadout;
  using Slider::Slider;
  using Slider::snapPositions;
};

/// 200 positions: the pointer at x stands on position x - 14.
class SliderTest : public testing::Test {
 protected:
  SliderTest() {
    window->setRect(0, 0, 300, 200);
    slider->setRect(10, 20, 215, 20);
    log(slider->pressed, "pressed");
    log(slider->released, "released");
    log(slider->clicked, "clicked");
    log(slider->clickDone, "done");
    log(slider->dragEnded, "dragEnded");
    log(slider->resetRequested, "reset");
    log(slider->doubleClicked, "double");
    log(slider->editKeyPressed, "editKey");
    slider->positionMovedByUser.connect(
        [this](unsigned at) { events.push_back("to " + std::to_string(at)); });
    slider->fineDragged.connect([this](unsigned from, int by) {
      events.push_back("fine " + std::to_string(from) + " " + std::to_string(by));
    });
    slider->readoutTextEntered.connect(
        [this](const String& text) { events.push_back(std::string("typed ") + text.CStr()); });
    slider->keyStepped.connect([this](bool up, const checked_value<unsigned>& steps, bool) {
      events.push_back((up ? "up " : "down ") + (steps ? std::to_string(*steps) : "all"));
    });
  }
  void log(Signal<>& signal, const char* name) {
    signal.connect([this, name] { events.push_back(name); });
  }
  std::vector<std::string> take() { return std::exchange(events, {}); }
  static UI::Point at(int x) { return {10 + x, 30}; }

  TestCanvas ui{{300, 200}};
  std::vector<std::string> events;
  UI::Window* const window = new UI::Window(&ui.frame, nullptr, "Window");
  TestSlider* const slider = new TestSlider(&ui.frame, window, "Slider", UI::kHorizontal);
};

TEST_F(SliderTest, PositionsFollowTheLengthOfTheTrack) {
  EXPECT_EQ(slider->getPositionCount(), 200u);
  const struct { unsigned width, position; } steps[] = {{115, 50}, {215, 100}, {18, 2}, {19, 3}};
  slider->setPosition(100);
  for (const auto& step : steps) {
    slider->setRect(10, 20, step.width, 20);
    EXPECT_EQ(slider->getPositionCount(), step.width - 15);
    EXPECT_EQ(slider->getPosition(), step.position) << step.width;
  }
  EXPECT_THAT(take(), IsEmpty());

  // A track that is shorter than the thumb has one position.
  slider->setRect(10, 20, 10, 20);
  EXPECT_EQ(slider->getPositionCount(), 0u);
  ui.press(at(9));
  ui.move(at(300), UI::kButtonFlag);
  ui.release(at(300));
  EXPECT_EQ(slider->getPosition(), 0u);
  slider->setPosition(7);
  EXPECT_EQ(slider->getPosition(), 0u);
  slider->setRect(10, 20, 215, 20);
  EXPECT_EQ(slider->getPosition(), 0u);
}

TEST_F(SliderTest, PressesJumpOrGrab) {
  ui.press(at(214));
  EXPECT_THAT(take(), ElementsAre("pressed", "clicked", "to 200", "done"));
  ui.release(at(214));
  EXPECT_THAT(take(), ElementsAre("dragEnded", "released"));
  slider->setPosition(0);
  ui.press(at(14));
  EXPECT_THAT(take(), ElementsAre("pressed", "clicked", "done"));
  ui.move(at(54), UI::kButtonFlag);
  EXPECT_THAT(take(), ElementsAre("to 40"));
  // Fine steps start where the coarse ones ended, and count from 0.
  ui.move(at(54), UI::kButtonFlag | UI::kCommandFlag);
  ui.move(at(57), UI::kButtonFlag | UI::kCommandFlag);
  EXPECT_THAT(take(), ElementsAre("fine 40 0", "fine 40 3"));
  // The mouse is ahead of the slider then, which goes on from where it stands.
  ui.move(at(57), UI::kButtonFlag);
  EXPECT_THAT(take(), IsEmpty());
  ui.move(at(59), UI::kButtonFlag);
  ui.move(at(60), UI::kButtonFlag | UI::kCommandFlag);
  EXPECT_THAT(take(), ElementsAre("to 42", "fine 42 1"));
  ui.release(at(60));
  take();

  ui.desktop.optionKey = true;
  ui.click(at(100));
  EXPECT_THAT(take(), ElementsAre("reset", "clicked", "done"));
  ui.desktop.optionKey = false;
  ui.mouse(UI::kLeftMouseDoubleClick, at(100));
  EXPECT_THAT(take(), ElementsAre("double"));
  ui.desktop.modifiers = UI::kShiftFlag;
  slider->setIgnoreShiftClick(true);
  EXPECT_FALSE(ui.click(at(100), UI::kShiftFlag));
  EXPECT_THAT(take(), IsEmpty());
}

TEST_F(SliderTest, VerticalOnesCountUpwards) {
  slider->setOrientation(UI::kVertical);
  slider->setRect(10, 20, 20, 115);
  EXPECT_EQ(slider->getPositionCount(), 100u);
  ui.press({20, 20});
  EXPECT_EQ(slider->getPosition(), 100u);
  ui.move({20, 50}, UI::kButtonFlag);
  EXPECT_EQ(slider->getPosition(), 70u);
  take();
  ui.move({20, 48}, UI::kButtonFlag | UI::kCommandFlag);
  EXPECT_THAT(take(), ElementsAre("fine 70 2"));
  ui.release({20, 48});
  EXPECT_EQ(slider->getReadoutBoxVertical().width(), 30);
  EXPECT_EQ(slider->getReadoutBoxVertical().left, -5);
}

TEST_F(SliderTest, SnapsToTheNearestPosition) {
  slider->snapPositions = {10, 20};
  slider->setPosition(20);
  const std::pair<int, unsigned> cases[] = {{14, 10}, {15, 20}, {16, 20}, {200, 20}, {0, 10}};
  for (const auto& [pointer, position] : cases) {
    slider->moveToPoint({pointer + 14, 5});
    EXPECT_EQ(slider->getPosition(), position) << pointer;
  }
  slider->moveToPoint({15 + 14, 5}, false);
  EXPECT_EQ(slider->getPosition(), 15u);
}

TEST_F(SliderTest, DragsEndWhenTheSliderCannotGoOn) {
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"disabled", [&] { slider->setEnabled(false); }},        {"hidden", [&] { slider->hide(); }},
      {"parent disabled", [&] { window->setEnabled(false); }}, {"parent hidden", [&] { window->hide(); }},
      {"capture taken", [&] { ui.frame.setCapture(window); }},
  };
  for (const auto& [name, action] : cases) {
    ui.press(at(100));
    take();
    action();
    ui.move(at(150), UI::kButtonFlag);
    EXPECT_THAT(take(), ElementsAre("dragEnded", "released")) << name;
    ui.release(at(150));
    ui.frame.releaseCapture();
    EXPECT_THAT(take(), IsEmpty()) << name;
    for (UI::Window* each : {static_cast<UI::Window*>(slider), window}) {
      each->show();
      each->setEnabled(true);
    }
    slider->setPosition(0);
  }
}

TEST_F(SliderTest, KeysAskForSteps) {
  slider->takeFocus();
  const struct {
    unsigned key, flags;
    const char* event;
  } cases[] = {{UI::kKeyUp, 0, "up 1"},
               {UI::kKeyRight, UI::kShiftFlag, "up 2"},
               {UI::kKeyDown, UI::kCommandFlag, "down 0"},
               {UI::kKeyLeft, UI::kCommandFlag | UI::kShiftFlag, "down 1"},
               {UI::kKeyPageUp, 0, "up 2"},
               {UI::kKeyPageDown, UI::kShiftFlag, "down 3"},
               {UI::kKeyHome, 0, "down all"},
               {UI::kKeyEnd, 0, "up all"}};
  for (const auto& test : cases) {
    EXPECT_TRUE(ui.keyDown(test.key, test.flags));
    EXPECT_THAT(take(), ElementsAre(test.event));
  }
  EXPECT_FALSE(ui.keyDown(UI::kKeyF2, UI::kShiftFlag));
  EXPECT_FALSE(ui.keyDown(UI::kKeyA));
  slider->addIgnoredKey(UI::kKeyUp);
  EXPECT_FALSE(ui.keyDown(UI::kKeyUp));
  slider->setEnabled(false);
  ui.keyDown(UI::kKeyDown);
  EXPECT_THAT(take(), IsEmpty());

  TestSlider vertical(&ui.frame, window, "Vertical", UI::kVertical);
  bool up = false;
  vertical.keyStepped.connect([&](bool upwards, const checked_value<unsigned>&, bool) { up = upwards; });
  vertical.keyDown(UI::kKeyHome, 0, false);
  EXPECT_TRUE(up);
}

TEST_F(SliderTest, TakesTypedTexts) {
  slider->setReadoutText("12");
  slider->takeFocus();
  ui.desktop.typedText = String("-3.5");
  ui.key(UI::kKeyF2);
  ui.key(UI::kKeyEnter);
  EXPECT_THAT(take(), ElementsAre("typed -3.5")) << "the second one was cancelled";

  slider->setEnabled(false);
  ui.desktop.typedText = String("1");
  slider->editReadout();
  EXPECT_THAT(take(), IsEmpty());
  slider->setEnabled(true);
  ui.desktop.whileTyping = [this] { delete window; };
  slider->editReadout();
  EXPECT_THAT(take(), IsEmpty());
}

TEST_F(SliderTest, TheReadoutStandsBesideTheSliderAndGoesWithIt) {
  UI::Text* const readout = slider->getReadout();
  slider->setReadoutText("12");
  EXPECT_EQ(readout->getParent(), window);
  EXPECT_EQ(readout->getRect().left, 10 + 215 + 5);
  slider->hide();
  EXPECT_FALSE(readout->isVisible());
  slider->show();
  EXPECT_TRUE(readout->isVisible());
  slider->setReadoutVisible(false);
  slider->hide();
  slider->show();
  EXPECT_FALSE(readout->isVisible());

  delete readout;
  slider->setReadoutText("13");
  slider->setReadoutVisible(true);
  slider->setRect(10, 20, 100, 20);
  slider->setAlpha(100);
  EXPECT_EQ(slider->getReadoutText(), "");

  // Whoever dies first, nothing is destroyed twice or left behind.
  const unsigned before = ui.frame.getWindowCount();
  for (const bool parentFirst : {false, true}) {
    auto* const parent = new UI::Window(&ui.frame, nullptr, "Parent");
    auto* const child = new TestSlider(&ui.frame, parent, "Slider", UI::kHorizontal);
    if (!parentFirst) delete child;
    delete parent;
    EXPECT_EQ(ui.frame.getWindowCount(), before);
  }
}

TEST_F(SliderTest, DrawsTheThumbAtItsPosition) {
  slider->setRect(0, 0, 25, 4);
  slider->setPosition(3);
  const std::string line =
      ui.picture({{0xFF888888, '.'}, {0xFFAAAAAA, '#'}, {0xFF000000, '|'}}).substr(301, 25);
  EXPECT_EQ(line, "|..|#############|......|");
}

}  // namespace
