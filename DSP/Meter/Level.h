#pragma once

#include <memory>
#include <vector>

#include "DSP/Elements/ElementDispatcher.h"
#include "DSP/Meter/LevelChannel.h"
#include "DSP/Meter/LevelResult.h"
#include "DSP/Meter/MeterResultDelegate.h"
#include "DSP/Processors/DataTail.h"

namespace DSP::Meter::Level {

/// Measures the audio that passes through it and never changes it: peak and RMS level with their holds, the
/// K-system's levels, peaks between the samples, loudness (momentary, short-term, integrated, range) and the
/// A- or M-weighted equivalent level. It measures while an editor is open, on up to 8 channels.
///
/// Measuring happens on the processing thread and in blocks of 128 samples. The user interface gets copies of
/// the readings, through a `LevelMeterCommand` or by subscribing to one of the result streams:
/// "LevelMeter Stream Level 0" (`LevelResult`), "LevelMeter Loudness" (`LoudnessHistoryResult`) and
/// "LevelMeter Surround Level" (`SurroundResult`).
///
/// Everything is sized for the sample rate and the layout at construction, which takes tens of milliseconds
/// for the first meter of a sample rate and less than one for the others.
class Level : public ElementDispatcher {
 public:
  struct Options {
    std::uint32_t streamCount = 1;      ///< At least 1.
    std::uint32_t updateFlagCount = 1;  ///< How many readers `FillChannelRecords` tells apart.
    bool persistSettings = true;        ///< The user's settings are remembered in the preferences.
    bool noLoudness = false;  ///< Measures neither loudness nor equivalent levels, and saves their memory.
    /// The analysis mode: extremes of the windowed RMS level, true peaks, their positions, means of the whole
    /// run.
    bool hannRms = false;
    bool hannRmsAlways = false;    ///< Goes on with the windowed RMS level while "Enable RMS" is off.
    bool countOvers = true;        ///< Counts the samples that reach the peak target.
    bool lowOversampling = false;  ///< Finds peaks between samples with less work and less precision.
    bool alwaysActive = false;     ///< Measures also while no editor is open.
    float loudnessTarget = 0;      ///< LUFS; counts only with `hasLoudnessTarget`.
    bool hasLoudnessTarget = false;

    // Defaults of the parameters of these names, where they differ from the usual ones.

    checked_value<bool> detectIntersamplePeaks = {};
    checked_value<bool> enableRms = {};
    checked_value<bool> enablePeak = {};
    checked_value<bool> enableLufs = {};
    checked_value<bool> cubicInterpolation = {};
  };

  enum Param : std::uint32_t {
    kEnable,
    kShowPeakHold,
    kDetectIntersamplePeaks,
    kCubicInterpolation,
    kEnableRms,
    kEnablePeak,
    kEnableLufs,
    kEnableLeq,
    kEnableLufsGate,
    kLoudnessOverflow,
    kAllowNoIntersamplePeaksInLufs,
    kPeakRmsScaleType,
    kKSystemScaleType,
    kLufsScaleType,
    kMeterSource,
    kRmsTime,
    kRmsStandard,
    kPeakHoldTime,
    kReadoutType,
    kDisplayType,
    kLeqWeightingFilter,
    kLufsTargetType,
    kIntegratedLoudnessValue,
    kPeakTarget,
    kLoudnessTarget,
    kLoudnessTolerance,
  };

  using Position = Meter::Level::Position;

  static std::shared_ptr<Level> Create(ElementHost* host, float sampleRate, ChannelConfig config, String name,
                                       const Options& options);

  Level(ElementHost* host, ChannelConfig config, String name, const Options* options, float sampleRate);
  Level(ElementHost* host, ChannelConfig config, String name, std::uint32_t streamCount, bool persistSettings,
        float sampleRate, float loudnessTarget, std::uint32_t updateFlagCount, bool noLoudness,
        checked_value<bool> detectIntersamplePeaks, checked_value<bool> enableRms,
        checked_value<bool> enablePeak, checked_value<bool> enableLufs, bool hannRms);
  ~Level() override;

  std::uint32_t ComputeSystemDelay(ElementThreadID thread) const override;
  void Reset() override;
  void ProcessStage(std::uint32_t frames, float** channels) override;
  bool IsProcessingEnabled() const override;
  std::uint32_t GetScratchMemorySize() const override;

  // All the following belongs to the processing side: the processing thread, or a command's `Execute`.

  /// Copies a stream's readings into the first records, one for each channel. Unless `force` is set, it does
  /// so only when there is something new for that reader. False when nothing was copied.
  bool FillChannelRecords(std::uint32_t streamIndex, std::vector<LevelResult::ChannelRecord>& records,
                          std::uint32_t readerIndex, bool force);

