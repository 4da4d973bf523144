#pragma once

#include <cstdint>

namespace IPP {

/// A filter that changes the sampling rate by upFactor / downFactor: as if upFactor - 1 zeros were put after
/// each sample, the taps applied at that higher rate, and every downFactor-th result taken. Successive blocks
/// of any lengths make one stream. One thread at a time.
struct MRFState_Float;

/// Makes a state that starts in silence; `dlyLine` is not read. The first result stands at `downPhase` -
/// `upPhase` on the higher rate, where 0 <= upPhase < upFactor and 0 <= downPhase < downFactor. The factors
/// are at least 1.
void MRFInit_Float(MRFState_Float** state, std::uint32_t upFactor, std::uint32_t downFactor,
                   const float* taps, std::uint32_t tapsLen, const float* dlyLine, std::uint32_t upPhase,
                   std::uint32_t downPhase);

/// Starts anew in silence. An existing state keeps its own taps, whatever it is given; a null one is made.
void MRFReset_Float(MRFState_Float** state, std::uint32_t upFactor, std::uint32_t downFactor,
                    const float* taps, std::uint32_t tapsLen, std::uint32_t upPhase, std::uint32_t downPhase);

/// Turns numIters * downFactor samples into numIters * upFactor. Source and destination may be the same
/// array; only then it allocates, once for each new greatest length.
void MRF_Float(const float* src, float* dst, std::uint32_t numIters, MRFState_Float* state);

/// The latest samples, the newest first: as many as there are taps for each phase, tapsLen / upFactor rounded
/// up.
void MRFGetDlyLine_Float(const MRFState_Float* state, float* dst);
void MRFSetDlyLine_Float(MRFState_Float* state, const float* src);

/// The size in bytes of a work buffer that holders allocate beside a state.
std::uint32_t MRFGetBufSize_Float(std::uint32_t tapsLen, std::uint32_t upFactor, std::uint32_t downFactor);

/// Null is ignored.
void MRFFree_Float(MRFState_Float* state);

}  // namespace IPP
