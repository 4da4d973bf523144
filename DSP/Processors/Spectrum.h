#pragma once

#include <cstdint>
#include <vector>

#include "DSP/Toolkit/IPPMemory.h"

namespace DSP {

/// One or more spectra of real signals, each of the bins 0 to N/2.
using Spectrum = std::vector<IPP::Complex_Float, IPP::Allocator<IPP::Complex_Float>>;

constexpr std::uint32_t BinCount(std::uint32_t fftSize) {
  return fftSize / 2 + 1;
}

/// The bins as the transforms take them: real and imaginary parts in turns.
inline float* AsFloats(IPP::Complex_Float* bins) {
  return reinterpret_cast<float*>(bins);
}
inline const float* AsFloats(const IPP::Complex_Float* bins) {
  return reinterpret_cast<const float*>(bins);
}

}  // namespace DSP
