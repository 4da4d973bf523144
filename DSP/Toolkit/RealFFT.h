#pragma once

#include <cstdint>
#include <memory>

#include "DSP/Toolkit/IPPFFT.h"

namespace DSP {

/// A Fourier transform of real samples that can change its length. The transform itself is as long as the
/// next power of two, at least 2; `IPPFFT.h` tells the layout of the spectrum. One thread at a time.
class RealFFT {
 public:
  /// Empty: there is no transform until `SetSize`.
  RealFFT() = default;
  /// A size of 0 stays empty.
  explicit RealFFT(std::uint32_t size);
  /// Copies make a transform of their own for the other's size. One that has this size already is kept.
  RealFFT(const RealFFT& other);
  RealFFT& operator=(const RealFFT& other);

  /// Makes the transform anew, unless the size stays the same.
  void SetSize(std::uint32_t size);
  /// As it was asked for, not always a power of two.
  std::uint32_t GetSize() const { return m_size; }

  void Forward(const float* src, float* dst);
  void Inverse(const float* src, float* dst);

 private:
  std::uint32_t m_size = 0;
  std::unique_ptr<FFTImpl<float>> m_fft;
};

}  // namespace DSP
