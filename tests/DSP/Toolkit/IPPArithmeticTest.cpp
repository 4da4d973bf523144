/*
 * Checks array arithmetic on short inputs worked out by hand and on noise compared with plain
 * loops in double precision. The hand-made cases pin down the edges: zero and NaN divisors, empty
 * arrays, ties and integer overflow. The noise cases keep their own running sums or take
 * std::complex as the reference, so their tolerances bound the rounding of the float routines. The
 * last test counts heap allocations during the calls.
 */
#include "DSP/Toolkit/IPPArithmetic.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <limits>
#include <vector>

#include "tests/Support/AllocationCounter.h"
#include "tests/Support/Noise.h"

namespace {

using testing::ElementsAre;

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

std::vector<IPP::Complex_Float> complexNoise(std::size_t count, unsigned seed) {
  const std::vector<float> parts = noise(2 * count, seed);
  std::vector<IPP::Complex_Float> values(count);
  for (std::size_t i = 0; i < count; ++i) values[i] = {parts[2 * i], parts[2 * i + 1]};
  return values;
}

TEST(IPPArithmetic, DivisionStopsAtAnyZeroDivisorButNotAtNaN) {
  const float a[] = {1, 2, 3};
  float dst[] = {7, 7, 7};
  // The zero comes last and is negative. With dst still at 7 throughout, the divisors must be
  // checked before the first quotient is written; dividing on the way would leave 1 and 1 in
  // front.
  const float zeroDivisor[] = {1, 2, -0.0f};
  IPP::Div_Float(3, a, zeroDivisor, dst);
  EXPECT_THAT(dst, ElementsAre(7, 7, 7));
  IPP::Div_Float_InPlace(3, zeroDivisor, dst);
  EXPECT_THAT(dst, ElementsAre(7, 7, 7));
  const float nanDivisor[] = {2, kNaN, 4};
  IPP::Div_Float(3, a, nanDivisor, dst);
  EXPECT_THAT(dst, ElementsAre(0.5f, testing::IsNan(), 0.75f));
}

TEST(IPPArithmetic, LimitsKeepNaN) {
  const float values[] = {-3, -1, 0, kNaN, 2, 9};
  const auto limited = [&values](auto limit) {
    std::vector<float> result(std::begin(values), std::end(values));
    limit(6, result.data());
    return result;
  };
  const float range[] = {-2, 5};
  EXPECT_THAT(limited([](auto len, float* x) { IPP::ThresholdLT_Float_InPlace(len, x, 1); }),
              ElementsAre(1, 1, 1, testing::IsNan(), 2, 9));
  EXPECT_THAT(limited([](auto len, float* x) { IPP::ThresholdGT_Float_InPlace(len, x, 1); }),
              ElementsAre(-3, -1, 0, testing::IsNan(), 1, 1));
  EXPECT_THAT(limited([&range](auto len, float* x) { IPP::Clip_Float_InPlace(len, x, range); }),
              ElementsAre(-2, -1, 0, testing::IsNan(), 2, 5));
}

TEST(IPPArithmetic, ReciprocalsAreLimitedByTheLevel) {
  // Magnitudes below 0.5 are raised to 0.5 with their sign kept before inverting: 0.25 gives 1 /
  // 0.5 = 2, -0.25 gives -2, and 0 counts as positive. 4 is beyond the level and gives 0.25.
  float values[] = {0, 0.25f, -0.25f, 4, kNaN};
  IPP::ThresholdLTInv_Float_InPlace(5, values, 0.5f);
  EXPECT_THAT(values, ElementsAre(2, 2, -2, 0.25f, testing::IsNan()));

  IPP::Complex_Float z[] = {{0.1f, 0.2f}, {0, 2}};
  IPP::ThresholdLTInv_Complex_Float_InPlace(2, z, 0);
  // The reciprocal of 0.1 + 0.2i would be 2 - 4i, so an imaginary part still at 0.2 shows that a
  // level of 0 leaves this value alone.
  EXPECT_EQ(z[0].im, 0.2f);
  IPP::ThresholdLTInv_Complex_Float_InPlace(2, z, 0.5f);
  // 0.1 + 0.2i has a magnitude of about 0.22, below the level, and becomes the real number 1 / 0.5
  // with its phase lost. 2i is long enough and gives its true reciprocal, -0.5i.
  EXPECT_THAT((std::vector<float>{z[0].re, z[0].im, z[1].re, z[1].im}), ElementsAre(2, 0, 0, -0.5f));
}

TEST(IPPArithmetic, DifferencesAndOffsets) {
  float x[] = {0.25f};
  IPP::SubCRev_Float_InPlace(1, x, 1);
  EXPECT_EQ(x[0], 0.75f);
  const float one = 1;
  IPP::Sub_Float_InPlace(1, &one, x);
  EXPECT_EQ(x[0], -0.25f);
  IPP::SubC_Float_InPlace(1, x, 2);
  EXPECT_EQ(x[0], -2.25f);
  // Subtracts the offset, then divides: (-2.25 + 0.25) / 4 = -0.5. Each value in this chain is a
  // binary fraction that float holds exactly, which is why plain equality works.
  IPP::Normalize_Float(1, x, x, -0.25f, 4);
  EXPECT_EQ(x[0], -0.5f);
  std::int32_t wrapped = std::numeric_limits<std::int32_t>::max();
  IPP::AddC_Int32_InPlace(1, &wrapped, 1);
  EXPECT_EQ(wrapped, std::numeric_limits<std::int32_t>::min());
}

TEST(IPPArithmetic, ReductionsOfEmptyAndTiedArrays) {
  const float values[] = {1, 3, 3, 2, -4, -4};
  float found = 9;
  // An empty array gives index 0 and leaves found untouched, so index 0 alone does not tell that a
  // maximum exists.
  EXPECT_EQ(IPP::MaxIndex_Float(0, values, &found), 0u);
  EXPECT_EQ(found, 9);
  EXPECT_EQ(IPP::MaxIndex_Float(6, values, &found), 1u);
  EXPECT_EQ(found, 3);
  EXPECT_EQ(IPP::MinIndex_Float(6, values, nullptr), 4u);
  EXPECT_EQ(IPP::Max_Float(0, values), 0);
  EXPECT_EQ(IPP::Max_Float(2, values + 4), -4);
  EXPECT_EQ(IPP::Sum_Float(0, values), 0);
  EXPECT_EQ(IPP::Norm_L2_Float(0, values), 0);
  EXPECT_TRUE(std::isnan(IPP::Mean_Float(0, values)));
  EXPECT_TRUE(std::isnan(IPP::StdDev_Float(0, values)));
  const float triangle[] = {3, 4};
  EXPECT_EQ(IPP::Norm_L2_Float(2, triangle), 5);
}

TEST(IPPArithmetic, ReductionsOfEveryLengthMatchPlainSums) {
  const std::vector<float> a = noise(100, 1), b = noise(100, 2);
  double sum = 0, dot = 0, squares = 0;
  float greatest = -2, least = 2;
  // Adding one sample per pass keeps the references in step with len and tries each length from 1
  // to 100, including those that leave a remainder after blocks of 4, 8 or 16.
  for (std::uint32_t len = 1; len <= a.size(); ++len) {
    const double x = a[len - 1];
    sum += x;
    dot += x * b[len - 1];
    squares += x * x;
    greatest = std::max(greatest, a[len - 1]);
    least = std::min(least, a[len - 1]);
    EXPECT_NEAR(IPP::Sum_Float(len, a.data()), sum, 1e-5);
    EXPECT_NEAR(IPP::DotProduct_Float(len, a.data(), b.data()), dot, 1e-5);
    EXPECT_NEAR(IPP::Norm_L2_Float(len, a.data()), std::sqrt(squares), 1e-6);
    EXPECT_NEAR(IPP::Mean_Float(len, a.data()), sum / len, 1e-6);
    // The deviation divides by len, not len - 1, as the mean of the squares minus the square of
    // the mean. One sample therefore gives 0 rather than NaN.
    EXPECT_NEAR(IPP::StdDev_Float(len, a.data()), std::sqrt(squares / len - sum / len * sum / len), 1e-5);
    float minOut, maxOut;
    IPP::MinMax_Float(len, a.data(), &minOut, &maxOut);
    EXPECT_EQ(minOut, least);
    EXPECT_EQ(maxOut, greatest);
  }
}

TEST(IPPArithmetic, ComplexProductsMatchTheStandardLibrary) {
  constexpr std::uint32_t kLength = 37;
  const std::vector<IPP::Complex_Float> a = complexNoise(kLength, 1), b = complexNoise(kLength, 2);
  // inPlace starts as b and sum as a, since those calls read their destination too: sum should end
  // as a + a * b.
  std::vector<IPP::Complex_Float> product(kLength), inPlace = b, sum = a;
  IPP::Mul_Complex_Float(kLength, a.data(), b.data(), product.data());
  IPP::Mul_Complex_Float_InPlace(kLength, a.data(), inPlace.data());
  IPP::AddProduct_Complex_Float(kLength, a.data(), b.data(), sum.data());
  std::vector<float> magnitudes(kLength), phases(kLength);
  IPP::CartToPolar_Complex_Float(kLength, a.data(), magnitudes.data(), phases.data());
  std::vector<IPP::Complex_Float> restored(kLength);
  IPP::PolarToCart_Complex_Float(kLength, magnitudes.data(), phases.data(), restored.data());
  for (std::uint32_t i = 0; i < kLength; ++i) {
    const std::complex<double> x(a[i].re, a[i].im), y(b[i].re, b[i].im);
    EXPECT_NEAR(std::abs(std::complex<double>(product[i].re, product[i].im) - x * y), 0, 2e-7);
    EXPECT_NEAR(std::abs(std::complex<double>(inPlace[i].re, inPlace[i].im) - x * y), 0, 2e-7);
    EXPECT_NEAR(std::abs(std::complex<double>(sum[i].re, sum[i].im) - (x + x * y)), 0, 4e-7);
    EXPECT_NEAR(magnitudes[i], std::abs(x), 1e-6);
    EXPECT_NEAR(phases[i], std::arg(x), 1e-6);
    EXPECT_NEAR(std::abs(std::complex<double>(restored[i].re, restored[i].im) - x), 0, 1e-6);
  }
}

TEST(IPPArithmetic, ConvolutionIsTheSameBothWaysRound) {
  const float pair[] = {1, 2}, ones[] = {1, 1, 1};
  float dst[4];
  IPP::Conv_Float(2, pair, 3, ones, dst);
  EXPECT_THAT(dst, ElementsAre(1, 3, 3, 2));
  IPP::Conv_Float(3, ones, 2, pair, dst);
  EXPECT_THAT(dst, ElementsAre(1, 3, 3, 2));
  // A zero length returns with dst as the last call left it.
  IPP::Conv_Float(0, nullptr, 2, pair, dst);
  EXPECT_THAT(dst, ElementsAre(1, 3, 3, 2));

  const std::vector<float> a = noise(70, 3), b = noise(33, 4);
  std::vector<double> expected(102);
  for (std::size_t i = 0; i < a.size(); ++i) {
    for (std::size_t j = 0; j < b.size(); ++j) expected[i + j] += double{a[i]} * b[j];
  }
  std::vector<float> result(102);
  IPP::Conv_Float(70, a.data(), 33, b.data(), result.data());
  EXPECT_THAT(result, testing::Pointwise(testing::DoubleNear(2e-6), expected));
}

TEST(IPPArithmetic, NothingAllocates) {
  if (!AllocationCounter::IsAvailable()) GTEST_SKIP();
  std::vector<float> a = noise(64, 1), b = noise(64, 2), dst(127);
  // Made after the vectors, whose own allocations would otherwise be counted.
  const AllocationCounter counter;
  IPP::Conv_Float(64, a.data(), 64, b.data(), dst.data());
  IPP::Div_Float(64, a.data(), b.data(), dst.data());
  IPP::Norm_L2_Float(64, a.data());
  EXPECT_EQ(counter.Count(), 0u);
}

}  // namespace
