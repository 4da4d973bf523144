#include "DSP/Toolkit/Fir.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "DSP/Toolkit/IPPArithmetic.h"
#include "DSP/Toolkit/ScratchMemory.h"
#include "DSP/Toolkit/Windows.h"

namespace {

using std::uint32_t;

uint32_t orderOf(uint32_t size) {
  return uint32_t(std::countr_zero(size));
}

/// Creates what `other` has and drops what it hasn't.
template <typename Map, typename Prepare>
void matchSizes(Map& own, const Map& other, Prepare prepare) {
  for (const auto& entry : other) prepare(entry.first);
  std::erase_if(own, [&](const auto& entry) { return !other.contains(entry.first); });
}

/// The Kaiser window is symmetric about its middle, and so become the taps: the even part of the response
/// `time`, whose negative times stand at its end.
void centreSymmetrically(const float* time, uint32_t size, float* taps, uint32_t numTaps) {
  const uint32_t half = numTaps / 2;
  taps[half] = time[0];
  for (uint32_t m = 1; m <= half; ++m) taps[half + m] = taps[half - m] = 0.5f * (time[size - m] + time[m]);
}

void centreCircularly(const float* time, uint32_t size, float* taps, uint32_t numTaps) {
  const uint32_t half = numTaps / 2;
  IPP::Copy_Float(half, time + size - half, taps);
  IPP::Copy_Float(half, time, taps + half);
}

}  // namespace

Fir::Fir(DSP::ProcessingMemoryPool* memoryPool, DSP::ProcessingFFTPool* fftPool)
    : m_memoryPool(memoryPool), m_fftPool(fftPool) {}

Fir::Fir(uint32_t realSize, uint32_t complexSize, DSP::ProcessingMemoryPool* memoryPool,
         DSP::ProcessingFFTPool* fftPool)
    : Fir(memoryPool, fftPool) {
  PrepareDesignFFTs(realSize);
  PrepareComplexFFT(complexSize);
}

Fir::Fir(const std::vector<uint32_t>& realSizes, const std::vector<uint32_t>& complexSizes,
         DSP::ProcessingMemoryPool* memoryPool, DSP::ProcessingFFTPool* fftPool)
    : Fir(memoryPool, fftPool) {
  PrepareDesignFFTs(realSizes);
  PrepareComplexFFTs(complexSizes);
}

Fir& Fir::operator=(const Fir& other) {
  if (this == &other) return *this;
  m_realBuffer.reserve(other.m_realBuffer.size());
  matchSizes(m_realFFTs, other.m_realFFTs, [this](uint32_t size) { PrepareRealFFT(size); });
  matchSizes(m_complexFFTs, other.m_complexFFTs, [this](uint32_t size) { PrepareComplexFFT(size); });
  return *this;
}

void Fir::PrepareDesignFFTs(uint32_t size) {
  PrepareRealFFT(size);
  PrepareRealFFT(2 * size);
}

void Fir::PrepareDesignFFTs(const std::vector<uint32_t>& sizes) {
  for (uint32_t size : sizes) PrepareDesignFFTs(size);
}

void Fir::PrepareComplexFFTs(const std::vector<uint32_t>& sizes) {
  for (uint32_t size : sizes) PrepareComplexFFT(size);
}

void Fir::PrepareRealFFT(uint32_t size) {
  if (!std::has_single_bit(size)) return;
  m_maxRealSize = std::max(m_maxRealSize, size);
  if (m_fftPool) m_fftPool->PrepareFFT(orderOf(size));
  ReserveHostMemory();
  if (m_fftPool || m_realFFTs.contains(size)) return;

  IPP::FFTState_Float* state = nullptr;
  IPP::FFTInit_Float(&state, orderOf(size));
  RealFFTPtr owner(state, IPP::FFTFree_Float);
  uint32_t bufferSize = 0;
  if (state) IPP::FFTGetBufSize_Float(state, &bufferSize);
  m_realBuffer.reserve(bufferSize);
  m_realFFTs.emplace(size, std::move(owner));
}

void Fir::PrepareComplexFFT(uint32_t size) {
  if (!std::has_single_bit(size) || m_complexFFTs.contains(size)) return;
  m_maxComplexSize = std::max(m_maxComplexSize, size);
  ReserveHostMemory();
  IPP::FFTState_Complex_Double_Deinterleaved* state = nullptr;
  IPP::FFTInit_Complex_Double_Deinterleaved(&state, orderOf(size));
  m_complexFFTs.emplace(size, ComplexFFTPtr(state, IPP::FFTFree_Complex_Double_Deinterleaved));
}

void Fir::ReserveHostMemory() {
  if (m_memoryPool) m_memoryPool->ReserveMemory(40 * m_maxComplexSize + 32 * m_maxRealSize + 24);
}

void Fir::PrepareKaiserWindow(uint32_t length, float beta) {
  const auto [entry, isNew] = m_windows.try_emplace({length, beta});
  if (!isNew) return;
  entry->second.assign(length, 1.0f);
  DSP::ApplyKaiserWindow(entry->second.data(), int(length), 2, beta);
}

void Fir::PrepareKaiserWindowForSize(uint32_t size, float beta) {
  PrepareKaiserWindow(size - 1, beta);
}

