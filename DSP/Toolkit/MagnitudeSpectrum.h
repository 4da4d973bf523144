#pragma once

#include <cstdint>
#include <vector>

#include "DSP/Toolkit/RealFFT.h"

namespace DSP {

/// Magnitudes of the spectrum of a block of samples under a Hann window of mean 1. `Compute` doesn't
/// allocate. One thread at a time.
class MagnitudeSpectrum {
 public:
  /// Sets the length of the blocks, a power of two of at least 2. Call it before anything else.
  void Setup(std::uint32_t length);

  /// Turns `length` samples into the magnitudes of the bins 0 to length / 2. They are not scaled: a constant
  /// 1 has the magnitude `length` in bin 0.
  void Compute(const float* src, float* dst);

 private:
  std::uint32_t m_length = 0;
  std::uint32_t m_binCount = 0;
  std::vector<float> m_window;
  std::vector<float> m_windowed;
  std::vector<IPP::Complex_Float> m_spectrum;
  RealFFT m_fft;
};

}  // namespace DSP
