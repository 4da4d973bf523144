#pragma once

#include <complex>
#include <cstdint>
#include <vector>

/// The z-plane side of second-order records (see `IIRTaps.h`). Pure functions on the caller's memory.
namespace DSP {

using ComplexList = std::vector<std::complex<double>>;

/// Two poles and two zeros. A record with a0 or b0 of 0 has roots that are not finite.
void GetBiquadPolesZeros(const double* taps, ComplexList& poles, ComplexList& zeros);

/// |product of (z - zero)| / |product of (z - pole)|: the gain of a filter at z, but for its b0.
double PoleZeroMagnitude(const std::complex<double>& z, const ComplexList& poles, const ComplexList& zeros);
/// Sum of the slopes' angles towards the zeros less those towards the poles, each from -pi/2 to pi/2.
double PoleZeroPhase(const std::complex<double>& z, const ComplexList& poles, const ComplexList& zeros);

/// Fills `taps` with a cascade of `sections` second-order all-pass records whose group delay follows `delay`:
/// samples of delay at `count` (2 or more) frequencies, evenly spaced from 0 to half the sample rate. Returns
/// the bin at which the last section ends.
std::uint32_t DesignAllpassChain(const float* delay, std::uint32_t count, std::uint32_t sections,
                                 double* taps);

}  // namespace DSP
