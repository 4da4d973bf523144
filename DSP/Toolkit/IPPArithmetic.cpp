/*
 * Elementwise functions pass through `map` (one source) or `zip` (two sources), with a small
 * lambda giving the operation; a few that need more inputs or outputs have a loop of their own.
 * Reductions go through `sumInLanes` and `extreme`, which work on sixteen partial results and
 * merge them at the end, except the mean and standard deviation, which add element by element. The
 * exported names pick the element type and the order of arguments, while the templates above them
 * hold the rules for zeros, NaN and empty input. No state is kept between calls.
 */
#include "DSP/Toolkit/IPPArithmetic.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <utility>

namespace IPP {
namespace {

// A destination may be one of the sources, which no element but its own depends on. The pragma says so to the
// compiler, which would take its slow path for such calls otherwise.
template <typename Source, typename Target, typename Operation>
inline void map(std::uint32_t len, const Source* src, Target* dst, Operation operation) {
#pragma GCC ivdep
  for (std::size_t i = 0; i < len; ++i) dst[i] = operation(src[i]);
}

// Both sources share one element type, while the destination may have another, as when two float
// arrays become complex numbers. An in-place caller passes its array as a source and as `dst`;
// which source it is matters for subtraction, division and the handling of NaN.
template <typename Source, typename Target, typename Operation>
inline void zip(std::uint32_t len, const Source* a, const Source* b, Target* dst, Operation operation) {
#pragma GCC ivdep
  for (std::size_t i = 0; i < len; ++i) dst[i] = operation(a[i], b[i]);
}

constexpr auto plus = [](auto a, auto b) { return a + b; };
constexpr auto times = [](auto a, auto b) { return a * b; };
// The `std` overloads chosen through `auto` keep float input in single precision and double input
// in double precision, so one lambda serves both families.
constexpr auto magnitude = [](auto x) { return std::abs(x); };
constexpr auto exponential = [](auto x) { return std::exp(x); };
constexpr auto logarithm = [](auto x) { return std::log(x); };
constexpr auto squareRoot = [](auto x) { return std::sqrt(x); };
constexpr auto cosine = [](auto x) { return std::cos(x); };

template <typename Complex>
inline Complex complexProduct(Complex a, Complex b) {
  // The arguments are copies, so the real part of a result stored over an input cannot disturb the
  // imaginary part. For 1 + 2i times 3 + 4i this gives 3 - 8 = -5 and 6 + 4 = 10.
  return {a.re * b.re - a.im * b.im, a.im * b.re + a.re * b.im};
}

template <typename T>
bool hasZero(std::uint32_t len, const T* src) {
  // The comparison is by value, so -0.0 counts as a zero and NaN does not.
  return std::find(src, src + len, T{0}) != src + len;
}

template <typename T>
void divide(std::uint32_t len, const T* a, const T* b, T* dst) {
  // The divisors are scanned in full before the first write, so an in-place call leaves either a
  // complete result or the old contents. The price is a second pass over `b`.
  if (!hasZero(len, b)) zip(len, a, b, dst, [](T x, T y) { return x / y; });
}

template <typename T>
void invertAboveLevel(std::uint32_t len, T* srcDst, T level) {
  map(len, srcDst, srcDst, [level](T x) {
    // Zero has no sign to carry over and would give 0 / 0 in the next formula, so it is settled
    // first, as +1 / level.
    if (x == T{0}) return T{1} / level;
    // This is 1 / level with the sign of x. With level 0.5, x = -0.25 gives 0.25 / -0.125 = -2,
    // while x = 4 falls through to 0.25. NaN fails both tests and comes out of the last division
    // as NaN.
    if (std::abs(x) < level) return std::abs(x) / (x * level);
    return T{1} / x;
  });
}

template <typename Complex, typename T>
void invertComplexAboveLevel(std::uint32_t len, Complex* srcDst, T level) {
  // The real counterpart has no such check: there a level of 0 turns zeros into infinity.
  if (srcDst == nullptr || level <= T{0}) return;
  map(len, srcDst, srcDst, [level](Complex z) {
    const T power = z.re * z.re + z.im * z.im;
    // Comparing squares saves the root. The inverse is the conjugate over the power: 3 + 4i has
    // power 25 and becomes 0.12 - 0.16i at level 1, but at level 10 it becomes 0.1 + 0i. The phase
    // of small numbers is thus dropped, whereas the real version keeps the sign.
    return level * level > power ? Complex{T{1} / level, T{0}} : Complex{z.re / power, -z.im / power};
  });
}

// Sums and extremes run over several lanes side by side, which the compiler keeps in vector registers.
constexpr std::size_t kLanes = 16;

// Adds term(0) to term(len - 1), each index once, but not in order, so floating-point results can
// differ in the last digits from those of a plain loop. An empty range gives the zero the lanes
// start with.
template <typename Sum, typename Term>
inline Sum sumInLanes(std::uint32_t len, Term term) {
  Sum lanes[kLanes] = {};
  std::size_t i = 0;
  for (; i + kLanes <= len; i += kLanes) {
    for (std::size_t lane = 0; lane < kLanes; ++lane) lanes[lane] += term(i + lane);
  }
  // Here i begins at a multiple of `kLanes`, so the rest fills the lanes from 0 up: with len = 20,
  // elements 16 to 19 go to lanes 0 to 3.
  for (; i < len; ++i) lanes[i % kLanes] += term(i);
  // Folds the upper half onto the lower, with widths 8, 4, 2 and 1, until lane 0 holds everything.
  // This halving needs `kLanes` to be a power of two.
  for (std::size_t width = kLanes / 2; width > 0; width /= 2) {
    for (std::size_t lane = 0; lane < width; ++lane) lanes[lane] += lanes[lane + width];
  }
  return lanes[0];
}

template <typename T>
inline T dotProduct(std::uint32_t len, const T* a, const T* b) {
  return sumInLanes<T>(len, [a, b](std::size_t i) { return a[i] * b[i]; });
}

// `start` must lose against every number under `choose`, since it fills all lanes and remains in
// those that no element reaches.
template <typename T, typename Choose>
inline T extreme(std::uint32_t len, const T* src, T start, Choose choose) {
  // Without this, an empty array would return `start`, an infinity.
  if (len == 0) return T{0};
  T lanes[kLanes];
  std::fill_n(lanes, kLanes, start);
  std::size_t i = 0;
  for (; i + kLanes <= len; i += kLanes) {
    // The new element must be the first argument: `choose` returns its second when the comparison
    // is false, so a NaN element is skipped and the lane keeps its value. An array of nothing but
    // NaN therefore yields `start`.
    for (std::size_t lane = 0; lane < kLanes; ++lane) lanes[lane] = choose(src[i + lane], lanes[lane]);
  }
  // The rest can all go to lane 0, because an extreme does not depend on how elements are grouped.
  for (; i < len; ++i) lanes[0] = choose(src[i], lanes[0]);
  for (std::size_t lane = 1; lane < kLanes; ++lane) lanes[0] = choose(lanes[lane], lanes[0]);
  return lanes[0];
}

// On a tie or with NaN on either side the second argument wins, which `extreme` and the in-place
// functions below rely on.
constexpr auto greater = [](auto x, auto y) { return x > y ? x : y; };
constexpr auto lesser = [](auto x, auto y) { return x < y ? x : y; };

template <typename T>
T greatest(std::uint32_t len, const T* src) {
  return extreme(len, src, -std::numeric_limits<T>::infinity(), greater);
}

template <typename T>
T least(std::uint32_t len, const T* src) {
  return extreme(len, src, std::numeric_limits<T>::infinity(), lesser);
}

// Exact comparison is enough, as `value` comes from `extreme` over the same array and is a copy of
// one of its elements.
std::uint32_t firstIndexOf(float value, std::uint32_t len, const float* src, float* valueOut) {
  if (len == 0) return 0;
  const float* found = std::find(src, src + len, value);
  if (found == src + len) found = src;  // nothing but NaN
  // The value is read from the array, so for input that is all NaN the caller gets NaN and index
  // 0, not the infinity that was searched for.
  if (valueOut != nullptr) *valueOut = *found;
  return static_cast<std::uint32_t>(found - src);
}

// The longer input slides over the shorter one, the kernel. Where they overlap in part, sums are kept in
// double.
template <typename T>
void convolve(std::uint32_t lenA, const T* a, std::uint32_t lenB, const T* b, T* dst) {
  // Past this point both lengths are at least 1, which keeps the unsigned lenB - 1 and lenA + lenB
  // - 2 from wrapping.
  if (lenA == 0 || lenB == 0) return;
  // Swapping changes nothing in the result, since convolution is symmetric, and it makes sure that
  // `b` is the kernel.
  if (lenA < lenB) {
    std::swap(lenA, lenB);
    std::swap(a, b);
  }
  // Widened before adding, so that two large 32-bit lengths do not overflow.
  const std::size_t last = std::size_t{lenA} + lenB - 2;
  const auto partial = [=](std::size_t k) {
    double sum = 0.0;
    // The bounds keep k - i within the kernel and i within `a`. The lower one is written as a
    // choice because k - lenB + 1 would wrap for small k.
    for (std::size_t i = k < lenB ? 0 : k - lenB + 1; i <= k && i < lenA; ++i) {
      sum += static_cast<double>(a[i]) * b[k - i];
    }
    return static_cast<T>(sum);
  };
  // Fills the lenB - 1 values at either end, where the kernel sticks out. With lengths 5 and 3
  // these are outputs 0, 1, 6 and 5, leaving 2 to 4 to the next loop. For {1, 2, 3} and {1, 1} the
  // ends are 1 and 3, the middle 3 and 5.
  for (std::size_t k = 0; k + 1 < lenB; ++k) {
    dst[k] = partial(k);
    dst[last - k] = partial(last - k);
  }
  for (std::size_t k = lenB - 1; k < lenA; ++k) {
    // The kernel runs forwards while `a` is read backwards from `newest`. The oldest sample read
    // is a[k - lenB + 1], which is at or after a[0] since k starts at lenB - 1.
    dst[k] = sumInLanes<T>(lenB, [newest = a + k, b](std::size_t i) { return *(newest - i) * b[i]; });
  }
}

}  // namespace

void Add_Float(std::uint32_t len, const float* a, const float* b, float* dst) {
  zip(len, a, b, dst, plus);
}
void Add_Double(std::uint32_t len, const double* a, const double* b, double* dst) {
  zip(len, a, b, dst, plus);
}

void Add_Float_InPlace(std::uint32_t len, const float* src, float* srcDst) {
  zip(len, srcDst, src, srcDst, plus);
}

void Add_Double_InPlace(std::uint32_t len, const double* src, double* srcDst) {
  zip(len, srcDst, src, srcDst, plus);
}

void AddC_Float(std::uint32_t len, const float* src, float value, float* dst) {
  map(len, src, dst, [value](float x) { return x + value; });
}

void AddC_Float_InPlace(std::uint32_t len, float* srcDst, float value) {
  AddC_Float(len, srcDst, value, srcDst);
}

void AddC_Double_InPlace(std::uint32_t len, double* srcDst, double value) {
  map(len, srcDst, srcDst, [value](double x) { return x + value; });
}

void AddC_Int32(std::uint32_t len, const std::int32_t* src, std::int32_t value, std::int32_t* dst) {
  map(len, src, dst, [value](std::int32_t x) {
    // Signed overflow is undefined in C++, so the sum is formed unsigned: 2147483647 + 1 becomes
    // -2147483648.
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(x) + static_cast<std::uint32_t>(value));
  });
}

