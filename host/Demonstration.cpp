#include "host/Demonstration.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numbers>
#include <random>

namespace {

constexpr double kBeatsPerMinute = 84;
constexpr double kSecondsPerBeat = 60 / kBeatsPerMinute;
constexpr double kBeats = 36;
constexpr double kSilentEnd = 1.5;  // seconds
constexpr float kPeak = 0.7f;

/// Times in beats, pitches as MIDI note numbers.
struct Note {
  double start;
  double length;
  int pitch;
};

struct Chord {
  double start;
  double length;
  int pitches[4];
};

constexpr Chord kChords[] = {
    {0, 4, {57, 60, 64, 65}},  {4, 2, {55, 58, 62, 64}},  {6, 2, {55, 58, 61, 64}},
    {8, 4, {53, 57, 60, 62}},  {12, 2, {55, 58, 60, 63}}, {14, 2, {51, 55, 57, 60}},
    {16, 4, {53, 57, 58, 62}}, {20, 2, {55, 57, 60, 64}}, {22, 2, {53, 57, 60, 62}},
    {24, 2, {53, 55, 58, 62}}, {26, 2, {52, 55, 58, 62}}, {28, 8, {55, 57, 60, 64}},
};

constexpr Note kBass[] = {
    {0, 1.8, 41},  {2, 1.8, 48},  {4, 1.8, 40},  {6, 0.9, 45},  {7, 0.9, 43},  {8, 1.8, 38},
    {10, 1.8, 45}, {12, 1.8, 36}, {14, 0.9, 41}, {15, 0.9, 39}, {16, 1.8, 46}, {18, 1.8, 41},
    {20, 1.8, 45}, {22, 1.8, 38}, {24, 1.8, 43}, {26, 0.9, 36}, {27, 0.9, 40}, {28, 7.5, 41},
};

constexpr Note kMelody[] = {
    {1, 1, 72},      {2, 0.5, 74},    {2.5, 2.3, 76}, {5, 1, 74},      {6, 1.8, 73},  {8, 3, 69},
    {11, 0.5, 72},   {11.5, 0.5, 74}, {12, 1.5, 75},  {13.5, 0.5, 74}, {14, 1.8, 72}, {16, 2.5, 74},
    {18.5, 0.5, 77}, {19, 1, 76},     {20, 1.5, 72},  {21.5, 0.5, 69}, {22, 2, 74},   {24, 1.5, 70},
    {25.5, 0.5, 72}, {26, 1, 74},     {27, 1, 76},    {28, 6.5, 72},
};

double frequency(int pitch) {
  return 440 * std::exp2((pitch - 69) / 12.0);
}

/// Rises in `attack` seconds and falls in `release` seconds after the note's length.
double envelope(double time, double length, double attack, double release) {
  const double rise = std::min(1.0, time / attack);
  const double fall = time < length ? 1 : std::max(0.0, 1 - (time - length) / release);
  return rise * fall * fall;
}

// Instruments: the phase is in radians, the time in seconds since the note began.

double piano(double phase, double time) {
  const double bell = 1.8 * std::exp(-4 * time) * std::sin(phase);
  const double hammer = 0.12 * std::exp(-18 * time) * std::sin(9.02 * phase);
  return std::exp(-0.9 * time) * (std::sin(phase + bell) + hammer);
}

double bass(double phase, double time) {
  return std::exp(-1.3 * time) * (std::sin(phase) + 0.5 * std::exp(-4 * time) * std::sin(2 * phase) +
                                  0.3 * std::exp(-9 * time) * std::sin(3 * phase));
}

double reed(double phase, double) {
  return std::sin(phase) + 0.32 * std::sin(3 * phase) + 0.14 * std::sin(5 * phase) +
         0.05 * std::sin(2 * phase) + 0.05 * std::sin(7 * phase);
}

double cymbal(double phase, double time) {
  double sum = 0;
  for (const double partial : {1.0, 1.342, 1.709, 2.113, 2.641, 3.237}) sum += std::sin(partial * phase);
  return sum * (0.7 * std::exp(-30 * time) + 0.3 * std::exp(-4 * time));
}

class Mixer {
 public:
  explicit Mixer(unsigned sampleRate)
      : m_sampleRate(sampleRate),
        m_samples(2 * static_cast<size_t>((kBeats * kSecondsPerBeat + kSilentEnd) * sampleRate)) {}

