#pragma once

#include <cstdint>

/// What the resamplers build their kernels and tables with. Pure functions on the caller's memory; nothing
/// allocates.
namespace DSP {

/// Writes sin(x) / x to `middle[-reach]` ... `middle[reach]`, where x grows by `angle` with every value.
/// `direct` evaluates each sine by itself instead of deriving it from its neighbours: slower, hardly better.
void FillSinc(float* middle, std::int32_t reach, double angle, bool direct = false);

/// Applies a Kaiser window and scales the kernel to this sum.
void WindowToSum(float* kernel, std::int32_t length, double beta, float sum);

/// The value between two entries of a table; 0 from the last entry on.
inline float ReadTable(const float* table, std::uint32_t size, double position) {
  const auto entry = static_cast<std::uint32_t>(position);
  if (entry + 1 >= size) return 0;
  return table[entry] + (table[entry + 1] - table[entry]) * static_cast<float>(position - entry);
}

}  // namespace DSP
