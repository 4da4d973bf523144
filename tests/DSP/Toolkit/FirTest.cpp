#include "DSP/Toolkit/Fir.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <utility>
#include <vector>

#include "DSP/Toolkit/IIRTaps.h"

namespace {

constexpr double kTwoPi = 2 * std::numbers::pi;

std::vector<float> impulse(std::size_t length, std::size_t at) {
  std::vector<float> taps(length);
  taps[at] = 1;
  return taps;
}

void expectTaps(const std::vector<float>& expected, const std::vector<float>& taps, double tolerance = 1e-6) {
  ASSERT_EQ(taps.size(), expected.size());
  for (std::size_t i = 0; i < taps.size(); ++i) ASSERT_NEAR(taps[i], expected[i], tolerance) << "tap " << i;
}

double gainAt(const std::vector<float>& taps, double w) {
  std::complex<double> sum;
  for (std::size_t i = 0; i < taps.size(); ++i) sum += double(taps[i]) * std::polar(1.0, -w * double(i));
  return std::abs(sum);
}

/// Unity below a quarter of the sample rate, then nothing.
std::vector<float> lowpassTarget(std::size_t size) {
  std::vector<float> magnitude(size / 2 + 1);
  std::fill_n(magnitude.begin(), size / 4 + 1, 1.0f);
  return magnitude;
}

TEST(Fir, SamplesTheFrequencyResponse) {
  constexpr unsigned kSize = 64, kDelay = 5;
  Fir fir(kSize, 0);
  const std::vector<float> flat(kSize / 2 + 1, 1.0f);
  std::vector<float> phase(kSize / 2 + 1);
  for (unsigned k = 0; k <= kSize / 2; ++k) phase[k] = float(-kTwoPi * k * kDelay / kSize);

  std::vector<float> taps(kSize, 7.0f);
  fir.DesignFromMagnitude(flat.data(), kSize, taps.data(), nullptr, 0, 9);
  expectTaps(impulse(kSize, kSize / 2 - 1), taps);

  taps.assign(20, 7.0f);
  fir.DesignFromMagnitude(flat.data(), kSize, taps.data(), phase.data(), 20, 0);
  expectTaps(impulse(20, 10 + kDelay), taps);

  taps.assign(21, 7.0f);
  fir.DesignFromMagnitude(flat.data(), kSize, taps.data(), phase.data(), 21, 0);
  auto halves = impulse(21, 10 + kDelay);
  halves[10 + kDelay] = halves[10 - kDelay] = 0.5f;
  expectTaps(halves, taps);
}

TEST(Fir, DoesNothingWithoutItsTransform) {
  Fir fir(4096, 1024);
  EXPECT_NE(fir.GetRealFFT(8192), nullptr);
  fir.PrepareRealFFT(3000);
  const std::vector<float> target(8193, 1.0f), untouched(16384, 7.0f);
  std::vector<float> taps = untouched;
  for (unsigned size : {0u, 1u, 3000u, 2048u, 16384u}) {
    EXPECT_EQ(fir.GetRealFFT(size), nullptr) << size;
    fir.DesignFromMagnitude(target.data(), size, taps.data(), nullptr, 0, 9);
  }
  fir.DesignFromMagnitude(target.data(), 4096, taps.data(), nullptr, 4097, 9);
  fir.MakeMinimumPhase(taps.data(), 100, 2048);
  fir.MakeMinimumPhase(taps.data(), 1025, 1024);
  EXPECT_EQ(taps, untouched);
}

TEST(Fir, PreparedWindowsGiveTheSameDesign) {
  Fir plain(256, 0), prepared(256, 0);
  prepared.PrepareKaiserWindowForSize(256, 9);
  const auto target = lowpassTarget(256);
  std::vector<float> expected(256), taps(256);
  plain.DesignFromMagnitude(target.data(), 256, expected.data(), nullptr, 0, 9);
  prepared.DesignFromMagnitude(target.data(), 256, taps.data(), nullptr, 0, 9);
  expectTaps(expected, taps, 1e-7);
}

TEST(Fir, MinimumPhaseOfKnownFilters) {
  Fir fir(64, 1024);
  const std::pair<std::vector<float>, std::vector<float>> cases[] = {
      {impulse(16, 0), impulse(16, 0)},
      {impulse(16, 9), impulse(16, 0)},
      {{0.5f, 1, 0, 0}, {1, 0.5f, 0, 0}},
      {{1, 0.5f, 0, 0}, {1, 0.5f, 0, 0}},
      // (1 - 2 z^-1)(1 + 0.5 z^-1) becomes (2 - z^-1)(1 + 0.5 z^-1), but for its sign.
      {{1, -1.5f, -1, 0}, {2, 0, -0.5f, 0}}};
  for (const auto& [taps, expected] : cases) {
    std::vector<float> converted = taps;
    fir.MakeMinimumPhase(converted.data(), unsigned(converted.size()), 1024);
    expectTaps(expected, converted);
  }
}

TEST(Fir, MinimumPhaseKeepsTheGain) {
  constexpr unsigned kSize = 256;
  Fir fir(kSize, 4096);
  const auto target = lowpassTarget(kSize);
  std::vector<float> linear(kSize), taps(kSize, 7.0f);
  fir.DesignFromMagnitude(target.data(), kSize, linear.data(), nullptr, 0, 9);
  fir.DesignMinimumPhase(target.data(), kSize, taps.data(), 4096, 9);
  EXPECT_EQ(taps[kSize - 1], 0);
  for (double w = 0; w < std::numbers::pi; w += 0.01)
    ASSERT_NEAR(gainAt(taps, w), gainAt(linear, w), 1e-3) << w;
  const auto largest = std::max_element(taps.begin(), taps.end()) - taps.begin();
  EXPECT_LT(largest, 10);
}

TEST(Fir, AssignmentTakesTheSizes) {
  Fir a({64, 256}, {512});
  const Fir b({256}, {1024});
  ASSERT_NE(a.GetRealFFT(64), nullptr);
  ASSERT_NE(a.GetComplexFFT(512), nullptr);
  a = b;
  EXPECT_EQ(a.GetRealFFT(64), nullptr);
  EXPECT_EQ(a.GetComplexFFT(512), nullptr);
  EXPECT_NE(a.GetRealFFT(256), nullptr);
  EXPECT_NE(a.GetRealFFT(512), nullptr);
  EXPECT_NE(a.GetComplexFFT(1024), nullptr);
}

/// Hands out one block like a host's scratch pool, and fails when it is too small or not released in order.
class HostPools : public DSP::ProcessingMemoryPool, public DSP::ProcessingFFTPool {
 public:
  ~HostPools() override {
    for (auto* state : m_states) IPP::FFTFree_Float(state);
  }
  void ReserveMemory(std::uint32_t bytes) override {
    EXPECT_EQ(m_position, 0u);
    if (m_block.size() < bytes) m_block.resize(bytes);
  }
  void* AllocateMemory(std::uint32_t bytes) override {
    EXPECT_LE(m_position + bytes, m_block.size());
    hasLentMemory = true;
    void* memory = m_block.data() + m_position;
    m_position += bytes;
    return memory;
  }
  void FreeMemory(void* memory, std::uint32_t bytes) override {
    m_position -= bytes;
    EXPECT_EQ(memory, m_block.data() + m_position);
  }
  void PrepareFFT(std::uint32_t order) override { GetFFT(order); }
  IPP::FFTState_Float* GetFFT(std::uint32_t order) override {
    if (!m_states[order]) IPP::FFTInit_Float(&m_states[order], order);
    return m_states[order];
  }
  void* GetFFTWorkBuffer() override { return nullptr; }

