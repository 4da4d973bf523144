#pragma once

#include <cstdint>

#include "qBBase/Util/checked_value.h"

/// Digital filters from analog prototypes, and fourth-order band filters as two second-order sections to be
/// run in series. `IIRTaps.h` tells the layout of the records; two sections are 12 doubles. Frequencies are
/// in Hz, below half the sample rate, gains in dB. Pure functions on the caller's memory.
namespace DSP {

/// Writes the digital record of `order` and returns what it was divided by to make a0 = 1. The response at
/// `prewarpHz` is exactly that of the prototype at `analogFrequency` (in radians per second), or at
/// `prewarpHz` itself without one. Without `prewarpHz` it is exact at 0 Hz.
double BilinearTransform(double* out, const double* analog, std::uint32_t order,
                         const checked_value<double>& prewarpHz, const checked_value<double>& analogFrequency,
                         double sampleRate);

// A boost or cut around a centre, flat on top, and a band-pass that peaks at 0 dB. `bandwidth`, above 0, is
// the distance of the edges relative to the centre. The higher `q`, the steeper the edges: from 0.7 or so on
// they overshoot. Values below 0.5001 count as 0.5001.

void SetAnalogBandShelf(double* out, double frequency, double gainDb, double q, double bandwidth);
void SetBandShelfTaps(double* out, double sampleRate, double frequency, double gainDb, double q,
                      double bandwidth);
void SetBandpass4Taps(double* out, double sampleRate, double frequency, double q, double bandwidth);

}  // namespace DSP
