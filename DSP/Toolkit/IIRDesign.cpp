#include "DSP/Toolkit/IIRDesign.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <complex>
#include <numbers>
#include <utility>

#include "DSP/Toolkit/Angles.h"
#include "DSP/Toolkit/IPPArithmetic.h"

namespace DSP {
namespace {

using Complex = std::complex<double>;

constexpr unsigned kFFTSize = 256;
constexpr unsigned kBins = kFFTSize / 2 + 1;
constexpr double kGridStep = 1.0 / kFFTSize;
constexpr float kLogFloor = -50.0f;
constexpr float kFlatness = 1e-9f;
constexpr double kMaxPoleRadius = 0.999999;

/// Solves M x = v for a symmetric M that is positive semi-definite, by its factors L D L^T with diagonal
/// pivoting. A singular M gives a finite solution all the same.
template <unsigned N>
class SymmetricSolver {
 public:
  using Vector = std::array<double, N>;
  using Matrix = std::array<Vector, N>;

  /// Reads the lower triangle only.
  void Factor(const Matrix& matrix) {
    m_factors = matrix;
    for (unsigned k = 0; k < N; ++k) {
      m_swaps[k] = largestDiagonal(k);
      swapRowsAndColumns(k, m_swaps[k]);
      eliminate(k);
    }
    m_initialised = true;
  }

  Vector Solve(Vector v) const {
    if (!m_initialised) return {};
    for (unsigned k = 0; k < N; ++k) std::swap(v[k], v[m_swaps[k]]);
    for (unsigned i = 0; i < N; ++i) {
      for (unsigned j = 0; j < i; ++j) v[i] -= m_factors[i][j] * v[j];
    }
    for (unsigned i = 0; i < N; ++i) {
      const double pivot = m_factors[i][i];
      // A NaN pivot must show in the result, so the comparison is for what is too small.
      v[i] = std::abs(pivot) <= 1 / DBL_MAX ? 0.0 : v[i] / pivot;
    }
    for (unsigned i = N; i-- > 0;) {
      for (unsigned j = i + 1; j < N; ++j) v[i] -= m_factors[j][i] * v[j];
    }
    for (unsigned k = N; k-- > 0;) std::swap(v[k], v[m_swaps[k]]);
    return v;
  }

 private:
  unsigned largestDiagonal(unsigned first) const {
    unsigned largest = first;
    for (unsigned i = first + 1; i < N; ++i) {
      if (std::abs(m_factors[i][i]) > std::abs(m_factors[largest][largest])) largest = i;
    }
    return largest;
  }

  void swapRowsAndColumns(unsigned k, unsigned p) {
    if (k == p) return;
    Matrix& m = m_factors;
    for (unsigned j = 0; j < k; ++j) std::swap(m[k][j], m[p][j]);
    for (unsigned i = k + 1; i < p; ++i) std::swap(m[i][k], m[p][i]);
    for (unsigned i = p + 1; i < N; ++i) std::swap(m[i][k], m[i][p]);
    std::swap(m[k][k], m[p][p]);
  }

  void eliminate(unsigned k) {
    Matrix& m = m_factors;
    for (unsigned j = 0; j < k; ++j) {
      const double scaled = m[k][j] * m[j][j];
      for (unsigned i = k; i < N; ++i) m[i][k] -= m[i][j] * scaled;
    }
    if (m[k][k] == 0) return;
    for (unsigned i = k + 1; i < N; ++i) m[i][k] /= m[k][k];
  }

