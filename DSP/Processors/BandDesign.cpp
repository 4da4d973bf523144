#include "DSP/Processors/BandDesign.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <utility>

namespace DSP {
namespace {

using Complex = std::complex<double>;

constexpr double kTwoPi = 2 * std::numbers::pi;
constexpr int kSectionSize = 6;

double binomial(int n, int k) {
  if (k < 0 || k > n) return 0;
  double result = 1;
  for (int i = 1; i <= k; ++i) result = result * (n - k + i) / i;
  return result;
}

/// The coefficient of z^-power in (1 - z^-1)^k (1 + z^-1)^(order - k).
double expansion(int order, int k, int power) {
  double sum = 0;
  for (int i = 0; i <= std::min(k, power); ++i) {
    sum += (i % 2 ? -1 : 1) * binomial(k, i) * binomial(order - k, power - i);
  }
  return sum;
}

/// Puts `warp` * (1 - z^-1) / (1 + z^-1) in the place of s.
void substitute(double* out, const double* analog, int order, double warp) {
  for (int power = 0; power <= order; ++power) {
    double sum = 0, scale = 1;
    for (int k = 0; k <= order; ++k, scale *= warp) sum += expansion(order, k, power) * analog[k] * scale;
    out[power] = sum;
  }
}

/// The pole above the real axis of a low-pass at 1 rad/s.
Complex lowpassPole(double q) {
  q = std::max(q, 0.5001);
  return Complex(-1, std::sqrt(4 * q * q - 1)) / (2 * q);
}

/// Turns a root of a low-pass into those of a band around 1 rad/s: the one outside the unit circle, and the
/// one inside.
std::pair<Complex, Complex> toBand(Complex root, double bandwidth) {
  const Complex centre = root * bandwidth / 2.0;
  const Complex distance = std::sqrt(centre * centre - 1.0);
  const Complex a = centre + distance, b = centre - distance;
  const Complex outside = std::norm(a) > std::norm(b) ? a : b;
  return {outside, 1.0 / outside};
}

/// Writes the polynomial that has `root` and its conjugate as roots.
void setRoots(double* coefficients, Complex root) {
  coefficients[0] = std::norm(root);
  coefficients[1] = -2 * root.real();
  coefficients[2] = 1;
}

/// Moves both sections from 1 rad/s to `frequency`.
void makeDigital(double* out, const double* analog, double sampleRate, double frequency) {
  for (int section : {0, kSectionSize}) {
    BilinearTransform(out + section, analog + section, 2, frequency, 1.0, sampleRate);
  }
}

}  // namespace

double BilinearTransform(double* out, const double* analog, std::uint32_t order,
                         const checked_value<double>& prewarpHz, const checked_value<double>& analogFrequency,
                         double sampleRate) {
  double warp = 2 * sampleRate;
  if (prewarpHz) {
    const double omega = kTwoPi * *prewarpHz;
    warp = analogFrequency.value_or(omega) / std::tan(omega / (2 * sampleRate));
  }
  const std::uint32_t count = order + 1;
  substitute(out, analog, int(order), warp);
  substitute(out + count, analog + count, int(order), warp);
  const double scale = out[count];
  for (std::uint32_t i = 0; i < 2 * count; ++i) out[i] /= scale;
  return scale;
}

void SetAnalogBandShelf(double* out, double frequency, double gainDb, double q, double bandwidth) {
  // A low shelf has the poles and zeros of a low-pass, moved apart by the root of the gain.
  const double spread = std::pow(10, gainDb / 80);
  const auto zeros = toBand(lowpassPole(q) * spread, bandwidth);
  const auto poles = toBand(lowpassPole(q) / spread, bandwidth);
  setRoots(out, zeros.first);
  setRoots(out + 3, poles.first);
  setRoots(out + kSectionSize, zeros.second);
  setRoots(out + kSectionSize + 3, poles.second);

  const double omega = kTwoPi * frequency;
  for (int i = 0; i < 2 * kSectionSize; i += 3) {
    out[i + 1] /= omega;
    out[i + 2] /= omega * omega;
  }
}

void SetBandShelfTaps(double* out, double sampleRate, double frequency, double gainDb, double q,
                      double bandwidth) {
  double analog[2 * kSectionSize];
  SetAnalogBandShelf(analog, 1 / kTwoPi, gainDb, q, bandwidth);
  makeDigital(out, analog, sampleRate, frequency);
}

void SetBandpass4Taps(double* out, double sampleRate, double frequency, double q, double bandwidth) {
  const auto poles = toBand(lowpassPole(q), bandwidth);
  double analog[2 * kSectionSize] = {0, 0, bandwidth * bandwidth, 0, 0, 0, 1};
  setRoots(analog + 3, poles.first);
  setRoots(analog + kSectionSize + 3, poles.second);
  makeDigital(out, analog, sampleRate, frequency);
}

}  // namespace DSP