void AddC_Int32_InPlace(std::uint32_t len, std::int32_t* srcDst, std::int32_t value) {
  AddC_Int32(len, srcDst, value, srcDst);
}

void Sub_Float_InPlace(std::uint32_t len, const float* src, float* srcDst) {
  zip(len, srcDst, src, srcDst, [](float x, float y) { return x - y; });
}

void Sub_Double_InPlace(std::uint32_t len, const double* src, double* srcDst) {
  zip(len, srcDst, src, srcDst, [](double x, double y) { return x - y; });
}

void SubC_Float_InPlace(std::uint32_t len, float* srcDst, float value) {
  // Adding the negated value rounds exactly as the subtraction would.
  AddC_Float_InPlace(len, srcDst, -value);
}

void SubC_Double_InPlace(std::uint32_t len, double* srcDst, double value) {
  AddC_Double_InPlace(len, srcDst, -value);
}

void SubCRev_Float_InPlace(std::uint32_t len, float* srcDst, float value) {
  map(len, srcDst, srcDst, [value](float x) { return value - x; });
}

void SubCRev_Double_InPlace(std::uint32_t len, double* srcDst, double value) {
  map(len, srcDst, srcDst, [value](double x) { return value - x; });
}

void AddProduct_Float(std::uint32_t len, const float* a, const float* b, float* srcDst) {
#pragma GCC ivdep
  // The three inputs are read before the store, so `srcDst` may itself be `a` or `b`.
  for (std::size_t i = 0; i < len; ++i) srcDst[i] += a[i] * b[i];
}

