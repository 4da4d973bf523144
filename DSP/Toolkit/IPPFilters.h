#pragma once

#include <cstdint>

/// Filters that remember their past samples: blocks of any lengths, or single samples, make one stream.
///
/// Filtering never allocates. One thread at a time for each state. The `Init` functions make nothing if the
/// place for the state or the taps are null, or if there are no taps. Operations on taps and delay lines
/// ignore null states, and so does `Free`.
namespace IPP {

/// Recursive filters: one section of any order, or a cascade of sections of order 2. The taps of a section
/// are b0 to bN and then a0 to aN: y[n] = (b0 x[n] + ... + bN x[n-N] - a1 y[n-1] - ... - aN y[n-N]) / a0. Its
/// delay line is that of the transposed direct form II, N values.
struct IIRState_Double;
/// The delay line is copied; null starts at rest.
void IIRInit_Double(IIRState_Double** state, const double* taps, std::uint32_t order, const double* dlyLine);
void IIRInit_BiQuad_Double(IIRState_Double** state, const double* taps, std::uint32_t biquadCount,
                           const double* dlyLine);
/// Takes taps whose a0 are 1 already, as many as the state was made with, and keeps the delay line.
void IIRSetTaps_Double(IIRState_Double* state, const double* src);
void IIRGetDlyLine_Double(const IIRState_Double* state, double* dst);
/// Null puts the filter to rest.
void IIRSetDlyLine_Double(IIRState_Double* state, const double* src);
double IIROne_Double(IIRState_Double* state, double x);
void IIR_Double(std::uint32_t len, const double* src, double* dst, IIRState_Double* state);
void IIR_Double_InPlace(std::uint32_t len, double* srcDst, IIRState_Double* state);
void IIRFree_Double(IIRState_Double* state);

/// The same, computed in single precision throughout.
struct IIRState_Float;
void IIRInit_Float(IIRState_Float** state, const float* taps, std::uint32_t order, const float* dlyLine);
void IIRInit_BiQuad_Float(IIRState_Float** state, const float* taps, std::uint32_t biquadCount,
                          const float* dlyLine);
void IIRSetTaps_Float(IIRState_Float* state, const float* src);
void IIRGetDlyLine_Float(const IIRState_Float* state, float* dst);
void IIRSetDlyLine_Float(IIRState_Float* state, const float* src);
float IIROne_Float(IIRState_Float* state, float x);
void IIR_Float(std::uint32_t len, const float* src, float* dst, IIRState_Float* state);
void IIR_Float_InPlace(std::uint32_t len, float* srcDst, IIRState_Float* state);
void IIRFree_Float(IIRState_Float* state);

/// Non-recursive filters: y[n] = taps[0] x[n] + taps[1] x[n-1] + ... The delay line has one value for each
/// tap. It is a ring that new samples enter from behind, and is read and written as it lies in memory.
struct FIRState_Float;
void FIRInit_Float(FIRState_Float** state, const float* taps, std::uint32_t tapsLen, const float* dlyLine);
void FIRSetTaps_Float(FIRState_Float* state, const float* src);
void FIRGetDlyLine_Float(const FIRState_Float* state, float* dst);
/// Null puts the filter to rest.
void FIRSetDlyLine_Float(FIRState_Float* state, const float* src);
float FIROne_Float(FIRState_Float* state, float x);
void FIR_Float(std::uint32_t len, const float* src, float* dst, FIRState_Float* state);
void FIR_Float_InPlace(std::uint32_t len, float* srcDst, FIRState_Float* state);
void FIRFree_Float(FIRState_Float* state);

}  // namespace IPP
