#pragma once

#include <cstdint>
#include <vector>

#include "DSP/Elements/RunningHanns.h"
#include "DSP/Meter/LevelResult.h"

namespace DSP::Meter::Level {

/// What the analysis of a whole recording finds out about its channels: peaks with their positions, the
/// extremes of a windowed RMS level and means. Positions count samples since the last reset. Processing
/// thread only, once built.
class LevelAnalysis {
 public:
  LevelAnalysis(std::uint32_t channels, float sampleRate);

  /// Only a full reset clears the peaks and the means.
  void Reset(bool full);

  // For each piece, which begins at `start`:

  void FindSamplePeak(std::uint32_t channel, std::uint64_t start, std::uint32_t frames, const float* input);
  /// Has to follow the sample peak, which a true peak can't be lower than. `target` is the level of an over.
  void TakeTruePeak(std::uint32_t channel, float level, Position position, float target);
  void MeasureMean(std::uint32_t channel, std::uint32_t frames, const float* input);
  /// `scratch` takes as many values as there are frames.
  void MeasureRms(std::uint32_t channel, std::uint64_t start, std::uint32_t frames, const float* input,
                  float* scratch);

  /// `sampleCount` is the length of the recording so far, `standardGain` that of all RMS levels.
  void Fill(std::uint32_t channel, std::uint64_t sampleCount, float standardGain,
            LevelResult::ChannelRecord& record) const;

 private:
  struct Extreme {
    double power;
    Position position = {};
  };
  struct Channel {
    float samplePeak = 0, truePeak = 0;
    Position peakPosition, truePeakPosition, lastOverPosition;
    long double squareSum = 0, sampleSum = 0;
    Extreme lowest = {1e30}, highest = {0};
  };

  std::uint32_t m_halfWindow;
  RunningHanns<float> m_rmsWindow;
  std::vector<Channel> m_channels;
};

}  // namespace DSP::Meter::Level
