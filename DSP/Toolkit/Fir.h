#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "DSP/Toolkit/IPPFFT.h"
#include "DSP/Toolkit/IPPMemory.h"
#include "DSP/Toolkit/ProcessingPools.h"

/// Designs and measures finite impulse responses. It keeps the transforms that this takes, so that designs
/// can be repeated without making them anew: prepare each size first. An operation whose transform was not
/// prepared does nothing. Sizes are powers of two; no other size can be prepared.
///
/// Frequency responses are sampled on the bins 0 to N/2 of a transform of N points: bin k lies at k/N of the
/// sample rate. Each `Fir` serves one thread at a time. Designs allocate, so they belong to set-up, not to
/// processing.
///
/// A `Fir` may take its scratch memory and real transforms from a host's pools. These must not be the pools
/// of a processing thread that runs meanwhile.
class Fir {
 public:
  explicit Fir(DSP::ProcessingMemoryPool* memoryPool = nullptr, DSP::ProcessingFFTPool* fftPool = nullptr);
  /// Prepares designs of `realSize` taps, and conversions to minimum phase on `complexSize` points.
  Fir(std::uint32_t realSize, std::uint32_t complexSize, DSP::ProcessingMemoryPool* memoryPool = nullptr,
      DSP::ProcessingFFTPool* fftPool = nullptr);
  Fir(const std::vector<std::uint32_t>& realSizes, const std::vector<std::uint32_t>& complexSizes,
      DSP::ProcessingMemoryPool* memoryPool = nullptr, DSP::ProcessingFFTPool* fftPool = nullptr);
  Fir(const Fir&) = delete;
  /// Prepares the same sizes as `other` and drops all others. Pools and windows stay as they are.
  Fir& operator=(const Fir& other);

  /// The real transforms of this size and of twice it, which mixed-phase designs need.
  void PrepareDesignFFTs(std::uint32_t size);
  void PrepareDesignFFTs(const std::vector<std::uint32_t>& sizes);
  void PrepareComplexFFTs(const std::vector<std::uint32_t>& sizes);
  void PrepareRealFFT(std::uint32_t size);
  void PrepareComplexFFT(std::uint32_t size);
  /// Has the pool set aside what the largest design will ask of it.
  void ReserveHostMemory();

  void PrepareKaiserWindow(std::uint32_t length, float beta);
  /// The window of a design of `size` points with the default number of taps.
  void PrepareKaiserWindowForSize(std::uint32_t size, float beta);
  void ApplyKaiserWindow(float* data, std::uint32_t length, float beta);

  /// Null unless prepared.
  IPP::FFTState_Float* GetRealFFT(std::uint32_t size);
  std::uint8_t* GetRealFFTBuffer(IPP::FFTState_Float* state);
  IPP::FFTState_Complex_Double_Deinterleaved* GetComplexFFT(std::uint32_t size);

  /// Kaiser-windowed taps with the gains `magnitude` and, unless null, the phases `phase` (radians).
  /// `numTaps` 0 stands for N - 1 taps; `taps` then takes N values, the last of them 0. An odd number of taps
  /// gives a symmetric filter whatever the phases, only an even one keeps them.
  void DesignFromMagnitude(const float* magnitude, std::uint32_t size, float* taps, const float* phase,
                           std::uint32_t numTaps, float beta);

  /// Replaces taps by the first `length` of the minimum-phase filter with the same gains. The longer the
  /// transform the better; it must not be shorter than the taps.
  void MakeMinimumPhase(double* taps, std::uint32_t length, std::uint32_t fftSize);
  void MakeMinimumPhase(float* taps, std::uint32_t length, std::uint32_t fftSize);
  /// `DesignFromMagnitude` of N - 1 taps, made minimum-phase.
  void DesignMinimumPhase(const float* magnitude, std::uint32_t size, float* taps, std::uint32_t fftSize,
                          float beta);

 private:
  using RealFFTPtr = std::shared_ptr<IPP::FFTState_Float>;
  using ComplexFFTPtr = std::shared_ptr<IPP::FFTState_Complex_Double_Deinterleaved>;

  DSP::ProcessingMemoryPool* m_memoryPool;
  DSP::ProcessingFFTPool* m_fftPool;
  std::vector<std::uint8_t> m_realBuffer;
  std::map<std::uint32_t, RealFFTPtr> m_realFFTs;
  std::map<std::uint32_t, ComplexFFTPtr> m_complexFFTs;
  std::map<std::pair<std::uint32_t, float>, IPP::FloatVector> m_windows;
  std::uint32_t m_maxRealSize = 0;
  std::uint32_t m_maxComplexSize = 0;
};
