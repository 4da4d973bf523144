#pragma once

#include <cstdint>

/// The modified discrete cosine transform, from frames of N samples to N/2 coefficients and back; N is a
/// power of two of at least 8. A frame alone comes back with its own mirror images. Frames that overlap by
/// half and are windowed on both ways, so that the squares of the two windows that meet add up to 1, come
/// back exactly.
///
/// Transforms work in place and don't allocate. One thread at a time for each state.
namespace IPP {

struct MDCTFwdState_Float;
void MDCTFwdInit_Float(MDCTFwdState_Float** state, std::int32_t frameLength);
/// The size in bytes of a work buffer that holders allocate beside a state.
void MDCTFwdGetBufSize_Float(const MDCTFwdState_Float* state, std::uint32_t* size);
/// Leaves the coefficients in the first half.
void MDCTFwd_Float(float* srcDst, MDCTFwdState_Float* state);
void MDCTFwdFree_Float(MDCTFwdState_Float* state);

struct MDCTInvState_Float;
void MDCTInvInit_Float(MDCTInvState_Float** state, std::int32_t frameLength);
void MDCTInvGetBufSize_Float(const MDCTInvState_Float* state, std::uint32_t* size);
/// Takes the coefficients from the first half.
void MDCTInv_Float(float* srcDst, MDCTInvState_Float* state);
void MDCTInvFree_Float(MDCTInvState_Float* state);

}  // namespace IPP
