#include "DSP/Meter/LevelAnalysis.h"

#include <algorithm>
#include <cmath>

#include "DSP/Toolkit/IPPArithmetic.h"

namespace DSP::Meter::Level {

namespace {
constexpr float kHalfWindowSeconds = 0.05f;
}

LevelAnalysis::LevelAnalysis(std::uint32_t channels, float sampleRate)
    : m_halfWindow(static_cast<std::uint32_t>(std::lround(sampleRate * kHalfWindowSeconds))),
      m_channels(channels) {
  m_rmsWindow.accumulators.resize(channels);
  for (auto& accumulator : m_rmsWindow.accumulators) accumulator.Configure(m_halfWindow, 0);
  Reset(true);
}

void LevelAnalysis::Reset(bool full) {
  for (auto& accumulator : m_rmsWindow.accumulators) accumulator.Reset();
  for (Channel& channel : m_channels) {
    if (full) channel = Channel();
    channel.lowest = Channel().lowest;
    channel.highest = Channel().highest;
  }
}

void LevelAnalysis::FindSamplePeak(std::uint32_t channel, std::uint64_t start, std::uint32_t frames,
                                   const float* input) {
  Channel& c = m_channels[channel];
  for (std::uint32_t i = 0; i < frames; ++i) {
    const float magnitude = std::abs(input[i]);
    if (magnitude <= c.samplePeak) continue;
    c.samplePeak = magnitude;
    c.peakPosition = {start + i, true};
  }
}

void LevelAnalysis::TakeTruePeak(std::uint32_t channel, float level, Position position, float target) {
  Channel& c = m_channels[channel];
  if (level > c.truePeak) {
    c.truePeak = level;
    c.truePeakPosition = position;
  }
  c.truePeak = std::max(c.truePeak, c.samplePeak);
  if (c.truePeak >= target) c.lastOverPosition = c.truePeakPosition;
}

void LevelAnalysis::MeasureMean(std::uint32_t channel, std::uint32_t frames, const float* input) {
  m_channels[channel].sampleSum += IPP::Sum_Float(frames, input);
}

void LevelAnalysis::MeasureRms(std::uint32_t channel, std::uint64_t start, std::uint32_t frames,
                               const float* input, float* scratch) {
  Channel& c = m_channels[channel];
  IPP::Mul_Float(frames, input, input, scratch);
  c.squareSum += IPP::Sum_Float(frames, scratch);
  m_rmsWindow.accumulators[channel].ProcessPowers(frames, scratch);

  // A window that isn't full yet shows too little.
  const std::uint64_t window = 2 * std::uint64_t{m_halfWindow} + 1;
  const std::uint64_t skipped = window - std::min(window, start);
  if (skipped >= frames) return;
  const auto count = static_cast<std::uint32_t>(frames - skipped);
  const float* powers = scratch + skipped;
  const auto positionOf = [&](std::uint32_t index) {
    return Position{start + skipped + index - m_halfWindow, true};
  };
  float power = 0;
  const std::uint32_t lowest = IPP::MinIndex_Float(count, powers, &power);
  if (power < c.lowest.power) c.lowest = {power, positionOf(lowest)};
  const std::uint32_t highest = IPP::MaxIndex_Float(count, powers, &power);
  if (power > c.highest.power) c.highest = {power, positionOf(highest)};
}

void LevelAnalysis::Fill(std::uint32_t channel, std::uint64_t sampleCount, float standardGain,
                         LevelResult::ChannelRecord& record) const {
  const Channel& c = m_channels[channel];
  const long double samples = std::max<std::uint64_t>(sampleCount, 1);
  record.samplePeak = c.samplePeak;
  record.truePeak = c.truePeak;
  record.peakPosition = c.peakPosition;
  record.truePeakPosition = c.truePeakPosition;
  record.lastOverPosition = c.lastOverPosition;
  record.meanSquare = static_cast<float>(c.squareSum / samples) * standardGain * standardGain;
  record.dcOffset = static_cast<float>(c.sampleSum / samples);
  record.windowedRmsMin = static_cast<float>(std::sqrt(c.lowest.power)) * standardGain;
  record.windowedRmsMax = static_cast<float>(std::sqrt(c.highest.power)) * standardGain;
  record.minPosition = c.lowest.position;
  record.maxPosition = c.highest.position;
}

}  // namespace DSP::Meter::Level