  /// `pan` goes from 0 (left) to 1 (right).
  void play(const Note& note, double (*instrument)(double, double), double attack, double release,
            double volume, double pan) {
    const double length = note.length * kSecondsPerBeat;
    const auto first = static_cast<size_t>(note.start * kSecondsPerBeat * m_sampleRate);
    const auto count =
        std::min(static_cast<size_t>((length + release) * m_sampleRate), m_samples.size() / 2 - first);
    const double step = 2 * std::numbers::pi * frequency(note.pitch) / m_sampleRate;
    const double left = volume * std::cos(pan * std::numbers::pi / 2);
    const double right = volume * std::sin(pan * std::numbers::pi / 2);
    for (size_t i = 0; i < count; ++i) {
      const double time = static_cast<double>(i) / m_sampleRate;
      const double sample =
          envelope(time, length, attack, release) * instrument(step * static_cast<double>(i), time);
      m_samples[2 * (first + i)] += static_cast<float>(left * sample);
      m_samples[2 * (first + i) + 1] += static_cast<float>(right * sample);
    }
  }

  /// A stroke of the brush: noise with little bass, a little different on either side. `start` is in beats.
  void brush(double start, double rise, double fall, double volume) {
    const auto first = static_cast<size_t>(start * kSecondsPerBeat * m_sampleRate);
    const auto count = static_cast<size_t>((rise + 6 * fall) * m_sampleRate);
    std::uniform_real_distribution<double> uniform(-1, 1);
    double last[2] = {};
    for (size_t i = 0; i < count; ++i) {
      const double time = static_cast<double>(i) / m_sampleRate;
      const double level = volume * (time < rise ? time / rise : std::exp((rise - time) / fall));
      const double shared = uniform(m_random);
      for (size_t side = 0; side < 2; ++side) {
        const double noise = shared + 0.5 * uniform(m_random);
        m_samples[2 * (first + i) + side] += static_cast<float>(level * (noise - 0.8 * last[side]));
        last[side] = noise;
      }
    }
  }

  std::vector<float> finish() {
    float peak = 0;
    for (float sample : m_samples) peak = std::max(peak, std::abs(sample));
    for (float& sample : m_samples) sample *= kPeak / peak;
    return std::move(m_samples);
  }

 private:
  unsigned m_sampleRate;
  std::vector<float> m_samples;
  std::minstd_rand m_random;
};

/// Cymbal and brushes in a slow swing, up to the last chord.
void playDrums(Mixer& mixer) {
  constexpr double kLastChord = 28;
  constexpr int kCymbalPitch = 101;
  constexpr double kLateOffbeat = 0.66;
  for (double beat = 0; beat < kLastChord; ++beat) {
    const bool backbeat = static_cast<int>(beat) % 2 != 0;
    mixer.play({beat, 1, kCymbalPitch}, cymbal, 0.001, 0.3, backbeat ? 0.026 : 0.018, 0.35);
    mixer.brush(beat, 0.12, 0.09, 0.016);
    if (!backbeat) continue;
    mixer.play({beat + kLateOffbeat, 0.3, kCymbalPitch}, cymbal, 0.001, 0.1, 0.013, 0.35);
    mixer.brush(beat, 0.002, 0.035, 0.09);
  }
  mixer.play({kLastChord, 6, kCymbalPitch}, cymbal, 0.002, 1, 0.036, 0.35);
}

}  // namespace

std::vector<float> makeDemonstration(unsigned sampleRate) {
  Mixer mixer(sampleRate);
  for (const Chord& chord : kChords) {
    for (size_t i = 0; i < std::size(chord.pitches); ++i) {
      // Rolled a little from the lowest note up, and spread over the stage.
      const double roll = 0.03 * static_cast<double>(i);
      mixer.play({chord.start + roll, chord.length - roll, chord.pitches[i]}, piano, 0.004, 0.25, 0.16,
                 0.35 + 0.1 * static_cast<double>(i));
    }
  }
  for (const Note& note : kBass) mixer.play(note, bass, 0.005, 0.12, 0.34, 0.5);
  for (const Note& note : kMelody) mixer.play(note, reed, 0.035, 0.12, 0.17, 0.47);
  playDrums(mixer);
  return mixer.finish();
}