void AddProductC_Float(std::uint32_t len, const float* src, float value, float* srcDst) {
  zip(len, srcDst, src, srcDst, [value](float sum, float x) { return sum + x * value; });
}

void AddProduct_Complex_Float(std::uint32_t len, const Complex_Float* a, const Complex_Float* b,
                              Complex_Float* srcDst) {
#pragma GCC ivdep
  for (std::size_t i = 0; i < len; ++i) {
    const Complex_Float product = complexProduct(a[i], b[i]);
    srcDst[i] = {srcDst[i].re + product.re, srcDst[i].im + product.im};
  }
}

void Mul_Float(std::uint32_t len, const float* a, const float* b, float* dst) {
  zip(len, a, b, dst, times);
}
void Mul_Double(std::uint32_t len, const double* a, const double* b, double* dst) {
  zip(len, a, b, dst, times);
}

void Mul_Float_InPlace(std::uint32_t len, const float* src, float* srcDst) {
  zip(len, srcDst, src, srcDst, times);
}

void Mul_Double_InPlace(std::uint32_t len, const double* src, double* srcDst) {
  zip(len, srcDst, src, srcDst, times);
}

void MulC_Float(std::uint32_t len, const float* src, float value, float* dst) {
  map(len, src, dst, [value](float x) { return x * value; });
}

