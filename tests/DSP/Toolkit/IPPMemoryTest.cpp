#include "DSP/Toolkit/IPPMemory.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cfenv>
#include <cmath>
#include <limits>
#include <numeric>

#include "tests/Support/AllocationCounter.h"

namespace {

using testing::Each;
using testing::ElementsAre;

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
constexpr float kInfinity = std::numeric_limits<float>::infinity();
constexpr std::int32_t kMaxInt32 = std::numeric_limits<std::int32_t>::max();
constexpr std::int32_t kMinInt32 = std::numeric_limits<std::int32_t>::min();

struct ToIntegerCase {
  float value;
  std::int32_t scale;
  bool round;
  std::int32_t expected;
};

// Runs a table of conversions under two rounding modes of the caller, neither of which may change the result.
template <typename Integer, typename Convert, std::size_t N>
void expectConversions(const ToIntegerCase (&cases)[N], Convert convert) {
  for (const int mode : {FE_TONEAREST, FE_UPWARD}) {
    for (const ToIntegerCase& c : cases) {
      Integer result = 77;
      std::fesetround(mode);
      convert(1, &c.value, &result, c.scale, c.round);
      const int modeAfter = std::fegetround();
      std::fesetround(FE_TONEAREST);
      EXPECT_EQ(result, c.expected) << c.value << " scale " << c.scale << " round " << c.round << " mode "
                                    << mode;
      EXPECT_EQ(modeAfter, mode);
    }
  }
}

TEST(IPPMemory, FloatsBecomeRoundedAndSaturatedShorts) {
  expectConversions<std::int16_t>(
      {
          {2.5f, 0, true, 3},
          {-2.5f, 0, true, -3},
          {-0.0f, 0, true, 0},
          {2.9f, 0, false, 2},
          {-2.9f, 0, false, -2},
          {1e6f, 0, true, 32767},
          {-1e6f, 0, true, -32768},
          {1e20f, 0, false, 32767},
          {-kInfinity, 0, false, -32768},
          {32767.5f, 0, true, 32767},
          {kNaN, 0, true, 0},
          {1.0f, -15, true, 32767},
          {-1.0f, -15, true, -32768},
          {0.5f, -15, false, 16384},
      },
      IPP::Convert_Float_Short_Scaled);
}

TEST(IPPMemory, FloatsBecomeRoundedAndSaturatedInt32) {
  expectConversions<std::int32_t>(
      {
          {2.5f, 0, true, 2},
          {3.5f, 0, true, 4},
          {-2.5f, 0, true, -2},
          {2.9f, 0, false, 2},
          {-2.9f, 0, false, -2},
          {5.0f, 1, true, 3},
          {-5.0f, 1, true, -3},
          {5.9f, 1, false, 2},
          {2147483648.0f, 0, true, kMaxInt32},
          {-1e20f, 0, false, kMinInt32},
          {1.0f, -31, true, kMaxInt32},
          {-1.0f, -31, true, kMinInt32},
          {0.99999994f, -31, true, 2147483520},
          {0.5f, -31, false, 1 << 30},
          {kInfinity, 3, true, kMaxInt32},
          {kNaN, 0, true, 0},
          {kNaN, 3, true, 0},
      },
      IPP::Convert_Float_Int32_Scaled);
}

TEST(IPPMemory, IntegersBecomeScaledFloats) {
  const std::int16_t shorts[] = {std::numeric_limits<std::int16_t>::min(), 32767, 1};
  float floats[3];
  double doubles[3];
  IPP::Convert_Short_Float_Scaled(3, shorts, floats, 15);
  EXPECT_THAT(floats, ElementsAre(-1.0f, 32767.0f / 32768.0f, 1.0f / 32768.0f));
  IPP::Convert_Short_Double_Scaled(3, shorts, doubles, 0);
  EXPECT_THAT(doubles, ElementsAre(-32768.0, 32767.0, 1.0));

  const std::int32_t ints[] = {kMinInt32, 1 << 30, -3};
  IPP::Convert_Int32_Float_Scaled(3, ints, floats, 31);
  EXPECT_THAT(floats, ElementsAre(-1.0f, 0.5f, std::ldexp(-3.0f, -31)));
  IPP::Convert_Int32_Double_Scaled(3, ints, doubles, -1);
  EXPECT_THAT(doubles, ElementsAre(-4294967296.0, 2147483648.0, -6.0));
}

TEST(IPPMemory, FillsTakeNegativeZeroAsZeroAndKeepNaN) {
  std::vector<float> floats(37, 5.0f);
  IPP::Set_Float(36, floats.data(), -0.0f);
  EXPECT_FALSE(std::signbit(floats[0]));
  EXPECT_EQ(floats[35], 0.0f);
  EXPECT_EQ(floats[36], 5.0f);
  IPP::Set_Float(36, floats.data(), kNaN);
  EXPECT_TRUE(std::isnan(floats[35]));
  std::vector<std::int32_t> pixels(9, 1);
  IPP::Set_Int32(8, pixels.data(), -2);
  EXPECT_THAT(pixels, ElementsAre(-2, -2, -2, -2, -2, -2, -2, -2, 1));
}

TEST(IPPMemory, MovesWithinOneArray) {
  std::vector<float> samples(100);
  std::iota(samples.begin(), samples.end(), 0.0f);
  IPP::Move_Float(90, samples.data(), samples.data() + 10);
  EXPECT_EQ(samples[10], 0.0f);
  EXPECT_EQ(samples[99], 89.0f);
}

TEST(IPPMemory, InterleavesAnyNumberOfChannelsAndBack) {
  constexpr std::uint32_t kLength = 5;
  for (std::uint32_t channels = 1; channels <= 3; ++channels) {
    std::vector<float> inputs(channels * kLength), outputs(channels * kLength), mixed(channels * kLength);
    std::iota(inputs.begin(), inputs.end(), 1.0f);
    std::vector<const float*> srcs;
    std::vector<float*> dsts;
    for (std::uint32_t c = 0; c < channels; ++c) {
      srcs.push_back(&inputs[c * kLength]);
      dsts.push_back(&outputs[c * kLength]);
    }
    IPP::Interleave_Float(channels, kLength, srcs.data(), mixed.data());
    for (std::uint32_t i = 0; i < mixed.size(); ++i) {
      EXPECT_EQ(mixed[i], srcs[i % channels][i / channels]) << channels;
    }
    IPP::Deinterleave_Float(channels, kLength, mixed.data(), dsts.data());
    EXPECT_EQ(outputs, inputs) << channels;
  }
  const std::int16_t pairs[] = {1, 2, 3, 4, 5, 6};
  std::int16_t left[3], right[3];
  IPP::SplitPairs_Short(3, pairs, left, right);
  EXPECT_THAT(left, ElementsAre(1, 3, 5));
  EXPECT_THAT(right, ElementsAre(2, 4, 6));
}

TEST(IPPMemory, MakesComplexNumbersOfEitherPartAlone) {
  const float re[] = {1, 2}, im[] = {3, 4};
  IPP::Complex_Float z[2] = {{7, 7}, {7, 7}};
  const auto parts = [&z] { return std::vector<float>{z[0].re, z[0].im, z[1].re, z[1].im}; };
  IPP::ToComplex_Float(2, nullptr, nullptr, z);
  EXPECT_THAT(parts(), ElementsAre(7, 7, 7, 7));
  IPP::ToComplex_Float(2, nullptr, im, z);
  EXPECT_THAT(parts(), ElementsAre(0, 3, 0, 4));
  IPP::ToComplex_Float(2, re, nullptr, z);
  EXPECT_THAT(parts(), ElementsAre(1, 0, 2, 0));
  IPP::ToComplex_Float(2, re, im, z);
  EXPECT_THAT(parts(), ElementsAre(1, 3, 2, 4));
}

TEST(IPPMemory, ReversesAndCompares) {
  float odd[] = {1, 2, 3, 4, 5};
  IPP::Reverse_Float_InPlace(5, odd);
  EXPECT_THAT(odd, ElementsAre(5, 4, 3, 2, 1));
  float reversed[5];
  IPP::Reverse_Float(5, odd, reversed);
  EXPECT_THAT(reversed, ElementsAre(1, 2, 3, 4, 5));
  const std::uint8_t a[] = {1, 2, 3}, b[] = {1, 2, 4};
  EXPECT_TRUE(IPP::Equal_Byte(0, nullptr, nullptr));
  EXPECT_TRUE(IPP::Equal_Byte(2, a, b));
  EXPECT_FALSE(IPP::Equal_Byte(3, a, b));
}

TEST(IPPMemory, VectorsStartAtZeroAndRefuseLengthsBeyond32Bits) {
  IPP::FloatVector samples(1000);
  EXPECT_THAT(samples, Each(0.0f));
  EXPECT_EQ(reinterpret_cast<std::uintptr_t>(samples.data()) % 16, 0u);
  // One more than fits would wrap around to a block of next to nothing.
  EXPECT_THROW(IPP::Allocator<float>().allocate(0x1'0000'0001u), std::bad_alloc);
  EXPECT_THROW(IPP::Allocator<std::uint64_t>().allocate(0x2000'0001u), std::bad_alloc);
}

TEST(IPPMemory, OnlyTheMallocsAllocate) {
  if (!AllocationCounter::IsAvailable()) GTEST_SKIP();
  std::vector<float> samples(512);
  std::vector<std::int32_t> ints(512);
  const AllocationCounter counter;
  IPP::Convert_Float_Int32_Scaled(512, samples.data(), ints.data(), 0, true);
  IPP::Convert_Int32_Float_Scaled(512, ints.data(), samples.data(), 31);
  IPP::Reverse_Float_InPlace(512, samples.data());
  EXPECT_EQ(counter.Count(), 0u);
  IPP::Free_Float(IPP::Malloc_Float(0));
  EXPECT_EQ(counter.Count(), 1u);
}

}  // namespace
