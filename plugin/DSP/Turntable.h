#pragma once

#include <cstdint>

#include "DSP/Processors/DataTail.h"
#include "DSP/Processors/Resampler.h"
#include "qBBase/Util/checked_value.h"

namespace DSP::Tarvo {

/// The player's motor and the flatness of the record. Both are delay lines that are read at a varying speed:
///
/// - `ProcessWarp` lets the speed of the programme wobble once per revolution.
/// - `ProcessMotor` plays the finished mix, lets it run down to silence, and starts it again.
///
/// The element runs both or neither. Each delays the sound, together by `GetLatency`. All buffers come from
/// the constructor; all else belongs to the processing thread and never allocates.
class Turntable {
 public:
  enum class StopState : std::uint32_t { Playing, Stopping, Stopped, SpeedingUp };
  enum class RestartMode : std::uint32_t {
    SpeedUp,  ///< From standstill within 4 s. Then the sound lags behind for good, by up to 2 s.
    Start,    ///< Straight back to the live sound, with a fade of 10 ms.
  };
  /// A swing around the nominal speed, or a single bump in the first half of each revolution.
  enum class WarpModel : std::uint32_t { Sin, InverseSin, Peak, InversePeak };

  Turntable(std::uint32_t channelCount, float sampleRate, std::uint32_t maxBlockSize);

  static std::uint32_t SamplesPerRevolution(float sampleRate, float rpm);

  /// In frames, whatever the settings.
  std::uint32_t GetLatency() const { return m_warpDelay + m_motorDelay; }

  /// `revolutionCounter` is the frame of the revolution that came before this block. At a depth of 100 % the
  /// speed varies by 2.5 %.
  void ProcessWarp(std::uint32_t frames, float* const* channels, std::uint32_t revolutionCounter,
                   std::uint32_t samplesPerRevolution, float depthPercent, WarpModel model);
  void ProcessMotor(std::uint32_t frames, float* const* channels);

  // The switch. It counts as it stands when the next sound comes, or when a fade has ended.

  /// Lets the record run down, within 4 s, to silence.
  void Stop() { m_isSwitchedOff = true; }
  void Restart(RestartMode mode);

  /// Call before processing goes on after a pause, so that nothing from before it is heard.
  void ForgetPast();
  /// Clears all sound; playback goes on at a new place. A stopped turntable stays stopped, a change of speed
  /// begins anew, and a restart by fade is complete.
  void Reset();

  StopState GetStopState() const { return m_stopState; }
  /// How many frames the sound is late since the last speed-up, beyond the latency.
  std::uint32_t GetLag() const { return m_lag; }

 private:
  /// The speed and the shape of the warp are set once for this many frames.
  static constexpr std::uint32_t kSubBlock = 64;

  void obeySwitch();
  void slowDown(std::uint32_t frames, float* const* channels);
  double landingSpeed(std::uint32_t count, double speed) const;
  void speedUp(std::uint32_t frames, float* const* channels);
  void fadeIn(std::uint32_t frames, float* const* channels);
  void endFade();
  void silence(std::uint32_t from, std::uint32_t to, float* const* channels) const;
  /// Reads a sub-block at the motor's place and speed and moves that place on. The level rises by `rise` with
  /// each frame.
  void readMotor(std::uint32_t offset, std::uint32_t count, double speed, float rise, float* const* channels);
  /// Takes the time of a whole sub-block even when this one is cut short: blocks of any size sound alike.
  float riseTo(float level) const;
  /// Place in the motor's ring of the frame `framesBack` before its write position.
  std::uint32_t motorPosition(std::int64_t framesBack) const;

  std::uint32_t m_channelCount;
  Resampler m_reader;

  std::uint32_t m_warpDelay = 0;
  DataTailCirc m_warpLine;
  /// How many frames the sound is ahead of the nominal speed. None after a pause.
  checked_value<double> m_warpOffset = 0.0;

  std::uint32_t m_motorDelay = 0;
  DataTail m_motorLine;
  std::uint32_t m_stopLength;
  std::uint32_t m_speedUpLength;
  std::uint32_t m_fadeLength;

  bool m_isSwitchedOff = false;
  RestartMode m_restartMode = RestartMode::Start;
  StopState m_stopState = StopState::Playing;
  /// Frames since the speed began to change.
  std::uint32_t m_transitionCount = 0;
  /// Where the motor reads while its speed changes.
  double m_readPosition = 0;
  /// Gain of the last frame: a step from one sub-block to the next would click.
  float m_level = 1;
  std::uint32_t m_lag = 0;
  bool m_fading = false;
  std::uint32_t m_fadeCount = 0;
};

}  // namespace DSP::Tarvo
