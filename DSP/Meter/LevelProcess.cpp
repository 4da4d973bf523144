#include <algorithm>
#include <cmath>

#include "DSP/Meter/LevelStream.h"
#include "DSP/Toolkit/IPPArithmetic.h"

namespace DSP::Meter::Level {
namespace {

constexpr std::uint32_t kMaxChannels = 8;
/// Amplitudes and powers up to this fall to 0 at once.
constexpr float kLowestHeld = 1e-12f;
/// The over indicator lights above -0.87 dB.
constexpr float kNearFullScale = 0.9048374f;

float fade(float value, float decay) {
  return value > kLowestHeld ? value * decay : 0;
}

class ScratchMemory {
 public:
  ScratchMemory(ElementHost& host, std::uint32_t bytes)
      : m_host(host), m_bytes(bytes), m_memory(bytes == 0 ? nullptr : host.AllocateMemory(bytes)) {}
  ~ScratchMemory() {
    if (m_memory) m_host.FreeMemory(m_memory, m_bytes);
  }
  ScratchMemory(const ScratchMemory&) = delete;
  ScratchMemory& operator=(const ScratchMemory&) = delete;

  float* Get() const { return static_cast<float*>(m_memory); }

 private:
  ElementHost& m_host;
  std::uint32_t m_bytes;
  void* m_memory;
};

bool isFinite(const std::vector<float>& values) {
  return std::all_of(values.begin(), values.end(), [](float value) { return std::isfinite(value); });
}

}  // namespace

bool Level::IsProcessingEnabled() const {
  return m_enable && (m_alwaysActive || GetElementHost()->IsEditorOpen());
}

std::uint32_t Level::scratchSize(std::uint32_t frames) const {
  const std::uint32_t bytes = GetChannelCount() * frames * sizeof(float);
  return (bytes + 7) & ~7u;
}

void Level::ProcessStage(std::uint32_t frames, float** channels) {
  if (!IsProcessingEnabled()) return;
  StreamState& stream = m_streams[m_currentStream];
  if (stream.fullResetPending) ResetMeters(true);

  float* const* input = selectInput(frames, channels);
  const bool oversampled = UsesOversampling();
  if (oversampled) {
    stream.oversampler->Process(input, static_cast<std::int32_t>(frames),
                                stream.oversampledBlock.GetChannelPointers());
  }
  applyWeighting(stream, frames, input);
  if (GetChannelCount() > kMaxChannels) return;

  const float peakTarget = peakTargetLevel();
  takeMagnitudes(stream, frames, input, oversampled);
  if (m_hannRms) measureWholeRun(stream, frames, input, oversampled, peakTarget);
  for (std::uint32_t offset = 0; offset < frames; offset += kBlock) {
    measureBlock(stream, offset, std::min(kBlock, frames - offset), input, oversampled, peakTarget);
  }
  // Damaged audio must not stop the meter for good.
  if (!isFinite(stream.rms) || !isFinite(stream.peak) || !std::isfinite(stream.momentaryPower)) {
    stream.fullResetPending = true;
  }
  markUpdated(stream);

  postLoudnessResult(stream, frames);
  if (oversampled) stream.oversampledTail.Shift(frames * m_oversampling);
  m_samplesSinceReset += frames;
  postSurroundResult(stream, frames);
  postLevelResults(frames);
  m_resetHappened = false;
}

/// In the Mid/Side mode the first two channels are measured as their mean and half their difference.
float* const* Level::selectInput(std::uint32_t frames, float** channels) {
  if (m_meterSource != 1 || GetChannelCount() < 2 || m_enableLufs) return channels;
  const float* left = channels[0];
  const float* right = channels[1];
  float* mid = m_midSideBuffer.GetChannel(0);
  float* side = m_midSideBuffer.GetChannel(1);
  for (std::uint32_t i = 0; i < frames; ++i) {
    mid[i] = (left[i] + right[i]) * 0.5f;
    side[i] = (left[i] - right[i]) * 0.5f;
  }
  std::copy_n(channels, GetChannelCount(), m_measuredChannels.begin());
  m_measuredChannels[0] = mid;
  m_measuredChannels[1] = side;
  return m_measuredChannels.data();
}

void Level::measureBlock(StreamState& stream, std::uint32_t offset, std::uint32_t count, float* const* input,
                         bool oversampled, float peakTarget) {
  const bool measuresPeaks = m_enablePeak || m_enableRms || m_enableLufs || m_enableLeq;
  for (std::uint32_t c = 0; measuresPeaks && c < GetChannelCount(); ++c) {
    if (m_enableRms) updateRms(stream, c, count, input[c] + offset);
    const float* magnitudes = blockMagnitudes(stream, c, offset, oversampled);
    const float peak = IPP::Max_Float(oversampled ? count * m_oversampling : count, magnitudes);
    if (m_countOvers && peak >= peakTarget) {
      countOvers(stream, c, count, magnitudes, oversampled, peakTarget);
    }
    if (m_enablePeak) updatePeak(stream, c, peak);
    if (measuresLufs() || measuresLeq()) measureLoudness(stream, c, offset, count);
  }
  ++stream.blockCounter;
  stream.sampleCount += count;
  if (measuresLufs()) finishLoudnessBlock(stream);
  if (measuresLeq()) finishLeqBlock(stream);
}

void Level::updateRms(StreamState& stream, std::uint32_t channel, std::uint32_t count,
                      const float* input) const {
  float squares[kBlock];
  IPP::Mul_Float(count, input, input, squares);
  const float power = stream.rmsIntegrators.channels[channel].Process(count, squares);
  float& hold = stream.rmsHold[channel];
  stream.rms[channel] = power;
  stream.rmsMax[channel] = std::max(stream.rmsMax[channel], power);
  if (power > hold) {
    hold = power;
    stream.rmsHoldCounter[channel] = 0;
  } else if (++stream.rmsHoldCounter[channel] > m_peakHoldBlocks && m_peakHoldBlocks != 0) {
    hold = hold > kLowestHeld ? std::max(hold * m_rmsBlockDecay, power) : 0;
  }
}

void Level::updatePeak(StreamState& stream, std::uint32_t channel, float blockPeak) const {
  float& peak = stream.peak[channel];
  peak = std::max(stream.peakResetPending[channel] ? 0 : fade(peak, m_peakBlockDecay), blockPeak);
  stream.peakResetPending[channel] = false;
  updateOverIndicator(stream, channel, blockPeak);

  float& hold = stream.peakHold[channel];
  std::uint32_t& counter = stream.peakHoldCounter[channel];
  if (peak > hold) {
    hold = peak;
    counter = 1;
  } else {
    if (counter != 0 && ++counter > m_peakHoldBlocks && m_peakHoldBlocks != 0) counter = 0;
    if (counter == 0) hold = std::max(fade(hold, m_peakBlockDecay), peak);
  }
  stream.peakMax[channel] = std::max(stream.peakMax[channel], peak);
}

void Level::updateOverIndicator(StreamState& stream, std::uint32_t channel, float blockPeak) const {
  std::uint32_t& counter = stream.overHoldCounter[channel];
  if (m_enableLufs && blockPeak > kNearFullScale) {
    stream.overIndicator[channel] = true;
    counter = 1;
  } else if (counter != 0 && ++counter > m_overHoldBlocks) {
    stream.overIndicator[channel] = false;
    counter = 0;
  }
}

void Level::measureWholeRun(StreamState& stream, std::uint32_t frames, float* const* input, bool oversampled,
                            float peakTarget) const {
  const ScratchMemory scratch(*GetElementHost(), scratchSize(frames));
  for (std::uint32_t c = 0; c < GetChannelCount(); ++c) {
    if (m_enableRms || m_hannRmsAlways) {
      float* powers = scratch.Get() + std::size_t(c) * frames;
      IPP::Mul_Float(frames, input[c], input[c], powers);
      stream.squareSum[c] += IPP::Sum_Float(frames, powers);
      findRmsExtremes(stream, c, frames, powers);
    }
    stream.sampleSum[c] += IPP::Sum_Float(frames, input[c]);
    findSamplePeak(stream, c, frames, input[c]);
    if (oversampled) findTruePeak(stream, c, frames * m_oversampling, peakTarget);
  }
}

/// Replaces the powers by their running means. Those of a window that isn't full yet don't count.
void Level::findRmsExtremes(StreamState& stream, std::uint32_t channel, std::uint32_t frames,
                            float* powers) const {
  stream.hannRmsFilters.accumulators[channel].ProcessPowers(frames, powers);
  const std::uint64_t half = stream.hannRmsHalfLength;
  const std::uint64_t window = 2 * half + 1;
  const std::uint64_t missing = window - std::min(window, stream.sampleCount);
  if (missing >= frames) return;
  const auto skipped = static_cast<std::uint32_t>(missing);
  const auto positionOf = [&](std::uint32_t index) {
    return Position{stream.sampleCount + skipped + index - half, true};
  };
  float extreme = 0;
  const std::uint32_t lowest = IPP::MinIndex_Float(frames - skipped, powers + skipped, &extreme);
  if (extreme < stream.minValue[channel]) {
    stream.minValue[channel] = extreme;
    stream.minPosition[channel] = positionOf(lowest);
  }
  const std::uint32_t highest = IPP::MaxIndex_Float(frames - skipped, powers + skipped, &extreme);
  if (extreme > stream.maxValue[channel]) {
    stream.maxValue[channel] = extreme;
    stream.maxPosition[channel] = positionOf(highest);
  }
}

// Results

void Level::postLoudnessResult(const StreamState& stream, std::uint32_t frames) {
  LoudnessHistoryResult* result = m_loudnessDelegate->BeginResult();
  if (!result) return;
  float meanPower = 0;
  for (const float power : stream.rms) meanPower += power / static_cast<float>(GetChannelCount());
  const float values[] = {stream.momentaryPower, stream.shortTermPower, stream.integratedPower, meanPower};
  std::copy(std::begin(values), std::end(values), result->values.begin());
  result->streamIndex = m_currentStream;
  result->frameCount = frames;
  result->resetHappened = m_resetHappened;
  result->samplesSinceReset = m_samplesSinceReset;
  m_loudnessDelegate->PostResult(result);
}

void Level::postSurroundResult(const StreamState& stream, std::uint32_t frames) {
  SurroundResult* result = m_surroundDelegate->BeginResult();
  if (!result) return;
  for (std::size_t c = 0; c < stream.rms.size(); ++c) {
    result->values[c] = std::sqrt(stream.rms[c]) * rmsStandardGain();
  }
  result->frameCount = frames;
  result->resetHappened = m_resetHappened;
  m_surroundDelegate->PostResult(result);
}

void Level::postLevelResults(std::uint32_t frames) {
  for (std::uint32_t stream = 0; stream < m_levelDelegates.size(); ++stream) {
    LevelResult* result = m_levelDelegates[stream]->BeginResult();
    if (!result) continue;
    FillChannelRecords(stream, result->channels, 0, true);
    result->frameCount = frames;
    result->channelCount = GetChannelCount();
    m_levelDelegates[stream]->PostResult(result);
  }
}

/// Either a full-scale sine or a full-scale square wave reads 0 dB.
float Level::rmsStandardGain() const {
  return m_rmsStandard == 0 ? 1.4142135f : 1;
}

bool Level::FillChannelRecords(std::uint32_t streamIndex, std::vector<LevelResult::ChannelRecord>& records,
                               std::uint32_t readerIndex, bool force) {
  const std::uint32_t channels = GetChannelCount();
  if (streamIndex >= m_streams.size() || records.size() < channels) return false;
  StreamState& stream = m_streams[streamIndex];
  if (!force) {
    if (readerIndex >= stream.updatePending.size() || !stream.updatePending[readerIndex]) return false;
    stream.updatePending[readerIndex] = false;
  }
  for (std::uint32_t c = 0; c < channels; ++c) {
    fillLevels(stream, c, records[c]);
    fillLoudness(stream, records[c]);
    fillWholeRun(stream, c, records[c]);
  }
  return true;
}

void Level::fillLevels(const StreamState& stream, std::uint32_t c, LevelResult::ChannelRecord& record) const {
  if (m_enablePeak) {
    record.peak = stream.peak[c];
    record.peakHold = stream.peakHold[c];
    record.peakMax = stream.peakMax[c];
    record.peakK = record.peak * m_kReferenceGain;
    record.peakHoldK = record.peakHold * m_kReferenceGain;
    record.peakMaxK = record.peakMax * m_kReferenceGain;
  }
  if (m_enableRms) {
    const float rms = std::sqrt(stream.rms[c]) * rmsStandardGain();
    record.rms = std::isfinite(rms) ? rms : 0;
    record.rmsHold = std::sqrt(stream.rmsHold[c]) * rmsStandardGain();
    record.rmsMax = std::sqrt(stream.rmsMax[c]) * rmsStandardGain();
    record.rmsK = record.rms * m_kReferenceGain;
    record.rmsHoldK = record.rmsHold * m_kReferenceGain;
  }
  record.overFlag = stream.overFlag[c];
  record.overIndicator = stream.overIndicator[c];
  record.overCount = stream.overCount[c];
}

void Level::fillLoudness(const StreamState& stream, LevelResult::ChannelRecord& record) const {
  record.lraLowDb = stream.lraLowDb;
  record.lraHighDb = stream.lraHighDb;
  record.momentary = std::sqrt(stream.momentaryPower);
  record.shortTerm = std::sqrt(stream.shortTermPower);
  record.integrated = std::sqrt(stream.integratedPower);
  record.momentaryHold = std::sqrt(stream.momentaryHold);
  record.momentaryMax = std::sqrt(stream.momentaryMax);
  record.shortTermMax = std::sqrt(stream.shortTermMax);
  record.integratedMax = std::sqrt(stream.integratedPowerMax);
  record.momentaryMaxPosition = stream.momentaryMaxPosition;
  record.shortTermMaxPosition = stream.shortTermMaxPosition;
  // 0 dB is a full-scale sine wave.
  record.leqMomentary = std::sqrt(2 * stream.leqMomentaryPower);
  record.leqShortTerm = std::sqrt(2 * stream.leqShortTermPower);
  record.leqIntegrated = std::sqrt(2 * stream.leqIntegratedPower);
  record.relativeTargetGain = m_relativeTargetGain;
}

void Level::fillWholeRun(const StreamState& stream, std::uint32_t c,
                         LevelResult::ChannelRecord& record) const {
  const float gain = rmsStandardGain();
  const long double samples = std::max<std::uint64_t>(stream.sampleCount, 1);
  record.peakPosition = stream.peakPosition[c];
  record.truePeakPosition = stream.truePeakPosition[c];
  record.lastOverPosition = stream.lastOverPosition[c];
  record.maxPosition = stream.maxPosition[c];
  record.minPosition = stream.minPosition[c];
  record.samplePeak = stream.samplePeak[c];
  record.truePeak = stream.truePeak[c];
  record.meanSquare = static_cast<float>(stream.squareSum[c] * gain * gain / samples);
  record.windowedRmsMax = static_cast<float>(std::sqrt(stream.maxValue[c])) * gain;
  record.windowedRmsMin = static_cast<float>(std::sqrt(stream.minValue[c])) * gain;
  record.dcOffset = static_cast<float>(stream.sampleSum[c] / samples);
}

}  // namespace DSP::Meter::Level
