#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <map>
#include <numbers>

#include "TestEditor.h"
#include "plugin/Editor/FaceplateControls.h"

namespace {

constexpr int kFrames = 512;
constexpr int kBlocks = 260;  // three seconds

/// A record that is heard in every respect, so that each control has something to change.
void playOldRecord(TestEditor& editor) {
  const std::map<std::string, float> settings = {
      {"Mechanical Noise", 5}, {"Wear", 80},        {"Electrical Noise", 5},
      {"Dust Gain", 10},       {"Dust Amount", 50}, {"Scratch Gain", 20},
      {"Scratch Amount", 50},  {"Warp Amount", 80}, {"Input Gain", 15},
      {"Output Gain", 15},     {"Year", 3},         {"RPM", 0}};
  for (const auto& [name, value] : settings) editor.set(name, value);
}

/// Two different notes, one in each channel.
std::vector<float> render(TestInstance& instance) {
  std::vector<float> output;
  for (int block = 0; block < kBlocks; ++block) {
    std::vector<std::vector<float>> channels(2, std::vector<float>(kFrames));
    for (int frame = 0; frame < kFrames; ++frame) {
      const double time = (block * kFrames + frame) / 44100.0;
      channels[0][frame] = static_cast<float>(0.1 * std::sin(2 * std::numbers::pi * 440 * time));
      channels[1][frame] = static_cast<float>(0.1 * std::sin(2 * std::numbers::pi * 3000 * time));
    }
    instance.process(channels, 0, kFrames);
    for (const std::vector<float>& channel : channels)
      output.insert(output.end(), channel.begin(), channel.end());
  }
  return output;
}

double rms(const std::vector<float>& one, const std::vector<float>& other) {
  double sum = 0;
  for (size_t index = 0; index < one.size(); ++index) {
    const double difference = one[index] - other[index];
    sum += difference * difference;
  }
  return std::sqrt(sum / static_cast<double>(one.size()));
}

/// What a user does with a control, and what then has to be so everywhere.
struct Deed {
  const char* control;
  UI::Point press;  ///< on the faceplate
  const char* parameter;
  float value;       ///< that the host reads
  UI::Rect changed;  ///< what may look different
};

constexpr UI::Rect area(int x, int y, int width, int height) {
  return {x, x + width - 1, y, y + height - 1};
}
/// The window, and the four keys below it.
constexpr UI::Rect kWarp = area(417, 45, 86, 63);

/// Faders are pressed 28 of 98 pixels above the lower end of their way.
const Deed kDeeds[] = {
    {"Mechanical Noise Slider", {150, 295}, "Mechanical Noise", -15.714286f, area(129, 190, 42, 157)},
    {"Wear Slider", {201, 295}, "Wear", 28.571429f, area(180, 190, 42, 157)},
    {"Electrical Noise Slider", {252, 295}, "Electrical Noise", -15.714286f, area(231, 190, 42, 157)},
    {"Dust Slider", {303, 295}, "Dust Gain", -15.714286f, area(282, 190, 42, 157)},
    {"Scratch Slider", {354, 295}, "Scratch Gain", -31.428571f, area(333, 190, 42, 157)},
    {"Warp Depth Slider", {405, 295}, "Warp Amount", 28.571429f, area(384, 190, 42, 157)},
    {"Input Gain Slider", {91, 295}, "Input Gain", -15.714286f, area(70, 190, 42, 157)},
    {"Output Gain Slider", {464, 295}, "Output Gain", -15.714286f, area(443, 190, 42, 157)},
    {"Stereo Switch", {68, 156}, "Channels", 1, area(50, 146, 36, 20)},
    {"Bypass Switch", {487, 156}, "Bypass", 1, area(469, 146, 36, 20)},
    // Knobs are pressed at the legend of a detent: full on at the lower right, none at the lower left.
    {"Scratch Amount Knob", {358, 178}, "Scratch Amount", 100, area(343, 160, 23, 23)},
    {"Dust Amount Knob", {300, 178}, "Dust Amount", 0, area(292, 160, 23, 23)},
    {"Year Knob", {65, 91}, "Year", 0, area(54, 64, 34, 34)},
    {"RPM Knob", {137, 75}, "RPM", 2, area(110, 64, 34, 34)},
    {"Warp Model Button 0", {427, 99}, "Warp Model", 0, kWarp},
    {"Warp Model Button 1", {449, 99}, "Warp Model", 1, kWarp},
    {"Warp Model Button 2", {471, 99}, "Warp Model", 2, kWarp},
    {"Warp Model Button 3", {493, 99}, "Warp Model", 3, kWarp},
    {"SpinDown Button", {278, 139}, "Spin Down", 1, area(239, 123, 55, 38)},
};

bool encloses(const UI::Rect& outer, const UI::Rect& inner) {
  return UI::Rect::unite(outer, inner) == outer;
}

}  // namespace

/// From the press to the sound: what the host is told and reads, which pixels change, and that it is heard.
TEST(Faceplate, EveryControlReachesTheHostTheScreenAndTheSound) {
  const auto play = [](const Deed* deed) {
    std::srand(1);  // the same dust on every record
    TestEditor editor;
    playOldRecord(editor);
    if (!editor.open()) throw std::runtime_error("The editor didn't open.");
    if (deed) {
      // The first model is chosen already.
      const bool sameModel = deed->parameter == std::string("Warp Model") && deed->value == 0;
      if (sameModel) editor.set(deed->parameter, 2);
      TestInstance::pump(0.05);
      const auto before = editor.picture();
      editor.instance.notices.clear();
      editor.click(deed->press);

      const uint32_t index = editor.parameter(deed->parameter);
      EXPECT_NEAR(editor.instance.get(1, index), deed->value, 1e-4);
      int open = 0;
      for (const std::string& notice : editor.instance.notices) {
        unsigned kind = 0;
        unsigned parameter = 0;
        if (std::sscanf(notice.c_str(), "automation %u %u", &kind, &parameter) != 2) continue;
        EXPECT_EQ(parameter, index) << notice;
        open += kind == kAutomationBegin ? 1 : kind == kAutomationEnd ? -1 : 0;
        EXPECT_TRUE(open == 1 || (open == 0 && kind == kAutomationEnd)) << notice;
      }
      EXPECT_EQ(open, 0);

      const UI::Rect changed = TestEditor::difference(*before, *editor.picture());
      EXPECT_FALSE(changed.isEmpty());
      EXPECT_TRUE(encloses(deed->changed, changed)) << UI::Rect::toString(changed).CStr();
      if (sameModel) return std::vector<float>(2 * kFrames * kBlocks, 1.0f);
    }
    return render(editor.instance);
  };

  const std::vector<float> untouched = play(nullptr);
  EXPECT_EQ(rms(untouched, play(nullptr)), 0);
  for (const Deed& deed : kDeeds) {
    SCOPED_TRACE(deed.control);
    EXPECT_GT(rms(untouched, play(&deed)), 1e-4);
  }
}

TEST(Faceplate, EveryControlHasADeed) {
  for (const UI::FaceplateControl& control : UI::kFaceplateControls) {
    const bool shows = !control.parameter || control.kind == UI::FaceplateControl::kWarpDisplay;
    const bool found = std::any_of(std::begin(kDeeds), std::end(kDeeds), [&](const Deed& deed) {
      return std::string(deed.control) == control.name;
    });
    EXPECT_NE(shows, found) << control.name;
  }
}
