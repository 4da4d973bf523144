#include "DSP/Processors/ResampleInt.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "DSP/Toolkit/IPPArithmetic.h"
#include "DSP/Toolkit/Windows.h"

namespace IPP {

template <typename State, typename Element>
MRFImpl<State, Element>::MRFImpl(std::uint32_t up, std::uint32_t down, const Element* newTaps,
                                 std::uint32_t tapsLen, std::uint32_t firstUpPhase,
                                 std::uint32_t firstDownPhase)
    : upFactor(up),
      downFactor(down),
      numTaps(tapsLen),
      upPhase(firstUpPhase),
      downPhase(firstDownPhase),
      taps(newTaps, newTaps + tapsLen) {
  MRFInit_Float(&state, upFactor, downFactor, taps.data(), numTaps, nullptr, upPhase, downPhase);
}

template <typename State, typename Element>
MRFImpl<State, Element>::~MRFImpl() {
  MRFFree_Float(state);
}

template class MRFImpl<MRFState_Float, float>;

}  // namespace IPP

namespace DSP {
namespace {

constexpr int kNotNormalised = 2;

double sinc(double x) {
  return x == 0 ? 1 : std::sin(x) / x;
}

}  // namespace

ResampleInt& ResampleInt::operator=(const ResampleInt& other) {
  if (this == &other) return *this;
  Setup(other.m_numChannels, other.m_sampleRate, other.m_maxBlockSize);
  Design(other.m_upFactor, other.m_downFactor, other.m_numTaps, other.m_beta);
  for (std::size_t c = 0; c < std::min(m_filters.size(), other.m_filters.size()); ++c) {
    IPP::MRFGetDlyLine_Float(other.m_filters[c]->state, m_delayLine.data());
    IPP::MRFSetDlyLine_Float(m_filters[c]->state, m_delayLine.data());
  }
  return *this;
}

void ResampleInt::Setup(std::int32_t numChannels, std::uint32_t sampleRate, std::uint32_t maxBlockSize) {
  m_maxBlockSize = maxBlockSize;
  if (numChannels == m_numChannels && sampleRate == m_sampleRate) return Reset();
  m_numChannels = numChannels;
  m_sampleRate = sampleRate;
  RebuildChannels();
}

void ResampleInt::Design(std::int32_t upFactor, std::int32_t downFactor, std::int32_t numTaps, float beta) {
  const bool isSame =
      upFactor == m_upFactor && downFactor == m_downFactor && numTaps == m_numTaps && beta == m_beta;
  if (isSame && !m_taps.empty()) return;
  m_upFactor = upFactor;
  m_downFactor = downFactor;
  m_numTaps = numTaps;
  m_beta = beta;

  m_taps.assign(numTaps, 0);
  const std::int32_t length = std::max(numTaps - 1, 0);
  const double centre = (numTaps - 2) * 0.5;
  const double angle = std::numbers::pi / std::max(upFactor, downFactor);
  for (std::int32_t n = 0; n < length; ++n) m_taps[n] = static_cast<float>(sinc((n - centre) * angle));
  ApplyKaiserWindow(m_taps.data(), length, kNotNormalised, beta);
  const double sum = std::accumulate(m_taps.begin(), m_taps.end(), 0.0);
  if (sum != 0) IPP::MulC_Float_InPlace(numTaps, m_taps.data(), static_cast<float>(upFactor / sum));
  RebuildChannels();
}

void ResampleInt::RebuildChannels() {
  m_filters.clear();
  if (m_taps.empty()) return;
  for (std::int32_t c = 0; c < m_numChannels; ++c) {
    m_filters.push_back(
        std::make_unique<ChannelFilter>(m_upFactor, m_downFactor, m_taps.data(), m_numTaps, 0, 0));
  }
  m_delayLine.resize((m_numTaps + m_upFactor - 1) / m_upFactor);
  m_delay = m_numTaps / 2 - 1;
}

void ResampleInt::Process(float* const* src, std::int32_t count, float* const* dst, std::int32_t srcOffset) {
  const auto iterations = static_cast<std::uint32_t>(count / m_downFactor);
  for (std::size_t c = 0; c < m_filters.size(); ++c) {
    const float* input = src[c] + srcOffset;
    if (!dst) {
      // The results would overwrite samples that are still to be read, so the filter must know of it.
      IPP::Move_Float(static_cast<std::uint32_t>(count), input, src[c]);
      input = src[c];
    }
    IPP::MRF_Float(input, dst ? dst[c] : src[c], iterations, m_filters[c]->state);
  }
}

void ResampleInt::ProcessChannel(std::uint32_t channel, float* src, std::uint32_t count, float* dst) {
  if (channel >= m_filters.size()) return;
  IPP::MRF_Float(src, dst ? dst : src, count / m_downFactor, m_filters[channel]->state);
}

void ResampleInt::Reset() {
  for (const auto& filter : m_filters) {
    IPP::MRFReset_Float(&filter->state, filter->upFactor, filter->downFactor, filter->taps.data(),
                        filter->numTaps, filter->upPhase, filter->downPhase);
  }
}

}  // namespace DSP
