#include "DSP/Processors/SincTableResampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "DSP/Processors/SincKernel.h"

namespace DSP {
namespace {

constexpr std::uint32_t kMaxChannels = 2;
constexpr std::uint32_t kMaxDensityQuality = 8;
constexpr float kMaxBeta = 15;

float cutoffFactor(float beta, float cutoffShift, std::uint32_t zeroCrossings) {
  return std::exp(std::sqrt(0.234f * beta) * (cutoffShift * -0.01f) * 2.2f /
                  (static_cast<float>(zeroCrossings) + 2.5f));
}

}  // namespace

void SincTableResampler::Design(std::uint32_t quality, checked_value<float> beta, float cutoffShift) {
  const std::uint32_t core = 384 * std::min(quality, kMaxDensityQuality) * quality + 768;
  const std::uint32_t zeroCrossings = quality == 0 ? 0 : 4 * quality - 1;
  const float entriesPerCrossing = static_cast<float>(core) / static_cast<float>(2 * zeroCrossings + 2);
  std::vector<float> table(static_cast<std::size_t>(2 * std::ceil(entriesPerCrossing)) + core);

  const std::size_t half = table.size() / 2;
  const auto reach = static_cast<std::int32_t>(core / 2) - 1;
  FillSinc(table.data() + half, reach, std::numbers::pi / double{entriesPerCrossing}, true);
  const float windowBeta = beta ? *beta : std::min(static_cast<float>(quality) + 7, kMaxBeta);
  m_density = entriesPerCrossing * cutoffFactor(windowBeta, cutoffShift, zeroCrossings);
  WindowToSum(table.data() + half - reach, 2 * reach + 1, windowBeta, m_density);
  m_table = std::move(table);
  m_halfLength = static_cast<std::uint32_t>(half);
}

void SincTableResampler::Process(const float* const* src, std::uint32_t numChannels, std::uint32_t ringLength,
                                 float* const* dst, std::uint32_t dstOffset, std::uint32_t count,
                                 double position, double step) const {
  if (m_table.empty()) return;
  const std::uint32_t channels = std::min(numChannels, kMaxChannels);
  const double speed = std::max(step, 1.0);
  const double spacing = m_density / speed;
  const auto reach = static_cast<std::int64_t>(m_halfLength / spacing);
  for (std::uint32_t i = 0; i < count; ++i) {
    const double x = position + i * step;
    const auto whole = static_cast<std::int64_t>(x);
    std::int64_t index = (whole + 1 - reach) % ringLength;
    if (index < 0) index += ringLength;
    double entry = m_halfLength - (x - static_cast<double>(whole) + static_cast<double>(reach - 1)) * spacing;
    double sums[kMaxChannels] = {};
    for (std::int64_t tap = 0; tap < 2 * reach - 1; ++tap, entry += spacing) {
      const float weight = ReadTable(m_table.data(), static_cast<std::uint32_t>(m_table.size()), entry);
      for (std::uint32_t c = 0; c < channels; ++c) sums[c] += src[c][index] * weight;
      if (++index == ringLength) index = 0;
    }
    for (std::uint32_t c = 0; c < channels; ++c) dst[c][dstOffset + i] = static_cast<float>(sums[c] / speed);
  }
}

}  // namespace DSP
