#include <algorithm>
#include <cmath>

#include "DSP/Meter/LevelStream.h"
#include "DSP/Toolkit/IPPArithmetic.h"

// Loudness as ITU-R BS.1770 and the EBU's loudness range have it, with windows and gating blocks of our own:
// the statistics count one value for every 128 samples, taken from smooth overlapping windows.

namespace DSP::Meter::Level {
namespace {

constexpr float kSilence = 1e-30f;
constexpr float kRelativeGateDb = -10;
constexpr float kRangeGateDb = -20;
/// How often the histograms are read, in blocks. A power of two.
constexpr std::uint64_t kStatisticsInterval = 16;

float flush(float power) {
  return power < kSilence ? 0 : power;
}

double toDecibels(double power) {
  return power < 1e-20 ? -200 : 10 * std::log10(power);
}

template <typename T>
T weightedTotal(const std::vector<T>& powers, const std::vector<float>& weights) {
  T total = 0;
  for (std::size_t c = 0; c < weights.size(); ++c) total += powers[c] * weights[c];
  return total;
}

/// The first bin of those that lie no more than `gateDb` below the mean.
std::int64_t gatedBin(double meanPower, float gateDb) {
  return std::max<std::int64_t>(LoudnessHistogram::BinOf(static_cast<float>(toDecibels(meanPower) + gateDb)),
                                0);
}

struct GatedSum {
  double energy = 0;
  std::uint64_t count = 0;

