#include <algorithm>
#include <cmath>
#include <vector>

#include "DSP/Toolkit/Angles.h"
#include "DSP/Toolkit/Fir.h"
#include "DSP/Toolkit/IIRTaps.h"
#include "DSP/Toolkit/ScratchMemory.h"
#include "DSP/Toolkit/Windows.h"

namespace {

using DSP::kPi;
using DSP::kTwoPiF;
using std::uint32_t;

/// Keeps quotients finite in bins without any gain.
constexpr float kFloor = 1e-6f;

void store(float& out, double gain, bool multiply) {
  out = float(multiply ? out * gain : gain);
}

/// Removes the jumps of 2 pi between neighbours.
void unwrap(std::vector<double>& phase) {
  for (std::size_t k = 1; k < phase.size(); ++k) {
    const double step = phase[k] - phase[k - 1];
    if (std::abs(step) > kPi) phase[k] -= 2 * kPi * std::trunc(step / (2 * kPi) + std::copysign(0.5, step));
  }
}

/// The median of `value(k)` over every eighth bin up to `last`, of the significant ones if there are enough;
/// 0 for none at all.
template <typename Value>
double sampleMedian(const std::vector<bool>& isSignificant, std::size_t last, Value value) {
  constexpr std::size_t kFirst = 4, kStep = 8, kEnough = 8;
  std::vector<double> samples;
  for (std::size_t k = kFirst; k <= last; k += kStep) {
    if (isSignificant[k]) samples.push_back(value(k));
  }
  if (samples.size() < kEnough) {
    for (std::size_t k = kFirst; k <= last; k += kStep) samples.push_back(value(k));
  }
  if (samples.empty()) return 0;
  const auto middle = samples.begin() + std::ptrdiff_t(samples.size() / 2);
  std::nth_element(samples.begin(), middle, samples.end());
  return *middle;
}

double medianSlope(const std::vector<bool>& isSignificant, const std::vector<double>& phase) {
  return sampleMedian(isSignificant, phase.size() - 2,
                      [&](std::size_t k) { return phase[k + 1] - phase[k]; });
}

void removeSlope(std::vector<double>& phase, double slope) {
  for (std::size_t k = 1; k < phase.size(); ++k) phase[k] -= double(k) * slope;
}

/// Unwraps the phase and takes away the delay that all significant bins have in common.
void removeBulkDelay(std::vector<double>& phase, const std::vector<bool>& isSignificant, uint32_t numTaps) {
  unwrap(phase);
  removeSlope(phase, medianSlope(isSignificant, phase));
  // What is left is small but rippled; smoothing lets the rest of the slope show.
  std::vector<double> smooth(phase.size());
  DSP::HannSmooth(phase.data(), smooth.data(), uint32_t(phase.size()),
                  uint32_t(std::lround(numTaps / 128.0)));
  removeSlope(phase, medianSlope(isSignificant, smooth));

  const double median =
      sampleMedian(isSignificant, phase.size() - 1, [&](std::size_t k) { return phase[k]; });
  const double turns = std::round(median / (2 * kPi));
  for (std::size_t k = 1; k < phase.size(); ++k) phase[k] -= 2 * kPi * turns;
}

}  // namespace

void Fir::ComputeAnalogResponse(const double* records, uint32_t count, float* out, uint32_t size,
                                bool multiply, float sampleRate) {
  for (uint32_t k = 0; k <= size / 2; ++k) {
    const float frequency = float(k) * sampleRate / float(size);
    double gain = 1;
    for (uint32_t i = 0; i < count; ++i) gain *= DSP::AnalogSectionMagnitude(records + 6 * i, frequency);
    store(out[k], gain, multiply);
  }
}

void Fir::ComputeIIRResponse(const double* taps, uint32_t count, float* out, uint32_t size, bool multiply) {
  for (uint32_t k = 0; k <= size / 2; ++k) {
    store(out[k], DSP::IIRTapsMagnitude(taps, 2, count, kTwoPiF * float(k) / float(size)), multiply);
  }
}

