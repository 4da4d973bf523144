/*
 * Feeds synthetic signals to the level meter and checks its loudness, loudness range, true peak
 * and equivalent levels. Two tests measure the same Audio twice, once with the meter and once with
 * libebur128, and compare the two Loudness results field by field. The other tests drive
 * MeterUnderTest with tones whose readings follow from arithmetic: level, number of channels,
 * channel weight and share of silence. Meter records hold linear amplitudes, so they go through
 * toDecibels before they are compared with decibels.
 */
#include <ebur128.h>
#include <gtest/gtest.h>

#include <array>
#include <memory>
#include <random>

#include "tests/DSP/Meter/MeterUnderTest.h"

using DSP::ChannelConfig;
using DSP::ChannelPosition;
using Level = DSP::Meter::Level::Level;

namespace {

// Four levels in decibels, and the range as a difference of two of them. The meter and the
// reference both fill it, so tolerances in the tests are decibels throughout.
struct Loudness {
  double momentary, shortTerm, integrated, range, truePeak;
};

Loudness measure(const Audio& audio, ChannelConfig config, float rate) {
  MeterUnderTest meter(config, rate);
  meter.Set(Level::kEnableLufs, true);
  meter.Process(audio);
  const auto records = meter.ReadAll();
  double peak = 0;
  // True peak belongs to a single channel, so the loudest one counts. Loudness is a sum over the
  // channels that the first record carries already: a tone in a surround speaker alone shows up
  // there too.
  for (const auto& record : records) peak = std::max(peak, double{record.peakMax});
  return {toDecibels(records[0].momentary), toDecibels(records[0].shortTerm),
          toDecibels(records[0].integrated), records[0].lraHighDb - records[0].lraLowDb, toDecibels(peak)};
}

// Translates a speaker position into the constant by which libebur128 picks the channel's weight.
// Mono counts as centre, with the same weight as left and right, while the surrounds weigh about
// 1.5 dB more.
int referenceChannel(ChannelPosition position) {
  switch (position) {
    case ChannelPosition::Mono:
    case ChannelPosition::Centre:
      return EBUR128_CENTER;
    case ChannelPosition::Left:
      return EBUR128_LEFT;
    case ChannelPosition::Right:
      return EBUR128_RIGHT;
    case ChannelPosition::LeftSurround:
      return EBUR128_LEFT_SURROUND;
    case ChannelPosition::RightSurround:
      return EBUR128_RIGHT_SURROUND;
    // The low-frequency channel ends up here, and the reference leaves unused channels out of the
    // loudness sum.
    default:
      return EBUR128_UNUSED;
  }
}

// Runs the whole signal through libebur128 in one call and reads the results at the end. It needs
// at least one channel, and all channels as long as the first, whose size sets the number of
// frames.
Loudness measureReference(const Audio& audio, ChannelConfig config, float rate) {
  const auto channels = static_cast<unsigned>(audio.size());
  const std::size_t frames = audio[0].size();
  ebur128_state* state = ebur128_init(
      channels, static_cast<unsigned long>(rate),
      EBUR128_MODE_M | EBUR128_MODE_S | EBUR128_MODE_I | EBUR128_MODE_LRA | EBUR128_MODE_TRUE_PEAK);
  // The weights have to be known before the frames go in, because the library applies them while
  // it gathers the blocks for integrated loudness.
  for (unsigned c = 0; c < channels; ++c) {
    ebur128_set_channel(state, c, referenceChannel(GetChannelPosition(config, c)));
  }
  std::vector<float> interleaved(frames * channels);
  // libebur128 takes the channels interleaved, frame by frame. With six channels, sample 2 of
  // channel 1 lands at 2 * 6 + 1 = 13.
  for (std::size_t i = 0; i < frames; ++i) {
    for (unsigned c = 0; c < channels; ++c) interleaved[i * channels + c] = audio[c][i];
  }
  ebur128_add_frames_float(state, interleaved.data(), frames);

  Loudness result{};
  ebur128_loudness_momentary(state, &result.momentary);
  ebur128_loudness_shortterm(state, &result.shortTerm);
  ebur128_loudness_global(state, &result.integrated);
  ebur128_loudness_range(state, &result.range);
  // The library reports true peak for one channel at a time and as a linear amplitude. The largest
  // is found first and turned into decibels once, after the loop.
  for (unsigned c = 0; c < channels; ++c) {
    double peak = 0;
    ebur128_true_peak(state, c, &peak);
    result.truePeak = std::max(result.truePeak, peak);
  }
  result.truePeak = toDecibels(result.truePeak);
  ebur128_destroy(&state);
  return result;
}

/// Noise that has little left near half the sample rate, where meters disagree about what lies between
/// samples.
std::function<double(std::size_t, double)> noise(std::function<double(double)> amplitude) {
  // Held through a shared pointer because std::function copies its callable: copies go on with the
  // same random engine and filter memory. The fixed seed makes runs repeatable. There is memory
  // for six channels, so a channel index must stay below 6.
  struct Source {
    std::minstd_rand engine{11};
    std::array<double, 6> once{}, twice{};
  };
  return [source = std::make_shared<Source>(), amplitude](std::size_t channel, double time) {
    double& once = source->once[channel];
    double& twice = source->twice[channel];
    // Two low-pass steps in a row, each moving 0.4 of the way to its input. If the input jumps
    // from 0 to 1, once goes to 0.4 and 0.64 while twice goes to 0.16 and 0.352. At half the
    // sample rate each step passes 0.4 / 1.6 = 0.25, so about 24 dB are lost in total.
    once += 0.4 * (std::uniform_real_distribution<double>(-1, 1)(source->engine) - once);
    twice += 0.4 * (once - twice);
    return twice * amplitude(time);
  };
}

}  // namespace