  std::size_t GetReserved() const { return m_block.size(); }

  bool hasLentMemory = false;

 private:
  std::vector<std::uint8_t> m_block;
  std::size_t m_position = 0;
  IPP::FFTState_Float* m_states[32] = {};
};

TEST(Fir, WorksOnTheHostsPools) {
  HostPools pools;
  Fir hosted(256, 1024, &pools, &pools), alone(256, 1024);
  EXPECT_EQ(pools.GetReserved(), 40u * 1024 + 32 * 512 + 24);
  const auto target = lowpassTarget(256);
  std::vector<float> expected(256), taps(256);
  alone.DesignMinimumPhase(target.data(), 256, expected.data(), 1024, 9);
  hosted.DesignMinimumPhase(target.data(), 256, taps.data(), 1024, 9);
  EXPECT_EQ(taps, expected);
  EXPECT_TRUE(pools.hasLentMemory);
  EXPECT_EQ(hosted.GetRealFFT(256), pools.GetFFT(8));
}

/// What the bands add up to at a frequency, in dB.
double bandDb(const std::vector<Fir::Band>& bands, double frequency) {
  constexpr std::uint32_t kSize = 65536;
  constexpr float kSampleRate = 48000;
  std::vector<float> response(kSize / 2 + 1);
  Fir::ComputeBandResponse(bands.data(), std::uint32_t(bands.size()), response.data(), kSize, true, 1,
                           kSampleRate);
  return response[std::size_t(std::lround(frequency * kSize / kSampleRate))];
}

TEST(FirEQ, BandsHaveTheirShape) {
  using Band = Fir::Band;
  const double e = std::numbers::e;
  const struct {
    const char* name;
    Band band;
    std::vector<std::pair<double, double>> points;  // Hz, dB
  } cases[] = {
      {"low-pass", {1000, 0, 1, 1, 0, Band::kLowpass}, {{0, 0}, {360, 0}, {1000, -3}, {1000 * e, -10.2426}}},
      {"high-pass",
       {1000, 0, 1, 1, 0, Band::kHighpass},
       {{1000 / e, -10.2426}, {1000, -3}, {2800, 0}, {24000, 0}}},
      {"scaled", {1000, 0, 1, 0.5f, 0, Band::kLowpass}, {{1000, -1.5}, {1000 * e, -5.1213}}},
      {"low shelf", {1000, -12, 1, 1, 0, Band::kLowShelf}, {{0, -12}, {360, -12}, {1000, -6}, {2800, 0}}},
      {"high shelf", {1000, 12, 1, 1, 0, Band::kHighShelf}, {{0, 0}, {360, 0}, {1000, 6}, {2800, 12}}},
      {"bell",
       {1000, 6, 1, 1, 0, Band::kBell},
       {{360, 0}, {1000 / std::sqrt(e), 3}, {1000, 6}, {1000 * std::sqrt(e), 3}, {2800, 0}}},
      {"unknown", {1000, 6, 1, 1, 0, 5}, {{0, 0}, {1000, 0}}},
      {"no width", {1000, 6, 0, 1, 0, Band::kBell}, {{0, 0}, {1000, 0}}}};
  for (const auto& c : cases) {
    for (const auto& [frequency, db] : c.points) {
      EXPECT_NEAR(bandDb({c.band}, frequency), db, 0.02) << c.name << " at " << frequency;
    }
  }
  EXPECT_NEAR(bandDb({cases[0].band, cases[3].band}, 1000), -9, 0.02);
  EXPECT_NEAR(Fir::QToSlope(1), 5.0202, 1e-4);
  EXPECT_NEAR(Fir::SlopeToQ(Fir::QToSlope(2.5f)), 2.5, 1e-5);
}

TEST(FirEQ, KeepsGainAndLatencyForEveryPhase) {
  constexpr std::uint32_t kSize = 1024;
  constexpr float kSampleRate = 48000;
  Fir fir(kSize, 4 * kSize);
  std::vector<float> target(kSize / 2 + 1);
  for (float phaseMix : {-1.0f, -0.4f, 0.0f, 0.7f, 1.0f}) {
    SCOPED_TRACE(phaseMix);
    const Fir::Band bands[] = {{3000, 6, 1, 1, phaseMix, Fir::Band::kBell},
                               {9000, -8, 1, 1, phaseMix, Fir::Band::kHighShelf}};
    std::vector<float> taps(kSize, 7.0f);
    fir.DesignEQ(bands, 2, kSize, taps.data(), kSampleRate, 6);
    const auto largest = std::max_element(taps.begin(), taps.end()) - taps.begin();
    EXPECT_EQ(largest, kSize / 2 - 1);
    EXPECT_EQ(taps[kSize - 1], 0);
    Fir::ComputeBandResponse(bands, 2, target.data(), kSize, false, 1, kSampleRate);
    for (std::uint32_t k = 20; k < kSize / 2; k += 7) {
      ASSERT_NEAR(gainAt(taps, kTwoPi * k / kSize) / target[k], 1, 0.01) << k;
    }
    const double before = std::abs(taps[kSize / 2 - 3]), after = std::abs(taps[kSize / 2 + 1]);
    if (phaseMix == 0) {
      EXPECT_NEAR(before, after, 1e-6);
    }
    if (phaseMix == -1) {
      EXPECT_LT(before, 0.01 * after);
    }
    if (phaseMix == 1) {
      EXPECT_LT(after, 0.01 * before);
    }
  }
  const Fir::Band nothingPasses = {0, 0, 1, 1, 0, Fir::Band::kLowpass};
  std::vector<float> silence(kSize, 7.0f);
  fir.DesignEQ(&nothingPasses, 1, kSize, silence.data(), kSampleRate, 6);
  expectTaps(std::vector<float>(kSize), silence, 1e-6);

  std::vector<float> untouched(8192, 7.0f);
  fir.DesignEQ(nullptr, 0, 4096, untouched.data(), kSampleRate, 6);
  EXPECT_EQ(untouched, std::vector<float>(8192, 7.0f));
  fir.DesignEQ(nullptr, 0, kSize, untouched.data(), kSampleRate, 6);
  untouched.resize(kSize);
  expectTaps(impulse(kSize, kSize / 2 - 1), untouched, 1e-5);
}

TEST(FirAnalysis, DelayAndPhaseOfImpulses) {
  constexpr std::uint32_t kSize = 64;
  Fir fir(kSize, 0);
  std::vector<float> values(kSize / 2 + 1);
  for (std::uint32_t at : {0u, 3u, 20u}) {
    const auto taps = impulse(kSize, at);
    fir.ComputeGroupDelay(taps.data(), kSize, kSize, values.data(), 5);
    for (float delay : values) EXPECT_NEAR(delay, double(at) - 5, 1e-4);
    fir.ComputePhaseResponse(taps.data(), kSize, kSize, values.data(), true);
    for (std::uint32_t k = 0; k <= kSize / 2; ++k)
      EXPECT_NEAR(values[k], -kTwoPi * k * at / kSize, 1e-4) << k;
  }
}

TEST(FirAnalysis, RemovesTheBulkDelay) {
  for (std::uint32_t size : {8u, 1024u}) {
    Fir fir(size, 0);
    const std::uint32_t numTaps = size == 8 ? 3 : 63;
    std::vector<float> taps(numTaps), magnitude(size / 2 + 1), phase(size / 2 + 1);
    std::vector<double> phaseDelay(size / 2 + 1);
    // A linear-phase low-pass.
    for (std::uint32_t i = 0; i < numTaps; ++i) {
      const double x = (double(i) - numTaps / 2) * std::numbers::pi / 4;
      taps[i] = float(x == 0 ? 0.25 : 0.25 * std::sin(x) / x);
    }
    fir.AnalyzeResponse(taps.data(), numTaps, size, magnitude.data(), phase.data(), false, phaseDelay.data());
    for (std::uint32_t k = 0; k <= size / 9; ++k) {
      EXPECT_NEAR(magnitude[k], gainAt(taps, kTwoPi * k / size), 1e-5);
      EXPECT_NEAR(phase[k], 0, 1e-4);
      EXPECT_NEAR(phaseDelay[k], 0, 1e-2);
    }
  }
}

TEST(FirAnalysis, SamplesRecursiveSections) {
  constexpr std::uint32_t kSize = 48;
  std::vector<double> analog(12), digital(12);
  for (int i = 0; i < 2; ++i) {
    DSP::SetAnalogLowpass(&analog[6 * i], 1000, 3);
    DSP::SetLowpassBiquad(&digital[6 * i], 48000, 1000, 3);
  }
  std::vector<float> out(kSize / 2 + 1, 2.0f);
  Fir::ComputeAnalogResponse(analog.data(), 2, out.data(), kSize, true, 48000);
  EXPECT_NEAR(out[0], 2, 1e-5);
  EXPECT_NEAR(out[1], 18, 1e-4);
  Fir::ComputeIIRResponse(digital.data(), 2, out.data(), kSize, false);
  EXPECT_NEAR(out[1], 9, 1e-4);
  Fir::ComputeIIRResponse(digital.data(), 0, out.data(), kSize, true);
  EXPECT_NEAR(out[1], 9, 1e-4);
}

}  // namespace