void Fir::AnalyzeResponse(const float* taps, uint32_t numTaps, uint32_t size, float* magnitude, float* phase,
                          bool keepUnwrapped, double* phaseDelay) {
  const uint32_t bins = size / 2 + 1;
  const ScratchMemory<IPP::Complex_Float> spectrum(m_memoryPool, bins);
  if (!computeSpectrum(taps, numTaps, size, spectrum)) return;
  std::vector<float> gains(bins);
  for (uint32_t k = 0; k < bins; ++k) gains[k] = std::hypot(spectrum[k].re, spectrum[k].im);
  if (magnitude) std::copy(gains.begin(), gains.end(), magnitude);
  if (!phase && !phaseDelay) return;

  const float largest = *std::max_element(gains.begin(), gains.end());
  std::vector<bool> isSignificant(bins);
  std::vector<double> angles(bins);
  for (uint32_t k = 0; k < bins; ++k) {
    isSignificant[k] = gains[k] >= 0.3 * largest || std::abs(gains[k] - 1.0) < 0.1f;
    angles[k] = std::atan2(double(spectrum[k].im), double(spectrum[k].re));
  }
  removeBulkDelay(angles, isSignificant, numTaps);

  for (uint32_t k = 0; phase && k < bins; ++k) {
    phase[k] = float(angles[k]);
    if (!keepUnwrapped) phase[k] -= kTwoPiF * std::round(phase[k] / kTwoPiF);
  }
  for (uint32_t k = 0; phaseDelay && k < bins; ++k) {
    phaseDelay[k] = k == 0 ? 0 : -angles[k] * (size / (2 * kPi)) / k;
  }
}

void Fir::ComputePhaseResponse(const float* taps, uint32_t numTaps, uint32_t size, float* phase,
                               bool unwrap) {
  const ScratchMemory<IPP::Complex_Float> spectrum(m_memoryPool, size / 2 + 1);
  if (!computeSpectrum(taps, numTaps, size, spectrum)) return;
  constexpr float kJump = 3.1414928f;  // just below pi: a step of half a turn always counts as upwards
  float previous = 0, offset = 0;
  for (uint32_t k = 0; k <= size / 2; ++k) {
    const float raw = std::atan2(spectrum[k].im, spectrum[k].re + kFloor);
    float step = raw - previous;
    for (; step > kJump; step -= kTwoPiF) offset -= kTwoPiF;
    for (; step < -kJump; step += kTwoPiF) offset += kTwoPiF;
    phase[k] = unwrap ? raw + offset : raw;
    previous = raw;
  }
}

/// The spectrum of the taps times their index is the derivative of their own: the quotient's real part is the
/// delay.
void Fir::ComputeGroupDelay(const float* taps, uint32_t numTaps, uint32_t size, float* delay, float offset) {
  const ScratchMemory<IPP::Complex_Float> spectrum(m_memoryPool, size / 2 + 1),
      derivative(m_memoryPool, size / 2 + 1);
  std::vector<float> weighted(taps, taps + std::min(numTaps, size));
  for (std::size_t n = 0; n < weighted.size(); ++n) weighted[n] *= float(n);
  if (!computeSpectrum(taps, numTaps, size, spectrum)) return;
  computeSpectrum(weighted.data(), uint32_t(weighted.size()), size, derivative);
  for (uint32_t k = 0; k <= size / 2; ++k) {
    const double re = spectrum[k].re, im = spectrum[k].im;
    const double product = derivative[k].re * re + derivative[k].im * im;
    delay[k] = float((product + double(offset) * kFloor) / (re * re + im * im + kFloor)) - offset;
  }
}

bool Fir::computeSpectrum(const float* taps, uint32_t numTaps, uint32_t size, IPP::Complex_Float* spectrum) {
  IPP::FFTState_Float* fft = GetRealFFT(size);
  if (!fft) return false;
  const ScratchMemory<float> time(m_memoryPool, size);
  const uint32_t count = std::min(numTaps, size);
  IPP::Copy_Float(count, taps, time);
  IPP::Zero_Float(size - count, time + count);
  IPP::FFTFwd_RToCCS_Float(time, reinterpret_cast<float*>(spectrum), fft, GetRealFFTBuffer(fft));
  return true;
}
