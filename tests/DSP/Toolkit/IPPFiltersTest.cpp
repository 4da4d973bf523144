/*
 * Runs recursive and non-recursive filters over noise and short signals and compares them with a
 * difference equation evaluated term by term or with results worked out by hand. Random sections
 * are made stable, chained for the cascades and passed to the float and double filters alike. A
 * filter's state carries its delay line from call to call, so the tests also split a stream into
 * blocks, move the delay line to another filter and reset it to silence. States come from the Init
 * calls and are released by the matching Free.
 */
#include "DSP/Toolkit/IPPFilters.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <vector>

#include "tests/Support/AllocationCounter.h"
#include "tests/Support/Noise.h"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

constexpr std::size_t kLength = 300;

// b0 to bN and a0 to aN. The recursive part is small enough beside a0 to keep the filter stable.
std::vector<double> randomSection(std::uint32_t order, unsigned seed) {
  std::vector<double> taps = noise<double>(2 * order + 2, seed);
  // With noise within -1 to 1, a1 to aN add up to at most 0.9 in magnitude, less than a0, which is
  // at least 1. a0 is scaled here too but replaced below.
  for (std::uint32_t k = 0; k <= order; ++k) taps[order + 1 + k] *= 0.9 / order;
  // Seeds 2, 3 and 4 give an a0 of 3, 1 and 2, so a filter that did not divide by it would fail.
  taps[order + 1] = 1.0 + seed % 3;
  return taps;
}

// The difference equation as it is written in books.
std::vector<double> filterDirectly(const std::vector<double>& taps, const std::vector<double>& x) {
  const std::size_t order = taps.size() / 2 - 1;
  std::vector<double> y(x.size());
  for (std::size_t n = 0; n < x.size(); ++n) {
    double sum = 0;
    // Stopping at n treats the input and output before the first sample as zero, the same start
    // from rest as a null delay line.
    for (std::size_t k = 0; k <= order && k <= n; ++k) {
      // k = 0 has no feedback term, as y[n] is what is being computed; a0 enters through the
      // division below.
      sum += taps[k] * x[n - k] - (k == 0 ? 0.0 : taps[order + 1 + k] * y[n - k]);
    }
    y[n] = sum / taps[order + 1];
  }
  return y;
}

// One section goes through the general Init with its order; several go through the biquad Init,
// which takes no order, so these must have order 2.
struct Shape {
  std::uint32_t order;
  std::uint32_t sections;
};

TEST(IPPFilters, RecursiveFiltersMatchTheDifferenceEquation) {
  const std::vector<double> input = noise<double>(kLength, 1);
  const std::vector<float> floatInput(input.begin(), input.end());
  for (const Shape shape : {Shape{1, 1}, {2, 1}, {3, 1}, {7, 1}, {2, 2}, {2, 3}, {2, 4}}) {
    SCOPED_TRACE(testing::Message() << shape.sections << " of order " << shape.order);
    std::vector<double> expected = input, taps;
    for (std::uint32_t section = 0; section < shape.sections; ++section) {
      const std::vector<double> sectionTaps = randomSection(shape.order, section + 2);
      expected = filterDirectly(sectionTaps, expected);
      taps.insert(taps.end(), sectionTaps.begin(), sectionTaps.end());
    }
    const std::vector<float> floatTaps(taps.begin(), taps.end());

    IPP::IIRState_Double* state = nullptr;
    IPP::IIRState_Float* floatState = nullptr;
    if (shape.sections == 1) {
      IPP::IIRInit_Double(&state, taps.data(), shape.order, nullptr);
      IPP::IIRInit_Float(&floatState, floatTaps.data(), shape.order, nullptr);
    } else {
      IPP::IIRInit_BiQuad_Double(&state, taps.data(), shape.sections, nullptr);
      IPP::IIRInit_BiQuad_Float(&floatState, floatTaps.data(), shape.sections, nullptr);
    }
    std::vector<double> whole(kLength), pieces = input;
    std::vector<float> floatOutput = floatInput;
    IPP::IIR_Double(kLength, input.data(), whole.data(), state);
    EXPECT_THAT(whole, Pointwise(DoubleNear(1e-13), expected));
    IPP::IIR_Float_InPlace(kLength, floatOutput.data(), floatState);
    EXPECT_THAT(floatOutput, Pointwise(DoubleNear(3e-6), expected));

    // The same stream again, from rest, in blocks and single samples.
    IPP::IIRSetDlyLine_Double(state, nullptr);
    IPP::IIR_Double_InPlace(100, pieces.data(), state);
    pieces[100] = IPP::IIROne_Double(state, pieces[100]);
    IPP::IIR_Double_InPlace(kLength - 101, pieces.data() + 101, state);
    // 100 + 1 + 199 samples must equal the single run exactly, which needs the state to carry over
    // fully between calls.
    EXPECT_EQ(pieces, whole);
    IPP::IIRFree_Double(state);
    IPP::IIRFree_Float(floatState);
  }
}