  void Add(const LoudnessHistogram& histogram, std::int64_t firstBin) {
    const std::vector<float>& powers = LoudnessHistogram::BinPowers();
    for (std::size_t bin = firstBin; bin < histogram.bins.size(); ++bin) {
      energy += static_cast<float>(histogram.bins[bin]) * powers[bin];
      count += histogram.bins[bin];
    }
  }
  double GetMean() const { return count == 0 ? 0 : energy / count; }
};

/// The level below which `share` of the `total` blocks from `firstBin` on lie.
float percentile(const LoudnessHistogram& histogram, std::int64_t firstBin, std::uint64_t total,
                 double share) {
  const double target = share * total;
  double reached = 0;
  for (std::size_t bin = firstBin; bin < histogram.bins.size(); ++bin) {
    const double count = histogram.bins[bin];
    if (reached + count > target) return LoudnessHistogram::LevelOf(bin + (target - reached) / count);
    reached += count;
  }
  return LoudnessHistogram::LevelOf(LoudnessHistogram::kBins - 1);
}

}  // namespace

const std::vector<float>& LoudnessHistogram::BinPowers() {
  static const std::vector<float> powers = [] {
    std::vector<float> result(kBins);
    for (std::uint32_t bin = 0; bin < kBins; ++bin) {
      const float amplitude = std::exp(LevelOf(bin) * 0.115129255f);
      result[bin] = amplitude * amplitude;
    }
    return result;
  }();
  return powers;
}

std::int64_t LoudnessHistogram::BinOf(float decibels) {
  return std::llrint((decibels - kFloorDb) * kBinsPerDb);
}

void LoudnessHistogram::Clear() {
  std::fill(bins.begin(), bins.end(), 0);
  powerSum = 0;
  count = 0;
}

void LoudnessHistogram::Count(float power) {
  const auto level = static_cast<float>(toDecibels(power));
  if (!(level > kFloorDb)) return;
  const std::int64_t bin = std::min<std::int64_t>(BinOf(level), kBins - 1);
  ++bins[bin];
  powerSum += BinPowers()[bin];
  ++count;
}

float LoudnessWindow::Smooth(std::uint32_t channel, float sum) {
  const float mean = flush(sum) / sums.channels[channel].GetLength();
  return flush(static_cast<float>(hann.accumulators[channel].Process(mean)));
}

void Level::applyWeighting(StreamState& stream, std::uint32_t frames, float* const* input) {
  float* const* weighted = m_weightedBuffer.GetChannelPointers();
  if (measuresLufs()) {
    stream.kShelf->ProcessChannels(frames, input, weighted);
    stream.kHighPass->ProcessChannelsInPlace(frames, weighted);
  } else if (measuresLeq()) {
    IIRFilter& filter = m_leqWeightingFilter == 0 ? *stream.aWeighting : *stream.mWeighting;
    filter.ProcessChannels(frames, input, weighted);
  }
}

void Level::measureLoudness(StreamState& stream, std::uint32_t channel, std::uint32_t offset,
                            std::uint32_t count) const {
  const float* samples = m_weightedBuffer.GetChannel(static_cast<int>(channel)) + offset;
  double squares[kBlock];
  for (std::uint32_t i = 0; i < count; ++i) squares[i] = double{samples[i]} * samples[i];
  const double energy = IPP::Sum_Double(count, squares);
  stream.momentary.sums.channels[channel].Add(count, squares);
  stream.shortTerm.sums.channels[channel].Add(count, squares);
  const auto momentary = static_cast<float>(stream.momentary.sums.channels[channel].GetSum());
  const auto shortTerm = static_cast<float>(stream.shortTerm.sums.channels[channel].GetSum());

  if (measuresLufs()) {
    stream.momentaryChannelPower[channel] = stream.momentary.Smooth(channel, momentary);
    stream.shortTermChannelPower[channel] = stream.shortTerm.Smooth(channel, shortTerm);
    stream.channelEnergy[channel] += energy;
  } else {
    // The equivalent level is that of the channels' sum.
    stream.momentaryChannelPower[0] = (channel == 0 ? 0 : stream.momentaryChannelPower[0]) + momentary;
    stream.shortTermChannelPower[0] = (channel == 0 ? 0 : stream.shortTermChannelPower[0]) + shortTerm;
    stream.channelEnergy[0] += energy;
  }
}

void Level::finishLoudnessBlock(StreamState& stream) {
  const auto take = [&](const std::vector<float>& powers, std::uint64_t delay, float& power, float& max,
                        Position& maxPosition) {
    power = weightedTotal(powers, m_channelWeights);
    if (power <= max) return;
    max = power;
    maxPosition = {stream.sampleCount - std::min(stream.sampleCount, delay), true};
  };
  take(stream.momentaryChannelPower, stream.momentary.delay, stream.momentaryPower, stream.momentaryMax,
       stream.momentaryMaxPosition);
  take(stream.shortTermChannelPower, stream.shortTerm.delay, stream.shortTermPower, stream.shortTermMax,
       stream.shortTermMaxPosition);
  holdMomentaryLoudness(stream);
  stream.gatingHistogram.Count(stream.momentaryPower);
  stream.shortTermHistogram.Count(stream.shortTermPower);
  if (stream.blockCounter % kStatisticsInterval == 0) UpdateLoudness();
  if (!m_enableLufsGate) updateUngatedLoudness(stream);
}

void Level::holdMomentaryLoudness(StreamState& stream) const {
  if (stream.momentaryPower > stream.momentaryHold) {
    stream.momentaryHold = stream.momentaryPower;
    stream.momentaryHoldCounter = 0;
  } else if (++stream.momentaryHoldCounter > m_peakHoldBlocks && m_peakHoldBlocks != 0) {
    stream.momentaryHold = stream.momentaryHold > 1e-12f
                               ? std::max(stream.momentaryHold * m_rmsBlockDecay, stream.momentaryPower)
                               : 0;
  }
}

void Level::finishLeqBlock(StreamState& stream) const {
  stream.leqMomentaryPower = stream.momentary.Smooth(0, stream.momentaryChannelPower[0]);
  stream.leqShortTermPower = stream.shortTerm.Smooth(0, stream.shortTermChannelPower[0]);
  stream.leqIntegratedPower = static_cast<float>(stream.channelEnergy[0] / stream.sampleCount);
}

void Level::updateUngatedLoudness(StreamState& stream) const {
  if (stream.sampleCount == 0) return;
  stream.integratedPower =
      static_cast<float>(weightedTotal(stream.channelEnergy, m_channelWeights) / stream.sampleCount);
  stream.integratedPowerMax = std::max(stream.integratedPowerMax, stream.integratedPower);
}

void Level::UpdateLoudness() {
  if (m_noLoudness) return;
  StreamState& stream = m_streams[m_currentStream];

  const LoudnessHistogram& gating = stream.gatingHistogram;
  if (m_enableLufsGate && gating.count != 0) {
    GatedSum sum;
    sum.Add(gating, gatedBin(gating.GetMeanPower(), kRelativeGateDb));
    stream.integratedPower = static_cast<float>(sum.GetMean());
    stream.integratedPowerMax = std::max(stream.integratedPowerMax, stream.integratedPower);
  } else if (m_enableLufs && !m_enableLufsGate) {
    updateUngatedLoudness(stream);
  }

  const LoudnessHistogram& range = stream.shortTermHistogram;
  if (range.count == 0) return;
  const std::int64_t first = gatedBin(range.GetMeanPower(), kRangeGateDb);
  GatedSum sum;
  sum.Add(range, first);
  stream.lraLowDb = sum.count == 0 ? -400 : percentile(range, first, sum.count, 0.1);
  stream.lraHighDb = sum.count == 0 ? -400 : percentile(range, first, sum.count, 0.95);
}

float Level::GetCombinedIntegratedLoudness(const std::vector<const Level*>& meters) {
  if (meters.empty()) return 0;
  const auto streamOf = [](const Level* meter) -> const StreamState& {
    return meter->m_streams[meter->m_currentStream];
  };

  if (!meters.front()->m_enableLufsGate) {
    long double energy = 0;
    std::uint64_t samples = 0;
    for (const Level* meter : meters) {
      energy += weightedTotal(streamOf(meter).channelEnergy, meter->m_channelWeights);
      samples += streamOf(meter).sampleCount;
    }
    return samples == 0 ? 0 : static_cast<float>(std::sqrt(energy / samples));
  }

  long double powerSum = 0;
  std::uint64_t count = 0;
  for (const Level* meter : meters) {
    powerSum += streamOf(meter).gatingHistogram.powerSum;
    count += streamOf(meter).gatingHistogram.count;
  }
  const std::int64_t first =
      gatedBin(count == 0 ? 0 : static_cast<double>(powerSum / count), kRelativeGateDb);
  GatedSum sum;
  for (const Level* meter : meters) sum.Add(streamOf(meter).gatingHistogram, first);
  return static_cast<float>(std::sqrt(sum.GetMean()));
}

}  // namespace DSP::Meter::Level
