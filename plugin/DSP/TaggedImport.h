#pragma once

#include <cstdint>
#include <span>

#include "DSP/Elements/DSPSetImpl.h"

namespace DSP::Tarvo {

/// Applies the settings of the earlier product generation, whose parameters stood at fixed places of one
/// block, to the elements of today. `payload` begins behind the block's header. False, with nothing changed,
/// when it is too short.
bool ApplyTaggedParameters(DSPSetBase& dspSet, std::span<const std::uint8_t> payload);

}  // namespace DSP::Tarvo
