#include "DSP/Toolkit/IPPMultirate.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <utility>
#include <vector>

#include "DSP/Toolkit/IPPArithmetic.h"

namespace IPP {

struct MRFState_Float {
  std::uint32_t upFactor;
  std::uint32_t downFactor;
  std::uint32_t tapsPerPhase;
  /// The taps that meet the samples at each of the `upFactor` phases, one phase after the other; each
  /// reversed, so that they run along the samples.
  std::vector<float> phaseTaps;
  /// The latest `tapsPerPhase` samples, the oldest first, and room for the first as many of the current
  /// block: so the results that reach back into the past find all their samples in one piece.
  std::vector<float> joint;
  /// Of the first result of each block: its phase, and the newest sample that it needs, counted from the
  /// start of the block. That may be -1.
  std::uint32_t phase;
  std::int64_t inputIndex;
  std::vector<float> scratch;
};

namespace {

void setPhase(MRFState_Float& state, std::uint32_t upFactor, std::uint32_t upPhase, std::uint32_t downPhase) {
  const std::int64_t offset = std::int64_t{downPhase} - upPhase;
  state.inputIndex = offset >= 0 ? offset / upFactor : -((-offset + upFactor - 1) / upFactor);
  state.phase = static_cast<std::uint32_t>(offset - state.inputIndex * upFactor);
}

// Four floats side by side.
using Quad = float __attribute__((vector_size(16)));

Quad loadQuad(const float* src) {
  Quad quad;
  std::memcpy(&quad, src, sizeof(quad));
  return quad;
}

/// What `tapCount` taps make of the samples from `src` on, for neighbouring places at once, four in each
/// quad. Every result is summed in the same order, here and in `filterOne`, so that the length of a block
/// never shows.
template <std::size_t kQuads>
void filterQuads(const float* src, const float* taps, std::size_t tapCount, float* dst,
                 std::size_t dstStride) {
  Quad sums[kQuads] = {};
  for (std::size_t j = 0; j < tapCount; ++j) {
    for (std::size_t quad = 0; quad < kQuads; ++quad) sums[quad] += taps[j] * loadQuad(src + j + 4 * quad);
  }
  for (std::size_t i = 0; i < 4 * kQuads; ++i) dst[i * dstStride] = sums[i / 4][i % 4];
}

float filterOne(const float* src, const float* taps, std::size_t tapCount) {
  float sum = 0.0f;
  for (std::size_t j = 0; j < tapCount; ++j) sum += taps[j] * src[j];
  return sum;
}

/// Computes `count` results of one phase, each `srcStride` samples after the last and written `dstStride`
/// apart.
void filterPhase(const float* src, std::size_t srcStride, const float* taps, std::uint32_t tapCount,
                 std::size_t count, float* dst, std::size_t dstStride) {
  if (srcStride != 1) {
    for (std::size_t i = 0; i < count; ++i) {
      dst[i * dstStride] = DotProduct_Float(tapCount, src + i * srcStride, taps);
    }
    return;
  }
  std::size_t i = 0;
  for (; i + 16 <= count; i += 16) filterQuads<4>(src + i, taps, tapCount, dst + i * dstStride, dstStride);
  for (; i + 4 <= count; i += 4) filterQuads<1>(src + i, taps, tapCount, dst + i * dstStride, dstStride);
  for (; i < count; ++i) dst[i * dstStride] = filterOne(src + i, taps, tapCount);
}

void filterBlock(const MRFState_Float& state, const float* src, float* dst, std::size_t numIters) {
  const std::int64_t history = state.tapsPerPhase;
  std::int64_t newest = state.inputIndex;
  std::uint64_t phase = state.phase;
  for (std::size_t first = 0; first < state.upFactor; ++first) {
    const float* taps = state.phaseTaps.data() + phase * state.tapsPerPhase;
    // The results whose oldest sample lies before the block come from the joint.
    const std::int64_t reachingBack = std::max<std::int64_t>(history - 1 - newest, 0);
    const std::size_t early =
        std::min<std::size_t>(numIters, (reachingBack + state.downFactor - 1) / state.downFactor);
    if (early > 0) {
      filterPhase(state.joint.data() + newest + 1, state.downFactor, taps, state.tapsPerPhase, early,
                  dst + first, state.upFactor);
    }
    if (early < numIters) {
      const std::int64_t oldest =
          newest + std::int64_t{state.downFactor} * static_cast<std::int64_t>(early) - history + 1;
      filterPhase(src + oldest, state.downFactor, taps, state.tapsPerPhase, numIters - early,
                  dst + first + early * state.upFactor, state.upFactor);
    }
    phase += state.downFactor;
    newest += static_cast<std::int64_t>(phase / state.upFactor);
    phase %= state.upFactor;
  }
}

}  // namespace

void MRFInit_Float(MRFState_Float** state, std::uint32_t upFactor, std::uint32_t downFactor,
                   const float* taps, std::uint32_t tapsLen, const float*, std::uint32_t upPhase,
                   std::uint32_t downPhase) {
  const std::uint32_t tapsPerPhase = tapsLen / upFactor + (tapsLen % upFactor != 0 ? 1 : 0);
  std::vector<float> phaseTaps(std::size_t{tapsPerPhase} * upFactor);
  for (std::size_t t = 0; t < tapsLen; ++t) {
    phaseTaps[t % upFactor * tapsPerPhase + tapsPerPhase - 1 - t / upFactor] = taps[t];
  }
  std::vector<float> joint(2 * std::size_t{tapsPerPhase});
  *state = new MRFState_Float{upFactor, downFactor, tapsPerPhase, std::move(phaseTaps), std::move(joint), 0,
                              0,        {}};
  setPhase(**state, upFactor, upPhase, downPhase);
}

void MRFReset_Float(MRFState_Float** state, std::uint32_t upFactor, std::uint32_t downFactor,
                    const float* taps, std::uint32_t tapsLen, std::uint32_t upPhase,
                    std::uint32_t downPhase) {
  if (state == nullptr) return;
  if (*state == nullptr) {
    MRFInit_Float(state, upFactor, downFactor, taps, tapsLen, nullptr, upPhase, downPhase);
    return;
  }
  std::fill((*state)->joint.begin(), (*state)->joint.end(), 0.0f);
  setPhase(**state, upFactor, upPhase, downPhase);
}

void MRF_Float(const float* src, float* dst, std::uint32_t numIters, MRFState_Float* state) {
  const std::size_t consumed = std::size_t{numIters} * state->downFactor;
  const std::size_t produced = std::size_t{numIters} * state->upFactor;
  const std::size_t history = state->tapsPerPhase;
  const std::size_t joined = std::min(consumed, history);
  const auto joint = state->joint.begin();
  std::copy_n(src, joined, joint + history);

  const bool inPlace = src == dst;
  if (inPlace && state->scratch.size() < produced) state->scratch.resize(produced);
  filterBlock(*state, src, inPlace ? state->scratch.data() : dst, numIters);

  if (consumed < history) {
    std::copy(joint + consumed, joint + consumed + history, joint);
  } else {
    std::copy_n(src + consumed - history, history, joint);
  }
  if (inPlace) std::copy_n(state->scratch.begin(), produced, dst);
}

void MRFGetDlyLine_Float(const MRFState_Float* state, float* dst) {
  Reverse_Float(state->tapsPerPhase, state->joint.data(), dst);
}

void MRFSetDlyLine_Float(MRFState_Float* state, const float* src) {
  Reverse_Float(state->tapsPerPhase, src, state->joint.data());
}

std::uint32_t MRFGetBufSize_Float(std::uint32_t, std::uint32_t, std::uint32_t) {
  return 1;
}

void MRFFree_Float(MRFState_Float* state) {
  delete state;
}

}  // namespace IPP