// Five seconds fill the 3 s short-term window as well as the 400 ms momentary one, so both can be
// compared at the end.
TEST(Loudness, AgreesWithAnIndependentMeterOnSteadySound) {
  for (const float rate : {44100.f, 48000.f, 96000.f}) {
    for (const auto config : {ChannelConfig::Mono, ChannelConfig::Stereo, ChannelConfig::Surround51}) {
      SCOPED_TRACE(testing::Message() << rate << " Hz, " << GetChannelConfigName(config).CStr());
      const auto steady = noise([](double) { return 0.5; });
      const Audio audio = makeAudio(GetChannelCount(config), 5, rate, [&](std::size_t c, double time) {
        // Each channel gets a tone of its own: 60, 760, 2860, 6360, 11260 and 17560 Hz. The
        // highest still lies below half of 44100 Hz, and swapped channels would not go unnoticed
        // in 5.1. Tone and noise together stay below 0.1 + 0.25, far from full scale.
        return 0.1 * sine(60 + 700.0 * c * c, time) + steady(c, time) * 0.5;
      });
      const Loudness ours = measure(audio, config, rate);
      const Loudness expected = measureReference(audio, config, rate);
      EXPECT_NEAR(ours.momentary, expected.momentary, 0.1);
      EXPECT_NEAR(ours.shortTerm, expected.shortTerm, 0.1);
      EXPECT_NEAR(ours.integrated, expected.integrated, 0.1);
      // True peak gets twice the tolerance of loudness, since it depends on how each meter
      // interpolates between samples.
      EXPECT_NEAR(ours.truePeak, expected.truePeak, 0.2);
    }
  }
}

