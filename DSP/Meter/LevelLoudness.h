#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "DSP/Elements/ChannelConfig.h"
#include "DSP/Elements/RunningHanns.h"
#include "DSP/Meter/LevelChannel.h"
#include "DSP/Meter/RunningAverages.h"
#include "DSP/Processors/DataTail.h"
#include "DSP/Toolkit/IIRFilter.h"

namespace DSP::Meter::Level {

struct WeightingFilters;

/// Counts blocks by their loudness. Bin i stands for -70 dB + i / 40 dB.
class LoudnessHistogram {
 public:
  void Reset();
  /// Leaves out what isn't above the lowest bin.
  void Count(float power);
  bool IsEmpty() const { return m_count == 0; }

  /// The mean power of the blocks that reach the mean of all plus `gateDb`, in all histograms together. 0
  /// without any.
  static double GetGatedPower(std::span<const LoudnessHistogram* const> histograms, float gateDb);
  /// The level in dB below which this share of the gated blocks lies; -400 without any.
  float GetPercentile(double share, float gateDb) const;

 private:
  static constexpr std::uint32_t kBins = 4096;
  static const std::vector<float>& binPowers();

  /// Kept here so that the processing thread finds the table ready.
  const float* m_binPowers = binPowers().data();
  std::vector<std::uint64_t> m_bins = std::vector<std::uint64_t>(kBins);
  long double m_powerSum = 0;
  std::uint64_t m_count = 0;
};

/// Mean squares of each channel over a smooth window: a plain one over the samples, then a Hann window over
/// the blocks.
class LoudnessWindow {
 public:
  LoudnessWindow(std::uint32_t channels, std::uint32_t length, std::uint32_t hannHalfLength);
  void Reset();
  /// Takes a block of squares and returns the power that the window now shows.
  float Process(std::uint32_t channel, std::uint32_t count, const double* squares);
  /// From the oldest sample that counts to the latest one.
  std::uint64_t GetLength() const { return m_length; }

 private:
  RunningSums<double> m_sums;
  RunningHanns<double> m_hann;
  std::uint64_t m_length;
};

/// Measures the loudness of a stream: the K-weighting, channel weights and gates of ITU-R BS.1770 and the
/// loudness range of the EBU, with windows of its own and one gating value for each block. In place of the
/// loudness it measures an equivalent level, which is A- or M-weighted and counts all channels alike. Reset
/// it in between.
///
/// Built at full size, which takes a while; then it belongs to the processing thread.
class LevelLoudness {
 public:
  enum class Weighting { K, A, M };

  LevelLoudness(ChannelConfig config, float sampleRate, std::uint32_t maxFrames);

  void Reset(bool full);
  void ResetMaxima();

  /// Measures a piece. Without the gate, the integrated loudness is that of everything since the last reset.
  void Process(Weighting weighting, bool gated, const Ballistics& ballistics, std::uint32_t frames,
               const float* const* input);
  /// Brings the integrated loudness and the loudness range up to date.
  void UpdateStatistics(bool gated);

  /// False after damaged audio, whose traces would stay for ever.
  bool IsFinite() const;
  float GetMomentaryPower() const { return m_readings.momentary; }
  float GetShortTermPower() const { return m_readings.shortTerm; }
  float GetIntegratedPower() const { return m_readings.integrated; }
  void Fill(LevelResult::ChannelRecord& record) const;

  /// The integrated loudness of all that was measured in several places. Allocates.
  static double GetCombinedPower(const std::vector<const LevelLoudness*>& streams, bool gated);

 private:
  /// Powers, and the range in dB.
  struct Readings {
    float momentary = 0, shortTerm = 0, integrated = 0;
    float leqMomentary = 0, leqShortTerm = 0, leqIntegrated = 0;
    float rangeLowDb = -400, rangeHighDb = -400;
  };
  struct Maximum {
    void Update(float newPower, Position newPosition);

    float power = 0;
    Position position;
  };

  LevelLoudness(std::vector<float> weights, const WeightingFilters& filters, float sampleRate,
                std::uint32_t maxFrames);
  void weigh(Weighting weighting, std::uint32_t frames, const float* const* input);
  void measureBlock(std::uint32_t offset, std::uint32_t count);
  void finishBlock(bool gated, const Ballistics& ballistics);
  void finishLeqBlock();
  void updateUngated();
  /// The centre of what the window shows now.
  Position positionOf(const LoudnessWindow& window) const;

  /// What the power of each channel counts.
  std::vector<float> m_weights;
  IIRFilter m_kShelf, m_kHighPass, m_aWeighting, m_mWeighting;
  DataTail m_weighted;
  LoudnessWindow m_momentaryWindow, m_shortTermWindow;
  std::vector<float> m_momentaryPowers, m_shortTermPowers;  ///< Of the latest block.
  std::vector<long double> m_energies;                      ///< Sums of all squares since the last reset.
  std::uint64_t m_sampleCount = 0;
  std::uint64_t m_blockCount = 0;
  LoudnessHistogram m_gatingHistogram, m_rangeHistogram;
  HeldPower m_momentaryHold;
  Readings m_readings;
  Maximum m_momentaryMax, m_shortTermMax;
  float m_integratedMax = 0;
};

}  // namespace DSP::Meter::Level
