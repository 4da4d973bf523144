#pragma once

#include <array>
#include <cstdint>

/// Coefficients of recursive filters, and the sections that can be written down in closed form. Everything
/// here is a pure function on the caller's memory: any thread may call it, nothing allocates.
///
/// A record of order N is 2N + 2 doubles: the numerator b0 ... bN, then the denominator a0 ... aN, of
/// H(z) = (b0 + b1 z^-1 + ...) / (a0 + a1 z^-1 + ...). A cascade is one record after another.
/// Frequencies are in Hz, gains in dB. Arguments outside their useful domain (a Q or slope of 0 or less) are
/// not caught: they give what the formulas give.
namespace DSP {

/// The record of a second-order section: b0, b1, b2, a0, a1, a2. Records of other orders are plain arrays.
using IIRTaps = std::array<double, 6>;

/// b0 = a0 = 1, all else 0. Order 0 writes nothing.
void SetPassThroughIIRTaps(double* taps, std::uint32_t order);

// Digital second-order sections, all with a0 = 1. Above half the sample rate the high-pass is silent and
// every other section passes its input through.

void SetLowpassBiquad(double* taps, double sampleRate, double frequency, double q);
void SetHighpassBiquad(double* taps, double sampleRate, double frequency, double q);
/// Peaks at 0 dB.
void SetBandpassBiquad(double* taps, double sampleRate, double frequency, double q);

// The gain of a shelf is that at `frequency`; the plateau reaches twice as many dB.

void SetLowShelfBiquad(double* taps, double sampleRate, double frequency, double gainDb, double slope);
void SetLowShelfBiquadQ(double* taps, double sampleRate, double frequency, double gainDb, double q);
void SetHighShelfBiquad(double* taps, double sampleRate, double frequency, double gainDb, double slope);
void SetHighShelfBiquadQ(double* taps, double sampleRate, double frequency, double gainDb, double q);

void SetPeakingBiquad(double* taps, double sampleRate, double frequency, double gainDb, double q);
/// Narrows the peak as it grows, see `GainScaledQ`.
void SetPeakingBiquadScaledQ(double* taps, double sampleRate, double frequency, double gainDb, double q);

// Digital first-order sections (b0, b1, a0, a1). With `prewarp` the -3 dB point lands exactly on `cutoff`;
// without it, it falls below as `cutoff` nears half the sample rate.

void SetFirstOrderLowpass(double* taps, bool prewarp, double sampleRate, double cutoff);
void SetFirstOrderHighpass(double* taps, bool prewarp, double sampleRate, double cutoff);

/// The two stages of the loudness meter's K-weighting (ITU-R BS.1770), to be run in series.
IIRTaps KWeightingShelf(double sampleRate);
IIRTaps KWeightingHighpass(double sampleRate);

// Analog prototypes: the same layout, but holding coefficients of s in ascending powers, p0 p1 p2 over q0 q1
// q2, with s = j 2 pi f.

void SetAnalogLowpass(double* record, double frequency, double q);
void SetAnalogHighpass(double* record, double frequency, double q);
void SetAnalogPeaking(double* record, double frequency, double gainDb, double q);
void SetAnalogLowShelf(double* record, double frequency, double gainDb, double slope);
void SetAnalogHighShelf(double* record, double frequency, double gainDb, double slope);
/// Usable down to -400 dB.
void SetAnalogLowShelfQ(double* record, double frequency, double gainDb, double q);
/// Usable down to -200 dB.
void SetAnalogHighShelfQ(double* record, double frequency, double gainDb, double q);
/// First order (p0, p1, q0, q1) at 1 rad/s: gain 1 at DC, `highGain` at high frequencies, and the power gain
/// `powerAtOne` at 1 rad/s.
void SetAnalogFirstOrderShelf(double* record, double powerAtOne, double highGain);

double QToBandwidthOctaves(double q);
/// The slope, limited to 0 ... 1, whose shelf has this Q.
double ShelfQToSlope(double q, double gainDb);
double ShelfSlopeToQ(double slope, double gainDb);
double GainScaledQ(double q, double gainDb);

// Response of a cascade of `numSets` digital records at `w` radians per sample. An empty cascade has gain 1
// and no delay.

float IIRTapsMagnitude(const double* taps, std::uint32_t order, std::uint32_t numSets, float w);
/// Phase lag in radians: each record's lies in -pi ... pi, their sum is not wrapped.
float IIRTapsPhase(const double* taps, std::uint32_t order, std::uint32_t numSets, float w);
/// In samples.
float IIRTapsGroupDelay(const double* taps, std::uint32_t order, std::uint32_t numSets, float w);

/// Gain of an analog prototype of second order at `frequency`.
double AnalogSectionMagnitude(const double* record, double frequency);

}  // namespace DSP