void MulC_Double(std::uint32_t len, const double* src, double value, double* dst) {
  map(len, src, dst, [value](double x) { return x * value; });
}

void MulC_Float_InPlace(std::uint32_t len, float* srcDst, float value) {
  MulC_Float(len, srcDst, value, srcDst);
}

void MulC_Double_InPlace(std::uint32_t len, double* srcDst, double value) {
  MulC_Double(len, srcDst, value, srcDst);
}

void Mul_Complex_Float(std::uint32_t len, const Complex_Float* a, const Complex_Float* b,
                       Complex_Float* dst) {
  zip(len, a, b, dst, complexProduct<Complex_Float>);
}

void Mul_Complex_Double(std::uint32_t len, const Complex_Double* a, const Complex_Double* b,
                        Complex_Double* dst) {
  zip(len, a, b, dst, complexProduct<Complex_Double>);
}

void Mul_Complex_Float_InPlace(std::uint32_t len, const Complex_Float* src, Complex_Float* srcDst) {
  // `srcDst` stands as the second factor, which is harmless because the product is symmetric.
  Mul_Complex_Float(len, src, srcDst, srcDst);
}

void Mul_Complex_Double_InPlace(std::uint32_t len, const Complex_Double* src, Complex_Double* srcDst) {
  Mul_Complex_Double(len, src, srcDst, srcDst);
}

void Div_Float(std::uint32_t len, const float* a, const float* b, float* dst) {
  divide(len, a, b, dst);
}
void Div_Float_InPlace(std::uint32_t len, const float* src, float* srcDst) {
  // The order of the arguments counts: `srcDst` is the dividend, and `src` is what gets scanned
  // for zeros.
  divide(len, srcDst, src, srcDst);
}
void Div_Double_InPlace(std::uint32_t len, const double* src, double* srcDst) {
  divide(len, srcDst, src, srcDst);
}

void DivC_Float_InPlace(std::uint32_t len, float* srcDst, float value) {
  // Divides each element directly, with a single rounding, where the normalizing functions
  // multiply by a reciprocal.
  map(len, srcDst, srcDst, [value](float x) { return x / value; });
}

void DivC_Double_InPlace(std::uint32_t len, double* srcDst, double value) {
  map(len, srcDst, srcDst, [value](double x) { return x / value; });
}

void Abs_Float(std::uint32_t len, const float* src, float* dst) {
  map(len, src, dst, magnitude);
}
void Abs_Double(std::uint32_t len, const double* src, double* dst) {
  map(len, src, dst, magnitude);
}
void Abs_Float_InPlace(std::uint32_t len, float* srcDst) {
  map(len, srcDst, srcDst, magnitude);
}
void Abs_Double_InPlace(std::uint32_t len, double* srcDst) {
  map(len, srcDst, srcDst, magnitude);
}

void Clip_Float_InPlace(std::uint32_t len, float* srcDst, const float* range) {
  // Both limits are copied before the loop. NaN fails both comparisons and stays. If the limits
  // are reversed, the upper one wins: with 5 and 2 every number becomes 2.
  map(len, srcDst, srcDst, [low = range[0], high = range[1]](float x) {
    const float raised = low > x ? low : x;
    return raised > high ? high : raised;
  });
}

