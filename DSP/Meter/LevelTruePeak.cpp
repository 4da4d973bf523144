#include <algorithm>
#include <cmath>

#include "DSP/Meter/LevelStream.h"
#include "DSP/Toolkit/IPPArithmetic.h"
#include "DSP/Toolkit/IPPMemory.h"
#include "DSP/Toolkit/Levels.h"

namespace DSP::Meter::Level {
namespace {

/// The search for the largest value lags behind by this much, so that its neighbours are always there.
constexpr std::int64_t kSearchLag = 2;

/// The top of the Catmull-Rom curve between p1 and p2.
float cubicPeak(float p0, float p1, float p2, float p3) {
  const float d = 3 * (p1 - p2) + p3 - p0;
  if (std::abs(d) < 1e-30f) return std::max(p1, p2);
  const float e = 4 * p2 - 5 * p1 + 2 * p0 - p3;
  const float root = std::sqrt(std::max(e * e - 3 * d * (p2 - p0), 0.0f));
  const float first = (root - e) / (3 * d);
  const float second = (-root - e) / (3 * d);
  const float t = std::abs(first - 0.5f) < std::abs(second - 0.5f) ? first : second;
  return p1 + ((d * t + e) * t + (p2 - p0)) * 0.5f * t;
}

/// What a curve through the values reaches around the largest one, which `top` points to.
float refinePeak(const float* top) {
  const float before = top[-1];
  const float after = top[1];
  if (!(before < *top && after <= *top)) return *top;
  const float* start = before <= after ? top : top - 1;
  return std::max(*top, cubicPeak(start[-1], start[0], start[1], start[2]));
}

}  // namespace

bool Level::UsesOversampling() const {
  return m_detectIntersamplePeaks || (m_enableLufs && !m_allowNoIntersamplePeaksInLufs);
}

/// A full-scale sample doesn't reach a target of 0 dB yet.
float Level::peakTargetLevel() const {
  return DecibelsToLinear(m_peakTarget) + 1e-6f;
}

void Level::takeMagnitudes(StreamState& stream, std::uint32_t frames, float* const* input,
                           bool oversampled) const {
  const std::uint32_t count = frames * m_oversampling;
  for (int c = 0; c < stream.oversampledTail.GetChannelCount(); ++c) {
    float* magnitudes = stream.oversampledTail.GetChannel(c);
    if (oversampled) {
      IPP::Abs_Float(count, stream.oversampledBlock.GetChannel(c), magnitudes + kTruePeakHistory);
    } else {
      IPP::Abs_Float(frames, input[c], magnitudes);
    }
  }
  if (oversampled) stream.oversampledTail.SetFill(stream.oversampledTail.GetFill() + static_cast<int>(count));
}

const float* Level::blockMagnitudes(const StreamState& stream, std::uint32_t channel, std::uint32_t offset,
                                    bool oversampled) const {
  return stream.oversampledTail.GetChannel(static_cast<int>(channel)) +
         (oversampled ? kTruePeakHistory + offset * m_oversampling : offset);
}

/// A sample counts once, however many values between it and the next one reach the target.
void Level::countOvers(StreamState& stream, std::uint32_t channel, std::uint32_t count,
                       const float* magnitudes, bool oversampled, float peakTarget) const {
  const std::uint32_t perSample = oversampled ? m_oversampling : 1;
  std::uint32_t overs = 0;
  for (std::uint32_t i = 0; i < count; ++i) {
    if (IPP::Max_Float(perSample, magnitudes + i * perSample) >= peakTarget) ++overs;
  }
  if (overs == 0) return;
  stream.overFlag[channel] = true;
  stream.overCount[channel] += overs;
}

void Level::findSamplePeak(StreamState& stream, std::uint32_t channel, std::uint32_t frames,
                           const float* input) const {
  for (std::uint32_t i = 0; i < frames; ++i) {
    const float magnitude = std::abs(input[i]);
    if (magnitude <= stream.samplePeak[channel]) continue;
    stream.samplePeak[channel] = magnitude;
    stream.peakPosition[channel] = {stream.sampleCount + i, true};
  }
}

/// Looks through `count` oversampled magnitudes, beginning with those that the last search left out.
void Level::findTruePeak(StreamState& stream, std::uint32_t channel, std::uint32_t count,
                         float peakTarget) const {
  const float* magnitudes = stream.oversampledTail.GetChannel(static_cast<int>(channel)) + kTruePeakHistory;
  float peak = 0;
  const std::int64_t top =
      std::int64_t{IPP::MaxIndex_Float(count, magnitudes - kSearchLag, &peak)} - kSearchLag;
  if (count > 0 && m_cubicInterpolation) peak = refinePeak(magnitudes + top);

  if (peak > stream.truePeak[channel]) {
    const std::int64_t factor = m_oversampling;
    const std::int64_t sample = (factor / 2 + top - stream.oversampler->GetDelay()) / factor;
    const auto position = static_cast<std::int64_t>(stream.sampleCount) + sample;
    stream.truePeak[channel] = peak;
    stream.truePeakPosition[channel] = {static_cast<std::uint64_t>(std::max<std::int64_t>(position, 0)),
                                        true};
  }
  stream.truePeak[channel] = std::max(stream.truePeak[channel], stream.samplePeak[channel]);
  if (stream.truePeak[channel] >= peakTarget) {
    stream.lastOverPosition[channel] = stream.truePeakPosition[channel];
  }
}

void Level::FlushTruePeak() {
  StreamState& stream = m_streams[m_currentStream];
  if (measuresLufs()) UpdateLoudness();
  const std::uint32_t frames = stream.oversampler->GetDelay() / m_oversampling + 1;
  const std::uint32_t count = frames * m_oversampling;
  if (!UsesOversampling() || frames > m_midSideBuffer.GetCapacity()) return;

  m_midSideBuffer.Reset(0);
  stream.oversampler->Process(m_midSideBuffer.GetChannelPointers(), static_cast<std::int32_t>(frames),
                              stream.oversampledBlock.GetChannelPointers());
  const float peakTarget = peakTargetLevel();
  for (std::uint32_t c = 0; c < GetChannelCount(); ++c) {
    float* magnitudes = stream.oversampledTail.GetChannel(static_cast<int>(c)) + kTruePeakHistory;
    // The last values stand in the silence behind the recording, so they end the search without a lag.
    IPP::Abs_Float(count, stream.oversampledBlock.GetChannel(static_cast<int>(c)), magnitudes);
    const std::uint32_t room = stream.oversampledTail.GetMaxBlockSize() - count;
    IPP::Zero_Float(std::min<std::uint32_t>(room, kSearchLag), magnitudes + count);
    findTruePeak(stream, c, room >= kSearchLag ? count + kSearchLag : count, peakTarget);
  }
}

}  // namespace DSP::Meter::Level
