#include "DSP/Processors/SincKernel.h"

#include <cmath>

#include "DSP/Toolkit/IPPArithmetic.h"
#include "DSP/Toolkit/Windows.h"

namespace DSP {
namespace {

constexpr int kNormaliseToMean = 1;

}  // namespace

void FillSinc(float* middle, std::int32_t reach, double angle, bool direct) {
  // From the middle outwards: rounding adds up on the way, and the small angles beside the middle would
  // magnify it.
  const double twoCosines = 2 * std::cos(angle);
  double inner = 0;
  double sine = std::sin(angle);
  middle[0] = 1;
  for (std::int32_t k = 1; k <= reach; ++k) {
    middle[-k] = middle[k] = static_cast<float>(sine / (k * angle));
    const double outer = direct ? std::sin((k + 1) * angle) : twoCosines * sine - inner;
    inner = sine;
    sine = outer;
  }
}

void WindowToSum(float* kernel, std::int32_t length, double beta, float sum) {
  ApplyKaiserWindow(kernel, length, kNormaliseToMean, beta);
  const auto count = static_cast<std::uint32_t>(length);
  IPP::MulC_Float_InPlace(count, kernel, sum / IPP::Sum_Float(count, kernel));
}

}  // namespace DSP