void ThresholdLT_Float_InPlace(std::uint32_t len, float* srcDst, float level) {
  map(len, srcDst, srcDst, [level](float x) { return level > x ? level : x; });
}

void ThresholdLT_Double_InPlace(std::uint32_t len, double* srcDst, double level) {
  map(len, srcDst, srcDst, [level](double x) { return level > x ? level : x; });
}

void ThresholdGT_Float_InPlace(std::uint32_t len, float* srcDst, float level) {
  map(len, srcDst, srcDst, [level](float x) { return x > level ? level : x; });
}

void ThresholdGT_Double_InPlace(std::uint32_t len, double* srcDst, double level) {
  map(len, srcDst, srcDst, [level](double x) { return x > level ? level : x; });
}

void ThresholdLTInv_Float_InPlace(std::uint32_t len, float* srcDst, float level) {
  invertAboveLevel(len, srcDst, level);
}

void ThresholdLTInv_Double_InPlace(std::uint32_t len, double* srcDst, double level) {
  invertAboveLevel(len, srcDst, level);
}

void ThresholdLTInv_Complex_Float_InPlace(std::uint32_t len, Complex_Float* srcDst, float level) {
  invertComplexAboveLevel(len, srcDst, level);
}

void ThresholdLTInv_Complex_Double_InPlace(std::uint32_t len, Complex_Double* srcDst, double level) {
  invertComplexAboveLevel(len, srcDst, level);
}

void Normalize_Float(std::uint32_t len, const float* src, float* dst, float sub, float div) {
  // The reciprocal is taken once, so the result may differ in the last digit from a true division.
  // If `div` is 0 the factor is infinite, and elements equal to `sub` become NaN.
  map(len, src, dst, [sub, factor = 1.0f / div](float x) { return (x - sub) * factor; });
}

void Normalize_Double(std::uint32_t len, const double* src, double* dst, double sub, double div) {
  map(len, src, dst, [sub, factor = 1.0 / div](double x) { return (x - sub) * factor; });
}

void MaxEvery_Float_InPlace(std::uint32_t len, const float* src, float* srcDst) {
  // With `srcDst` as the second argument, a NaN in `src` is ignored and one already in `srcDst`
  // stays.
  zip(len, src, srcDst, srcDst, greater);
}

void MinEvery_Float_InPlace(std::uint32_t len, const float* src, float* srcDst) {
  zip(len, src, srcDst, srcDst, lesser);
}

void Exp_Float(std::uint32_t len, const float* src, float* dst) {
  map(len, src, dst, exponential);
}
void Exp_Double(std::uint32_t len, const double* src, double* dst) {
  map(len, src, dst, exponential);
}
void Exp_Float_InPlace(std::uint32_t len, float* srcDst) {
  map(len, srcDst, srcDst, exponential);
}
void Exp_Double_InPlace(std::uint32_t len, double* srcDst) {
  map(len, srcDst, srcDst, exponential);
}
void Ln_Float(std::uint32_t len, const float* src, float* dst) {
  // By the rules of `std::log`, 0 gives minus infinity and negative numbers give NaN.
  map(len, src, dst, logarithm);
}
void Ln_Double(std::uint32_t len, const double* src, double* dst) {
  map(len, src, dst, logarithm);
}
void Ln_Float_InPlace(std::uint32_t len, float* srcDst) {
  map(len, srcDst, srcDst, logarithm);
}
void Sqrt_Float(std::uint32_t len, const float* src, float* dst) {
  map(len, src, dst, squareRoot);
}
void Sqrt_Double(std::uint32_t len, const double* src, double* dst) {
  map(len, src, dst, squareRoot);
}
void Sqrt_Float_InPlace(std::uint32_t len, float* srcDst) {
  map(len, srcDst, srcDst, squareRoot);
}
void Sqrt_Double_InPlace(std::uint32_t len, double* srcDst) {
  map(len, srcDst, srcDst, squareRoot);
}
void Cos_Float(std::uint32_t len, const float* src, float* dst) {
  map(len, src, dst, cosine);
}
void Cos_Double(std::uint32_t len, const double* src, double* dst) {
  map(len, src, dst, cosine);
}

void Magnitude_Complex_Float(std::uint32_t len, const Complex_Float* src, float* dst) {
  map(len, src, dst, [](Complex_Float z) { return std::sqrt(z.im * z.im + z.re * z.re); });
}