  Matrix m_factors{};
  std::array<unsigned, N> m_swaps{};
  bool m_initialised = false;
};

bool isFinite(const double* values, std::size_t count) {
  return std::all_of(values, values + count, [](double value) { return std::isfinite(value); });
}

void setPassThrough(IIRTaps& taps) {
  SetPassThroughIIRTaps(taps.data(), 2);
}

void replaceUnlessFinite(IIRTaps& taps) {
  if (!isFinite(taps.data(), taps.size())) setPassThrough(taps);
}

/// Whether both poles lie inside the unit circle.
bool isStable(const IIRTaps& taps) {
  const auto& [b0, b1, b2, a0, a1, a2] = taps;
  return std::abs(a2) < a0 && std::abs(a1) < a0 + a2;
}

void normaliseAtDC(IIRTaps& taps) {
  auto& [b0, b1, b2, a0, a1, a2] = taps;
  const double gain = (a0 + a1 + a2) / (b0 + b1 + b2);
  for (double* b : {&b0, &b1, &b2}) *b *= gain;
  replaceUnlessFinite(taps);
}

double prototypeGain(const IIRTaps& prototype, double omega) {
  const auto& [p0, p1, p2, q0, q1, q2] = prototype;
  const Complex s(0, omega);
  return std::abs((p0 + p1 * s + (p2 * s) * s) / (q0 + q1 * s + (q2 * s) * s));
}

/// What a shelf of this gain and slope is made of.
struct ShelfShape {
  ShelfShape(double cornerHz, double gainDb, double slope)
      : w0(kTwoPiF * cornerHz), a(std::pow(10, gainDb * 0.05)) {
    const double limited = std::clamp(slope, 0.0, 1.0);
    damping = std::sqrt(a) * w0 * std::sqrt((a + 1 / a) * (1 / limited - 1) + 2);
  }
  double w0;
  double a;
  double damping;
};

double toDb(double gain) {
  return gain < 1e-20 ? -400.0 : 8.685889638065037 * std::log(gain);
}

}  // namespace

/// The unknowns stand in the order a1, a2, b0, b1, b2; b0 to b2 weigh 1, cos and cos of twice the angle.
struct IIRDesign::WorkArea {
  std::array<double, kBins> target;
  std::array<std::array<double, kBins>, 5> columns;
  std::array<double, 5> solution;
  SymmetricSolver<5> secondOrder;
  SymmetricSolver<3> firstOrder;

