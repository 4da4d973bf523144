/// Turns each parameter by the name that hosts show, and measures what comes out of the whole chain: the only
/// place where a knob that is wired to the wrong effect, or to none, shows.

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "tests/plugin/DSP/EngineUnderTest.h"
#include "tests/plugin/DSP/Signals.h"

namespace {

constexpr std::size_t kRate = 44100;
constexpr double kLevel = 0.05;
constexpr double kSilence = -240;

/// A parameter and its value as a user reads it, or the time that passes until the next one is turned.
struct Step {
  const char* name;
  std::string value;
};
constexpr const char* kSecondsLater = "seconds later";

struct Knobs {
  EngineUnderTest test{kRate};
  std::uint64_t frame = 0;

  void Turn(const Step& step) {
    for (auto& entry : test.engine->GetParamSet()->GetEntries()) {
      if (entry.hostName == String("Tarvo: ") + step.name) {
        return std::visit([&](auto& handle) { set(handle, step.value); }, entry.handle);
      }
    }
    ADD_FAILURE() << "no parameter " << step.name;
  }

  /// The left channel of the output. The tone comes from the left alone; with 0 Hz there is none.
  Samples Play(double hertz, double seconds) {
    std::vector<Samples> audio(2, Samples(static_cast<std::size_t>(seconds * kRate)));
    for (float& sample : audio[0]) {
      const double turns = hertz * static_cast<double>(frame++) / kRate;
      sample = static_cast<float>(kLevel * std::sin(2 * std::numbers::pi * turns));
    }
    test.Render(audio, 512);
    return audio[0];
  }

 private:
  static void set(DSP::ElementParam<float>& handle, const std::string& value) {
    handle.SetValue(DSP::kUIThread, std::stof(value), {DSP::ParamOrigin::Host, DSP::kUIThread});
  }
  static void set(DSP::ElementParam<bool>& handle, const std::string& value) {
    handle.SetValue(DSP::kUIThread, value == "on", {DSP::ParamOrigin::Host, DSP::kUIThread});
  }
  static void set(DSP::ElementParamEnum& handle, const std::string& value) {
    for (unsigned int index = 0; index <= handle.GetRange().max; ++index) {
      if (handle.GetValueName(index) != value.c_str()) continue;
      return handle.SetValue(DSP::kUIThread, index, {DSP::ParamOrigin::Host, DSP::kUIThread});
    }
    ADD_FAILURE() << "no value " << value;
  }
};

std::string describe(double hertz, const std::vector<Step>& steps) {
  std::string text = std::to_string(static_cast<int>(hertz)) + " Hz";
  for (const Step& step : steps) text += std::string(", ") + step.name + " " + step.value;
  return text;
}

/// Two seconds after the last turn.
TEST(Knobs, ChangeATone) {
  const struct {
    double hertz;
    std::vector<Step> steps;
    double decibels;
    double pitchPercent = 0;
  } cases[] = {
      {1000, {}, 0},
      {1000, {{"Input Gain", "6"}}, 6},
      {1000, {{"Output Gain", "-12"}}, -12},
      {1000, {{"Channels", "on"}}, -6},
      {3000, {{"Wear", "50"}}, -1.7},
      {3000, {{"Wear", "100"}}, -9.8},
      {3000, {{"Wear", "100"}, {"Bypass", "on"}}, 0},
      {100, {{"Year", "1930"}}, -36},
      {100, {{"Year", "1950"}}, -30.8},
      {100, {{"Year", "1960"}}, -21.5},
      {100, {{"Year", "1970"}}, -5.8},
      {100, {{"Year", "1980"}}, -1.6},
      {100, {{"Year", "2000"}}, 0},
      {3000, {{"Warp Amount", "100"}}, 0, 1.92},
      {3000, {{"Warp Amount", "50"}}, 0, 0.96},
      {3000, {{"Warp Amount", "100"}, {"Warp Enable", "off"}}, 0, 0},
      {3000, {{"Warp Amount", "100"}, {"Warp Model", "Inv. Sin"}}, 0, -1.92},
      {3000, {{"Warp Amount", "100"}, {"Warp Model", "Peak"}}, 0, 2.46},
      {3000, {{"Warp Amount", "100"}, {"Warp Model", "Inv. Peak"}}, 0, -2.46},
      {3000, {{"Warp Amount", "100"}, {"RPM", "45"}}, 0, -2.5},
      {3000, {{"Warp Amount", "100"}, {"RPM", "78"}}, 0, -2.02},
      {1000, {{"Spin Down", "on"}}, -0.6, -50},
      {1000, {{"Spin Down", "on"}, {kSecondsLater, "4.5"}, {"Spin Down", "off"}}, 0},
      {1000,
       {{"Restart Mode", "Speed Up"}, {"Spin Down", "on"}, {kSecondsLater, "4.5"}, {"Spin Down", "off"}},
       -0.8,
       -30.2},
  };
  for (const auto& c : cases) {
    Knobs knobs;
    for (const Step& step : c.steps) {
      if (step.name == kSecondsLater) {
        knobs.Play(c.hertz, std::stod(step.value));
      } else {
        knobs.Turn(step);
      }
    }
    const Samples output = knobs.Play(c.hertz, 2.1);
    const double heard = c.hertz * (1 + c.pitchPercent / 100);
    const std::size_t frame = 2 * kRate;
    const double level = std::abs(partial(output, frame - 1024, frame + 1024, kRate, heard)) / kLevel;
    EXPECT_NEAR(decibels(level), c.decibels, 0.5) << describe(c.hertz, c.steps);
    EXPECT_NEAR(pitch(output, frame, kRate, heard), heard, 3) << describe(c.hertz, c.steps);
  }
}

/// The mean level of what sounds without input.
TEST(Knobs, AddNoises) {
  const struct {
    std::vector<Step> steps;
    double decibels;
  } cases[] = {
      {{}, kSilence},
      {{{"Mechanical Noise", "0"}}, -41},
      {{{"Mechanical Noise", "0"}, {"Output Gain", "-12"}}, -53},
      {{{"Mechanical Noise", "0"}, {"Input Gain", "-12"}}, -41},
      {{{"Electrical Noise", "0"}}, -45},
      {{{"Electrical Noise", "0"}, {"Year", "1930"}}, -62},
      {{{"Dust Amount", "100"}, {"Scratch Gain", "0"}}, kSilence},
      {{{"Dust Amount", "100"}, {"Dust Gain", "0"}}, -43},
      {{{"Scratch Amount", "100"}, {"Dust Gain", "0"}}, kSilence},
      {{{"Scratch Amount", "100"}, {"Scratch Gain", "0"}}, -35},
  };
  for (const auto& c : cases) {
    std::srand(3);
    Knobs knobs;
    for (const Step& step : c.steps) knobs.Turn(step);
    const Samples output = knobs.Play(0, 3);
    double power = 0;
    for (std::size_t i = kRate / 2; i < output.size(); ++i) power += output[i] * output[i];
    EXPECT_NEAR(decibels(std::sqrt(power / (output.size() - kRate / 2))), c.decibels, 1)
        << describe(0, c.steps);
  }
}

}  // namespace
