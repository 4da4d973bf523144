#include "DSP/Toolkit/Windows.h"

#include <algorithm>
#include <cmath>
#include <complex>

#include "DSP/Toolkit/Angles.h"

namespace DSP {
namespace {

/// Collects a window's values, to scale what it was applied to afterwards.
class Normaliser {
 public:
  explicit Normaliser(int mode) : m_mode(mode) {}

  void Add(double value) { m_sum += m_mode == 0 ? value * value : value; }

  template <typename Sample>
  void Scale(Sample* data, int length) const {
    if (m_mode == 2 || length < 1) return;
    const double mean = m_sum / length;
    const Sample factor = Sample(1 / (m_mode == 0 ? std::sqrt(mean) : mean));
    for (int i = 0; i < length; ++i) data[i] *= factor;
  }

 private:
  int m_mode;
  double m_sum = 0;
};

template <typename Sample>
void applyKaiser(Sample* data, int length, int mode, double beta, double (*besselI0)(double)) {
  Normaliser normaliser(mode);
  const double peak = 1 / besselI0(beta);
  const double centre = (length - 1) * 0.5;
  for (int i = 0; i < length - length / 2; ++i) {
    const double x = centre > 0 ? (i - centre) / centre : 0;
    const double window = besselI0(beta * std::sqrt(std::max(0.0, 1 - x * x))) * peak;
    data[i] *= Sample(window);
    normaliser.Add(window);
    if (i < length / 2) {
      data[length - 1 - i] *= Sample(window);
      normaliser.Add(window);
    }
  }
  normaliser.Scale(data, length);
}

/// Beyond it `BesselI0` is less exact than the series, and soon negative.
constexpr double kMaxRationalArgument = 15;

template <typename Sample>
void fillKBD(Sample* dst, int length, double alpha) {
  if (length < 2) return;
  const int half = length / 2;
  const auto kaiser = [&](int i) {
    const double x = 4.0 * i / length - 1;
    const double argument = kPi * alpha * std::sqrt(std::max(0.0, 1 - x * x));
    return argument > kMaxRationalArgument ? BesselI0Series(argument) : BesselI0(argument);
  };
  double sum = 0;
  for (int i = 0; i < half; ++i) {
    sum += kaiser(i);
    dst[i] = Sample(sum);
  }
  const double total = sum + kaiser(half);
  for (int i = 0; i < half; ++i) dst[i] = dst[length - 1 - i] = Sample(std::sqrt(dst[i] / total));
}

}  // namespace

void ApplyKaiserWindow(float* data, int length, int mode, double beta) {
  applyKaiser(data, length, mode, beta, BesselI0);
}

void ApplyKaiserWindow(double* data, int length, int mode, double beta) {
  applyKaiser(data, length, mode, beta, BesselI0Series);
}

double BesselI0(double x) {
  constexpr double kNumerator[] = {2.10580722890567e-23, 3.80715242345326e-20, 4.794402575483e-17,
                                   4.35125971262668e-14, 3.0093112711296e-11,  1.60224679395361e-8,
                                   6.54858370096785e-6,  0.00202591084143397,  0.463076284721,
                                   75.4337328948189,     8307.92541809429,     571661.130563785,
                                   21641557.2361227,     356644482.244025,     1440482982.27235};
  constexpr double kDenominator[] = {1, -3076.46912682801, 3476263.32405882, -1440482982.27235};
  if (x == 0) return 1;
  const double square = x * x;
  double numerator = 0, denominator = 0;
  for (double p : kNumerator) numerator = numerator * square + p;
  for (double q : kDenominator) denominator = denominator * square + q;
  return -numerator / denominator;
}

void FillHannWindow(float* dst, int length, int mode, float power) {
  Normaliser normaliser(mode);
  for (int i = 0; i < length; ++i) {
    const float hann = 0.5f * (1 - std::cos(2 * kPiF * (float(i) + 0.5f) / float(length)));
    const float window = power == 1 ? hann : std::pow(hann, power);
    dst[i] = dst[length - 1 - i] = window;
    normaliser.Add(window);
  }
  normaliser.Scale(dst, length);
}

void FillKBDWindow(float* dst, int length, float alpha) {
  fillKBD(dst, length, alpha);
}
void FillKBDWindow(float* dst, int length, double alpha) {
  fillKBD(dst, length, alpha);
}
void FillKBDWindowDouble(double* dst, int length, double alpha) {
  fillKBD(dst, length, alpha);
}

void FillBlackmanWindow(float* dst, std::uint32_t length) {
  for (std::uint32_t i = 0; i < length; ++i) {
    const float angle = 2 * kPiF * (float(i) + 0.5f) / float(length);
    dst[i] = 0.42f - 0.5f * std::cos(angle) + 0.08f * std::cos(2 * angle);
  }
}

void HannSmooth(const double* src, double* dst, std::uint32_t length, std::uint32_t halfWidth) {
  const std::int64_t count = length;
  const std::int64_t width = count / 2 > halfWidth ? std::int64_t(halfWidth) : count / 2 - 1;
  if (length <= 2 || width <= 0) {
    std::copy_n(src, length, dst);
    return;
  }
  const auto mirrored = [&](std::int64_t i) { return src[i < 0 ? -i : (i < count ? i : 2 * count - 1 - i)]; };

  // 1 - cos is the sum over the window minus the real part of its first harmonic, and both can slide along.
  const double points = double(2 * width + 1);
  const std::complex<double> step = std::polar(1.0, 2 * kPi / points), edge = -std::polar(1.0, -kPi / points);
  double plain = 0;
  std::complex<double> harmonic = 0, phasor = -std::polar(1.0, kPi / points);
  for (std::int64_t i = -width; i <= width; ++i, phasor *= step) {
    plain += mirrored(i);
    harmonic += mirrored(i) * phasor;
  }
  for (std::int64_t i = 0; i < count; ++i) {
    dst[i] = (plain + harmonic.real()) / points;
    if (i + 1 == count) break;
    const double change = mirrored(i + width + 1) - mirrored(i - width);
    plain += change;
    harmonic = harmonic * std::conj(step) + change * edge;
  }
}

}  // namespace DSP
