#include "DSP/Toolkit/IPPRandom.h"

#include <cstddef>

namespace IPP {

void RandUniformInit_Float(RandUniformState_Float** state, std::uint32_t seed, float low, float high) {
  *state = new RandUniformState_Float{low, high, seed, (high - low) / 32767.0f};
}

void RandUniform_Float(RandUniformState_Float* state, std::uint32_t len, float* dst) {
  std::uint32_t seed = state->seed;
  for (std::size_t i = 0; i < len; ++i) {
    seed = seed * 214013u + 2531011u;
    dst[i] = static_cast<float>((seed >> 16) & 0x7FFFu) * state->step + state->low;
  }
  state->seed = seed;
}

void RandUniformFree_Float(RandUniformState_Float* state) {
  delete state;
}

}  // namespace IPP
