/*
 * Carries out the array primitives with a small set of private templates, to which many of the
 * typed public functions simply forward. Copies and clears go through the C memory functions,
 * while conversions, channel layouts and complex splits run as plain loops. Converting floats to
 * integers is the intricate part: NaN and values out of range must be dealt with before the final
 * cast, which is undefined for them. One of those conversions also changes the thread's rounding
 * mode for a while and puts it back before it returns.
 */
#include "DSP/Toolkit/IPPMemory.h"

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <cstring>

namespace IPP {
namespace {

template <typename T>
void copy(std::uint32_t len, const T* src, T* dst) {
  // The test matters for null pointers, which memcpy doesn't accept even for zero bytes. The
  // length is widened before the product, since 2^30 floats already take 2^32 bytes, too many for
  // 32 bits.
  if (len != 0) std::memcpy(dst, src, std::size_t{len} * sizeof(T));
}

template <typename T>
void move(std::uint32_t len, const T* src, T* dst) {
  // memmove works as if through a temporary copy, so an array can be shifted within itself in
  // either direction.
  if (len != 0) std::memmove(dst, src, std::size_t{len} * sizeof(T));
}

template <typename T>
void zero(std::uint32_t len, T* dst) {
  // All bits zero reads as 0 in the integer types and as +0.0 in the floating-point ones, so one
  // memset serves them all.
  if (len != 0) std::memset(dst, 0, std::size_t{len} * sizeof(T));
}

template <typename T>
void fill(std::uint32_t len, T* dst, T value) {
  // -0.0 compares equal to 0 and loses its sign here. NaN equals nothing, so it takes the other
  // branch and is stored as given.
  if (value == T{0}) {
    zero(len, dst);
  } else {
    std::fill_n(dst, len, value);
  }
}

template <typename Source, typename Target>
void convert(std::uint32_t len, const Source* src, Target* dst) {
  for (std::size_t i = 0; i < len; ++i) dst[i] = static_cast<Target>(src[i]);
}

template <typename Source, typename Target>
void convertScaled(std::uint32_t len, const Source* src, Target* dst, std::int32_t scale) {
  // A power of two within the range of the target is exact: with scale 15, the sample -16384 times
  // 1/32768 gives -0.5. Precision is lost in the cast before the product, where a float can't hold
  // every 32-bit integer: 16777217 becomes 16777216.
  const Target factor = static_cast<Target>(std::ldexp(1.0, -scale));
  for (std::size_t i = 0; i < len; ++i) dst[i] = static_cast<Target>(src[i]) * factor;
}

// In double precision, where adding the half is exact for every float of interest.
double addHalfAwayFromZero(float value) {
  // Callers truncate the sum, so 2.5 goes through 3.0 to 3 and -2.5 through -3.0 to -3. In float,
  // 0.49999997 + 0.5 would round up to 1; in double it stays below. NaN stays NaN.
  return value + (value >= 0.0f ? 0.5 : -0.5);
}

/// Rounds floats to integers in the given mode while it lives.
class RoundingMode {
 public:
  // The initialiser reads the old mode before the body sets the new one. The mode belongs to the
  // calling thread and steers std::lrint, but not a cast to an integer, which truncates in any
  // mode.
  explicit RoundingMode(int mode) : m_previous(std::fegetround()) { std::fesetround(mode); }
  ~RoundingMode() { std::fesetround(m_previous); }
  // A copy would restore the mode a second time, at the end of its own life.
  RoundingMode(const RoundingMode&) = delete;
  RoundingMode& operator=(const RoundingMode&) = delete;

