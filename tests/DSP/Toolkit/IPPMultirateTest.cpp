#include "DSP/Toolkit/IPPMultirate.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdint>
#include <vector>

#include "tests/Support/AllocationCounter.h"
#include "tests/Support/Noise.h"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

struct Setting {
  std::uint32_t up;
  std::uint32_t down;
  std::uint32_t tapCount;
  std::uint32_t upPhase = 0;
  std::uint32_t downPhase = 0;
};

// Puts the zeros between the samples, applies the taps and takes every `down`th result.
std::vector<double> resampleDirectly(const Setting& s, const std::vector<float>& taps,
                                     const std::vector<float>& x) {
  std::vector<double> stuffed(x.size() * s.up);
  for (std::size_t n = 0; n < x.size(); ++n) stuffed[n * s.up] = x[n];
  std::vector<double> y;
  for (std::size_t k = 0; k < x.size() / s.down * s.up; ++k) {
    const std::int64_t place = static_cast<std::int64_t>(k * s.down + s.downPhase) - s.upPhase;
    double sum = 0;
    for (std::int64_t t = 0; t < std::ssize(taps) && t <= place; ++t)
      sum += double{taps[t]} * stuffed[place - t];
    y.push_back(sum);
  }
  return y;
}

std::vector<float> resample(const Setting& s, const std::vector<float>& taps, const std::vector<float>& x,
                            std::uint32_t blockIters, bool inPlace) {
  IPP::MRFState_Float* state = nullptr;
  IPP::MRFInit_Float(&state, s.up, s.down, taps.data(), s.tapCount, nullptr, s.upPhase, s.downPhase);
  std::vector<float> y;
  const auto iters = static_cast<std::uint32_t>(x.size() / s.down);
  for (std::uint32_t done = 0; done < iters; done += blockIters) {
    const std::uint32_t now = std::min(blockIters, iters - done);
    std::vector<float> block(x.begin() + done * s.down, x.begin() + (done + now) * s.down);
    std::vector<float> separate(now * s.up);
    block.resize(now * std::max(s.up, s.down));
    std::vector<float>& out = inPlace ? block : separate;
    IPP::MRF_Float(block.data(), out.data(), now, state);
    y.insert(y.end(), out.begin(), out.begin() + now * s.up);
  }
  IPP::MRFFree_Float(state);
  return y;
}

TEST(IPPMultirate, MatchesTheDirectSumInBlocksOfAnyLength) {
  for (const Setting& s : {Setting{1, 1, 1},
                           {9, 1, 9 * 32},
                           {4, 1, 4 * 16},
                           {4, 1, 61, 3, 0},
                           {1, 2, 2, 0, 1},
                           {3, 2, 50, 2, 0},
                           {2, 3, 50, 1, 2},
                           {2, 7, 5, 0, 6},
                           {5, 5, 40, 4, 4}}) {
    SCOPED_TRACE(testing::Message() << s.up << "/" << s.down << " with " << s.tapCount << " taps");
    const std::vector<float> taps = noise(s.tapCount, 1), x = noise(1100 * s.down, 2);
    const std::vector<float> y = resample(s, taps, x, 512, false);
    EXPECT_THAT(y, Pointwise(DoubleNear(1e-5), resampleDirectly(s, taps, x)));
    EXPECT_EQ(resample(s, taps, x, 7, false), y);
    EXPECT_EQ(resample(s, taps, x, 1, false), y);
    EXPECT_EQ(resample(s, taps, x, 100, true), y) << "in place";
  }
}

TEST(IPPMultirate, ResetKeepsTheTapsAndForgetsTheSamples) {
  const float taps[] = {1, 2, 3, 4}, others[] = {9, 9, 9, 9}, impulse[] = {1, 0, 0};
  float dst[6], delayLine[2];
  IPP::MRFState_Float* state = nullptr;
  IPP::MRFReset_Float(nullptr, 2, 1, taps, 4, 0, 0);
  IPP::MRFReset_Float(&state, 2, 1, taps, 4, 0, 0);
  ASSERT_NE(state, nullptr);
  IPP::MRF_Float(impulse, dst, 3, state);
  EXPECT_THAT(dst, ElementsAre(1, 2, 3, 4, 0, 0));
  IPP::MRF_Float(impulse, dst, 1, state);
  IPP::MRFGetDlyLine_Float(state, delayLine);
  EXPECT_THAT(delayLine, ElementsAre(1, 0));
  IPP::MRFReset_Float(&state, 2, 1, others, 4, 0, 0);
  IPP::MRF_Float(impulse + 1, dst, 1, state);
  EXPECT_EQ(dst[0], 0);
  IPP::MRFSetDlyLine_Float(state, delayLine);
  IPP::MRF_Float(impulse + 1, dst, 2, state);
  EXPECT_THAT(std::vector<float>(dst, dst + 4), ElementsAre(3, 4, 0, 0));
  IPP::MRFFree_Float(state);
}

TEST(IPPMultirate, AllocatesOnlyOnceForCallsInPlace) {
  if (!AllocationCounter::IsAvailable()) GTEST_SKIP();
  const std::vector<float> taps = noise(36, 1);
  std::vector<float> samples(9 * 64), dst(9 * 64);
  IPP::MRFState_Float* state = nullptr;
  IPP::MRFInit_Float(&state, 9, 1, taps.data(), 36, nullptr, 0, 0);
  const AllocationCounter counter;
  IPP::MRF_Float(samples.data(), dst.data(), 64, state);
  EXPECT_EQ(counter.Count(), 0u);
  IPP::MRF_Float(samples.data(), samples.data(), 64, state);
  IPP::MRF_Float(samples.data(), samples.data(), 64, state);
  EXPECT_EQ(counter.Count(), 1u);
  IPP::MRFFree_Float(state);
}

}  // namespace
