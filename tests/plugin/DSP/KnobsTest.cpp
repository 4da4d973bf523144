/// Turns each parameter by the name that hosts show, and measures what comes out of the whole chain: the only
/// place where a knob that is wired to the wrong effect, or to none, shows.

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <string>

#include "tests/plugin/DSP/EngineUnderTest.h"
#include "tests/plugin/DSP/Signals.h"

namespace {

constexpr double kLevel = 0.05;
constexpr double kSilence = -240;

/// A parameter and its value as a user reads it, or the time that passes until the next one is turned.
struct Step {
  const char* name;
  std::string value;
};
constexpr const char* kSecondsLater = "seconds later";

struct Knobs {
  explicit Knobs(std::size_t sampleRate) : rate(sampleRate), test(static_cast<float>(sampleRate)) {}

  const std::size_t rate;
  EngineUnderTest test;
  std::uint64_t frame = 0;

  void Turn(const Step& step) {
    for (auto& entry : test.engine->GetParamSet()->GetEntries()) {
      if (entry.hostName == String("Tarvo: ") + step.name) {
        return std::visit([&](auto& handle) { set(handle, step.value); }, entry.handle);
      }
    }
    ADD_FAILURE() << "no parameter " << step.name;
  }

  /// The output of one side, from which alone the tone comes; with 0 Hz there is none.
  Samples Play(std::size_t side, double hertz, double seconds) {
    std::vector<Samples> audio(2, Samples(static_cast<std::size_t>(seconds * static_cast<double>(rate))));
    for (float& sample : audio[side]) {
      const double turns = hertz * static_cast<double>(frame++) / static_cast<double>(rate);
      sample = static_cast<float>(kLevel * std::sin(2 * std::numbers::pi * turns));
    }
    test.Render(audio, 512);
    return audio[side];
  }

  void Follow(const std::vector<Step>& steps, std::size_t side, double hertz) {
    for (const Step& step : steps) {
      if (step.name == kSecondsLater) {
        Play(side, hertz, std::stod(step.value));
      } else {
        Turn(step);
      }
    }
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

/// The record sounds alike on both sides and at every sample rate.
constexpr struct {
  std::size_t side;
  std::size_t rate;
} kPlaces[] = {{0, 44100}, {1, 96000}};

std::string describe(std::size_t side, double hertz, const std::vector<Step>& steps) {
  std::string text = (side == 0 ? "left, " : "right, ") + std::to_string(static_cast<int>(hertz)) + " Hz";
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
  for (const auto& [side, rate] : kPlaces) {
    for (const auto& c : cases) {
      Knobs knobs(rate);
      knobs.Follow(c.steps, side, c.hertz);
      const Samples output = knobs.Play(side, c.hertz, 2.1);
      const double heard = c.hertz * (1 + c.pitchPercent / 100);
      const std::size_t frame = 2 * rate;
      const std::size_t reach = rate / 43;
      const auto sampleRate = static_cast<double>(rate);
      const double level =
          std::abs(partial(output, frame - reach, frame + reach, sampleRate, heard)) / kLevel;
      EXPECT_NEAR(decibels(level), c.decibels, 0.5) << describe(side, c.hertz, c.steps);
      EXPECT_NEAR(pitch(output, frame, sampleRate, heard), heard, 3) << describe(side, c.hertz, c.steps);
    }
  }
}

/// A record that has sped up again lags behind by what it still has to play.
TEST(Knobs, SwitchingTheWarpOnBringsNoOldSoundBack) {
  Knobs knobs(44100);
  knobs.Follow({{"Restart Mode", "Speed Up"},
                {"Spin Down", "on"},
                {kSecondsLater, "1"},
                {"Spin Down", "off"},
                {kSecondsLater, "5"},
                {"Warp Enable", "off"}},
               0, 1000);
  knobs.Play(0, 0, 1);
  knobs.Turn({"Warp Enable", "on"});
  const Samples output = knobs.Play(0, 0, 3);
  EXPECT_LT(*std::max_element(output.begin(), output.end()), 1e-4f);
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
      {{{"Mechanical Noise", "0"}, {"Wear", "100"}}, -41},
      {{{"Mechanical Noise", "0"}, {"Spin Down", "on"}, {kSecondsLater, "4.5"}}, kSilence},
      {{{"Electrical Noise", "0"}}, -45},
      {{{"Electrical Noise", "0"}, {"Year", "1930"}}, -62},
      {{{"Dust Amount", "100"}, {"Scratch Gain", "0"}}, kSilence},
      {{{"Dust Amount", "100"}, {"Dust Gain", "0"}}, -43},
      {{{"Scratch Amount", "100"}, {"Dust Gain", "0"}}, kSilence},
      {{{"Scratch Amount", "100"}, {"Scratch Gain", "0"}}, -35},
  };
  for (const auto& [side, rate] : kPlaces) {
    for (const auto& c : cases) {
      std::srand(3);
      Knobs knobs(rate);
      knobs.Follow(c.steps, side, 0);
      const Samples output = knobs.Play(side, 0, 3);
      double power = 0;
      for (std::size_t i = rate / 2; i < output.size(); ++i) power += output[i] * output[i];
      EXPECT_NEAR(decibels(std::sqrt(power / static_cast<double>(output.size() - rate / 2))), c.decibels, 1)
          << describe(side, 0, c.steps);
    }
  }
}

}  // namespace