TEST(IPPFilters, DelayLinesMoveBetweenFilters) {
  const std::vector<double> taps = randomSection(2, 2), input = noise<double>(20, 5);
  IPP::IIRState_Double* first = nullptr;
  IPP::IIRInit_Double(&first, taps.data(), 2, nullptr);
  std::vector<double> output(20), continued(10);
  IPP::IIR_Double(10, input.data(), output.data(), first);
  // One value per order. The line is read before first runs on, so second starts at sample 10 from
  // the same state, although it is made as a biquad.
  double delayLine[2];
  IPP::IIRGetDlyLine_Double(first, delayLine);
  IPP::IIRState_Double* second = nullptr;
  IPP::IIRInit_BiQuad_Double(&second, taps.data(), 1, delayLine);
  IPP::IIR_Double(10, input.data() + 10, output.data() + 10, first);
  IPP::IIR_Double(10, input.data() + 10, continued.data(), second);
  EXPECT_THAT(continued, testing::ElementsAreArray(output.data() + 10, 10));

  // New taps are taken as they are and leave the delay line alone.
  const double halving[] = {0.5, 0, 0, 1, 0, 0};
  IPP::IIRSetDlyLine_Double(first, delayLine);
  IPP::IIRSetTaps_Double(first, halving);
  // 0.5 * 4 = 2, and the first delay value is added as it stands to the next output.
  EXPECT_EQ(IPP::IIROne_Double(first, 4.0), 2.0 + delayLine[0]);
  IPP::IIRFree_Double(first);
  IPP::IIRFree_Double(second);
}

TEST(IPPFilters, MakesNothingWithoutTaps) {
  const double taps[] = {1, 0, 1, 0};
  const float floatTaps[] = {1};
  IPP::IIRState_Double* state = nullptr;
  IPP::IIRInit_Double(&state, nullptr, 1, nullptr);
  IPP::IIRInit_Double(&state, taps, 0, nullptr);
  IPP::IIRInit_BiQuad_Double(&state, taps, 0, nullptr);
  IPP::IIRInit_Double(nullptr, taps, 1, nullptr);
  EXPECT_EQ(state, nullptr);
  IPP::FIRState_Float* fir = nullptr;
  IPP::FIRInit_Float(&fir, floatTaps, 0, nullptr);
  EXPECT_EQ(fir, nullptr);
  IPP::IIRSetTaps_Double(nullptr, taps);
  IPP::IIRSetDlyLine_Double(nullptr, nullptr);
  IPP::IIRFree_Double(nullptr);
  IPP::FIRFree_Float(nullptr);
}

TEST(IPPFilters, NonRecursiveFilterIsAConvolution) {
  const float taps[] = {1, 2, 3};
  IPP::FIRState_Float* state = nullptr;
  IPP::FIRInit_Float(&state, taps, 3, nullptr);
  float samples[] = {1, 0, 0, 0, 0, 1, 10};
  // The last output is 10 * 1 + 1 * 2 = 12. The single sample after it continues from there: 10 *
  // 2 + 1 * 3 = 23.
  IPP::FIR_Float_InPlace(7, samples, state);
  EXPECT_THAT(samples, ElementsAre(1, 2, 3, 0, 0, 1, 12));
  EXPECT_EQ(IPP::FIROne_Float(state, 0), 23);
  IPP::FIRSetDlyLine_Float(state, nullptr);
  EXPECT_EQ(IPP::FIROne_Float(state, 1), 1);
  IPP::FIRFree_Float(state);
}

TEST(IPPFilters, FilteringDoesNotAllocate) {
  if (!AllocationCounter::IsAvailable()) GTEST_SKIP();
  const std::vector<double> taps = randomSection(5, 2);
  IPP::IIRState_Double* state = nullptr;
  IPP::IIRInit_Double(&state, taps.data(), 5, nullptr);
  std::vector<double> samples = noise<double>(64, 1);
  const AllocationCounter counter;
  IPP::IIR_Double_InPlace(64, samples.data(), state);
  IPP::IIRSetTaps_Double(state, taps.data());
  EXPECT_EQ(counter.Count(), 0u);
  IPP::IIRFree_Double(state);
}

}  // namespace
