#include "DSP/Meter/LevelStream.h"

#include <algorithm>
#include <cmath>

#include "DSP/Meter/WeightingFilters.h"

namespace DSP::Meter::Level {
namespace {

constexpr float kOversamplingBeta = 9;
constexpr double kOldestWeight = 0.999;

// The windows of the loudness measurements, in seconds.
constexpr float kMomentarySum = 0.3f, kMomentaryHann = 0.07f;
constexpr float kShortTermSum = 2, kShortTermHann = 0.7f;
constexpr float kRmsHann = 0.05f;

constexpr float kLowestLevel = -400;
constexpr float kInitialMinimum = 1e12f;
constexpr double kResetMinimum = 1e30;

std::uint32_t roundToCount(float value) {
  return static_cast<std::uint32_t>(std::lround(value));
}

template <typename T>
void configureHanns(RunningHanns<T>& hanns, std::uint32_t channels, std::uint32_t halfLength) {
  hanns.accumulators.resize(channels);
  for (auto& accumulator : hanns.accumulators) {
    accumulator.Configure(halfLength, 0);
    accumulator.Reset();
  }
}

template <typename T>
void resetHanns(RunningHanns<T>& hanns) {
  for (auto& accumulator : hanns.accumulators) accumulator.Reset();
}

template <typename... Lists>
void resizeAll(std::uint32_t size, Lists&... lists) {
  (lists.resize(size), ...);
}

/// Sets every entry to its type's zero.
template <typename... Lists>
void clearAll(Lists&... lists) {
  (std::fill(lists.begin(), lists.end(), typename Lists::value_type()), ...);
}

template <typename... Values>
void clearValues(Values&... values) {
  ((values = Values()), ...);
}

}  // namespace

void LoudnessWindow::Setup(std::uint32_t channels, std::uint32_t length, std::uint32_t hannHalfLength) {
  sums.Setup(channels, length, 0, kOldestWeight);
  configureHanns(hann, channels, hannHalfLength);
  delay = kBlock / 2 + length / 2 + std::uint64_t{kBlock} * hannHalfLength;
}

void LoudnessWindow::Reset() {
  sums.Reset();
  resetHanns(hann);
}

void Level::setupStream(StreamState& s) const {
  const std::uint32_t channels = GetChannelCount();
  const std::uint32_t blockSize = GetPreferredBlockSize();
  s.updatePending.assign(m_updateFlagCount, true);
  resizeAll(channels, s.peakHoldCounter, s.peak, s.peakHold, s.peakMax, s.peakResetPending, s.rms, s.rmsHold,
            s.rmsMax, s.rmsHoldCounter, s.overHoldCounter, s.overFlag, s.overIndicator, s.overCount,
            s.samplePeak, s.truePeak, s.peakPosition, s.truePeakPosition, s.lastOverPosition, s.minPosition,
            s.maxPosition, s.squareSum, s.sampleSum, s.maxValue);
  s.minValue.assign(channels, kInitialMinimum);

  s.oversampler = std::make_shared<ResampleInt>();
  s.oversampler->Setup(static_cast<std::int32_t>(channels), roundToCount(GetSampleRate()), blockSize);
  s.oversampler->Design(static_cast<std::int32_t>(m_oversampling), 1,
                        static_cast<std::int32_t>(m_oversampling * m_tapsPerPhase), kOversamplingBeta);
  s.oversampledBlock.Setup(static_cast<int>(channels), 0, blockSize * m_oversampling, 0, true);
  s.oversampledTail.Setup(static_cast<int>(channels), 0, blockSize * m_oversampling, kTruePeakHistory, true);

  if (!m_noLoudness) setupLoudness(s);
  if (m_hannRms) {
    s.hannRmsHalfLength = roundToCount(GetSampleRate() * kRmsHann);
    configureHanns(s.hannRmsFilters, channels, s.hannRmsHalfLength);
  }
}

void Level::setupLoudness(StreamState& s) const {
  const std::uint32_t channels = GetChannelCount();
  const float rate = GetSampleRate();
  const WeightingFilters& filters = GetWeightingFilters(rate);
  const auto makeFilter = [channels](const auto& taps) {
    return std::make_shared<IIRFilter>(taps.size() / 2 - 1, taps.data(), 1, channels);
  };
  s.kShelf = makeFilter(filters.kShelf);
  s.kHighPass = makeFilter(filters.kHighPass);
  s.aWeighting = makeFilter(filters.a);
  s.mWeighting = makeFilter(filters.m);
  s.momentary.Setup(channels, roundToCount(rate * kMomentarySum),
                    roundToCount(rate * kMomentaryHann / kBlock));
  s.shortTerm.Setup(channels, roundToCount(rate * kShortTermSum),
                    roundToCount(rate * kShortTermHann / kBlock));
  // The processing thread must find the table ready.
  LoudnessHistogram::BinPowers();
  resizeAll(channels, s.momentaryChannelPower, s.shortTermChannelPower, s.channelEnergy);
}

void Level::ResetMeters(bool full) {
  m_resetHappened = true;
  m_samplesSinceReset = 0;
  for (StreamState& stream : m_streams) resetStream(stream, full);
}

/// Everything is sized already, so this allocates nothing.
void Level::resetStream(StreamState& s, bool full) const {
  s.oversampler->Reset();
  s.oversampledTail.ResetTail();

  clearAll(s.rms, s.peak, s.peakHold, s.peakHoldCounter, s.rmsHold, s.rmsHoldCounter, s.overHoldCounter,
           s.maxValue, s.minPosition, s.maxPosition);
  std::fill(s.minValue.begin(), s.minValue.end(), kResetMinimum);
  s.lraLowDb = s.lraHighDb = kLowestLevel;
  clearValues(s.momentaryHoldCounter, s.momentaryPower, s.shortTermPower, s.integratedPower, s.momentaryHold);
  if (full) {
    clearAll(s.peakMax, s.rmsMax, s.overCount, s.truePeak, s.samplePeak, s.squareSum, s.sampleSum, s.overFlag,
             s.peakPosition, s.truePeakPosition, s.lastOverPosition);
    clearValues(s.momentaryMax, s.shortTermMax, s.integratedPowerMax, s.momentaryMaxPosition,
                s.shortTermMaxPosition);
  }

  if (!m_noLoudness) {
    s.momentary.Reset();
    s.shortTerm.Reset();
    s.gatingHistogram.Clear();
    s.shortTermHistogram.Clear();
    clearAll(s.channelEnergy);
    for (IIRFilter* filter : {s.kShelf.get(), s.kHighPass.get(), s.aWeighting.get(), s.mWeighting.get()}) {
      filter->Reset();
    }
    clearValues(s.leqMomentaryPower, s.leqShortTermPower, s.leqIntegratedPower);
  }
  s.rmsIntegrators.Reset();
  resetHanns(s.hannRmsFilters);

  clearValues(s.blockCounter, s.sampleCount, s.fullResetPending);
  markUpdated(s);
}

void Level::markUpdated(StreamState& stream) {
  std::fill(stream.updatePending.begin(), stream.updatePending.end(), true);
}

/// The maxima go in step with the audio, at the start of the next block.
void Level::Reset() {
  ResetMeters(false);
  m_streams.front().fullResetPending = true;
}

bool Level::isChannelOf(std::uint32_t stream, std::uint32_t channel) const {
  return stream < m_streams.size() && channel < GetChannelCount();
}

void Level::ResetChannelHolds(std::uint32_t stream, std::uint32_t channel, bool requestFull) {
  if (!isChannelOf(stream, channel)) return;
  StreamState& s = m_streams[stream];
  clearValues(s.peakHold[channel], s.peakMax[channel], s.rmsHold[channel], s.rmsMax[channel], s.momentaryMax,
              s.shortTermMax, s.integratedPowerMax);
  if (requestFull) s.fullResetPending = true;
  markUpdated(s);
}

void Level::ResetAllHolds(bool requestFull) {
  for (std::uint32_t stream = 0; stream < m_streams.size(); ++stream) {
    for (std::uint32_t channel = 0; channel < GetChannelCount(); ++channel) {
      ResetChannelHolds(stream, channel, requestFull);
    }
  }
  ResetMeters(true);
}

void Level::ResetOvers(std::uint32_t stream, std::uint32_t channel) {
  if (!isChannelOf(stream, channel)) return;
  StreamState& s = m_streams[stream];
  s.overFlag[channel] = s.overIndicator[channel] = false;
  s.overCount[channel] = 0;
  markUpdated(s);
}

void Level::ResetAllOvers() {
  ResetMeters(true);
  for (std::uint32_t stream = 0; stream < m_streams.size(); ++stream) {
    for (std::uint32_t channel = 0; channel < GetChannelCount(); ++channel) ResetOvers(stream, channel);
  }
}

}  // namespace DSP::Meter::Level
