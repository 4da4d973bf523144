#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "DSP/Elements/RunningHanns.h"
#include "DSP/Meter/Level.h"
#include "DSP/Meter/RunningAverages.h"
#include "DSP/Processors/DataTail.h"
#include "DSP/Processors/ResampleInt.h"
#include "DSP/Toolkit/IIRFilter.h"

namespace DSP::Meter::Level {

/// The measuring blocks of the level meter, in samples. Counters of holds count these.
inline constexpr std::uint32_t kBlock = 128;
/// Magnitudes of the past that `oversampledTail` keeps.
inline constexpr std::uint32_t kTruePeakHistory = 4;

/// A table that turns loudness into counts: bin i stands for -70 dB + i / 40 dB.
struct LoudnessHistogram {
  static constexpr std::uint32_t kBins = 4096;
  static constexpr float kBinsPerDb = 40;
  static constexpr float kFloorDb = -70;

  /// The mean squares that the bins stand for.
  static const std::vector<float>& BinPowers();
  static std::int64_t BinOf(float decibels);
  static float LevelOf(double bin) { return static_cast<float>(kFloorDb + bin / kBinsPerDb); }

  void Clear();
  /// Leaves out everything that isn't above the floor.
  void Count(float power);
  /// Of all that was counted.
  double GetMeanPower() const { return static_cast<double>(powerSum / count); }

  std::vector<std::uint64_t> bins = std::vector<std::uint64_t>(kBins);
  long double powerSum = 0;
  std::uint64_t count = 0;
};

/// A window over the weighted signal: a plain sum over the samples, then a Hann window over the blocks.
struct LoudnessWindow {
  void Setup(std::uint32_t channels, std::uint32_t length, std::uint32_t hannHalfLength);
  void Reset();
  /// The mean square over the window, from the sum that `sums` gave for this block.
  float Smooth(std::uint32_t channel, float sum);

  RunningSums<double> sums;
  RunningHanns<double> hann;
  /// How many samples the window's centre lies behind the end of a block.
  std::uint64_t delay = 0;
};

/// All lists hold one entry for each channel. Powers are mean squares, levels amplitudes.
struct Level::StreamState {
  bool fullResetPending = false;
  /// One for each reader: there is something that it hasn't read.
  std::vector<bool> updatePending;

  std::vector<std::uint32_t> peakHoldCounter;  ///< 0: not holding.
  std::vector<float> peak, peakHold, peakMax;
  std::vector<bool> peakResetPending;
  std::vector<float> rms, rmsHold, rmsMax;  ///< Powers.
  std::vector<std::uint32_t> rmsHoldCounter;
  RunningExps<float> rmsIntegrators;

  std::vector<std::uint32_t> overHoldCounter;
  std::vector<bool> overFlag;
  std::vector<bool> overIndicator;
  std::vector<std::uint32_t> overCount;

  std::uint64_t blockCounter = 0;
  /// The scale of all positions.
  std::uint64_t sampleCount = 0;

  // Loudness

  std::shared_ptr<IIRFilter> kShelf, kHighPass, aWeighting, mWeighting;
  LoudnessWindow momentary, shortTerm;
  std::vector<float> momentaryChannelPower, shortTermChannelPower;
  LoudnessHistogram gatingHistogram, shortTermHistogram;
  /// Sums of squares of everything that was measured. The equivalent level keeps that of all channels in the
  /// first entry.
  std::vector<long double> channelEnergy;
  float lraLowDb = 0, lraHighDb = 0;
  float momentaryPower = 0, shortTermPower = 0, integratedPower = 0;
  float momentaryHold = 0;
  std::uint32_t momentaryHoldCounter = 0;
  float momentaryMax = 0, shortTermMax = 0, integratedPowerMax = 0;
  Position momentaryMaxPosition, shortTermMaxPosition;
  float leqMomentaryPower = 0, leqShortTermPower = 0, leqIntegratedPower = 0;

  // Peaks between the samples

  std::shared_ptr<ResampleInt> oversampler;
  DataTail oversampledBlock;
  /// The magnitudes of the piece, behind the latest ones of the piece before.
  DataTail oversampledTail;

  // Only in the analysis mode

  RunningHanns<float> hannRmsFilters;
  std::uint32_t hannRmsHalfLength = 0;
  std::vector<float> samplePeak, truePeak;
  std::vector<Position> peakPosition, truePeakPosition, lastOverPosition, minPosition, maxPosition;
  std::vector<long double> squareSum, sampleSum;
  std::vector<double> minValue, maxValue;  ///< Of the windowed power.
};

}  // namespace DSP::Meter::Level
