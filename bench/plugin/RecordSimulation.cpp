/// The product's engine with every effect on, beside a bare loop that does the same work on plain arrays. The
/// engine may take 1.5 times as long. Stereo at 48 kHz, in blocks of 512 frames.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <memory>
#include <numbers>
#include <random>
#include <utility>
#include <vector>

#include "DSP/Elements/DenormalGuard.h"
#include "bench/plugin/Programme.h"
#include "tests/plugin/DSP/EngineUnderTest.h"

namespace {

constexpr double kPi = std::numbers::pi;
constexpr int kSampleRate = 48000;

// The bare loop

class Biquad {
 public:
  static Biquad Lowpass(double frequency, double q) {
    const double w = 2 * kPi * frequency / kSampleRate;
    const double edge = 1 - std::cos(w);
    return Biquad(w, q, edge / 2, edge, edge / 2);
  }
  static Biquad Highpass(double frequency, double q) {
    const double w = 2 * kPi * frequency / kSampleRate;
    const double edge = 1 + std::cos(w);
    return Biquad(w, q, edge / 2, -edge, edge / 2);
  }

  double Process(double x) {
    const double y = m_b0 * x + m_z1;
    m_z1 = m_b1 * x - m_a1 * y + m_z2;
    m_z2 = m_b2 * x - m_a2 * y;
    return y;
  }

 private:
  Biquad(double w, double q, double b0, double b1, double b2) {
    const double alpha = std::sin(w) / (2 * q);
    const double a0 = 1 + alpha;
    m_b0 = b0 / a0;
    m_b1 = b1 / a0;
    m_b2 = b2 / a0;
    m_a1 = -2 * std::cos(w) / a0;
    m_a2 = (1 - alpha) / a0;
  }

  double m_b0, m_b1, m_b2, m_a1, m_a2;
  double m_z1 = 0, m_z2 = 0;
};

/// Straight lines between five points, mirrored for negative samples.
class Curve {
 public:
  float operator()(float x) const {
    const float level = std::abs(x);
    int segment = 0;
    while (segment < 3 && level >= kX[segment + 1]) ++segment;
    return std::copysign(kY[segment] + (level - kX[segment]) * m_slopes[segment], x);
  }

 private:
  static constexpr float kX[5] = {0, 0.236f, 0.529f, 0.921f, 1};
  static constexpr float kY[5] = {0, 0.197f, 0.288f, 0.311f, 0.311f};
  std::array<float, 4> m_slopes = [] {
    std::array<float, 4> slopes;
    for (int i = 0; i < 4; ++i) slopes[i] = (kY[i + 1] - kY[i]) / (kX[i + 1] - kX[i]);
    return slopes;
  }();
};

/// A delay line that is read between its samples. Every sample is written twice, so that no read wraps.
class FractionalDelay {
 public:
  static constexpr int kTaps = 16;

  FractionalDelay() {
    for (int phase = 0; phase <= kPhases; ++phase) {
      for (int tap = 0; tap < kTaps; ++tap) {
        const double x = tap - kTaps / 2 + 1 - double(phase) / kPhases;
        const double window = 0.5 + 0.5 * std::cos(2 * kPi * x / kTaps);
        m_taps[phase][tap] = static_cast<float>(x == 0 ? 1 : std::sin(kPi * x) / (kPi * x) * window);
      }
    }
  }

  void Write(float left, float right) {
    m_write = (m_write + 1) % kLength;
    m_ring[0][m_write] = m_ring[0][m_write + kLength] = left;
    m_ring[1][m_write] = m_ring[1][m_write + kLength] = right;
  }

  void Read(double delay, float& left, float& right) const {
    const double position = m_write + kLength - delay;
    const int whole = static_cast<int>(position);
    const auto& taps = m_taps[static_cast<int>((position - whole) * kPhases + 0.5)];
    left = sum(m_ring[0].data() + whole - kTaps / 2 + 1, taps.data());
    right = sum(m_ring[1].data() + whole - kTaps / 2 + 1, taps.data());
  }

 private:
  static constexpr int kPhases = 1024;
  static constexpr int kLength = 1024;

  static float sum(const float* samples, const float* taps) {
    float even = 0, odd = 0;
    for (int i = 0; i < kTaps; i += 2) {
      even += samples[i] * taps[i];
      odd += samples[i + 1] * taps[i + 1];
    }
    return even + odd;
  }

  std::array<std::array<float, kTaps>, kPhases + 1> m_taps;
  std::array<std::array<float, 2 * kLength>, 2> m_ring{};
  int m_write = 0;
};

/// A recording that is played round and round with a gain that glides.
struct Loop {
  explicit Loop(int length) : left(length), right(length) {
    std::minstd_rand generator(2);
    std::uniform_real_distribution<float> uniform(-0.01f, 0.01f);
    for (float& sample : left) sample = uniform(generator);
    for (float& sample : right) sample = uniform(generator);
  }
  void Add(float& l, float& r) {
    gain += (target - gain) * 0.004f;
    l += left[position] * gain;
    r += right[position] * gain;
    if (++position == left.size()) position = 0;
  }