TEST(Loudness, AgreesWithAnIndependentMeterOnChangingSound) {
  constexpr float kRate = 48000;
  // Ten seconds on each level, so 25 s picks index 2, which is -26 dB. The step at -80 dB falls
  // below the absolute gate of -70 LUFS. The other five average about -24 dB in power, which puts
  // the relative gate near -34 dB and leaves out the step at -36 dB as well.
  const auto steps = [](double time) {
    constexpr double kLevels[] = {-36, -20, -26, -80, -23, -30};
    return fromDecibels(kLevels[static_cast<int>(time / 10) % 6]);
  };
  // Bursts of 3.8 s with pauses of 1.2 s that are 60 dB quieter. A pause is longer than a gating
  // block of 400 ms, so some blocks hold nothing else and the gate has to drop them. The two sines
  // add a fast swing between 0.1 and 1 and a slow one between 0.4 and 1.
  const auto speech = [](double time) {
    const double pause = std::fmod(time, 5) < 3.8 ? 1 : 0.001;
    return 0.5 * pause * (0.55 + 0.45 * sine(3, time)) * (0.7 + 0.3 * sine(0.11, time));
  };
  // Rises by half a decibel a second, from -40 dB to -10 dB at the end of the 60 s.
  const auto crescendo = [](double time) { return fromDecibels(-40 + time / 2); };
  struct Case {
    const char* name;
    ChannelConfig config;
    std::function<double(double)> course;
    /// Only where the loudness stays at its extremes: windows of another shape see quick changes differently.
    bool comparesRange;
  };
  const Case kCases[] = {{"steps", ChannelConfig::Stereo, steps, true},
                         {"speech", ChannelConfig::Mono, speech, false},
                         {"crescendo", ChannelConfig::Surround51, crescendo, false}};
  for (const Case& test : kCases) {
    SCOPED_TRACE(test.name);
    const Audio audio = makeAudio(GetChannelCount(test.config), 60, kRate, noise(test.course));
    const Loudness ours = measure(audio, test.config, kRate);
    const Loudness expected = measureReference(audio, test.config, kRate);
    EXPECT_NEAR(ours.integrated, expected.integrated, 0.1);
    if (test.comparesRange) {
      EXPECT_NEAR(ours.range, expected.range, 0.1);
    }
    EXPECT_NEAR(ours.truePeak, expected.truePeak, 0.2);
  }
}

TEST(Loudness, ForgetsAnAbsurdSampleWithItsWindow) {
  MeterUnderTest meter(ChannelConfig::Mono);
  meter.Set(Level::kEnableLufs, true);
  const Audio tone = makeAudio(1, 5, 48000, [](std::size_t, double t) { return 0.01 * sine(997, t); });
  meter.Process(tone);
  const float expected = meter.Read().momentary;
  Audio damaged = tone;
  // Its square, 1e24, is so large that the tone's squares, 1e-4 at most, vanish in the rounding of
  // a double. A running sum that merely subtracts what leaves its window would stay wrong after
  // this sample has gone, long before the 5 s are over.
  damaged[0][0] = 1e12f;
  meter.Process(damaged);
  EXPECT_NEAR(toDecibels(meter.Read().momentary), toDecibels(expected), 0.1);
}

TEST(Loudness, WeighsSpeakers) {
  // A sine of 997 Hz at -23 dBFS. Both channels of a stereo pair together read -23 LUFS.
  struct Case {
    const char* name;
    ChannelConfig config;
    std::vector<ChannelPosition> speakers;
    double expected;
  };
  // A sine's RMS lies 3 dB below its peak: -26 for one channel, -23 for two with equal power. The
  // surround weight of 1.41 adds 1.5 dB, hence -24.5. The low-frequency channel has no weight, so
  // its power is 0 and its logarithm minus infinity.
  const Case kCases[] = {
      {"stereo", ChannelConfig::Stereo, {ChannelPosition::Left, ChannelPosition::Right}, -23.0},
      {"left alone", ChannelConfig::Surround51, {ChannelPosition::Left}, -26.0},
      {"surround alone", ChannelConfig::Surround51, {ChannelPosition::LeftSurround}, -24.5},
      {"low frequencies alone", ChannelConfig::Surround51, {ChannelPosition::LFE}, -HUGE_VAL},
  };
  for (const Case& test : kCases) {
    SCOPED_TRACE(test.name);
    const Audio audio = makeAudio(GetChannelCount(test.config), 10, 48000, [&](std::size_t c, double time) {
      const auto position = GetChannelPosition(test.config, static_cast<std::uint32_t>(c));
      const bool plays = std::count(test.speakers.begin(), test.speakers.end(), position) > 0;
      return plays ? fromDecibels(-23) * sine(997, time) : 0;
    });
    const Loudness ours = measure(audio, test.config, 48000);
    // A tolerance means nothing around minus infinity, so this case asks for equality and skips
    // the other readings.
    if (std::isinf(test.expected)) {
      EXPECT_EQ(ours.integrated, test.expected);
      continue;
    }
    EXPECT_NEAR(ours.momentary, test.expected, 0.1);
    EXPECT_NEAR(ours.shortTerm, test.expected, 0.1);
    EXPECT_NEAR(ours.integrated, test.expected, 0.1);
  }
}

