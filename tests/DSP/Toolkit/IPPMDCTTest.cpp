/*
 * Compares cosine transforms and a windowed magnitude spectrum with direct sums or values known in
 * advance. Two helpers run a frame through a forward or inverse MDCT in place, each with a state
 * that lives for one call. One test shows that a single frame comes back folded onto its mirror
 * image, the next that windowed, half-overlapping frames cancel this folding. The DCT1 and
 * MagnitudeSpectrum objects are set up for a length before they compute.
 */
#include "DSP/Toolkit/IPPMDCT.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

#include "DSP/Toolkit/DCT1.h"
#include "DSP/Toolkit/MagnitudeSpectrum.h"
#include "tests/Support/Noise.h"

namespace {

using std::numbers::pi;
using testing::DoubleNear;
using testing::Pointwise;

void forward(std::vector<float>& frame) {
  IPP::MDCTFwdState_Float* state = nullptr;
  IPP::MDCTFwdInit_Float(&state, static_cast<std::int32_t>(frame.size()));
  IPP::MDCTFwd_Float(frame.data(), state);
  IPP::MDCTFwdFree_Float(state);
}

void inverse(std::vector<float>& frame) {
  IPP::MDCTInvState_Float* state = nullptr;
  IPP::MDCTInvInit_Float(&state, static_cast<std::int32_t>(frame.size()));
  IPP::MDCTInv_Float(frame.data(), state);
  IPP::MDCTInvFree_Float(state);
}

TEST(IPPMDCT, MatchesTheDirectSumAndFoldsBack) {
  for (const std::size_t length : {8, 16, 256}) {
    SCOPED_TRACE(length);
    const std::size_t half = length / 2;
    const std::vector<float> x = noise(length, 1);
    std::vector<double> expected(half);
    for (std::size_t k = 0; k < half; ++k) {
      for (std::size_t n = 0; n < length; ++n) {
        expected[k] +=
            x[n] * std::cos(2 * pi / length * (n + 0.5 + length / 4.0) * (k + 0.5)) / std::sqrt(length);
      }
    }
    std::vector<float> frame = x;
    forward(frame);
    EXPECT_THAT(std::vector<float>(frame.begin(), frame.begin() + half),
                Pointwise(DoubleNear(2e-6), expected));

    inverse(frame);
    std::vector<double> folded(length);
    for (std::size_t n = 0; n < half; ++n) {
      // Half as many coefficients as samples are kept, so each sample returns mixed with its
      // mirror image in the same half: at length 8, element 0 is x[0] - x[3] and element 4 is x[4]
      // + x[7].
      folded[n] = double{x[n]} - x[half - 1 - n];
      folded[half + n] = double{x[half + n]} + x[length - 1 - n];
    }
    EXPECT_THAT(frame, Pointwise(DoubleNear(4e-6), folded));
  }
}

TEST(IPPMDCT, OverlappingFramesRestoreTheSignal) {
  constexpr std::size_t kLength = 32, kHop = kLength / 2;
  const std::vector<float> x = noise(6 * kHop, 2);
  std::vector<float> restored(x.size());
  for (std::size_t start = 0; start + kLength <= x.size(); start += kHop) {
    std::vector<float> frame(x.begin() + start, x.begin() + start + kLength);
    const auto window = [&frame] {
      for (std::size_t n = 0; n < kLength; ++n) frame[n] *= std::sin(pi * (n + 0.5) / kLength);
    };
    // The sine window is applied before and after, so its squares add up to sin^2 + cos^2 = 1
    // where two frames overlap, and the mirror images, of opposite sign, cancel.
    window();
    forward(frame);
    inverse(frame);
    window();
    for (std::size_t n = 0; n < kLength; ++n) restored[start + n] += frame[n];
  }
  // Five frames start at 0 to 64. The first and last 16 samples lie in one frame only, so their
  // mirror images remain.
  for (std::size_t n = kHop; n < x.size() - kHop; ++n) EXPECT_NEAR(restored[n], x[n], 2e-6);
}

TEST(DCT1, MatchesTheDirectSumInPlace) {
  for (const std::size_t size : {2, 4, 8, 128}) {
    SCOPED_TRACE(size);
    std::vector<float> values = noise(size + 1, 3);
    std::vector<double> expected(size + 1);
    for (std::size_t k = 0; k <= size; ++k) {
      for (std::size_t j = 0; j <= size; ++j) {
        // The end points count half. expected is complete before Compute overwrites values.
        const double weight = j == 0 || j == size ? 0.5 : 1.0;
        expected[k] +=
            weight * values[j] * std::cos(pi * static_cast<double>(j * k) / static_cast<double>(size));
      }
    }
    DSP::DCT1 transform;
    transform.Setup(static_cast<std::uint32_t>(size + 1));
    transform.Compute(values.data(), values.data());
    EXPECT_THAT(values, Pointwise(DoubleNear(1e-6 * std::sqrt(size)), expected));
  }
}

TEST(MagnitudeSpectrum, OfAConstantIsThatOfTheWindow) {
  DSP::MagnitudeSpectrum spectrum;
  for (const std::size_t length : {32, 8}) {
    spectrum.Setup(static_cast<std::uint32_t>(length));
    const std::vector<float> ones(length, 1.0f);
    std::vector<float> magnitudes(length / 2 + 1, 7.0f);
    std::vector<double> expected(length / 2 + 1);
    // These values fit a window of 1 - cos(2 pi n / length): it adds up to length, its cosine puts
    // length / 2 into bin 1, and the bins above stay empty.
    expected[0] = static_cast<double>(length);
    expected[1] = static_cast<double>(length) / 2;
    spectrum.Compute(ones.data(), magnitudes.data());
    EXPECT_THAT(magnitudes, Pointwise(DoubleNear(1e-5), expected));
  }
}

TEST(MagnitudeSpectrum, HearsTheMiddleOfTheBlock) {
  DSP::MagnitudeSpectrum spectrum;
  spectrum.Setup(64);
  std::vector<float> block(64), magnitudes(33);
  block[0] = 1;
  spectrum.Compute(block.data(), magnitudes.data());
  // An impulse has the same magnitude in each bin, so bin 5 stands for the others; what is read is
  // the window's weight at the impulse, near 0 at the edge and 2 in the middle.
  EXPECT_LT(magnitudes[5], 0.01);
  std::swap(block[0], block[32]);
  spectrum.Compute(block.data(), magnitudes.data());
  EXPECT_NEAR(magnitudes[5], 2, 0.01);
}

}  // namespace
