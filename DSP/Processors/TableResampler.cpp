#include "DSP/Processors/TableResampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "DSP/Processors/SincKernel.h"
#include "DSP/Toolkit/IPPArithmetic.h"

namespace DSP {
namespace {

constexpr std::uint32_t kMinPhases = 8;

/// Catmull-Rom: the curve through y[0] and y[1] that looks at one more neighbour on either side.
double interpolateCubic(const float* y, double a) {
  const double before = y[-1], from = y[0], to = y[1], after = y[2];
  const double c3 = 0.5 * (after - before) + 1.5 * (from - to);
  const double c2 = before - 2.5 * from + 2 * to - 0.5 * after;
  const double c1 = 0.5 * (to - before);
  return ((c3 * a + c2) * a + c1) * a + from;
}

}  // namespace

void TableResampler::DesignPrototype(std::uint32_t oversampling, std::uint32_t zeroCrossings, float beta) {
  const std::uint32_t length = (2 * zeroCrossings + 2) * oversampling;
  m_oversampling = oversampling;
  m_halfLength = length / 2;
  m_prototype.assign(length, 0);
  if (length == 0) return;
  FillSinc(m_prototype.data() + m_halfLength, static_cast<std::int32_t>(m_halfLength) - 1,
           std::numbers::pi / oversampling, true);
  WindowToSum(m_prototype.data() + 1, static_cast<std::int32_t>(length) - 1, beta,
              static_cast<float>(oversampling));
}

void TableResampler::SetRatio(float ratio) {
  if (m_prototype.empty() || !(ratio > 0)) return;
  const float stretch = std::min(ratio, 1.0f);
  const float step = static_cast<float>(m_oversampling) * stretch;
  m_phaseCount = std::max(static_cast<std::uint32_t>(std::lround(step)), kMinPhases);
  BuildBank(true, step, stretch);
}

/// `step` is the number of prototype values for each input sample. The extra phase is the first one, one
/// sample later: it is what the last one blends with.
void TableResampler::BuildBank(bool extraPhase, float step, float gain) {
  const auto length = static_cast<float>(m_prototype.size());
  m_tapsPerPhase = static_cast<std::uint32_t>(std::ceil(length / step) + 1) & ~1u;
  const std::uint32_t phases = m_phaseCount + (extraPhase ? 1 : 0);
  m_bank.Setup(static_cast<int>(phases), 0, m_tapsPerPhase, 0, true);

  m_delay = static_cast<std::uint32_t>(static_cast<float>(m_halfLength) / step);
  const double first = m_halfLength - double{step} * m_delay;
  for (std::uint32_t k = 0; k < phases; ++k) {
    const double fraction = static_cast<double>(k) / m_phaseCount;
    for (std::uint32_t t = 0; t < m_tapsPerPhase; ++t) {
      const double position = std::max(0.0, (t - fraction) * step + first);
      m_bank.GetChannel(static_cast<int>(k))[t] = readPrototype(position) * gain;
    }
  }
}

float TableResampler::readPrototype(double position) const {
  const auto entry = static_cast<std::size_t>(position);
  if (entry >= 1 && entry + 2 < m_prototype.size()) {
    return static_cast<float>(
        interpolateCubic(m_prototype.data() + entry, position - static_cast<double>(entry)));
  }
  return ReadTable(m_prototype.data(), static_cast<std::uint32_t>(m_prototype.size()), position);
}

std::uint32_t TableResampler::GetLatency() const {
  return std::max(m_delay, m_tapsPerPhase - m_delay);
}

void TableResampler::Process(const float* const* src, std::uint32_t numChannels, std::uint32_t srcLength,
                             float* const* dst, std::uint32_t dstOffset, std::uint32_t count, bool exactCopy,
                             double position, double step) const {
  if (exactCopy && step == 1.0 && position == std::floor(position)) {
    const auto start = static_cast<std::uint32_t>(position);
    const std::uint32_t available = srcLength - std::min(start, srcLength);
    for (std::uint32_t c = 0; c < numChannels; ++c) {
      IPP::Copy_Float(std::min(count, available), src[c] + start, dst[c] + dstOffset);
    }
    return;
  }
  if (m_phaseCount == 0) return;
  for (std::uint32_t i = 0; i < count; ++i) {
    const double x = position + i * step;
    const double phase = m_phaseCount * (x - std::floor(x));
    const std::uint32_t k = std::min(static_cast<std::uint32_t>(phase), m_phaseCount - 1);
    const std::int64_t start = static_cast<std::int64_t>(std::floor(x)) - m_delay;
    if (start < 0 || start + m_tapsPerPhase > srcLength) return;
    const float* const taps = m_bank.GetChannel(static_cast<int>(k));
    const float* const nextTaps = m_bank.GetChannel(static_cast<int>(k) + 1);
    for (std::uint32_t c = 0; c < numChannels; ++c) {
      const double y0 = IPP::DotProduct_Float(m_tapsPerPhase, taps, src[c] + start);
      const double y1 = IPP::DotProduct_Float(m_tapsPerPhase, nextTaps, src[c] + start);
      dst[c][dstOffset + i] = static_cast<float>(y0 + (y1 - y0) * (phase - k));
    }
  }
}

}  // namespace DSP