 private:
  int m_previous;
};

// 2^31, which a float holds exactly, unlike the largest 32-bit integer, 2147483647. The next float
// below is 2147483520.
constexpr float kInt32Limit = 2147483648.0f;

// `limit` is the input that corresponds to 2^31 in the result, so it is in the units of `value`,
// before `convertInRange` scales it.
template <typename Convert>
std::int32_t saturateInt32(float value, float limit, Convert convertInRange) {
  if (value >= limit) return std::numeric_limits<std::int32_t>::max();
  if (value <= -limit) return std::numeric_limits<std::int32_t>::min();
  // NaN fails both comparisons above and ends up here. Other values are at most 2147483520 in size
  // once scaled, so rounding can't carry them out of range before the cast.
  return std::isnan(value) ? 0 : static_cast<std::int32_t>(convertInRange(value));
}

template <typename T>
void interleave(std::uint32_t channels, std::uint32_t len, const T* const* srcs, T* dst) {
  // Walks one channel at a time with a stride of `channels`: of three channels, element 2 of
  // channel 1 lands at 2 * 3 + 1 = 7.
  for (std::size_t c = 0; c < channels; ++c) {
    const T* src = srcs[c];
    for (std::size_t i = 0; i < len; ++i) dst[i * channels + c] = src[i];
  }
}

template <typename T>
void deinterleave(std::uint32_t channels, std::uint32_t len, const T* src, T* const* dsts) {
  for (std::size_t c = 0; c < channels; ++c) {
    T* dst = dsts[c];
    for (std::size_t i = 0; i < len; ++i) dst[i] = src[i * channels + c];
  }
}

template <typename T>
void interleavePairs(std::uint32_t len, const T* a, const T* b, T* dst) {
  for (std::size_t i = 0; i < len; ++i) {
    dst[2 * i] = a[i];
    dst[2 * i + 1] = b[i];
  }
}

// Gives what `deinterleave` gives for two channels, but in a single pass over the source.
template <typename T>
void splitPairs(std::uint32_t len, const T* src, T* a, T* b) {
  for (std::size_t i = 0; i < len; ++i) {
    a[i] = src[2 * i];
    b[i] = src[2 * i + 1];
  }
}

}  // namespace

// Plain `new[]` brings the default alignment, the one that the assertion in `Allocator` compares
// its element type with.
std::uint8_t* Malloc_Byte(std::uint32_t len) {
  return new std::uint8_t[len];
}
std::int16_t* Malloc_Short(std::uint32_t len) {
  return new std::int16_t[len];
}
float* Malloc_Float(std::uint32_t len) {
  return new float[len];
}
double* Malloc_Double(std::uint32_t len) {
  return new double[len];
}
void Free_Byte(std::uint8_t* block) {
  delete[] block;
}
void Free_Short(std::int16_t* block) {
  delete[] block;
}
void Free_Float(float* block) {
  delete[] block;
}
void Free_Double(double* block) {
  delete[] block;
}

void Copy_Byte(std::uint32_t len, const std::uint8_t* src, std::uint8_t* dst) {
  copy(len, src, dst);
}
void Copy_Char(std::uint32_t len, const char* src, char* dst) {
  copy(len, src, dst);
}
void Copy_Short(std::uint32_t len, const std::int16_t* src, std::int16_t* dst) {
  copy(len, src, dst);
}
void Copy_Int32(std::uint32_t len, const std::int32_t* src, std::int32_t* dst) {
  copy(len, src, dst);
}
void Copy_UInt32(std::uint32_t len, const std::uint32_t* src, std::uint32_t* dst) {
  copy(len, src, dst);
}
void Copy_Float(std::uint32_t len, const float* src, float* dst) {
  copy(len, src, dst);
}
void Copy_Double(std::uint32_t len, const double* src, double* dst) {
  copy(len, src, dst);
}

void Move_Byte(std::uint32_t len, const std::uint8_t* src, std::uint8_t* dst) {
  move(len, src, dst);
}
void Move_Short(std::uint32_t len, const std::int16_t* src, std::int16_t* dst) {
  move(len, src, dst);
}
void Move_Int32(std::uint32_t len, const std::int32_t* src, std::int32_t* dst) {
  move(len, src, dst);
}
void Move_Float(std::uint32_t len, const float* src, float* dst) {
  move(len, src, dst);
}
void Move_Double(std::uint32_t len, const double* src, double* dst) {
  move(len, src, dst);
}

void Set_Byte(std::uint32_t len, std::uint8_t* dst, std::uint8_t value) {
  fill(len, dst, value);
}
void Set_Short(std::uint32_t len, std::int16_t* dst, std::int16_t value) {
  fill(len, dst, value);
}
void Set_Int32(std::uint32_t len, std::int32_t* dst, std::int32_t value) {
  fill(len, dst, value);
}
void Set_UInt32(std::uint32_t len, std::uint32_t* dst, std::uint32_t value) {
  fill(len, dst, value);
}
void Set_Float(std::uint32_t len, float* dst, float value) {
  fill(len, dst, value);
}
void Set_Double(std::uint32_t len, double* dst, double value) {
  fill(len, dst, value);
}

void Zero_Byte(std::uint32_t len, std::uint8_t* dst) {
  zero(len, dst);
}
void Zero_Short(std::uint32_t len, std::int16_t* dst) {
  zero(len, dst);
}
void Zero_Int32(std::uint32_t len, std::int32_t* dst) {
  zero(len, dst);
}
void Zero_UInt32(std::uint32_t len, std::uint32_t* dst) {
  zero(len, dst);
}
void Zero_Float(std::uint32_t len, float* dst) {
  zero(len, dst);
}
void Zero_Double(std::uint32_t len, double* dst) {
  zero(len, dst);
}

void Convert_Byte_Float(std::uint32_t len, const std::uint8_t* src, float* dst) {
  convert(len, src, dst);
}

void Convert_Short_Float_Scaled(std::uint32_t len, const std::int16_t* src, float* dst, std::int32_t scale) {
  convertScaled(len, src, dst, scale);
}

void Convert_Short_Double_Scaled(std::uint32_t len, const std::int16_t* src, double* dst,
                                 std::int32_t scale) {
  convertScaled(len, src, dst, scale);
}

void Convert_Int32_Float_Scaled(std::uint32_t len, const std::int32_t* src, float* dst, std::int32_t scale) {
  convertScaled(len, src, dst, scale);
}

// A double has 53 bits of precision, so every 32-bit integer converts exactly, which a float can't
// offer.
void Convert_Int32_Double_Scaled(std::uint32_t len, const std::int32_t* src, double* dst,
                                 std::int32_t scale) {
  convertScaled(len, src, dst, scale);
}

void Convert_Float_Double(std::uint32_t len, const float* src, double* dst) {
  convert(len, src, dst);
}
void Convert_Double_Float(std::uint32_t len, const double* src, float* dst) {
  convert(len, src, dst);
}

void Convert_Float_Short_Scaled(std::uint32_t len, const float* src, std::int16_t* dst, std::int32_t scale,
                                bool round) {
  const float factor = std::ldexp(1.0f, -scale);
  for (std::size_t i = 0; i < len; ++i) {
    const float scaled = src[i] * factor;
    // Rounding comes before the clamp, so 32767.6 becomes 32768.1 and is then held at 32767. With
    // scale -15, an input of 1.0 gives 32768 and saturates likewise.
    const double value = round ? addHalfAwayFromZero(scaled) : scaled;
    // NaN is sorted out first because std::clamp would hand it on to the cast. The cast drops the
    // fraction, which completes the rounding or does the truncation.
    dst[i] = std::isnan(value) ? 0 : static_cast<std::int16_t>(std::clamp(value, -32768.0, 32767.0));
  }
}

void Convert_Float_Int32_Scaled(std::uint32_t len, const float* src, std::int32_t* dst, std::int32_t scale,
                                bool round) {
  if (scale == 0) {
    // Lives until this branch returns, so the whole loop runs in one mode. To nearest, 2.5 gives 2
    // and 3.5 gives 4.
    const RoundingMode mode(round ? FE_TONEAREST : FE_TOWARDZERO);
    for (std::size_t i = 0; i < len; ++i) {
      dst[i] = saturateInt32(src[i], kInt32Limit, [](float value) { return std::lrint(value); });
    }
    return;
  }
  const float factor = std::ldexp(1.0f, -scale);
  // With scale -31 the factor is 2^31 and the limit 1.0: an input of 1.0 saturates to 2147483647,
  // and -1.0 gives -2147483648.
  const float limit = kInt32Limit / factor;
  for (std::size_t i = 0; i < len; ++i) {
    dst[i] = saturateInt32(src[i], limit, [factor, round](float value) {
      // A scaled value of 2.5 rounds to 3 here, not to 2 as in the unscaled branch.
      return round ? addHalfAwayFromZero(value * factor) : double{value * factor};
    });
  }
}

void Interleave_Float(std::uint32_t channels, std::uint32_t len, const float* const* srcs, float* dst) {
  // The shortcuts for one and two channels give the same layout as the general loop, which does
  // nothing for zero channels.
  if (channels == 1) {
    copy(len, srcs[0], dst);
  } else if (channels == 2) {
    interleavePairs(len, srcs[0], srcs[1], dst);
  } else {
    interleave(channels, len, srcs, dst);
  }
}

void Interleave_Double(std::uint32_t channels, std::uint32_t len, const double* const* srcs, double* dst) {
  interleave(channels, len, srcs, dst);
}

void Interleave_Short(std::uint32_t channels, std::uint32_t len, const std::int16_t* const* srcs,
                      std::int16_t* dst) {
  interleave(channels, len, srcs, dst);
}

void Deinterleave_Float(std::uint32_t channels, std::uint32_t len, const float* src, float* const* dsts) {
  if (channels == 1) {
    copy(len, src, dsts[0]);
  } else if (channels == 2) {
    splitPairs(len, src, dsts[0], dsts[1]);
  } else {
    deinterleave(channels, len, src, dsts);
  }
}

void Deinterleave_Double(std::uint32_t channels, std::uint32_t len, const double* src, double* const* dsts) {
  deinterleave(channels, len, src, dsts);
}

// `len` counts pairs, so `dst` needs room for twice as many elements.
void InterleavePairs_Short(std::uint32_t len, const std::int16_t* a, const std::int16_t* b,
                           std::int16_t* dst) {
  interleavePairs(len, a, b, dst);
}

void SplitPairs_Short(std::uint32_t len, const std::int16_t* src, std::int16_t* a, std::int16_t* b) {
  splitPairs(len, src, a, b);
}

void RealToComplex_Float(std::uint32_t len, const float* re, const float* im, Complex_Float* dst) {
  for (std::size_t i = 0; i < len; ++i) dst[i] = {re[i], im[i]};
}

void ComplexToReal_Float(std::uint32_t len, const Complex_Float* src, float* re, float* im) {
  for (std::size_t i = 0; i < len; ++i) {
    // Copying the element first keeps its imaginary part intact if writing `re[i]` overwrites the
    // source.
    const Complex_Float value = src[i];
    re[i] = value.re;
    im[i] = value.im;
  }
}

void ToComplex_Float(std::uint32_t len, const float* re, const float* im, Complex_Float* dst) {
  if (re != nullptr && im != nullptr) {
    RealToComplex_Float(len, re, im, dst);
  } else if (re != nullptr) {
    for (std::size_t i = 0; i < len; ++i) dst[i] = {re[i], 0.0f};
  } else if (im != nullptr) {
    for (std::size_t i = 0; i < len; ++i) dst[i] = {0.0f, im[i]};
  }
}

void Real_Complex_Float(std::uint32_t len, const Complex_Float* src, float* dst) {
  for (std::size_t i = 0; i < len; ++i) dst[i] = src[i].re;
}

void Imag_Complex_Float(std::uint32_t len, const Complex_Float* src, float* dst) {
  for (std::size_t i = 0; i < len; ++i) dst[i] = src[i].im;
}

void Reverse_Float_InPlace(std::uint32_t len, float* srcDst) {
  std::reverse(srcDst, srcDst + len);
}
void Reverse_Double_InPlace(std::uint32_t len, double* srcDst) {
  std::reverse(srcDst, srcDst + len);
}
void Reverse_Float(std::uint32_t len, const float* src, float* dst) {
  // The ranges must not overlap. With one array for both, 1, 2, 3, 4 would end as 4, 3, 3, 4; the
  // in-place variant swaps from both ends instead. The multirate filter uses this to turn its
  // history, kept oldest first, into a delay line with the newest first, and back.
  std::reverse_copy(src, src + len, dst);
}
void Reverse_Double(std::uint32_t len, const double* src, double* dst) {
  std::reverse_copy(src, src + len, dst);
}

bool Equal_Byte(std::uint32_t len, const std::uint8_t* a, const std::uint8_t* b) {
  // The length is tested first, so null pointers are fine for empty arrays, which count as equal.
  return len == 0 || std::memcmp(a, b, len) == 0;
}

int ReturnZero() {
  return 0;
}
bool ReturnTrue() {
  return true;
}

}  // namespace IPP