// Plays 20 s of tone and 20 s of silence. The gate leaves the silence out and the reading stays at
// -20; without it the mean power halves, which takes off 3 dB. No audio is processed between the
// switches, so the meter must work out both readings from what it has kept.
TEST(Loudness, GateCanBeSwitchedWhileMeasuring) {
  MeterUnderTest meter;
  meter.Set(Level::kEnableLufs, true);
  const auto tone = [](std::size_t, double time) {
    return (time < 20 ? fromDecibels(-20) : 0) * sine(997, time);
  };
  meter.Process(makeAudio(2, 40, 48000, tone));
  EXPECT_NEAR(toDecibels(meter.Read().integrated), -20, 0.1);
  // Combining a meter with itself doubles both the energy and the time it is spread over, so the
  // mean must not change.
  EXPECT_FLOAT_EQ(Level::GetCombinedIntegratedLoudness({meter.level.get(), meter.level.get()}),
                  meter.Read().integrated);
  // Over everything, half the time is silent.
  meter.Set(Level::kEnableLufsGate, false);
  EXPECT_NEAR(toDecibels(meter.Read().integrated), -23, 0.1);
  meter.Set(Level::kEnableLufsGate, true);
  EXPECT_NEAR(toDecibels(meter.Read().integrated), -20, 0.1);
}

TEST(Loudness, MaximaStayWithTheirPositions) {
  MeterUnderTest meter;
  meter.Set(Level::kEnableLufs, true);
  // The loud part lasts 5 s, enough to fill the short-term window, and the 10 s of quiet after it
  // empty the windows again. The current reading falls back to -40 while the maxima stay at -20.
  meter.Process(makeAudio(2, 20, 48000, [](std::size_t, double time) {
    return fromDecibels(time >= 5 && time < 10 ? -20 : -40) * sine(997, time);
  }));
  const auto record = meter.Read();
  EXPECT_NEAR(toDecibels(record.momentary), -40, 0.1);
  EXPECT_NEAR(toDecibels(record.momentaryMax), -20, 0.1);
  EXPECT_NEAR(toDecibels(record.shortTermMax), -20, 0.1);
  for (const auto& position : {record.momentaryMaxPosition, record.shortTermMaxPosition}) {
    EXPECT_TRUE(position.valid);
    // The tolerance covers just the loud part, from 5 to 10 s; a position is a sample index, hence
    // the division by the rate.
    EXPECT_NEAR(position.index / 48000.0, 7.5, 2.5);
  }
  meter.level->ResetChannelHolds(0, 0, false);
  EXPECT_EQ(meter.Read().momentaryMax, 0);
}

TEST(Loudness, EquivalentLevelsAreWeighted) {
  struct Case {
    unsigned int filter;
    double frequency, expected;
  };
  // A full-scale sine of 0 dB weighting reads 0 dB; two channels sum up.
  for (const Case& test : {Case{0, 1000, 0}, {0, 100, -19.1}, {1, 2000, 0}, {1, 100, -25.4}}) {
    MeterUnderTest meter(ChannelConfig::Stereo);
    meter.Set(Level::kEnableLeq, true);
    // Starts with the other filter and a full-scale tone, then changes to the one under test. The
    // readings below hold only if the change discards what was measured before: one second at full
    // scale would lift the integrated level far above -20 dB.
    meter.Choose(Level::kLeqWeightingFilter, 1 - test.filter);
    meter.Process(makeAudio(2, 1, 48000, [](std::size_t, double time) { return sine(1000, time); }));
    meter.Choose(Level::kLeqWeightingFilter, test.filter);
    meter.Process(makeAudio(2, 6, 48000, [&](std::size_t, double time) {
      // Two channels add 3.01 dB, so -23.01 dB in each makes -20 dB together, plus the filter's
      // gain at this frequency.
      return fromDecibels(-23.01) * sine(test.frequency, time);
    }));
    const auto record = meter.Read();
    EXPECT_NEAR(toDecibels(record.leqMomentary), test.expected - 20, 0.3);
    EXPECT_NEAR(toDecibels(record.leqShortTerm), test.expected - 20, 0.3);
    EXPECT_NEAR(toDecibels(record.leqIntegrated), test.expected - 20, 0.3);
    // Loudness was not switched on, and equivalent levels must not turn it on as a side effect.
    EXPECT_EQ(record.integrated, 0);
  }
}
