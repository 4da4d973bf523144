#pragma once

#include <cstdint>

namespace DSP {

/// -400 dB for everything below 1e-20, negative values included.
float LinearToDecibels(float x);
float DecibelsToLinear(float decibels);

/// The c of a smoother y += c (x - y) whose time constant is `time`, in seconds if `rate` is in Hz. A time of
/// 0 gives 1.
float OnePoleCoefficient(float time, float rate);

/// Where the largest value from `first` to `last` (inclusive) stands first; `first` for an empty range.
std::uint32_t FindMaxIndex(const float* data, int first, int last);

}  // namespace DSP
