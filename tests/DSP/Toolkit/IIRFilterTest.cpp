#include "DSP/Toolkit/IIRFilter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "tests/Support/AllocationCounter.h"

namespace {

using DSP::IIRFilter;

const std::vector<double> kThirdOrder = {0.4, 0.3, -0.2, 0.1, 2, -1.2, 0.9, -0.3};
const std::vector<double> kCascade = {0.5, 0.2, 0.1, 1, -0.9, 0.4, 1, -0.5, 0.3, 1, 0.2, 0.6};

std::vector<double> makeSignal(std::size_t length, double seed = 0) {
  std::vector<double> signal(length);
  for (std::size_t i = 0; i < length; ++i)
    signal[i] = float(std::sin(0.3 * double(i) + seed) + std::cos(double(i * i)));
  return signal;
}

/// The difference equation, record after record.
std::vector<double> reference(const std::vector<double>& taps, std::size_t order, std::vector<double> x) {
  for (std::size_t set = 0; set < taps.size(); set += 2 * order + 2) {
    const double *b = taps.data() + set, *a = b + order + 1;
    std::vector<double> y(x.size());
    for (std::size_t n = 0; n < x.size(); ++n) {
      for (std::size_t k = 0; k <= std::min(order, n); ++k)
        y[n] += b[k] * x[n - k] - (k ? a[k] * y[n - k] : 0);
      y[n] /= a[0];
    }
    x = y;
  }
  return x;
}

template <typename Sample>
void expectNear(const std::vector<double>& expected, const std::vector<Sample>& actual, double tolerance) {
  ASSERT_EQ(actual.size(), expected.size());
  for (std::size_t i = 0; i < actual.size(); ++i) ASSERT_NEAR(actual[i], expected[i], tolerance) << i;
}

struct Configuration {
  const std::vector<double>& taps;
  std::uint32_t order, numSets, precision;
};
const Configuration kConfigurations[] = {{kThirdOrder, 3, 1, IIRFilter::kDoublePrecision},
                                         {kThirdOrder, 3, 1, IIRFilter::kSinglePrecision},
                                         {kCascade, 2, 2, IIRFilter::kDoublePrecision},
                                         {kCascade, 2, 2, IIRFilter::kSinglePrecision}};

TEST(IIRFilter, FiltersFloatsInAnyBlocks) {
  const auto left = makeSignal(1000), right = makeSignal(1000, 2);
  for (const auto& [taps, order, numSets, precision] : kConfigurations) {
    SCOPED_TRACE(testing::Message() << "order " << order << ", precision " << precision);
    IIRFilter filter(order, taps.data(), numSets, 2, precision);
    for (int pass = 0; pass < 2; ++pass, filter.Reset()) {
      std::vector<float> outLeft(left.begin(), left.end()), outRight(right.begin(), right.end());
      AllocationCounter counter;
      for (std::uint32_t start = 0; const std::uint32_t len : {0u, 1u, 255u, 700u, 44u}) {
        float* const block[] = {outLeft.data() + start, outRight.data() + start};
        filter.ProcessChannelsInPlace(len, block);
        start += len;
      }
      EXPECT_EQ(counter.Count(), 0u);
      expectNear(reference(taps, order, left), outLeft, 1e-5);
      expectNear(reference(taps, order, right), outRight, 1e-5);
    }
    std::vector<float> out(left.begin(), left.end());
    filter.ProcessInPlace(600, out.data());
    filter.Process(300, out.data() + 600, out.data() + 600);
    for (std::size_t i = 900; i < 1000; ++i) out[i] = filter.ProcessSample(out[i]);
    expectNear(reference(taps, order, left), out, 1e-5);
  }
}

TEST(IIRFilter, NeverAllocatesWhateverScratchIsAskedFor) {
  const auto signal = makeSignal(100);
  for (std::uint32_t count : {0u, 1u, 20u, 1000u}) {
    IIRFilter filter(3, kThirdOrder.data(), 1, 1);
    filter.ReserveScratch(count);
    std::vector<float> out(signal.begin(), signal.end());
    AllocationCounter counter;
    filter.ProcessInPlace(100, out.data());
    EXPECT_EQ(counter.Count(), 0u) << count;
    expectNear(reference(kThirdOrder, 3, signal), out, 1e-5);
  }
}

TEST(IIRFilter, FiltersDoublesInDoublePrecisionOnly) {
  const auto signal = makeSignal(500);
  const auto expected = reference(kThirdOrder, 3, signal);
  IIRFilter filter(3, kThirdOrder.data(), 1, 1);
  std::vector<double> out(500);
  const double* const src[] = {signal.data()};
  double* const dst[] = {out.data()};
  filter.ProcessChannels(500, src, dst);
  expectNear(expected, out, 1e-12);
  filter.Reset();
  out = signal;
  filter.Process(200, signal.data(), out.data());
  filter.ProcessInPlace(200, out.data() + 200);
  for (std::size_t i = 400; i < 500; ++i) out[i] = filter.ProcessSample(signal[i]);
  expectNear(expected, out, 1e-12);

  IIRFilter single(3, kThirdOrder.data(), 1, 1, IIRFilter::kSinglePrecision);
  out = signal;
  single.ProcessInPlace(500, out.data());
  EXPECT_EQ(out, signal);
}

TEST(IIRFilter, NewTaps) {
  IIRFilter filter(2, nullptr, 1, 1);
  EXPECT_EQ(filter.ProcessSample(0.5f), 0.5f);
  EXPECT_EQ(filter.GetMagnitude(1), 1);

  const double delay[] = {0, 2, 0, 2, 0, 0};
  filter.SetTaps(delay, false);
  std::vector<double> taps(6), wrongSize(5, 7.0);
  filter.GetTaps(taps);
  filter.GetTaps(wrongSize);
  EXPECT_EQ(taps, (std::vector<double>{0, 1, 0, 1, 0, 0}));
  EXPECT_EQ(wrongSize, std::vector<double>(5, 7.0));
  EXPECT_NEAR(filter.GetGroupDelay(0.5f), 1, 1e-5);

  filter.ProcessSample(3.0);
  filter.SetTaps(delay, true);
  EXPECT_EQ(filter.ProcessSample(4.0), 3.0);
  filter.SetTaps(delay, false);
  EXPECT_EQ(filter.ProcessSample(5.0), 0.0);
  filter.SetPassThroughTaps();
  EXPECT_EQ(filter.GetMagnitude(1), 1);
  EXPECT_EQ(filter.ProcessSample(6.0), 5.0) << "what runs stays";
}

TEST(IIRFilter, ImpossibleConfigurationsLeaveSamplesAlone) {
  const std::vector<double> taps(64, 0.5);
  const std::uint32_t configurations[][3] = {{0, 1, 1}, {2, 1, 0}, {3, 2, 1}, {2, 0, 1}};
  for (const auto& [order, numSets, numChannels] : configurations) {
    IIRFilter filter(order, taps.data(), numSets, numChannels);
    float samples[] = {1, 2, 3};
    float* const block[] = {samples};
    filter.SetTaps(taps.data(), false);
    filter.Reset();
    filter.ProcessInPlace(3, samples);
    filter.ProcessChannelsInPlace(3, block);
    EXPECT_EQ(samples[1], 2);
    EXPECT_EQ(filter.ProcessSample(0.25f), 0.25f);
  }
}

}  // namespace
