#pragma once

#include <array>

#include "DSP/Toolkit/IIRTaps.h"

namespace DSP::Meter::Level {

/// The filters that make measured levels follow the ear.
struct WeightingFilters {
  static constexpr std::uint32_t kFittedOrder = 12;
  using FittedTaps = std::array<double, 2 * kFittedOrder + 2>;

  // K-weighting (ITU-R BS.1770), in series.
  IIRTaps kShelf;
  IIRTaps kHighPass;

  FittedTaps a;  ///< A-weighting (IEC 61672): 0 dB at 1 kHz.
  FittedTaps m;  ///< M-weighting (the curve of ITU-R BS.468): 0 dB at 2 kHz.
};

/// The first call for a sample rate takes tens of milliseconds; the filters are kept for the whole process.
/// Any thread but the processing one.
const WeightingFilters& GetWeightingFilters(float sampleRate);

}  // namespace DSP::Meter::Level
