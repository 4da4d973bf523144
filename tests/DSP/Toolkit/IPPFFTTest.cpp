/*
 * Compares fast Fourier transforms with sums computed term by term, then checks that the inverse
 * brings the signal back. Three factories wrap float and double routines of different layouts in
 * one callable on complex double vectors, so a single loop can test all six variants out of place
 * and in place. Smaller tests pin down packed real spectra, order zero, null pointers and
 * allocations. The last ones drive DSP::RealFFT and find its transform length by feeding it an
 * impulse.
 */
#include "DSP/Toolkit/IPPFFT.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <functional>
#include <limits>
#include <numbers>
#include <random>
#include <string>
#include <vector>

#include "DSP/Toolkit/RealFFT.h"
#include "tests/Support/AllocationCounter.h"

namespace {

using testing::ElementsAre;
using Signal = std::vector<std::complex<double>>;

/// Runs one transform of some kind of state, whatever its types and layout.
using Transform = std::function<Signal(std::uint32_t order, const Signal& src, bool inverse, bool inPlace)>;

// One transform variant. real says that the time signal has no imaginary part and its spectrum
// holds size / 2 + 1 bins; epsilon is that of the variant's sample type and scales the tolerances.
struct Kind {
  std::string name;
  bool real;
  double epsilon;
  Transform transform;
};

// Adapts the real transforms. The lambda captures the four function pointers by value, so the Kind
// stays usable after this call, and it makes and frees a state of its own on each run.
template <typename T, typename State>
Kind realKind(const char* name, void (*init)(State**, std::uint32_t),
              void (*forward)(const T*, T*, State*, std::uint8_t*),
              void (*inverse)(const T*, T*, State*, std::uint8_t*), void (*free)(State*)) {
  return {name, true, std::numeric_limits<T>::epsilon(),
          [=](std::uint32_t order, const Signal& src, bool backwards, bool inPlace) {
            const std::size_t size = std::size_t{1} << order;
            // size / 2 + 1 bins of two values each need size + 2 elements; at order 3 that is 5
            // bins in 10 values. Both buffers have this room because either may hold the spectrum.
            std::vector<T> in(size + 2), separate(size + 2);
            for (std::size_t i = 0; i < src.size(); ++i) {
              in[backwards ? 2 * i : i] = static_cast<T>(src[i].real());
              if (backwards) in[2 * i + 1] = static_cast<T>(src[i].imag());
            }
            std::vector<T>& out = inPlace ? in : separate;
            State* state = nullptr;
            init(&state, order);
            (backwards ? inverse : forward)(in.data(), out.data(), state, nullptr);
            free(state);
            Signal dst;
            if (backwards) {
              dst.assign(out.begin(), out.begin() + static_cast<std::ptrdiff_t>(size));
            } else {
              for (std::size_t k = 0; k <= size / 2; ++k) dst.emplace_back(out[2 * k], out[2 * k + 1]);
            }
            return dst;
          }};
}

// T appears in no parameter and must be named by the caller, while Element and State follow from
// the function pointers. Source and result have the same length here, so src must hold exactly
// 2^order values.
template <typename T, typename Element, typename State>
Kind pairsKind(const char* name, void (*init)(State**, std::uint32_t),
               void (*forward)(const Element*, Element*, State*, std::uint8_t*),
               void (*inverse)(const Element*, Element*, State*, std::uint8_t*), void (*free)(State*)) {
  return {name, false, std::numeric_limits<T>::epsilon(),
          [=](std::uint32_t order, const Signal& src, bool backwards, bool inPlace) {
            std::vector<Element> in, separate(src.size());
            for (const auto& value : src)
              in.push_back({static_cast<T>(value.real()), static_cast<T>(value.imag())});
            std::vector<Element>& out = inPlace ? in : separate;
            State* state = nullptr;
            init(&state, order);
            (backwards ? inverse : forward)(in.data(), out.data(), state, nullptr);
            free(state);
            Signal dst;
            for (const Element& value : out) dst.emplace_back(value.re, value.im);
            return dst;
          }};
}

template <typename T, typename State>
Kind splitKind(const char* name, void (*init)(State**, std::uint32_t),
               void (*forward)(const T*, const T*, T*, T*, State*),
               void (*inverse)(const T*, const T*, T*, T*, State*), void (*free)(State*)) {
  return {name, false, std::numeric_limits<T>::epsilon(),
          [=](std::uint32_t order, const Signal& src, bool backwards, bool inPlace) {
            const std::size_t size = src.size();
            std::vector<T> in(2 * size), separate(2 * size);
            for (std::size_t i = 0; i < size; ++i) {
              in[i] = static_cast<T>(src[i].real());
              in[size + i] = static_cast<T>(src[i].imag());
            }
            std::vector<T>& out = inPlace ? in : separate;
            State* state = nullptr;
            init(&state, order);
            (backwards ? inverse : forward)(&in[0], &in[size], &out[0], &out[size], state);
            free(state);
            Signal dst;
            for (std::size_t i = 0; i < size; ++i) dst.emplace_back(out[i], out[size + i]);
            return dst;
          }};
}

std::vector<Kind> allKinds() {
  return {
      realKind<float>("Float", IPP::FFTInit_Float, IPP::FFTFwd_RToCCS_Float, IPP::FFTInv_CCSToR_Float,
                      IPP::FFTFree_Float),
      realKind<double>("Double", IPP::FFTInit_Double, IPP::FFTFwd_RToCCS_Double, IPP::FFTInv_CCSToR_Double,
                       IPP::FFTFree_Double),
      pairsKind<float>("Complex_Float_Interleaved", IPP::FFTInit_Complex_Float_Interleaved,
                       IPP::FFTFwd_CToC_Complex_Float_Interleaved, IPP::FFTInv_CToC_Complex_Float_Interleaved,
                       IPP::FFTFree_Complex_Float_Interleaved),
      pairsKind<double>("Complex_Double_Interleaved", IPP::FFTInit_Complex_Double_Interleaved,
                        IPP::FFTFwd_CToC_Complex_Double_Interleaved,
                        IPP::FFTInv_CToC_Complex_Double_Interleaved, IPP::FFTFree_Complex_Double_Interleaved),
      splitKind<float>("Complex_Float_Deinterleaved", IPP::FFTInit_Complex_Float_Deinterleaved,
                       IPP::FFTFwd_CToC_Complex_Float_Deinterleaved,
                       IPP::FFTInv_CToC_Complex_Float_Deinterleaved,
                       IPP::FFTFree_Complex_Float_Deinterleaved),
      splitKind<double>("Complex_Double_Deinterleaved", IPP::FFTInit_Complex_Double_Deinterleaved,
                        IPP::FFTFwd_CToC_Complex_Double_Deinterleaved,
                        IPP::FFTInv_CToC_Complex_Double_Deinterleaved,
                        IPP::FFTFree_Complex_Double_Deinterleaved),
  };
}

// Seeding with the size makes a failure repeatable. Samples are drawn as float, so converting them
// to either sample type loses nothing and the reference sees the same input as the transform.
Signal noise(std::size_t size, bool real) {
  std::mt19937 generator(static_cast<unsigned>(size));
  std::uniform_real_distribution<float> distribution(-1.0f, 1.0f);
  Signal signal(size);
  for (auto& value : signal) {
    value = distribution(generator);
    if (!real) value.imag(distribution(generator));
  }
  return signal;
}

std::complex<double> directBin(const Signal& signal, std::size_t k) {
  std::complex<long double> sum;
  for (std::size_t n = 0; n < signal.size(); ++n) {
    // Taking k * n modulo the size keeps the angle below one turn, where it is more exact: with 8
    // samples, k = 3 and n = 5 give 15 % 8 = 7, or 7/8 of a turn.
    const double turns = static_cast<double>(k * n % signal.size()) / static_cast<double>(signal.size());
    sum += signal[n] * std::polar(1.0, -2.0 * std::numbers::pi * turns);
  }
  return std::complex<double>(sum);
}

double greatestDifference(const Signal& a, const Signal& b) {
  EXPECT_EQ(a.size(), b.size());
  double greatest = 0;
  for (std::size_t i = 0; i < a.size(); ++i) greatest = std::max(greatest, std::abs(a[i] - b[i]));
  return greatest;
}

TEST(IPPFFT, MatchesTheDirectSumsAndComesBack) {
  for (const Kind& kind : allKinds()) {
    for (std::uint32_t order = 1; order <= 18; ++order) {
      SCOPED_TRACE(kind.name + " of order " + std::to_string(order));
      const std::size_t size = std::size_t{1} << order;
      const Signal signal = noise(size, kind.real);
      const Signal spectrum = kind.transform(order, signal, false, false);
      ASSERT_EQ(spectrum.size(), kind.real ? size / 2 + 1 : size);

      // All bins of short transforms, some of the long ones.
      const std::size_t step = order <= 7 ? 1 : spectrum.size() / 7;
      // The bins of noise grow with the square root of the size, and so does the error allowed: at
      // order 18 the root is 512, which gives 4096 epsilon.
      const double tolerance = 8 * kind.epsilon * std::sqrt(static_cast<double>(size));
      for (std::size_t k = 0; k < spectrum.size(); k += step) {
        ASSERT_LT(std::abs(spectrum[k] - directBin(signal, k)), tolerance) << "bin " << k;
      }
      // The forward transform was compared with unscaled sums, so getting the signal back requires
      // the inverse to divide by the size.
      const Signal restored = kind.transform(order, spectrum, true, false);
      EXPECT_LT(greatestDifference(restored, signal), 8 * kind.epsilon);
      EXPECT_EQ(kind.transform(order, signal, false, true), spectrum) << "in place";
      EXPECT_EQ(kind.transform(order, spectrum, true, true), restored) << "in place";
    }
  }
}

TEST(IPPFFT, ShortestRealTransforms) {
  IPP::FFTImpl<IPP::FFTState_Float, float> two(1), four(2);
  // 3 + 5 = 8 and 3 - 5 = -2 are the two bins of pair. The 70s sit in the imaginary slots, which
  // the inverse must skip to return (8 - 2) / 2 = 3 and (8 + 2) / 2 = 5.
  const float pair[] = {3, 5}, bins[] = {8, 70, -2, 70};
  float spectrum[6], samples[4];
  IPP::FFTFwd_RToCCS_Float(pair, spectrum, two.state, two.buffer);
  EXPECT_THAT(std::vector<float>(spectrum, spectrum + 4), ElementsAre(8, 0, -2, 0));
  IPP::FFTInv_CCSToR_Float(bins, samples, two.state, two.buffer);
  EXPECT_EQ(samples[0], 3);
  EXPECT_EQ(samples[1], 5);
  const float quad[] = {1, 2, 4, 8};
  IPP::FFTFwd_RToCCS_Float(quad, spectrum, four.state, four.buffer);
  // Bin 1 is 1 - 2i - 4 + 8i = -3 + 6i and bin 2 is 1 - 2 + 4 - 8 = -5.
  EXPECT_THAT(spectrum, ElementsAre(15, 0, -3, 6, -5, 0));
}

TEST(IPPFFT, RealInverseIgnoresTheImaginaryPartsOfItsEnds) {
  IPP::FFTImpl<IPP::FFTState_Float, float> fft(3);
  float bins[] = {1, 0, 2, 3, 4, 5, 6, 7, 8, 0}, expected[8], result[8];
  IPP::FFTInv_CCSToR_Float(bins, expected, fft.state, fft.buffer);
  // Order 3 has bins 0 to 4, so elements 1 and 9 are the imaginary parts of the first and the
  // last.
  bins[1] = bins[9] = 100;
  IPP::FFTInv_CCSToR_Float(bins, result, fft.state, fft.buffer);
  EXPECT_THAT(result, testing::ElementsAreArray(expected));
}

TEST(IPPFFT, OrderZeroMakesNoState) {
  // A marker address that is compared but not followed: finding it unchanged shows that order 0
  // does not even store a null.
  auto* const before = reinterpret_cast<IPP::FFTState_Float*>(16);
  IPP::FFTState_Float* state = before;
  IPP::FFTInit_Float(&state, 0);
  EXPECT_EQ(state, before);
  IPP::FFTInit_Float(nullptr, 4);
  IPP::FFTFree_Float(nullptr);
  EXPECT_EQ(DSP::FFTImpl<float>(0).state, nullptr);
}

TEST(IPPFFT, TransformsDoNotAllocate) {
  if (!AllocationCounter::IsAvailable()) GTEST_SKIP();
  DSP::FFTImpl<float> fft(9);
  std::vector<float> samples(514);
  const AllocationCounter counter;
  IPP::FFTFwd_RToCCS_Float(samples.data(), samples.data(), fft.state, fft.buffer);
  IPP::FFTInv_CCSToR_Float(samples.data(), samples.data(), fft.state, fft.buffer);
  EXPECT_EQ(counter.Count(), 0u);
}

// An impulse has the spectrum 1 in all bins: their number tells how long the transform is.
std::size_t transformLength(DSP::RealFFT& fft) {
  // The 7s mark what the transform has not written. 66 elements are enough for lengths up to 64.
  std::vector<float> src(64), dst(66, 7.0f);
  src[0] = 1.0f;
  fft.Forward(src.data(), dst.data());
  const auto end = std::find(dst.begin(), dst.end(), 7.0f);
  for (auto value = dst.begin(); value != end; value += 2) EXPECT_EQ(*value, 1.0f);
  // A transform of 8 writes 5 bins, or 10 values, and 10 - 2 gives back 8.
  return static_cast<std::size_t>(end - dst.begin()) - 2;
}

TEST(RealFFT, IsAsLongAsTheNextPowerOfTwo) {
  // A size of 1 still gets a transform of 2, while GetSize returns the size asked for.
  for (const auto& [size, length] : {std::pair{1u, 2u}, {2u, 2u}, {5u, 8u}, {8u, 8u}, {9u, 16u}}) {
    DSP::RealFFT fft(size);
    EXPECT_EQ(fft.GetSize(), size);
    EXPECT_EQ(transformLength(fft), length);
  }
  DSP::RealFFT fft(16);
  fft.SetSize(0);
  EXPECT_EQ(fft.GetSize(), 0u);
  EXPECT_EQ(transformLength(fft), 2u);
}

TEST(RealFFT, CopiesHaveTransformsOfTheirOwn) {
  DSP::RealFFT copy;
  {
    const DSP::RealFFT original(32);
    copy = original;
    const AllocationCounter counter;
    copy = original;
    EXPECT_EQ(counter.Count(), 0u);
  }
  // original is gone by now, so this would use a freed state if the copy had merely taken its
  // pointers.
  EXPECT_EQ(transformLength(copy), 32u);
  copy = DSP::RealFFT();
  EXPECT_EQ(copy.GetSize(), 0u);
}

}  // namespace
