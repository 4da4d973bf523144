#include "DSP/Meter/WeightingFilters.h"

#include <cmath>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "DSP/Toolkit/Fir.h"
#include "DSP/Toolkit/IIRFit.h"

namespace DSP::Meter::Level {
namespace {

constexpr std::uint32_t kResponseSize = 16384;
constexpr std::uint32_t kMinimumPhaseSize = 131072;
constexpr float kFitBeta = 9;

struct WeightingPoint {
  double frequency, decibels;
};
constexpr WeightingPoint kMWeighting[] = {
    {31.5, -29.9}, {63, -23.9},  {100, -19.8}, {200, -13.8},  {400, -7.8},    {800, -1.9},    {1000, 0},
    {2000, 5.6},   {3150, 9.0},  {4000, 10.5}, {5000, 11.7},  {6300, 12.2},   {7100, 12.0},   {8000, 11.4},
    {9000, 10.1},  {10000, 8.1}, {12500, 0},   {14000, -5.3}, {16000, -11.7}, {20000, -22.2}, {31500, -42.7}};

double aWeightingGain(double frequency) {
  constexpr double kGainAt1kHz = 1.2589254;
  const double f2 = frequency * frequency;
  const auto corner = [f2](double c) { return f2 + c * c; };
  return kGainAt1kHz * 12200.0 * 12200.0 * f2 * f2 /
         (corner(20.6) * std::sqrt(corner(107.7) * corner(737.9)) * corner(12200));
}

/// Straight lines in dB over the logarithm of the frequency. The first and the last one go on beyond the
/// table.
double mWeightingGain(double frequency) {
  constexpr double kDecibelsAt2kHz = 5.6;
  constexpr double kFrequencyOffset = 10;
  const WeightingPoint* upper = kMWeighting + 1;
  while (upper != std::end(kMWeighting) - 1 && upper->frequency <= frequency) ++upper;
  const WeightingPoint& from = upper[-1];
  const double start = std::log(from.frequency + kFrequencyOffset);
  const double share = (std::log(frequency + kFrequencyOffset) - start) /
                       (std::log(upper->frequency + kFrequencyOffset) - start);
  const double decibels = from.decibels + (upper->decibels - from.decibels) * share - kDecibelsAt2kHz;
  return decibels < -400 ? 0 : std::pow(10, decibels / 20);
}

WeightingFilters::FittedTaps fit(double (*gain)(double), float sampleRate, Fir& designer) {
  std::vector<float> magnitude(kResponseSize / 2 + 1);
  for (std::size_t k = 0; k < magnitude.size(); ++k) {
    magnitude[k] = static_cast<float>(gain(static_cast<float>(k) * sampleRate / kResponseSize));
  }
  WeightingFilters::FittedTaps taps;
  DesignIIRFromMagnitude(magnitude.data(), WeightingFilters::kFittedOrder, kResponseSize, taps.data(),
                         kMinimumPhaseSize, &designer, kFitBeta);
  return taps;
}

std::unique_ptr<const WeightingFilters> design(float sampleRate) {
  Fir designer(kResponseSize, kMinimumPhaseSize);
  return std::make_unique<const WeightingFilters>(
      WeightingFilters{KWeightingShelf(sampleRate), KWeightingHighpass(sampleRate),
                       fit(aWeightingGain, sampleRate, designer), fit(mWeightingGain, sampleRate, designer)});
}

}  // namespace

const WeightingFilters& GetWeightingFilters(float sampleRate) {
  static std::mutex mutex;
  static std::map<float, std::unique_ptr<const WeightingFilters>> filters;
  std::lock_guard lock(mutex);
  auto& entry = filters[sampleRate];
  if (!entry) entry = design(sampleRate);
  return *entry;
}

}  // namespace DSP::Meter::Level