void Magnitude_Split_Double(std::uint32_t len, const double* re, const double* im, double* dst) {
  zip(len, re, im, dst, [](double x, double y) { return std::sqrt(y * y + x * x); });
}

void PowerSpectrum_Complex_Float(std::uint32_t len, const Complex_Float* src, float* dst) {
  map(len, src, dst, [](Complex_Float z) { return z.im * z.im + z.re * z.re; });
}

void CartToPolar_Complex_Float(std::uint32_t len, const Complex_Float* src, float* mag, float* phase) {
  for (std::size_t i = 0; i < len; ++i) {
    const Complex_Float z = src[i];
    mag[i] = std::sqrt(z.re * z.re + z.im * z.im);
    // `atan2` takes the imaginary part first and covers the full circle, -pi to pi: 2i gives
    // magnitude 2 and phase pi / 2.
    phase[i] = std::atan2(z.im, z.re);
  }
}

void PolarToCart_Complex_Float(std::uint32_t len, const float* mag, const float* phase, Complex_Float* dst) {
  zip(len, mag, phase, dst, [](float length, float angle) {
    return Complex_Float{length * std::cos(angle), length * std::sin(angle)};
  });
}

float Sum_Float(std::uint32_t len, const float* src) {
  return sumInLanes<float>(len, [src](std::size_t i) { return src[i]; });
}

double Sum_Double(std::uint32_t len, const double* src) {
  return sumInLanes<double>(len, [src](std::size_t i) { return src[i]; });
}

float Max_Float(std::uint32_t len, const float* src) {
  return greatest(len, src);
}
double Max_Double(std::uint32_t len, const double* src) {
  return greatest(len, src);
}
float Min_Float(std::uint32_t len, const float* src) {
  return least(len, src);
}
double Min_Double(std::uint32_t len, const double* src) {
  return least(len, src);
}

std::uint32_t MaxIndex_Float(std::uint32_t len, const float* src, float* maxOut) {
  // Takes two passes, one for the value and one for its first position, so ties go to the lowest
  // index.
  return firstIndexOf(Max_Float(len, src), len, src, maxOut);
}

std::uint32_t MinIndex_Float(std::uint32_t len, const float* src, float* minOut) {
  return firstIndexOf(Min_Float(len, src), len, src, minOut);
}

void MinMax_Float(std::uint32_t len, const float* src, float* minOut, float* maxOut) {
  // Leaves both outputs as they were, whereas the single functions return 0 for an empty array.
  if (len == 0) return;
  *minOut = Min_Float(len, src);
  *maxOut = Max_Float(len, src);
}

float Norm_L2_Float(std::uint32_t len, const float* src) {
  // Each square is formed in single precision and only then widened; the double sum keeps small
  // terms from vanishing next to a large total.
  return static_cast<float>(
      std::sqrt(sumInLanes<double>(len, [src](std::size_t i) { return double{src[i] * src[i]}; })));
}

float DotProduct_Float(std::uint32_t len, const float* a, const float* b) {
  return dotProduct(len, a, b);
}
double DotProduct_Double(std::uint32_t len, const double* a, const double* b) {
  return dotProduct(len, a, b);
}

float Mean_Float(std::uint32_t len, const float* src) {
  // Adds strictly from first to last, so the result may differ slightly from `Sum_Float` divided
  // by `len`.
  float sum = 0.0f;
  for (std::size_t i = 0; i < len; ++i) sum += src[i];
  return sum / static_cast<float>(len);
}

float StdDev_Float(std::uint32_t len, const float* src) {
  // The mean must be complete before the deviations are summed, hence two passes. For {1, 3} the
  // mean is 2, the squares add up to 2, and the result is the root of 2 / 2, which is 1.
  const float mean = Mean_Float(len, src);
  float sum = 0.0f;
  for (std::size_t i = 0; i < len; ++i) sum += (src[i] - mean) * (src[i] - mean);
  return std::sqrt(sum / static_cast<float>(len));
}

void Conv_Float(std::uint32_t lenA, const float* a, std::uint32_t lenB, const float* b, float* dst) {
  convolve(lenA, a, lenB, b, dst);
}

void Conv_Double(std::uint32_t lenA, const double* a, std::uint32_t lenB, const double* b, double* dst) {
  convolve(lenA, a, lenB, b, dst);
}

}  // namespace IPP
