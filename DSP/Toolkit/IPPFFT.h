#pragma once

#include <cstdint>

#include "DSP/Toolkit/IPPMemory.h"

/// Fourier transforms of N = 2^order values.
///
/// Forward: X[k] = sum of x[n] e^(-2 pi i k n / N), unscaled; the inverse divides by N, so that it gives back
/// what went forward. Spectra of real signals hold the bins 0 to N/2 only, as N + 2 numbers: Re X0, Im X0, Re
/// X1 ... The imaginary parts of the first and the last bin are 0, and the inverse expects them to be.
///
/// A state is made once for an order and then serves any number of transforms, none of which allocates. It
/// holds their scratch memory: one thread at a time. Source and destination may be the same array.
///
/// The six kinds of states have the same operations: `FFTInit` makes a state, but nothing for order 0 or
/// without a place to put it; `FFTFree` ignores null; the transforms need no outside buffer, so the size of
/// it is 0 and null will do for it.
namespace IPP {

struct FFTState_Float;
void FFTInit_Float(FFTState_Float** state, std::uint32_t order);
void FFTGetBufSize_Float(const FFTState_Float* state, std::uint32_t* size);
void FFTFwd_RToCCS_Float(const float* src, float* dst, FFTState_Float* state, std::uint8_t* buffer);
void FFTInv_CCSToR_Float(const float* src, float* dst, FFTState_Float* state, std::uint8_t* buffer);
void FFTFree_Float(FFTState_Float* state);

struct FFTState_Double;
void FFTInit_Double(FFTState_Double** state, std::uint32_t order);
void FFTGetBufSize_Double(const FFTState_Double* state, std::uint32_t* size);
void FFTFwd_RToCCS_Double(const double* src, double* dst, FFTState_Double* state, std::uint8_t* buffer);
void FFTInv_CCSToR_Double(const double* src, double* dst, FFTState_Double* state, std::uint8_t* buffer);
void FFTFree_Double(FFTState_Double* state);

struct FFTState_Complex_Float_Interleaved;
void FFTInit_Complex_Float_Interleaved(FFTState_Complex_Float_Interleaved** state, std::uint32_t order);
void FFTGetBufSize_Complex_Float_Interleaved(const FFTState_Complex_Float_Interleaved* state,
                                             std::uint32_t* size);
void FFTFwd_CToC_Complex_Float_Interleaved(const Complex_Float* src, Complex_Float* dst,
                                           FFTState_Complex_Float_Interleaved* state, std::uint8_t* buffer);
void FFTInv_CToC_Complex_Float_Interleaved(const Complex_Float* src, Complex_Float* dst,
                                           FFTState_Complex_Float_Interleaved* state, std::uint8_t* buffer);
void FFTFree_Complex_Float_Interleaved(FFTState_Complex_Float_Interleaved* state);

struct FFTState_Complex_Float_Deinterleaved;
void FFTInit_Complex_Float_Deinterleaved(FFTState_Complex_Float_Deinterleaved** state, std::uint32_t order);
void FFTGetBufSize_Complex_Float_Deinterleaved(const FFTState_Complex_Float_Deinterleaved* state,
                                               std::uint32_t* size);
void FFTFwd_CToC_Complex_Float_Deinterleaved(const float* srcRe, const float* srcIm, float* dstRe,
                                             float* dstIm, FFTState_Complex_Float_Deinterleaved* state);
void FFTInv_CToC_Complex_Float_Deinterleaved(const float* srcRe, const float* srcIm, float* dstRe,
                                             float* dstIm, FFTState_Complex_Float_Deinterleaved* state);
void FFTFree_Complex_Float_Deinterleaved(FFTState_Complex_Float_Deinterleaved* state);

struct FFTState_Complex_Double_Interleaved;
void FFTInit_Complex_Double_Interleaved(FFTState_Complex_Double_Interleaved** state, std::uint32_t order);
void FFTGetBufSize_Complex_Double_Interleaved(const FFTState_Complex_Double_Interleaved* state,
                                              std::uint32_t* size);
void FFTFwd_CToC_Complex_Double_Interleaved(const Complex_Double* src, Complex_Double* dst,
                                            FFTState_Complex_Double_Interleaved* state, std::uint8_t* buffer);
void FFTInv_CToC_Complex_Double_Interleaved(const Complex_Double* src, Complex_Double* dst,
                                            FFTState_Complex_Double_Interleaved* state, std::uint8_t* buffer);
void FFTFree_Complex_Double_Interleaved(FFTState_Complex_Double_Interleaved* state);

struct FFTState_Complex_Double_Deinterleaved;
void FFTInit_Complex_Double_Deinterleaved(FFTState_Complex_Double_Deinterleaved** state, std::uint32_t order);
void FFTGetBufSize_Complex_Double_Deinterleaved(const FFTState_Complex_Double_Deinterleaved* state,
                                                std::uint32_t* size);
void FFTFwd_CToC_Complex_Double_Deinterleaved(const double* srcRe, const double* srcIm, double* dstRe,
                                              double* dstIm, FFTState_Complex_Double_Deinterleaved* state);
void FFTInv_CToC_Complex_Double_Deinterleaved(const double* srcRe, const double* srcIm, double* dstRe,
                                              double* dstIm, FFTState_Complex_Double_Deinterleaved* state);
void FFTFree_Complex_Double_Deinterleaved(FFTState_Complex_Double_Deinterleaved* state);

/// Owns a state and the work buffer that goes with it. Pass both to the transforms of the state's kind.
template <typename State, typename Element>
class FFTImpl {
 public:
  /// Order 0 has no state.
  explicit FFTImpl(std::uint32_t order);
  virtual ~FFTImpl();
  FFTImpl(const FFTImpl&) = delete;
  FFTImpl& operator=(const FFTImpl&) = delete;

  std::uint32_t order;
  State* state = nullptr;
  std::uint8_t* buffer = nullptr;
};

extern template class FFTImpl<FFTState_Float, float>;
extern template class FFTImpl<FFTState_Complex_Float_Interleaved, Complex_Float>;

}  // namespace IPP

namespace DSP {

template <typename Element>
class FFTImpl;

/// The real transform as the block processors hold it.
template <>
class FFTImpl<float> : public IPP::FFTImpl<IPP::FFTState_Float, float> {
 public:
  using IPP::FFTImpl<IPP::FFTState_Float, float>::FFTImpl;
};

}  // namespace DSP
