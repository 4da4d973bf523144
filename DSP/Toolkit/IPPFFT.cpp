#include "DSP/Toolkit/IPPFFT.h"

#include <cmath>
#include <cstddef>
#include <numbers>
#include <type_traits>
#include <vector>

namespace IPP {
namespace {

template <typename T>
struct Complex {
  T re;
  T im;
};

template <typename T>
Complex<T> operator+(Complex<T> a, Complex<T> b) {
  return {a.re + b.re, a.im + b.im};
}
template <typename T>
Complex<T> operator-(Complex<T> a, Complex<T> b) {
  return {a.re - b.re, a.im - b.im};
}
template <typename T>
Complex<T> operator*(Complex<T> a, Complex<T> b) {
  return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
template <typename T>
Complex<T> timesI(Complex<T> a) {
  return {-a.im, a.re};
}
template <typename T>
Complex<T> conjugate(Complex<T> a) {
  return {a.re, -a.im};
}

// e^(-2 pi i k / n), each computed anew in double precision so that long transforms stay exact.
template <typename T>
Complex<T> rootOfUnity(std::size_t k, std::size_t n) {
  const double angle = -2.0 * std::numbers::pi * static_cast<double>(k) / static_cast<double>(n);
  return {static_cast<T>(std::cos(angle)), static_cast<T>(std::sin(angle))};
}

// Two ways to hold complex numbers. An inverse transform is a forward one with real and imaginary parts
// exchanged on both ends, and scaled: its arrays are handed over exchanged, and its destination with a scale.
template <typename T, bool kScaled = false>
struct Split {
  T* re;
  T* im;
  T scale = 1;

  Complex<std::remove_const_t<T>> load(std::size_t i) const { return {re[i], im[i]}; }
  void store(std::size_t i, Complex<T> value) const {
    re[i] = kScaled ? value.re * scale : value.re;
    im[i] = kScaled ? value.im * scale : value.im;
  }
};

template <typename T, bool kExchanged = false>
struct Pairs {
  T* data;
  T scale = 1;

  Complex<std::remove_const_t<T>> load(std::size_t i) const {
    const auto first = data[2 * i], second = data[2 * i + 1];
    if constexpr (kExchanged) {
      return {second, first};
    } else {
      return {first, second};
    }
  }
  void store(std::size_t i, Complex<T> value) const {
    data[2 * i] = kExchanged ? value.im * scale : value.re;
    data[2 * i + 1] = kExchanged ? value.re * scale : value.im;
  }
};

/// A complex transform that sorts itself: each pass takes four parts of the signal together and writes them
/// to the other of two scratch arrays, in the order that the next pass wants. All loops run along the arrays.
template <typename T>
class ComplexTransform {
 public:
  explicit ComplexTransform(std::uint32_t order)
      : m_order(order), m_size(std::size_t{1} << order), m_scratch(4 * m_size) {
    for (std::size_t length = m_size; length > 4; length /= 4) {
      const std::size_t quarter = length / 4;
      const std::size_t start = m_twiddles.size();
      m_twiddles.resize(start + 6 * quarter);
      for (std::size_t p = 0; p < quarter; ++p) {
        for (std::size_t power = 1; power <= 3; ++power) {
          const Complex<T> twiddle = rootOfUnity<T>(power * p, length);
          m_twiddles[start + (2 * power - 2) * quarter + p] = twiddle.re;
          m_twiddles[start + (2 * power - 1) * quarter + p] = twiddle.im;
        }
      }
    }
  }

  std::size_t size() const { return m_size; }

  Split<T> scratch(int which) {
    T* start = m_scratch.data() + 2 * m_size * which;
    return {start, start + m_size};
  }

  template <typename Source, typename Target>
  void run(Source src, Target dst) {
    if (m_order <= 2) {
      lastPass(src, dst);
    } else {
      lastPass(scratch(runAllButLast(src)), dst);
    }
  }

  /// Leaves the result in the scratch memory. The source may be `scratch(1)`.
  template <typename Source>
  Split<T> runInScratch(Source src) {
    const int last = m_order <= 2 ? 1 : runAllButLast(src);
    const Split<T> dst = scratch(1 - last);
    if (m_order <= 2) {
      lastPass(src, dst);
    } else {
      lastPass(scratch(last), dst);
    }
    return dst;
  }

 private:
  struct Twiddles {
    const T* values;
    std::size_t quarter;

    Complex<T> load(std::size_t power, std::size_t p) const {
      return {values[(2 * power - 2) * quarter + p], values[(2 * power - 1) * quarter + p]};
    }
  };

  template <typename Source>
  int runAllButLast(Source src) {
    int current = 0;
    const T* twiddles = m_twiddles.data();
    std::size_t quarter = m_size / 4;
    firstPass(src, scratch(0), {twiddles, quarter});
    for (std::size_t stride = 4; quarter > 4; stride *= 4) {
      twiddles += 6 * quarter;
      quarter /= 4;
      middlePass(scratch(current), scratch(1 - current), {twiddles, quarter}, stride);
      current = 1 - current;
    }
    return current;
  }

  template <typename Source>
  static void firstPass(Source src, Split<T> dst, Twiddles twiddles) {
    const std::size_t quarter = twiddles.quarter;
#pragma GCC ivdep
    for (std::size_t p = 0; p < quarter; ++p) {
      const Complex<T> a = src.load(p), b = src.load(p + quarter), c = src.load(p + 2 * quarter),
                       d = src.load(p + 3 * quarter);
      const Complex<T> ac = a + c, bd = b + d, difference = a - c, turned = timesI(b - d);
      dst.store(4 * p, ac + bd);
      dst.store(4 * p + 1, (difference - turned) * twiddles.load(1, p));
      dst.store(4 * p + 2, (ac - bd) * twiddles.load(2, p));
      dst.store(4 * p + 3, (difference + turned) * twiddles.load(3, p));
    }
  }

  static void middlePass(Split<T> src, Split<T> dst, Twiddles twiddles, std::size_t stride) {
    const std::size_t quarter = twiddles.quarter;
    for (std::size_t p = 0; p < quarter; ++p) {
      const Complex<T> w1 = twiddles.load(1, p), w2 = twiddles.load(2, p), w3 = twiddles.load(3, p);
      const std::size_t from = stride * p, to = 4 * stride * p;
#pragma GCC ivdep
      for (std::size_t q = 0; q < stride; ++q) {
        const Complex<T> a = src.load(from + q), b = src.load(from + q + stride * quarter),
                         c = src.load(from + q + 2 * stride * quarter),
                         d = src.load(from + q + 3 * stride * quarter);
        const Complex<T> ac = a + c, bd = b + d, difference = a - c, turned = timesI(b - d);
        dst.store(to + q, ac + bd);
        dst.store(to + q + stride, (difference - turned) * w1);
        dst.store(to + q + 2 * stride, (ac - bd) * w2);
        dst.store(to + q + 3 * stride, (difference + turned) * w3);
      }
    }
  }

  // Two or four parts are left, as the order is odd or even, and need no twiddles.
  template <typename Source, typename Target>
  void lastPass(Source src, Target dst) const {
    if (m_order == 0) {
      dst.store(0, src.load(0));
    } else if (m_order % 2 == 1) {
      const std::size_t half = m_size / 2;
#pragma GCC ivdep
      for (std::size_t q = 0; q < half; ++q) {
        const Complex<T> a = src.load(q), b = src.load(q + half);
        dst.store(q, a + b);
        dst.store(q + half, a - b);
      }
    } else {
      const std::size_t quarter = m_size / 4;
#pragma GCC ivdep
      for (std::size_t q = 0; q < quarter; ++q) {
        const Complex<T> a = src.load(q), b = src.load(q + quarter), c = src.load(q + 2 * quarter),
                         d = src.load(q + 3 * quarter);
        const Complex<T> ac = a + c, bd = b + d, difference = a - c, turned = timesI(b - d);
        dst.store(q, ac + bd);
        dst.store(q + quarter, difference - turned);
        dst.store(q + 2 * quarter, ac - bd);
        dst.store(q + 3 * quarter, difference + turned);
      }
    }
  }

  std::uint32_t m_order;
  std::size_t m_size;
  std::vector<T> m_scratch;
  std::vector<T> m_twiddles;
};

/// Transforms N real samples as N/2 complex ones, the even samples being the real parts, and parts the
/// spectra of the even and the odd samples afterwards.
template <typename T>
class RealTransform {
 public:
  explicit RealTransform(std::uint32_t order) : m_order(order), m_half(order - 1) {
    const std::size_t half = m_half.size();
    m_twiddles.resize(half / 2 + 1);
    for (std::size_t k = 0; k < m_twiddles.size(); ++k) m_twiddles[k] = rootOfUnity<T>(k, 2 * half);
  }

  void forward(const T* src, T* dst) {
    const std::size_t half = m_half.size();
    const Split<T> z = m_half.runInScratch(Pairs<const T>{src});
    const Pairs<T> bins{dst};
    const Complex<T> z0 = z.load(0);
    bins.store(0, {z0.re + z0.im, 0});
    bins.store(half, {z0.re - z0.im, 0});
    for (std::size_t k = 1; k <= half / 2; ++k) {
      const Complex<T> low = z.load(k), high = conjugate(z.load(half - k));
      const Complex<T> even = low + high, odd = timesI(low - high) * m_twiddles[k];
      const Complex<T> a = even - odd, b = conjugate(even + odd);
      bins.store(half - k, {b.re * T(0.5), b.im * T(0.5)});
      bins.store(k, {a.re * T(0.5), a.im * T(0.5)});
    }
  }

  void inverse(const T* src, T* dst) {
    if (m_order == 2) {
      inverseOfFour(src, dst);
      return;
    }
    const std::size_t half = m_half.size();
    const T scale = T(1) / static_cast<T>(2 * half);
    const Pairs<const T> bins{src};
    const Split<T> z = m_half.scratch(1);
    const T first = bins.load(0).re, last = bins.load(half).re;
    z.store(0, {(first + last) * scale, (first - last) * scale});
    for (std::size_t k = 1; k <= half / 2; ++k) {
      const Complex<T> low = bins.load(k), high = conjugate(bins.load(half - k));
      const Complex<T> even = low + high, odd = timesI(low - high) * conjugate(m_twiddles[k]);
      const Complex<T> a = even + odd, b = conjugate(even - odd);
      z.store(half - k, {b.re * scale, b.im * scale});
      z.store(k, {a.re * scale, a.im * scale});
    }
    m_half.run(Split<T>{z.im, z.re}, Pairs<T, true>{dst});
  }

 private:
  // Four bins go through a Hartley transform, where the imaginary parts that should be 0 add to the real
  // ones.
  static void inverseOfFour(const T* src, T* dst) {
    const T h0 = src[0] + src[1], h1 = src[2] + src[3], h2 = src[4] + src[5], h3 = src[2] - src[3];
    dst[0] = (h0 + h1 + h2 + h3) * T(0.25);
    dst[1] = (h0 - h1 - h2 + h3) * T(0.25);
    dst[2] = (h0 - h1 + h2 - h3) * T(0.25);
    dst[3] = (h0 + h1 - h2 - h3) * T(0.25);
  }

  std::uint32_t m_order;
  ComplexTransform<T> m_half;
  std::vector<Complex<T>> m_twiddles;
};

template <typename State>
void init(State** state, std::uint32_t order) {
  if (state != nullptr && order != 0) *state = new State(order);
}

template <typename T, typename Element>
void forwardPairs(ComplexTransform<T>& transform, const Element* src, Element* dst) {
  transform.run(Pairs<const T>{&src->re}, Pairs<T>{&dst->re});
}

template <typename T, typename Element>
void inversePairs(ComplexTransform<T>& transform, const Element* src, Element* dst) {
  transform.run(Pairs<const T, true>{&src->re},
                Pairs<T, true>{&dst->re, T(1) / static_cast<T>(transform.size())});
}

template <typename T>
void forwardSplit(ComplexTransform<T>& transform, const T* srcRe, const T* srcIm, T* dstRe, T* dstIm) {
  transform.run(Split<const T>{srcRe, srcIm}, Split<T>{dstRe, dstIm});
}

template <typename T>
void inverseSplit(ComplexTransform<T>& transform, const T* srcRe, const T* srcIm, T* dstRe, T* dstIm) {
  transform.run(Split<const T>{srcIm, srcRe},
                Split<T, true>{dstIm, dstRe, T(1) / static_cast<T>(transform.size())});
}

}  // namespace

struct FFTState_Float : RealTransform<float> {
  using RealTransform::RealTransform;
};
struct FFTState_Double : RealTransform<double> {
  using RealTransform::RealTransform;
};
struct FFTState_Complex_Float_Interleaved : ComplexTransform<float> {
  using ComplexTransform::ComplexTransform;
};
struct FFTState_Complex_Float_Deinterleaved : ComplexTransform<float> {
  using ComplexTransform::ComplexTransform;
};
struct FFTState_Complex_Double_Interleaved : ComplexTransform<double> {
  using ComplexTransform::ComplexTransform;
};
struct FFTState_Complex_Double_Deinterleaved : ComplexTransform<double> {
  using ComplexTransform::ComplexTransform;
};

void FFTInit_Float(FFTState_Float** state, std::uint32_t order) {
  init(state, order);
}
void FFTGetBufSize_Float(const FFTState_Float*, std::uint32_t* size) {
  *size = 0;
}
void FFTFwd_RToCCS_Float(const float* src, float* dst, FFTState_Float* state, std::uint8_t*) {
  state->forward(src, dst);
}
void FFTInv_CCSToR_Float(const float* src, float* dst, FFTState_Float* state, std::uint8_t*) {
  state->inverse(src, dst);
}
void FFTFree_Float(FFTState_Float* state) {
  delete state;
}

void FFTInit_Double(FFTState_Double** state, std::uint32_t order) {
  init(state, order);
}
void FFTGetBufSize_Double(const FFTState_Double*, std::uint32_t* size) {
  *size = 0;
}
void FFTFwd_RToCCS_Double(const double* src, double* dst, FFTState_Double* state, std::uint8_t*) {
  state->forward(src, dst);
}
void FFTInv_CCSToR_Double(const double* src, double* dst, FFTState_Double* state, std::uint8_t*) {
  state->inverse(src, dst);
}
void FFTFree_Double(FFTState_Double* state) {
  delete state;
}

void FFTInit_Complex_Float_Interleaved(FFTState_Complex_Float_Interleaved** state, std::uint32_t order) {
  init(state, order);
}
void FFTGetBufSize_Complex_Float_Interleaved(const FFTState_Complex_Float_Interleaved*, std::uint32_t* size) {
  *size = 0;
}
void FFTFwd_CToC_Complex_Float_Interleaved(const Complex_Float* src, Complex_Float* dst,
                                           FFTState_Complex_Float_Interleaved* state, std::uint8_t*) {
  forwardPairs(*state, src, dst);
}
void FFTInv_CToC_Complex_Float_Interleaved(const Complex_Float* src, Complex_Float* dst,
                                           FFTState_Complex_Float_Interleaved* state, std::uint8_t*) {
  inversePairs(*state, src, dst);
}
void FFTFree_Complex_Float_Interleaved(FFTState_Complex_Float_Interleaved* state) {
  delete state;
}

void FFTInit_Complex_Float_Deinterleaved(FFTState_Complex_Float_Deinterleaved** state, std::uint32_t order) {
  init(state, order);
}
void FFTGetBufSize_Complex_Float_Deinterleaved(const FFTState_Complex_Float_Deinterleaved*,
                                               std::uint32_t* size) {
  *size = 0;
}
void FFTFwd_CToC_Complex_Float_Deinterleaved(const float* srcRe, const float* srcIm, float* dstRe,
                                             float* dstIm, FFTState_Complex_Float_Deinterleaved* state) {
  forwardSplit(*state, srcRe, srcIm, dstRe, dstIm);
}
void FFTInv_CToC_Complex_Float_Deinterleaved(const float* srcRe, const float* srcIm, float* dstRe,
                                             float* dstIm, FFTState_Complex_Float_Deinterleaved* state) {
  inverseSplit(*state, srcRe, srcIm, dstRe, dstIm);
}
void FFTFree_Complex_Float_Deinterleaved(FFTState_Complex_Float_Deinterleaved* state) {
  delete state;
}

void FFTInit_Complex_Double_Interleaved(FFTState_Complex_Double_Interleaved** state, std::uint32_t order) {
  init(state, order);
}
void FFTGetBufSize_Complex_Double_Interleaved(const FFTState_Complex_Double_Interleaved*,
                                              std::uint32_t* size) {
  *size = 0;
}
void FFTFwd_CToC_Complex_Double_Interleaved(const Complex_Double* src, Complex_Double* dst,
                                            FFTState_Complex_Double_Interleaved* state, std::uint8_t*) {
  forwardPairs(*state, src, dst);
}
void FFTInv_CToC_Complex_Double_Interleaved(const Complex_Double* src, Complex_Double* dst,
                                            FFTState_Complex_Double_Interleaved* state, std::uint8_t*) {
  inversePairs(*state, src, dst);
}
void FFTFree_Complex_Double_Interleaved(FFTState_Complex_Double_Interleaved* state) {
  delete state;
}

void FFTInit_Complex_Double_Deinterleaved(FFTState_Complex_Double_Deinterleaved** state,
                                          std::uint32_t order) {
  init(state, order);
}
void FFTGetBufSize_Complex_Double_Deinterleaved(const FFTState_Complex_Double_Deinterleaved*,
                                                std::uint32_t* size) {
  *size = 0;
}
void FFTFwd_CToC_Complex_Double_Deinterleaved(const double* srcRe, const double* srcIm, double* dstRe,
                                              double* dstIm, FFTState_Complex_Double_Deinterleaved* state) {
  forwardSplit(*state, srcRe, srcIm, dstRe, dstIm);
}
void FFTInv_CToC_Complex_Double_Deinterleaved(const double* srcRe, const double* srcIm, double* dstRe,
                                              double* dstIm, FFTState_Complex_Double_Deinterleaved* state) {
  inverseSplit(*state, srcRe, srcIm, dstRe, dstIm);
}
void FFTFree_Complex_Double_Deinterleaved(FFTState_Complex_Double_Deinterleaved* state) {
  delete state;
}

template <typename State, typename Element>
FFTImpl<State, Element>::FFTImpl(std::uint32_t order) : order(order) {
  init(&state, order);
}

template <typename State, typename Element>
FFTImpl<State, Element>::~FFTImpl() {
  delete state;
  Free_Byte(buffer);
}

template class FFTImpl<FFTState_Float, float>;
template class FFTImpl<FFTState_Complex_Float_Interleaved, Complex_Float>;

}  // namespace IPP
