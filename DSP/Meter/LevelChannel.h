#pragma once

#include <cstdint>

#include "DSP/Meter/LevelResult.h"

namespace DSP::Meter::Level {

/// Levels rise and fall in blocks of this many samples.
inline constexpr std::uint32_t kBlock = 128;

/// How readings fall and how long they are held. All times count blocks.
struct Ballistics {
  std::uint32_t holdBlocks = 0;  ///< 0: for ever.
  std::uint32_t overHoldBlocks = 0;
  float powerDecay = 0;      ///< What is left of a power after a block.
  float amplitudeDecay = 0;  ///< What is left of an amplitude.
};

/// The largest recent power: it stays for the hold time and then falls.
class HeldPower {
 public:
  void Update(float power, const Ballistics& ballistics);
  void Reset() { *this = HeldPower(); }
  float Get() const { return m_power; }

 private:
  float m_power = 0;
  std::uint32_t m_age = 0;
};

/// Peak and RMS level of one channel. Processing thread only.
class LevelChannel {
 public:
  void UpdatePeak(float blockPeak, const Ballistics& ballistics);
  /// Lights the indicator when the block came close to full scale.
  void UpdateOverIndicator(bool isNearFullScale, const Ballistics& ballistics);
  void AddOvers(std::uint32_t count);
  void UpdateRms(float power, const Ballistics& ballistics);

  /// Only a full reset clears the maxima and the overs.
  void Reset(bool full);
  void ResetHolds();
  void ResetOvers();

  float GetRmsPower() const { return m_rms; }
  /// False after damaged audio, which would stay for ever.
  bool IsFinite() const;

  void FillPeak(LevelResult::ChannelRecord& record, float kReferenceGain) const;
  void FillRms(LevelResult::ChannelRecord& record, float standardGain, float kReferenceGain) const;
  void FillOvers(LevelResult::ChannelRecord& record) const;

 private:
  float m_peak = 0;
  float m_peakHold = 0;
  std::uint32_t m_peakHoldAge = 0;  ///< 0: not holding.
  float m_peakMax = 0;
  float m_rms = 0;  ///< A power, like the next two.
  HeldPower m_rmsHold;
  float m_rmsMax = 0;
  bool m_overFlag = false;
  bool m_overIndicator = false;
  std::uint32_t m_overIndicatorAge = 0;
  std::uint32_t m_overCount = 0;
};

}  // namespace DSP::Meter::Level
