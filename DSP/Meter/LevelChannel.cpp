#include "DSP/Meter/LevelChannel.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace DSP::Meter::Level {
namespace {

/// What falls this low is gone.
constexpr float kLowestHeld = 1e-12f;

float fade(float value, float decay) {
  return value > kLowestHeld ? value * decay : 0;
}

}  // namespace

void HeldPower::Update(float power, const Ballistics& ballistics) {
  if (power > m_power) {
    m_power = power;
    m_age = 0;
  } else if (ballistics.holdBlocks != 0 && ++m_age > ballistics.holdBlocks) {
    m_power = std::max(fade(m_power, ballistics.powerDecay), power);
  }
}

void LevelChannel::UpdatePeak(float blockPeak, const Ballistics& ballistics) {
  m_peak = std::max(fade(m_peak, ballistics.amplitudeDecay), blockPeak);
  if (m_peak > m_peakHold) {
    m_peakHold = m_peak;
    m_peakHoldAge = 1;
  } else {
    if (ballistics.holdBlocks != 0 && m_peakHoldAge != 0 && ++m_peakHoldAge > ballistics.holdBlocks) {
      m_peakHoldAge = 0;
    }
    if (m_peakHoldAge == 0) m_peakHold = std::max(fade(m_peakHold, ballistics.amplitudeDecay), m_peak);
  }
  m_peakMax = std::max(m_peakMax, m_peak);
}

void LevelChannel::UpdateOverIndicator(bool isNearFullScale, const Ballistics& ballistics) {
  if (isNearFullScale) {
    m_overIndicator = true;
    m_overIndicatorAge = 1;
  } else if (m_overIndicatorAge != 0 && ++m_overIndicatorAge > ballistics.overHoldBlocks) {
    m_overIndicator = false;
    m_overIndicatorAge = 0;
  }
}

void LevelChannel::AddOvers(std::uint32_t count) {
  if (count != 0) m_overFlag = true;
  m_overCount += count;
}

void LevelChannel::UpdateRms(float power, const Ballistics& ballistics) {
  m_rms = power;
  m_rmsMax = std::max(m_rmsMax, power);
  m_rmsHold.Update(power, ballistics);
}

void LevelChannel::Reset(bool full) {
  const LevelChannel old = std::exchange(*this, LevelChannel());
  if (full) return;
  m_peakMax = old.m_peakMax;
  m_rmsMax = old.m_rmsMax;
  m_overFlag = old.m_overFlag;
  m_overCount = old.m_overCount;
}

void LevelChannel::ResetHolds() {
  m_peakHold = m_peakMax = m_rmsMax = 0;
  m_rmsHold.Reset();
}

void LevelChannel::ResetOvers() {
  m_overFlag = m_overIndicator = false;
  m_overCount = 0;
}

bool LevelChannel::IsFinite() const {
  return std::isfinite(m_peak) && std::isfinite(m_rms);
}

void LevelChannel::FillPeak(LevelResult::ChannelRecord& record, float kReferenceGain) const {
  record.peak = m_peak;
  record.peakHold = m_peakHold;
  record.peakMax = m_peakMax;
  record.peakK = m_peak * kReferenceGain;
  record.peakHoldK = m_peakHold * kReferenceGain;
  record.peakMaxK = m_peakMax * kReferenceGain;
}

void LevelChannel::FillRms(LevelResult::ChannelRecord& record, float standardGain,
                           float kReferenceGain) const {
  const float rms = std::sqrt(m_rms) * standardGain;
  record.rms = std::isfinite(rms) ? rms : 0;
  record.rmsHold = std::sqrt(m_rmsHold.Get()) * standardGain;
  record.rmsMax = std::sqrt(m_rmsMax) * standardGain;
  record.rmsK = record.rms * kReferenceGain;
  record.rmsHoldK = record.rmsHold * kReferenceGain;
}

void LevelChannel::FillOvers(LevelResult::ChannelRecord& record) const {
  record.overFlag = m_overFlag;
  record.overIndicator = m_overIndicator;
  record.overCount = m_overCount;
}

}  // namespace DSP::Meter::Level
