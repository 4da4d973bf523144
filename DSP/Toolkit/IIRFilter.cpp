#include "DSP/Toolkit/IIRFilter.h"

#include <algorithm>

#include "DSP/Toolkit/IIRTaps.h"

namespace DSP {
namespace {

constexpr std::uint32_t kMaxScratch = 256;
constexpr std::uint32_t kMinScratch = 16;

}  // namespace

IIRFilter::IIRFilter(std::uint32_t order, const double* taps, std::uint32_t numSets,
                     std::uint32_t numChannels, std::uint32_t precision)
    : m_singlePrecision(precision == kSinglePrecision),
      m_order(order),
      m_numSets(numSets),
      m_numChannels(numChannels),
      m_taps(2 * (std::size_t(order) + 1) * numSets),
      m_tapsFloat(m_taps.size()) {
  const bool isValid = order > 0 && numChannels > 0 && (numSets == 1 || (numSets > 1 && order == 2));
  if (!isValid) return;
  if (taps) {
    IPP::Copy_Double(std::uint32_t(m_taps.size()), taps, m_taps.data());
  } else {
    SetPassThroughTaps();
  }
  createStates();
  ReserveScratch(kMaxScratch);
}

void IIRFilter::createStates() {
  if (m_singlePrecision) {
    IPP::Convert_Double_Float(std::uint32_t(m_taps.size()), m_taps.data(), m_tapsFloat.data());
    m_states32.resize(m_numChannels);
  } else {
    m_states64.resize(m_numChannels);
  }
  for (auto& owner : m_states64) {
    IPP::IIRState_Double* state = nullptr;
    if (m_numSets == 1) {
      IPP::IIRInit_Double(&state, m_taps.data(), m_order, nullptr);
    } else {
      IPP::IIRInit_BiQuad_Double(&state, m_taps.data(), m_numSets, nullptr);
    }
    owner.reset(state);
  }
  for (auto& owner : m_states32) {
    IPP::IIRState_Float* state = nullptr;
    if (m_numSets == 1) {
      IPP::IIRInit_Float(&state, m_tapsFloat.data(), m_order, nullptr);
    } else {
      IPP::IIRInit_BiQuad_Float(&state, m_tapsFloat.data(), m_numSets, nullptr);
    }
    owner.reset(state);
  }
}

void IIRFilter::SetTaps(const double* taps, bool keepState) {
  if (!hasStates()) return;
  if (taps) {
    IPP::Copy_Double(std::uint32_t(m_taps.size()), taps, m_taps.data());
  } else {
    SetPassThroughTaps();
  }
  const std::size_t setSize = 2 * std::size_t(m_order) + 2;
  for (std::size_t start = 0; start < m_taps.size(); start += setSize) {
    const double a0 = m_taps[start + m_order + 1];
    if (a0 == 0) continue;
    for (std::size_t i = start; i < start + setSize; ++i) m_taps[i] /= a0;
  }
  if (m_singlePrecision) {
    IPP::Convert_Double_Float(std::uint32_t(m_taps.size()), m_taps.data(), m_tapsFloat.data());
  }
  for (auto& state : m_states64) IPP::IIRSetTaps_Double(state.get(), m_taps.data());
  for (auto& state : m_states32) IPP::IIRSetTaps_Float(state.get(), m_tapsFloat.data());
  if (!keepState) Reset();
}

void IIRFilter::GetTaps(std::vector<double>& out) const {
  if (out.size() == m_taps.size()) GetTaps(out.data());
}

void IIRFilter::GetTaps(double* out) const {
  std::copy(m_taps.begin(), m_taps.end(), out);
}

void IIRFilter::SetPassThroughTaps() {
  for (std::uint32_t set = 0; set < m_numSets; ++set) {
    SetPassThroughIIRTaps(m_taps.data() + set * (2 * std::size_t(m_order) + 2), m_order);
  }
}

void IIRFilter::Reset() {
  for (auto& state : m_states64) IPP::IIRSetDlyLine_Double(state.get(), nullptr);
  for (auto& state : m_states32) IPP::IIRSetDlyLine_Float(state.get(), nullptr);
}

float IIRFilter::ProcessSample(float x) {
  if (!m_states32.empty()) return IPP::IIROne_Float(m_states32[0].get(), x);
  return float(ProcessSample(double(x)));
}

double IIRFilter::ProcessSample(double x) {
  return m_states64.empty() ? x : IPP::IIROne_Double(m_states64[0].get(), x);
}

void IIRFilter::Process(std::uint32_t len, const float* src, float* dst) {
  if (hasStates()) processChannel(0, len, src, dst);
}

void IIRFilter::Process(std::uint32_t len, const double* src, double* dst) {
  if (!m_states64.empty()) IPP::IIR_Double(len, src, dst, m_states64[0].get());
}

void IIRFilter::ProcessInPlace(std::uint32_t len, float* srcDst) {
  Process(len, srcDst, srcDst);
}

void IIRFilter::ProcessInPlace(std::uint32_t len, double* srcDst) {
  if (!m_states64.empty()) IPP::IIR_Double_InPlace(len, srcDst, m_states64[0].get());
}

void IIRFilter::ProcessChannels(std::uint32_t len, const float* const* src, float* const* dst) {
  if (!hasStates()) return;
  for (std::uint32_t c = 0; c < m_numChannels; ++c) processChannel(c, len, src[c], dst[c]);
}

void IIRFilter::ProcessChannels(std::uint32_t len, const double* const* src, double* const* dst) {
  for (std::size_t c = 0; c < m_states64.size(); ++c)
    IPP::IIR_Double(len, src[c], dst[c], m_states64[c].get());
}

void IIRFilter::ProcessChannelsInPlace(std::uint32_t len, float* const* srcDst) {
  ProcessChannels(len, srcDst, srcDst);
}

/// `src` and `dst` may be the same. In double precision the samples go through the scratch buffer piece by
/// piece.
void IIRFilter::processChannel(std::uint32_t channel, std::uint32_t len, const float* src, float* dst) {
  if (m_singlePrecision) {
    IPP::IIRState_Float* state = m_states32[channel].get();
    if (src == dst) return IPP::IIR_Float_InPlace(len, dst, state);
    return IPP::IIR_Float(len, src, dst, state);
  }
  const std::uint32_t chunk = std::min(std::uint32_t(m_scratch.capacity()), len);
  m_scratch.resize(chunk);
  for (std::uint32_t offset = 0; offset < len; offset += chunk) {
    const std::uint32_t count = std::min(len - offset, chunk);
    IPP::Convert_Float_Double(count, src + offset, m_scratch.data());
    IPP::IIR_Double_InPlace(count, m_scratch.data(), m_states64[channel].get());
    IPP::Convert_Double_Float(count, m_scratch.data(), dst + offset);
  }
}

float IIRFilter::GetMagnitude(float w) const {
  return IIRTapsMagnitude(m_taps.data(), m_order, m_numSets, w);
}

float IIRFilter::GetGroupDelay(float w) const {
  return IIRTapsGroupDelay(m_taps.data(), m_order, m_numSets, w);
}

void IIRFilter::ReserveScratch(std::uint32_t count) {
  decltype(m_scratch) scratch;
  scratch.reserve(std::clamp(count, kMinScratch, kMaxScratch));
  m_scratch.swap(scratch);
}

}  // namespace DSP
