#include "DSP/Toolkit/IIRTaps.h"

#include <algorithm>
#include <cmath>
#include <complex>

#include "DSP/Toolkit/Angles.h"

namespace DSP {
namespace {

using Complex = std::complex<double>;

constexpr double kDbToLogGain = 0.11512925464970228;  // ln(10) / 20

void store(double* taps, const IIRTaps& values) {
  std::copy(values.begin(), values.end(), taps);
}

void storeNormalised(double* taps, double b0, double b1, double b2, double a0, double a1, double a2) {
  store(taps, {b0 / a0, b1 / a0, b2 / a0, 1.0, a1 / a0, a2 / a0});
}

bool isAboveRange(double sampleRate, double frequency) {
  return frequency > sampleRate / 2;
}

/// The gain as an amplitude; `dbFor1` is 20 for the gain itself and 40 for its square root.
double amplitude(double gainDb, double dbFor1) {
  return std::pow(10.0, gainDb / dbFor1);
}

double amplitudeOrSilence(double gainDb) {
  return gainDb < -400.0 ? 0.0 : std::exp(gainDb * kDbToLogGain);
}

/// Sine and cosine of a section's frequency, in radians per sample.
struct Angle {
  Angle(double sampleRate, double frequency)
      : cosine(std::cos(kTwoPi * frequency / sampleRate)), sine(std::sin(kTwoPi * frequency / sampleRate)) {}
  double alpha(double q) const { return sine / (2 * q); }
  double slopeBeta(double a, double slope) const {
    return sine * std::sqrt((a * a + 1) / slope - (a - 1) * (a - 1));
  }
  double cosine;
  double sine;
};

void storeLowShelf(double* taps, double a, double c, double beta) {
  storeNormalised(taps, a * ((a + 1) - (a - 1) * c + beta), 2 * a * ((a - 1) - (a + 1) * c),
                  a * ((a + 1) - (a - 1) * c - beta), (a + 1) + (a - 1) * c + beta,
                  -2 * ((a - 1) + (a + 1) * c), (a + 1) + (a - 1) * c - beta);
}

void storeHighShelf(double* taps, double a, double c, double beta) {
  storeNormalised(taps, a * ((a + 1) + (a - 1) * c + beta), -2 * a * ((a - 1) + (a + 1) * c),
                  a * ((a + 1) + (a - 1) * c - beta), (a + 1) - (a - 1) * c + beta,
                  2 * ((a - 1) - (a + 1) * c), (a + 1) - (a - 1) * c - beta);
}

enum class FirstOrderEnd { kPassThrough, kSilence, kInside };

FirstOrderEnd classify(double sampleRate, double cutoff, FirstOrderEnd above, FirstOrderEnd below) {
  if (2 * cutoff > sampleRate) return above;
  return cutoff <= 0 ? below : FirstOrderEnd::kInside;
}

/// 2 fs / wc, the bilinear image of the cutoff.
double bilinearCutoff(bool prewarp, double sampleRate, double cutoff) {
  const double omega =
      prewarp ? 2 * sampleRate * std::tan(kTwoPi / 2 * cutoff / sampleRate) : kTwoPi * cutoff;
  return 2 * sampleRate / omega;
}

void storeFirstOrder(double* taps, FirstOrderEnd end, double b0, double b1, double a1) {
  const bool inside = end == FirstOrderEnd::kInside;
  taps[0] = inside ? b0 : (end == FirstOrderEnd::kPassThrough ? 1.0 : 0.0);
  taps[1] = inside ? b1 : 0.0;
  taps[2] = 1.0;
  taps[3] = inside ? a1 : 0.0;
}

/// 1/Q of a slope-form shelf of amplitude `a` at its corner.
double shelfDamping(double slope, double a) {
  return std::sqrt((1 / slope - 1) * (a + 1 / a) + 2);
}

/// Numerator and denominator at z = e^(jw) with ascending powers of z. As the coefficients are real, their
/// quotient is the conjugate of the response, so that its angle is the phase lag.
struct Sums {
  Sums(const double* taps, std::uint32_t order, double w) {
    const Complex z(std::cos(w), std::sin(w));
    Complex power(1.0, 0.0);
    for (std::uint32_t k = 0; k <= order; ++k) {
      numerator += taps[k] * power;
      denominator += taps[order + 1 + k] * power;
      power *= z;
    }
  }
  Complex numerator;
  Complex denominator;
};

/// The conjugate response, kept finite where the denominator vanishes.
Complex regularisedResponse(const double* taps, std::uint32_t order, double w) {
  constexpr double kFloor = 1e-6;
  const Sums sums(taps, order, w);
  return (sums.numerator * std::conj(sums.denominator) + Complex(kFloor, kFloor)) /
         (std::norm(sums.denominator) + kFloor);
}

}  // namespace

void SetPassThroughIIRTaps(double* taps, std::uint32_t order) {
  if (order == 0) return;
  std::fill_n(taps, 2 * std::size_t(order) + 2, 0.0);
  taps[0] = 1.0;
  taps[order + 1] = 1.0;
}

void SetLowpassBiquad(double* taps, double sampleRate, double frequency, double q) {
  if (isAboveRange(sampleRate, frequency)) return SetPassThroughIIRTaps(taps, 2);
  const Angle angle(sampleRate, frequency);
  const double c = angle.cosine, alpha = angle.alpha(q);
  storeNormalised(taps, (1 - c) / 2, 1 - c, (1 - c) / 2, 1 + alpha, -2 * c, 1 - alpha);
}

void SetHighpassBiquad(double* taps, double sampleRate, double frequency, double q) {
  if (isAboveRange(sampleRate, frequency)) return store(taps, {0, 0, 0, 1, 0, 0});
  const Angle angle(sampleRate, frequency);
  const double c = angle.cosine, alpha = angle.alpha(q);
  storeNormalised(taps, (1 + c) / 2, -(1 + c), (1 + c) / 2, 1 + alpha, -2 * c, 1 - alpha);
}

void SetBandpassBiquad(double* taps, double sampleRate, double frequency, double q) {
  if (isAboveRange(sampleRate, frequency)) return SetPassThroughIIRTaps(taps, 2);
  const Angle angle(sampleRate, frequency);
  const double alpha = angle.alpha(q);
  storeNormalised(taps, alpha, 0, -alpha, 1 + alpha, -2 * angle.cosine, 1 - alpha);
}

void SetLowShelfBiquad(double* taps, double sampleRate, double frequency, double gainDb, double slope) {
  if (isAboveRange(sampleRate, frequency)) return SetPassThroughIIRTaps(taps, 2);
  const Angle angle(sampleRate, frequency);
  const double a = amplitude(gainDb, 20);
  storeLowShelf(taps, a, angle.cosine, angle.slopeBeta(a, slope));
}

void SetLowShelfBiquadQ(double* taps, double sampleRate, double frequency, double gainDb, double q) {
  if (isAboveRange(sampleRate, frequency)) return SetPassThroughIIRTaps(taps, 2);
  const Angle angle(sampleRate, frequency);
  const double a = amplitudeOrSilence(gainDb);
  storeLowShelf(taps, a, angle.cosine, 2 * std::sqrt(a) * angle.alpha(q));
}

void SetHighShelfBiquad(double* taps, double sampleRate, double frequency, double gainDb, double slope) {
  if (isAboveRange(sampleRate, frequency)) return SetPassThroughIIRTaps(taps, 2);
  const Angle angle(sampleRate, frequency);
  const double a = amplitude(gainDb, 20);
  storeHighShelf(taps, a, angle.cosine, angle.slopeBeta(a, slope));
}

void SetHighShelfBiquadQ(double* taps, double sampleRate, double frequency, double gainDb, double q) {
  if (isAboveRange(sampleRate, frequency)) return SetPassThroughIIRTaps(taps, 2);
  const Angle angle(sampleRate, frequency);
  const double a = amplitudeOrSilence(gainDb);
  storeHighShelf(taps, a, angle.cosine, 2 * std::sqrt(a) * angle.alpha(q));
}

void SetPeakingBiquad(double* taps, double sampleRate, double frequency, double gainDb, double q) {
  if (isAboveRange(sampleRate, frequency) || gainDb == 0) return SetPassThroughIIRTaps(taps, 2);
  const Angle angle(sampleRate, frequency);
  const double a = amplitude(gainDb, 40), c = angle.cosine, alpha = angle.alpha(q);
  storeNormalised(taps, 1 + alpha * a, -2 * c, 1 - alpha * a, 1 + alpha / a, -2 * c, 1 - alpha / a);
}

void SetPeakingBiquadScaledQ(double* taps, double sampleRate, double frequency, double gainDb, double q) {
  SetPeakingBiquad(taps, sampleRate, frequency, gainDb, GainScaledQ(q, gainDb));
}

void SetFirstOrderLowpass(double* taps, bool prewarp, double sampleRate, double cutoff) {
  const auto end = classify(sampleRate, cutoff, FirstOrderEnd::kPassThrough, FirstOrderEnd::kSilence);
  const double k = bilinearCutoff(prewarp, sampleRate, cutoff);
  storeFirstOrder(taps, end, 1 / (1 + k), 1 / (1 + k), (1 - k) / (1 + k));
}

void SetFirstOrderHighpass(double* taps, bool prewarp, double sampleRate, double cutoff) {
  const auto end = classify(sampleRate, cutoff, FirstOrderEnd::kSilence, FirstOrderEnd::kPassThrough);
  const double k = bilinearCutoff(prewarp, sampleRate, cutoff);
  storeFirstOrder(taps, end, k / (1 + k), -k / (1 + k), (1 - k) / (1 + k));
}

IIRTaps KWeightingShelf(double sampleRate) {
  IIRTaps taps;
  SetHighShelfBiquad(taps.data(), sampleRate, 1490.0, 2.02, 0.99);
  return taps;
}

IIRTaps KWeightingHighpass(double sampleRate) {
  IIRTaps taps;
  SetHighpassBiquad(taps.data(), sampleRate, 38.0, 0.5);
  return taps;
}

void SetAnalogLowpass(double* record, double frequency, double q) {
  const double w = kTwoPi * frequency;
  store(record, {1, 0, 0, 1, 1 / (w * q), 1 / (w * w)});
}

void SetAnalogHighpass(double* record, double frequency, double q) {
  const double w = kTwoPi * frequency;
  store(record, {0, 0, 1, w * w, w / q, 1});
}

void SetAnalogPeaking(double* record, double frequency, double gainDb, double q) {
  const double w = kTwoPi * frequency, a = amplitude(gainDb, 40);
  store(record, {w * w, w * a / q, 1, w * w, w / (a * q), 1});
}

void SetAnalogLowShelf(double* record, double frequency, double gainDb, double slope) {
  const double w = kTwoPi * frequency, a = std::pow(10.0f, float(gainDb) / 20);
  const double damping = std::sqrt(a) * w * shelfDamping(slope, a);
  store(record, {a * a * w * w, a * damping, a, w * w, damping, a});
}

void SetAnalogHighShelf(double* record, double frequency, double gainDb, double slope) {
  const double w = kTwoPi * frequency, a = std::pow(10.0f, float(gainDb) / 20);
  const double damping = std::sqrt(a) * w * shelfDamping(slope, a);
  store(record, {a * w * w, a * damping, a * a, a * w * w, damping, 1});
}

void SetAnalogLowShelfQ(double* record, double frequency, double gainDb, double q) {
  if (gainDb == 0) return SetPassThroughIIRTaps(record, 2);
  const double w = kTwoPi * frequency, a = amplitudeOrSilence(gainDb), root = std::sqrt(a);
  store(record, {a * w * w, root * w / q, 1, w * w / a, w / (root * q), 1});
}

void SetAnalogHighShelfQ(double* record, double frequency, double gainDb, double q) {
  if (gainDb == 0) return SetPassThroughIIRTaps(record, 2);
  const double w = kTwoPi * frequency, plateau = amplitudeOrSilence(2 * gainDb);
  const double a = std::sqrt(plateau), damping = std::sqrt(a) * w / q;
  store(record, {a * w * w, a * damping, plateau, a * w * w, damping, 1});
}

void SetAnalogFirstOrderShelf(double* record, double powerAtOne, double highGain) {
  const double t = highGain == 1 ? 0 : std::sqrt((powerAtOne - 1) / (highGain * highGain - powerAtOne));
  record[0] = 1;
  record[1] = highGain * t;
  record[2] = 1;
  record[3] = t;
}

double QToBandwidthOctaves(double q) {
  return 2 / std::log(2.0) * std::asinh(1 / (2 * q));
}

double ShelfQToSlope(double q, double gainDb) {
  const double a = amplitude(gainDb, 20);
  const double slope = (q * q + a * a * q * q) / (q * q * (1 - a) * (1 - a) + a);
  return std::clamp(slope, 0.0, 1.0);
}

double ShelfSlopeToQ(double slope, double gainDb) {
  return 1 / shelfDamping(slope, amplitude(gainDb, 20));
}

double GainScaledQ(double q, double gainDb) {
  return q * std::exp(std::abs(gainDb) / 40 * 2.302585092994046);
}

float IIRTapsMagnitude(const double* taps, std::uint32_t order, std::uint32_t numSets, float w) {
  double magnitude = 1;
  for (; numSets > 0; --numSets, taps += 2 * order + 2) {
    const Sums sums(taps, order, w);
    magnitude *= std::abs(sums.numerator / sums.denominator);
  }
  return float(magnitude);
}

float IIRTapsPhase(const double* taps, std::uint32_t order, std::uint32_t numSets, float w) {
  double phase = 0;
  for (; numSets > 0; --numSets, taps += 2 * order + 2) {
    const Sums sums(taps, order, w);
    phase += std::arg(sums.numerator / sums.denominator);
  }
  return float(phase);
}

float IIRTapsGroupDelay(const double* taps, std::uint32_t order, std::uint32_t numSets, float w) {
  constexpr double kStep = 0.0001;
  double delay = 0;
  for (; numSets > 0; --numSets, taps += 2 * order + 2) {
    const Complex here = regularisedResponse(taps, order, w);
    const Complex next = regularisedResponse(taps, order, double(w) + kStep);
    delay += std::arg(next / here) / kStep;
  }
  return float(delay);
}

double AnalogSectionMagnitude(const double* record, double frequency) {
  const Complex s(0, kTwoPi * frequency);
  return std::abs((record[0] + record[1] * s + record[2] * s * s) /
                  (record[3] + record[4] * s + record[5] * s * s));
}

}  // namespace DSP