  /// Least squares over the chosen columns, by their normal equations.
  template <unsigned N>
  std::array<double, N> solve(SymmetricSolver<N>& solver, const std::array<unsigned, N>& chosen) const {
    typename SymmetricSolver<N>::Matrix normal{};
    std::array<double, N> rightHandSide{};
    for (unsigned i = 0; i < N; ++i) {
      const auto& column = columns[chosen[i]];
      for (unsigned j = 0; j <= i; ++j)
        normal[i][j] = IPP::DotProduct_Double(kBins, column.data(), columns[chosen[j]].data());
      rightHandSide[i] = IPP::DotProduct_Double(kBins, column.data(), target.data());
    }
    solver.Factor(normal);
    return solver.Solve(rightHandSide);
  }
};

IIRDesign::IIRDesign(float sampleRate)
    : m_sampleRate(sampleRate),
      m_sampleRateD(sampleRate),
      m_magnitude(kBins),
      m_logMagnitude(kBins),
      m_spectrum(2 * kBins),
      m_phase(kBins),
      m_work(std::make_unique<WorkArea>()) {
  m_fft.SetSize(kFFTSize);
}

IIRDesign::~IIRDesign() = default;

void IIRDesign::DesignLowpass(IIRTaps& taps, double cutoffHz, double q) {
  const double w0 = kTwoPiF * cutoffHz, designRate = 8 * cutoffHz;
  const double linear = 1 / (q * w0), square = 1 / (w0 * w0);
  sampleTarget(designRate, [=](double omega) {
    const double imaginary = omega * linear, real = 1 - omega * omega * square;
    return 1 / std::sqrt(imaginary * imaginary + real * real);
  });
  FitMagnitude(taps, float(designRate));
  normaliseAtDC(taps);
}

void IIRDesign::DesignHighpass(IIRTaps& taps, double cutoffHz, double q) {
  if (!(cutoffHz > 0)) return setPassThrough(taps);
  const double w0 = kTwoPiF * cutoffHz, designRate = cutoffHz / 3;
  sampleTarget(designRate, [=](double omega) {
    return std::abs(Complex(-omega * omega, 0) / Complex(w0 * w0 - omega * omega, omega * w0 / q));
  });
  FitMagnitude(taps, float(designRate));
}

void IIRDesign::DesignLowShelf(IIRTaps& taps, double cornerHz, double gainDb, double slope) {
  const ShelfShape shelf(cornerHz, gainDb, slope);
  const double a = shelf.a, square = shelf.w0 * shelf.w0;
  const IIRTaps prototype = {a * a * square, a * shelf.damping, a, square, shelf.damping, a};
  sampleTarget(2 * cornerHz, [&](double omega) { return prototypeGain(prototype, omega); });
  FitMagnitude(taps, float(2 * cornerHz));
}

void IIRDesign::DesignHighShelf(IIRTaps& taps, double cornerHz, double gainDb, double slope) {
  const ShelfShape shelf(cornerHz, gainDb, slope);
  const double a = shelf.a, square = shelf.w0 * shelf.w0;
  const IIRTaps prototype = {a * square, a * shelf.damping, a * a, a * square, shelf.damping, 1};
  sampleTarget(2 * cornerHz, [&](double omega) { return prototypeGain(prototype, omega); });
  FitMagnitude(taps, float(2 * cornerHz));
}

void IIRDesign::DesignLowShelfQ(IIRTaps& taps, double cornerHz, double gainDb, double q) {
  IIRTaps prototype;
  SetAnalogLowShelfQ(prototype.data(), cornerHz, gainDb, q);
  DesignLowShelf(taps, prototype, cornerHz);
}

void IIRDesign::DesignHighShelfQ(IIRTaps& taps, double cornerHz, double gainDb, double q) {
  IIRTaps prototype;
  SetAnalogHighShelfQ(prototype.data(), cornerHz, gainDb, q);
  DesignHighShelf(taps, prototype, cornerHz);
}

void IIRDesign::DesignPeaking(IIRTaps& taps, double centreHz, double gainDb, double q) {
  IIRTaps prototype, bilinear;
  SetAnalogPeaking(prototype.data(), centreHz, gainDb, q);
  std::optional<double> designRate = 4 * centreHz;
  DesignFromPrototype(taps, prototype, designRate);
  SetPeakingBiquad(bilinear.data(), m_sampleRateD, centreHz, gainDb, q);
  // Narrow peaks suffer more from the fit than from the warped frequencies.
  const float weightOffset = float(-0.07f * std::max(0.0, q - 10));
  BlendWithBilinear(taps, prototype, bilinear, taps, weightOffset);
  // The bilinear section doesn't decay for a peak at 0 Hz or without a width.
  if (!isStable(taps)) setPassThrough(taps);
}

void IIRDesign::DesignFromPrototype(IIRTaps& taps, const IIRTaps& prototype,
                                    std::optional<double>& designRate) {
  if (!designRate) designRate = m_sampleRateD;
  if (prototype == IIRTaps{}) return setPassThrough(taps);
  sampleTarget(*designRate, [&](double omega) { return prototypeGain(prototype, omega); });
  FitMagnitude(taps, float(*designRate));
}

void IIRDesign::DesignLowShelf(IIRTaps& taps, const IIRTaps& prototype, double frequency) {
  std::optional<double> designRate = float(2 * frequency);
  DesignFromPrototype(taps, prototype, designRate);
}

void IIRDesign::DesignHighShelf(IIRTaps& taps, const IIRTaps& prototype, double frequency) {
  DesignLowShelf(taps, prototype, frequency);
}

void IIRDesign::DesignLowpass(IIRTaps& taps, const IIRTaps& prototype, double frequency) {
  std::optional<double> designRate = float(8 * frequency);
  DesignFromPrototype(taps, prototype, designRate);
  normaliseAtDC(taps);
}

void IIRDesign::DesignHighpass(IIRTaps& taps, const IIRTaps& prototype, double frequency) {
  std::optional<double> designRate = float(frequency / 3);
  DesignFromPrototype(taps, prototype, designRate);
}

void IIRDesign::BlendWithBilinear(IIRTaps& out, const IIRTaps& prototype, const IIRTaps& bilinear,
                                  const IIRTaps& fitted, float weightOffset) const {
  const double atHalfRate = AnalogSectionMagnitude(prototype.data(), m_sampleRateD / 2) + 1e-100;
  const double atInfinity = std::abs(prototype[2] / prototype[5]) + 1e-100;
  const double unsettled =
      2 / std::numbers::pi * std::atan(10000 * std::abs(toDb(atHalfRate) - toDb(atInfinity)));
  const double weight = std::clamp(weightOffset + unsettled, 0.0, 1.0);
  for (std::size_t k = 0; k < out.size(); ++k) out[k] = bilinear[k] + (fitted[k] - bilinear[k]) * weight;
  replaceUnlessFinite(out);
}

void IIRDesign::FitMagnitude(IIRTaps& taps, float designRate) {
  const float mean = IPP::Mean_Float(kBins, m_magnitude.data());
  const float deviation = IPP::StdDev_Float(kBins, m_magnitude.data());
  const IIRTaps constantGain = {mean, 0, 0, 1, 0, 0};
  if (deviation / std::abs(mean) < kFlatness) {
    taps = constantGain;
    return;
  }
  if (!std::isfinite(mean)) return setPassThrough(taps);

  computeMinimumPhase();
  fillEquations(designRate);
  if (!solveEquations()) {
    taps = constantGain;
    return;
  }
  taps = moveToSampleRate(designRate);
  StabilisePoles(taps);
  ReflectZeros(taps);
  replaceUnlessFinite(taps);
}

double IIRDesign::GridFrequency(unsigned index, double designRate) const {
  return designRate * index * kGridStep;
}

double IIRDesign::WarpedFrequency(double designRate, double frequency) const {
  return 2 * m_sampleRateD *
         std::atan(std::tan(std::numbers::pi * frequency / designRate) * (designRate / m_sampleRateD));
}

double IIRDesign::BiquadMagnitude(const IIRTaps& taps, double omega) {
  const auto zeroForNaN = [](double value) { return std::isnan(value) ? 0.0 : value; };
  const auto& [b0, b1, b2, a0, a1, a2] = taps;
  const Complex z(zeroForNaN(std::cos(omega)), zeroForNaN(std::sin(omega)));
  return std::abs((b0 + (b1 + b2 * z) * z) / (a0 + (a1 + a2 * z) * z));
}

void IIRDesign::StabilisePoles(IIRTaps& taps) {
  auto& [b0, b1, b2, a0, a1, a2] = taps;
  const double discriminant = a1 * a1 - 4 * a2;
  double gain = 1;
  if (discriminant < 0) {
    double real = -a1 / 2, radius = std::hypot(real, std::sqrt(-discriminant) / 2);
    if (radius > 1) {
      gain = 1 / (radius * radius);
      real *= gain;
      radius = 1 / radius;
    }
    if (radius > kMaxPoleRadius) {
      const double shrink = kMaxPoleRadius / radius;
      gain *= shrink;
      real *= shrink;
      radius = kMaxPoleRadius;
    }
    a1 = -2 * real;
    a2 = radius * radius;
  } else {
    const double root = std::sqrt(discriminant);
    double poles[] = {(root - a1) / 2, (-a1 - root) / 2};
    for (double& pole : poles) {
      if (std::abs(pole) > 1) {
        pole = 1 / pole;
        gain *= pole;
      }
      if (std::abs(pole) > kMaxPoleRadius) {
        const double limit = std::copysign(kMaxPoleRadius, pole);
        gain *= limit / pole;
        pole = limit;
      }
    }
    a1 = -(poles[0] + poles[1]);
    a2 = poles[0] * poles[1];
  }
  for (double* b : {&b0, &b1, &b2}) *b *= gain;
}

void IIRDesign::ReflectZeros(IIRTaps& taps) {
  auto& [b0, b1, b2, a0, a1, a2] = taps;
  if (b0 == 0) return;
  const double discriminant = b1 * b1 - 4 * b0 * b2;
  double gain = 1;
  if (discriminant < 0) {
    double real = -b1 / (2 * b0), radius = std::hypot(real, std::sqrt(-discriminant) / (2 * b0));
    if (radius > 1) {
      gain = 1 / (radius * radius);
      real *= gain;
      radius = 1 / radius;
    }
    b1 = -2 * b0 * real;
    b2 = b0 * radius * radius;
  } else {
    const double root = std::sqrt(discriminant);
    double zeros[] = {(root - b1) / (2 * b0), (-b1 - root) / (2 * b0)};
    for (double& zero : zeros) {
      if (std::abs(zero) > 1) {
        zero = 1 / zero;
        gain *= zero;
      }
    }
    b1 = -(zeros[0] + zeros[1]) * b0;
    b2 = b0 * zeros[0] * zeros[1];
  }
  for (double* b : {&b0, &b1, &b2}) *b /= gain;
}

template <typename Gain>
void IIRDesign::sampleTarget(double designRate, Gain gain) {
  for (unsigned i = 0; i < kBins; ++i) {
    m_magnitude[i] = float(gain(WarpedFrequency(designRate, GridFrequency(i, designRate))));
  }
}

/// By way of the real cepstrum: folding it onto positive times leaves the log gain as it is and turns the
/// imaginary part of its spectrum into the minimum phase.
void IIRDesign::computeMinimumPhase() {
  IPP::Ln_Float(kBins, m_magnitude.data(), m_logMagnitude.data());
  IPP::ThresholdLT_Float_InPlace(kBins, m_logMagnitude.data(), kLogFloor);
  float* spectrum = m_spectrum.data();
  auto* bins = reinterpret_cast<IPP::Complex_Float*>(spectrum);
  IPP::ToComplex_Float(kBins, m_logMagnitude.data(), nullptr, bins);
  m_fft.Inverse(spectrum, spectrum);
  IPP::MulC_Float_InPlace(kFFTSize / 2 - 1, spectrum + 1, 2.0f);
  IPP::Zero_Float(kFFTSize / 2 - 1, spectrum + kFFTSize / 2 + 1);
  m_fft.Forward(spectrum, spectrum);
  IPP::Imag_Complex_Float(kBins, bins, m_phase.data());
}

/// For each grid point the real part of B(z) - H(z) (a1 z^-1 + a2 z^-2) = H(z), with the target response H.
void IIRDesign::fillEquations(float designRate) {
  auto& [a1, a2, b0, b1, b2] = m_work->columns;
  for (unsigned k = 0; k < kBins; ++k) {
    const float gain = m_magnitude[k], phase = m_phase[k];
    const float angle = float(GridFrequency(k, designRate)) * kTwoPiF / designRate;
    m_work->target[k] = gain * std::cos(phase);
    a1[k] = -gain * std::cos(phase - angle);
    a2[k] = -gain * std::cos(phase - 2 * angle);
    b0[k] = 1;
    b1[k] = std::cos(angle);
    b2[k] = std::cos(2 * angle);
  }
}

/// Falls back to a first-order section where the second order has no finite solution; false if that has none
/// either.
bool IIRDesign::solveEquations() {
  auto& solution = m_work->solution;
  solution = m_work->solve<5>(m_work->secondOrder, {0, 1, 2, 3, 4});
  if (isFinite(solution.data(), solution.size())) return true;
  const auto [a1, b0, b1] = m_work->solve<3>(m_work->firstOrder, {0, 2, 3});
  solution = {a1, 0, b0, b1, 0};
  return isFinite(solution.data(), solution.size());
}

/// Through the analog domain: the bilinear transform back to s at the design rate, and forth at the sample
/// rate.
IIRTaps IIRDesign::moveToSampleRate(float designRate) const {
  const auto& [a1, a2, b0, b1, b2] = m_work->solution;
  const double from = designRate + designRate, to = m_sampleRate + m_sampleRate;
  const auto convert = [=](double x0, double x1, double x2) {
    const double s2 = (x0 - x1 + x2) * to * to, s1 = 2 * from * (x0 - x2) * to,
                 s0 = from * from * (x0 + x1 + x2);
    return std::array{s2 + s1 + s0, 2 * s0 - 2 * s2, s2 - s1 + s0};
  };
  const auto [u0, u1, u2] = convert(b0, b1, b2);
  const auto [e0, e1, e2] = convert(1, a1, a2);
  return {u0 / e0, u1 / e0, u2 / e0, 1, e1 / e0, e2 / e0};
}

}  // namespace DSP
