#include <gtest/gtest.h>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "TestEditor.h"

namespace {

/// The middle of the fader's handle while it stands at its lower end, and a pixel for each 98th of the way
/// up.
constexpr UI::Point fader(int x, int position) {
  return {x + 21, 190 + 133 - position};
}

constexpr int kWear = 180;

/// What the host heard, as "begin value 50 end", when all of it was about one parameter.
std::string heard(TestInstance& instance) {
  std::string text;
  for (const std::string& notice : instance.notices) {
    unsigned kind = 0;
    unsigned index = 0;
    float value = 0;
    if (std::sscanf(notice.c_str(), "automation %u %u %f", &kind, &index, &value) != 3) continue;
    char word[32] = "begin";
    if (kind == kAutomationValue) std::snprintf(word, sizeof word, "%.4g", static_cast<double>(value));
    if (kind == kAutomationEnd) std::strcpy(word, "end");
    text += text.empty() ? word : std::string(" ") + word;
  }
  instance.notices.clear();
  return text;
}

}  // namespace

TEST(Controls, TellTheHostOfWholeGestures) {
  TestClock clock;
  TestEditor editor;
  ASSERT_TRUE(editor.open());
  heard(editor.instance);

  // A fader that is pressed beside its handle jumps there, and is then dragged.
  editor.press(fader(kWear, 49));
  EXPECT_EQ(heard(editor.instance), "begin 50 end begin");
  editor.drag(fader(kWear, 98));
  EXPECT_EQ(heard(editor.instance), "100");
  editor.release(fader(kWear, 98));
  EXPECT_EQ(heard(editor.instance), "end");
  // Pressed on its handle, it stays.
  editor.click(fader(kWear, 90));
  EXPECT_EQ(heard(editor.instance), "begin end");

  editor.wheel(fader(kWear, 98), -1);
  EXPECT_EQ(heard(editor.instance), "begin 99 end");

  // Option sets it back, Shift exchanges the values.
  editor.desktop.optionKey = true;
  editor.click(fader(kWear, 98));
  EXPECT_EQ(heard(editor.instance), "begin 0 end");
  editor.desktop.optionKey = false;
  editor.desktop.modifiers = UI::kShiftFlag;
  editor.click(fader(kWear, 98));
  EXPECT_EQ(heard(editor.instance), "begin 99 end");
  editor.desktop.modifiers = 0;

  // Automation moves the handle and tells nobody.
  editor.instance.set(1, 3, 25);
  editor.frame().getCanvas()->tick();
  EXPECT_EQ(heard(editor.instance), "");
}

TEST(Controls, GoRoundWithTabAndFollowTheKeys) {
  struct Stop {
    const char* control;
    unsigned key;
    const char* heard;
  };
  using namespace UI;
  const Stop stops[] = {
      {"Mechanical Noise Slider", kKeyUp, "begin -29 end"},
      {"Wear Slider", kKeyPageUp, "begin 100 end"},
      {"Electrical Noise Slider", kKeyHome, "begin 20 end"},
      {"Dust Slider", kKeyPageUp, "begin -20 end"},
      {"Dust Amount Knob", kKeyUp, "begin 10 end"},
      {"Scratch Slider", kKeyHome, "begin 40 end"},
      {"Scratch Amount Knob", kKeyPageUp, "begin 30 end"},
      {"Warp Depth Slider", kKeyRight, "begin 10 end"},
      {"SpinDown Button", kKeyEnter, "begin 1 end"},
      {"Input Gain Slider", kKeyEnd, "begin -30 end"},
      {"Output Gain Slider", kKeyDown, "begin -1 end"},
      {"Stereo Switch", kKeyUp, "begin 1 end"},
      {"Bypass Switch", kKeyUp, "begin 1 end"},
      {"Warp Display", kKeyUp, "begin 1 end"},
      {"Year Knob", kKeyEnd, "begin 0 end"},
      {"RPM Knob", kKeyHome, "begin 2 end"},
  };
  TestClock clock;
  TestEditor editor;
  ASSERT_TRUE(editor.open());
  for (const Stop& stop : stops) {
    SCOPED_TRACE(stop.control);
    editor.key(kKeyTab);
    EXPECT_EQ(editor.frame().getFocus(), editor.find(stop.control));
    heard(editor.instance);
    editor.key(stop.key);
    EXPECT_EQ(heard(editor.instance), stop.heard);
  }
  editor.key(kKeyTab);
  EXPECT_EQ(editor.frame().getFocus(), editor.find(stops[0].control));
}

TEST(Controls, LeaveTheStateAlone) {
  TestEditor editor;
  editor.instance.set(1, 17, 1);  // bypass
  editor.instance.set(1, 6, 42.5f);
  TestInstance::pump(0.05);
  const std::vector<uint8_t> before = editor.instance.save();
  editor.instance.notices.clear();
  for (int time = 0; time < 2; ++time) {
    ASSERT_TRUE(editor.open());
    editor.picture();
    TestInstance::pump(0.1);
    EXPECT_EQ(editor.instance.save(), before);
    editor.close();
  }
  EXPECT_EQ(heard(editor.instance), "");
  EXPECT_EQ(editor.instance.save(), before);
}
