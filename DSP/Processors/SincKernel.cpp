#include "DSP/Processors/SincKernel.h"

#include <cmath>

#include "DSP/Toolkit/IPPArithmetic.h"
#include "DSP/Toolkit/Windows.h"

namespace DSP {
namespace {

constexpr int kNormaliseToMean = 1;

}  // namespace

void FillSinc(float* middle, std::int32_t reach, double angle, bool direct) {
  const double twoCosines = 2 * std::cos(angle);
  double outer = std::sin((reach + 2) * angle);
  double sine = std::sin((reach + 1) * angle);
  for (std::int32_t k = reach; k > 0; --k) {
    const double inner = direct ? std::sin(k * angle) : twoCosines * sine - outer;
    outer = sine;
    sine = inner;
    middle[-k] = middle[k] = static_cast<float>(sine / (k * angle));
  }
  middle[0] = 1;
}

void WindowToSum(float* kernel, std::int32_t length, double beta, float sum) {
  ApplyKaiserWindow(kernel, length, kNormaliseToMean, beta);
  const auto count = static_cast<std::uint32_t>(length);
  IPP::MulC_Float_InPlace(count, kernel, sum / IPP::Sum_Float(count, kernel));
}

}  // namespace DSP
