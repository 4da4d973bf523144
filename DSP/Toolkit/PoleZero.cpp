#include "DSP/Toolkit/PoleZero.h"

#include <cmath>

#include "DSP/Toolkit/Angles.h"
#include "DSP/Toolkit/IPPArithmetic.h"

namespace DSP {
namespace {

/// Roots of x0 z^2 + x1 z + x2.
void findRoots(double x0, double x1, double x2, ComplexList& roots) {
  const double discriminant = x1 * x1 - 4 * x0 * x2, root = std::sqrt(std::abs(discriminant));
  if (discriminant < 0) {
    roots = {{-x1 / (2 * x0), root / (2 * x0)}, {-x1 / (2 * x0), -root / (2 * x0)}};
  } else {
    roots = {{(root - x1) / (2 * x0), 0}, {(-root - x1) / (2 * x0), 0}};
  }
}

double squaredDistances(const std::complex<double>& z, const ComplexList& roots) {
  double product = 1;
  for (const auto& root : roots) product *= std::norm(z - root);
  return product;
}

double angles(const std::complex<double>& z, const ComplexList& roots) {
  double sum = 0;
  for (const auto& root : roots) sum += std::atan((z.imag() - root.imag()) / (z.real() - root.real()));
  return sum;
}

/// The section whose delay gathers about `centre` (radians per sample); the narrower its band, the nearer its
/// poles come to the unit circle.
void storeAllpass(float centre, float halfWidth, double* taps) {
  constexpr float kSharpness = 0.9f;
  const float c = (1 - kSharpness * std::cos(halfWidth)) / (1 - kSharpness);
  const float radius = c - std::sqrt(c * c - 1), middle = -2 * radius * std::cos(centre);
  taps[0] = taps[5] = radius * radius;
  taps[1] = taps[4] = middle;
  taps[2] = taps[3] = 1;
}

}  // namespace

void GetBiquadPolesZeros(const double* taps, ComplexList& poles, ComplexList& zeros) {
  findRoots(taps[3], taps[4], taps[5], poles);
  findRoots(taps[0], taps[1], taps[2], zeros);
}

double PoleZeroMagnitude(const std::complex<double>& z, const ComplexList& poles, const ComplexList& zeros) {
  return std::sqrt(squaredDistances(z, zeros) / squaredDistances(z, poles));
}

double PoleZeroPhase(const std::complex<double>& z, const ComplexList& poles, const ComplexList& zeros) {
  return angles(z, zeros) - angles(z, poles);
}

std::uint32_t DesignAllpassChain(const float* delay, std::uint32_t count, std::uint32_t sections,
                                 double* taps) {
  if (sections == 0) return count;
  // Over all bins, the delay of one section sums to the number of bins around the whole circle. So the curve
  // is lifted or lowered until it holds as much as all sections, and cut into bands that hold as much as one.
  const float circle = float(2 * count - 2);
  const float total = IPP::Sum_Float(count, delay);
  const float offset = (float(sections) - total / circle) * circle / float(count);
  std::uint32_t start = 0;
  for (std::uint32_t section = 0; section < sections; ++section) {
    std::uint32_t end = start;
    for (double sum = 0; end < count && sum < circle; ++end) sum += delay[end] + offset;
    storeAllpass(float(start + end) * kPiF / circle, float(end - start) * kPiF / circle, taps + 6 * section);
    start = end;
  }
  return start;
}

}  // namespace DSP