  /// Starts to measure anew. Only a full reset clears maxima, overs and their positions; the extremes of the
  /// windowed RMS level go with every reset.
  void ResetMeters(bool full);
  /// Clears the holds and maxima of a channel and the loudness maxima of its stream. `requestFull` has the
  /// next block begin with a full reset.
  void ResetChannelHolds(std::uint32_t stream, std::uint32_t channel, bool requestFull);
  void ResetAllHolds(bool requestFull);
  void ResetOvers(std::uint32_t stream, std::uint32_t channel);
  void ResetAllOvers();

  /// Chooses the stream that is measured from now on.
  void SetCurrentStream(std::uint32_t index);
  /// As `ElementImpl`'s, and keeps the element's latency in step. The host hears of it for that thread.
  void ConfigureBlockSplitters(ElementThreadID thread, std::uint32_t pieceSize);

  /// Whether peaks are looked for between the samples, which costs more than all the rest.
  bool UsesOversampling() const;
  /// At the end of a recording: looks for true peaks also in what the oversampling filter still holds back.
  /// Allocates.
  void FlushTruePeak();
  /// Brings the integrated loudness and the loudness range up to date.
  void UpdateLoudness();
  /// The integrated loudness of all that the meters measured together, as an amplitude.
  static float GetCombinedIntegratedLoudness(const std::vector<const Level*>& meters);

 private:
  struct StreamState;

  Level(ElementHost* host, ChannelConfig config, String name, const Options& options, float sampleRate);

  void registerParams(const Options& options);
  void setRmsTime(float milliseconds);
  void setPeakHoldTime(float milliseconds);
  void updateTargetGain();

  StreamState& currentStream() const { return *m_streams[m_currentStream]; }
  bool isChannelOf(std::uint32_t stream, std::uint32_t channel) const;
  float rmsStandardGain() const;
  float peakTargetLevel() const;

  void measure(std::uint32_t frames, float** channels);
  float* const* selectInput(std::uint32_t frames, float** channels);
  void measureLoudness(StreamState& stream, std::uint32_t frames, const float* const* input) const;
  void measureLevels(StreamState& stream, std::uint32_t frames, const float* const* input) const;
  void analyse(StreamState& stream, std::uint32_t frames, const float* const* input) const;
  void takeTruePeaks(StreamState& stream) const;

  void postLoudnessResult(const StreamState& stream, std::uint32_t frames);
  void postSurroundResult(const StreamState& stream, std::uint32_t frames);
  void postLevelResults(std::uint32_t frames);

  bool m_noLoudness;
  bool m_countOvers;
  bool m_alwaysActive;
  bool m_hannRmsAlways;
  std::vector<std::unique_ptr<StreamState>> m_streams;
  std::uint32_t m_currentStream = 0;
  DataTail m_midSideBuffer;
  std::vector<float*> m_measuredChannels;
  std::uint32_t m_latencySamples = 0;
  bool m_resetHappened = false;
  std::uint64_t m_samplesSinceReset = 0;

  // Parameters

  bool m_enable = false, m_showPeakHold = false, m_detectIntersamplePeaks = false,
       m_cubicInterpolation = false;
  bool m_enableRms = false, m_enablePeak = false, m_enableLufs = false, m_enableLeq = false;
  bool m_enableLufsGate = false, m_loudnessOverflow = false, m_allowNoIntersamplePeaksInLufs = false;
  /// Takes the value of "Enable LUFS" in a meter without loudness.
  bool m_loudnessDummy = false;
  unsigned int m_peakRmsScaleType = 0, m_kSystemScaleType = 0, m_lufsScaleType = 0, m_meterSource = 0;
  unsigned int m_rmsTime = 0, m_rmsStandard = 0, m_peakHoldTime = 0, m_readoutType = 0, m_displayType = 0;
  unsigned int m_leqWeightingFilter = 0, m_lufsTargetType = 0;
  float m_integratedLoudnessValue = 0, m_peakTarget = 0, m_loudnessTarget = 0, m_loudnessTolerance = 0;

  // What follows from the parameters.

  Ballistics m_ballistics;
  float m_kReferenceGain = 1;
  float m_relativeTargetGain = 1;

  std::vector<std::shared_ptr<MeterResultDelegate<LevelResult>>> m_levelDelegates;
  std::unique_ptr<MeterResultDelegate<LoudnessHistoryResult>> m_loudnessDelegate;
  std::unique_ptr<MeterResultDelegate<SurroundResult>> m_surroundDelegate;
};

}  // namespace DSP::Meter::Level