void Fir::ApplyKaiserWindow(float* data, uint32_t length, float beta) {
  const auto found = m_windows.find({length, beta});
  if (found == m_windows.end()) {
    DSP::ApplyKaiserWindow(data, int(length), 2, beta);
  } else {
    IPP::Mul_Float_InPlace(length, found->second.data(), data);
  }
}

IPP::FFTState_Float* Fir::GetRealFFT(uint32_t size) {
  if (!std::has_single_bit(size)) return nullptr;
  if (m_fftPool) return m_fftPool->GetFFT(orderOf(size));
  const auto found = m_realFFTs.find(size);
  return found == m_realFFTs.end() ? nullptr : found->second.get();
}

std::uint8_t* Fir::GetRealFFTBuffer(IPP::FFTState_Float* state) {
  if (m_fftPool) return static_cast<std::uint8_t*>(m_fftPool->GetFFTWorkBuffer());
  uint32_t size = 0;
  IPP::FFTGetBufSize_Float(state, &size);
  m_realBuffer.resize(size);
  return size == 0 ? nullptr : m_realBuffer.data();
}

IPP::FFTState_Complex_Double_Deinterleaved* Fir::GetComplexFFT(uint32_t size) {
  const auto found = m_complexFFTs.find(size);
  return found == m_complexFFTs.end() ? nullptr : found->second.get();
}

void Fir::DesignFromMagnitude(const float* magnitude, uint32_t size, float* taps, const float* phase,
                              uint32_t numTaps, float beta) {
  IPP::FFTState_Float* fft = GetRealFFT(size);
  if (!fft || numTaps > size) return;
  const ScratchMemory<float> time(m_memoryPool, size), spectrum(m_memoryPool, size + 2);
  for (uint32_t k = 0; k <= size / 2; ++k) {
    spectrum[2 * k] = phase ? magnitude[k] * std::cos(phase[k]) : magnitude[k];
    spectrum[2 * k + 1] = phase ? magnitude[k] * std::sin(phase[k]) : 0.0f;
  }
  IPP::FFTInv_CCSToR_Float(spectrum, time, fft, GetRealFFTBuffer(fft));

  const uint32_t length = numTaps == 0 ? size - 1 : numTaps;
  if (length % 2 == 1) {
    centreSymmetrically(time, size, taps, length);
  } else {
    centreCircularly(time, size, taps, length);
  }
  if (numTaps == 0) taps[size - 1] = 0;
  ApplyKaiserWindow(taps, length, beta);
}

/// By way of the real cepstrum. The magnitude is kept, its logarithm yields the phase.
void Fir::MakeMinimumPhase(double* taps, uint32_t length, uint32_t fftSize) {
  IPP::FFTState_Complex_Double_Deinterleaved* fft = GetComplexFFT(fftSize);
  if (!fft || length > fftSize) return;
  constexpr double kMagnitudeFloor = 1e-20;
  const ScratchMemory<double> timeRe(m_memoryPool, fftSize), timeIm(m_memoryPool, fftSize);
  const ScratchMemory<double> binsRe(m_memoryPool, fftSize), binsIm(m_memoryPool, fftSize);
  const ScratchMemory<double> magnitude(m_memoryPool, fftSize);

  IPP::Copy_Double(length, taps, timeRe);
  IPP::Zero_Double(fftSize - length, timeRe + length);
  IPP::Zero_Double(fftSize, timeIm);
  IPP::FFTFwd_CToC_Complex_Double_Deinterleaved(timeRe, timeIm, binsRe, binsIm, fft);
  for (uint32_t k = 0; k < fftSize; ++k) {
    magnitude[k] = std::max(std::sqrt(binsRe[k] * binsRe[k] + binsIm[k] * binsIm[k]), kMagnitudeFloor);
    binsRe[k] = std::log(magnitude[k]);
  }
  IPP::Zero_Double(fftSize, binsIm);
  IPP::FFTInv_CToC_Complex_Double_Deinterleaved(binsRe, binsIm, timeRe, timeIm, fft);

  // An odd cepstrum has an imaginary spectrum: the phase.
  for (uint32_t n = fftSize / 2; n < fftSize; ++n) timeRe[n] = -timeRe[n];
  IPP::FFTFwd_CToC_Complex_Double_Deinterleaved(timeRe, timeIm, binsRe, binsIm, fft);
  for (uint32_t k = 0; k < fftSize; ++k) {
    const double phase = binsIm[k];
    binsRe[k] = magnitude[k] * std::cos(phase);
    binsIm[k] = magnitude[k] * std::sin(phase);
  }
  IPP::FFTInv_CToC_Complex_Double_Deinterleaved(binsRe, binsIm, timeRe, timeIm, fft);
  IPP::Copy_Double(length, timeRe, taps);
}

void Fir::MakeMinimumPhase(float* taps, uint32_t length, uint32_t fftSize) {
  const ScratchMemory<double> precise(m_memoryPool, length);
  IPP::Convert_Float_Double(length, taps, precise);
  MakeMinimumPhase(precise, length, fftSize);
  IPP::Convert_Double_Float(length, precise, taps);
}

void Fir::DesignMinimumPhase(const float* magnitude, uint32_t size, float* taps, uint32_t fftSize,
                             float beta) {
  if (size == 0) return;
  DesignFromMagnitude(magnitude, size, taps, nullptr, 0, beta);
  MakeMinimumPhase(taps, size - 1, fftSize);
}
