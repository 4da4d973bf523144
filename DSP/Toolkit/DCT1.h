#pragma once

#include <cstdint>

#include "DSP/Toolkit/IPPMemory.h"
#include "DSP/Toolkit/RealFFT.h"

namespace DSP {

/// The discrete cosine transform of type I of M + 1 values f, where M is a power of two of at least 2:
/// F[k] = (f[0] + (-1)^k f[M]) / 2 + the sum of f[j] cos(pi j k / M) for 0 < j < M. Twice in a row it gives M
/// / 2 times the values. `Compute` doesn't allocate. One thread at a time.
class DCT1 {
 public:
  /// Sets the number of values, M + 1. Call it before anything else.
  void Setup(std::uint32_t pointCount);

  /// Source and destination may be the same array.
  void Compute(const float* src, float* dst);

 private:
  std::uint32_t m_size = 0;
  RealFFT m_fft;
  IPP::FloatVector m_spectrum;
  IPP::FloatVector m_sinTable;
  IPP::FloatVector m_cosTable;
};

}  // namespace DSP