  std::vector<float> left, right;
  float gain = 0;
  float target = 1;
  std::size_t position = 0;
};

class BareLoop {
 public:
  void Process(float* left, float* right) {
    for (int i = 0; i < kFrames; ++i) {
      m_warp.Write(wear(0, left[i] * m_inputGain), wear(1, right[i] * m_inputGain));
      if (i % 64 == 0) turn();
      float l, r;
      m_warp.Read(m_delay += m_delayStep, l, r);
      for (Loop& noise : m_noises) noise.Add(l, r);
      m_motor[0][m_motorWrite] = static_cast<float>(m_year[0][1].Process(m_year[0][0].Process(l)));
      m_motor[1][m_motorWrite] = static_cast<float>(m_year[1][1].Process(m_year[1][0].Process(r)));
      left[i] = m_motor[0][m_motorRead] * m_outputGain;
      right[i] = m_motor[1][m_motorRead] * m_outputGain;
      if (++m_motorWrite == m_motor[0].size()) m_motorWrite = 0;
      if (++m_motorRead == m_motor[0].size()) m_motorRead = 0;
    }
  }

 private:
  float wear(int channel, float x) {
    auto& filters = m_wear[channel];
    const float shaped = m_curve(static_cast<float>(filters[1].Process(filters[0].Process(x))));
    return static_cast<float>(filters[3].Process(filters[2].Process(shaped)));
  }

  /// The delay swings around its middle once per revolution.
  void turn() {
    m_place += 64 / (1.8 * kSampleRate);
    m_delayStep = (kMiddleDelay + kSwing * std::sin(2 * kPi * m_place) - m_delay) / 64;
  }

  static constexpr double kMiddleDelay = 354;  // frames
  static constexpr double kSwing = 206;

  std::array<Biquad, 4> m_wearFilters = {Biquad::Lowpass(7963, 0.5), Biquad::Highpass(30, 0.5),
                                         Biquad::Lowpass(7963, 0.5), Biquad::Highpass(30, 0.5)};
  std::array<Biquad, 2> m_yearFilters = {Biquad::Lowpass(6700, 1.3), Biquad::Highpass(595, 1.3)};
  std::array<std::array<Biquad, 4>, 2> m_wear = {m_wearFilters, m_wearFilters};
  std::array<std::array<Biquad, 2>, 2> m_year = {m_yearFilters, m_yearFilters};
  Curve m_curve;
  FractionalDelay m_warp;
  double m_place = 0;
  double m_delay = kMiddleDelay;
  double m_delayStep = 0;
  /// Mechanical and electrical noise, dust, scratches.
  std::array<Loop, 4> m_noises = {Loop(67990), Loop(10396), Loop(8000), Loop(3000)};
  std::array<std::vector<float>, 2> m_motor = {std::vector<float>(4 * kSampleRate),
                                               std::vector<float>(4 * kSampleRate)};
  std::size_t m_motorWrite = 10;
  std::size_t m_motorRead = 0;
  float m_inputGain = 1.1f;
  float m_outputGain = 0.9f;
};

// The engine

/// Its editor is closed, so the level meters rest; `LevelMeters.cpp` measures those.
class Engine : public EngineUnderTest {
 public:
  Engine() : EngineUnderTest(kSampleRate) {
    using DSP::Gain::Gain;
    using DSP::Tarvo::Tarvo;
    editorOpen = false;
    Tarvo& record = engine->GetDSPSet()->GetTarvo();
    const std::pair<std::uint32_t, float> settings[] = {
        {Tarvo::kWearPercent, 60},          {Tarvo::kWarpPercent, 60},   {Tarvo::kMechanicalNoiseGain, 0},
        {Tarvo::kElectricalNoiseGain, -10}, {Tarvo::kDustGain, 0},       {Tarvo::kDustPercent, 100},
        {Tarvo::kScratchGain, 0},           {Tarvo::kScratchPercent, 50}};
    for (const auto& [param, value] : settings) record.SetFloatParamValue(DSP::kUIThread, param, value);
    record.SetEnumParamValue(DSP::kUIThread, Tarvo::kYear, 1);
    Gain& gain = engine->GetDSPSet()->GetGain();
    gain.SetFloatParamValue(DSP::kUIThread, Gain::kInputLocked, 1);
    gain.SetFloatParamValue(DSP::kUIThread, Gain::kOutputLocked, -1);
  }
};

// Measurement

/// The typical time of a block in seconds. What else the machine does disturbs some blocks only.
class BlockTimes {
 public:
  template <typename Work>
  void Measure(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    m_seconds.push_back(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  double Median() {
    const auto middle = m_seconds.begin() + static_cast<std::ptrdiff_t>(m_seconds.size() / 2);
    std::nth_element(m_seconds.begin(), middle, m_seconds.end());
    return *middle;
  }

 private:
  std::vector<double> m_seconds;
};

/// Both take turns, so that a busy machine slows both.
void engineBesideBareLoop(benchmark::State& state) {
  Engine engine;
  const auto bare = std::make_unique<BareLoop>();
  Programme programme;
  const DSP::DenormalGuard guard;
  for (int i = 0; i < kSampleRate / kFrames; ++i) engine.Process(kFrames, programme.Next());

  BlockTimes engineTimes, bareTimes;
  for (auto _ : state) {
    float** channels = programme.Next();
    engineTimes.Measure([&] { engine.Process(kFrames, channels); });
    channels = programme.Next();
    bareTimes.Measure([&] { bare->Process(channels[0], channels[1]); });
  }
  const double engineTime = engineTimes.Median();
  const double bareTime = bareTimes.Median();
  state.counters["engine_us"] = engineTime * 1e6;
  state.counters["bare_us"] = bareTime * 1e6;
  state.counters["ratio"] = engineTime / bareTime;
  state.counters["times_real_time"] = kFrames / (kSampleRate * engineTime);
}

BENCHMARK(engineBesideBareLoop)->Unit(benchmark::kMicrosecond)->MinTime(2);

}  // namespace

BENCHMARK_MAIN();
