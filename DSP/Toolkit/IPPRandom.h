#pragma once

#include <cstdint>

namespace IPP {

/// A sequence of random floats, evenly spread over a range. The same seed gives the same sequence, however it
/// is cut into calls. One thread at a time.
struct RandUniformState_Float {
  float low;
  float high;
  std::uint32_t seed;
  /// What tells two neighbouring values apart: there are 32768 of them.
  float step;
};

/// Makes a state that the caller releases with `RandUniformFree_Float`. A `low` above `high` is allowed.
void RandUniformInit_Float(RandUniformState_Float** state, std::uint32_t seed, float low, float high);

/// Writes the next `len` values of the sequence.
void RandUniform_Float(RandUniformState_Float* state, std::uint32_t len, float* dst);

/// Null is ignored.
void RandUniformFree_Float(RandUniformState_Float* state);

}  // namespace IPP
