#pragma once

#include <cstdint>

#include "DSP/Processors/DataTail.h"
#include "DSP/Processors/ResampleInt.h"

namespace DSP::Meter::Level {

/// Finds the peaks of a stream: those of its samples, or for more work also those that lie between them. A
/// piece begins with `TakeSamples` or `Oversample` and ends with `FinishPiece`. Processing thread only, once
/// built.
class LevelTruePeak {
 public:
  struct Peak {
    float level = 0;
    /// In samples from the start of the piece. A peak may lie in the piece before.
    std::int64_t position = 0;
  };

  LevelTruePeak(std::uint32_t channels, float sampleRate, std::uint32_t maxFrames, std::uint32_t factor,
                std::uint32_t tapsPerPhase);

  void Reset();

  void TakeSamples(std::uint32_t frames, const float* const* input);
  void Oversample(std::uint32_t frames, float* const* input);
  void FinishPiece();

  // Both look at a part of the piece; `offset` and `count` are in samples.

  float GetPeak(std::uint32_t channel, std::uint32_t offset, std::uint32_t count) const;
  /// A sample counts once, however often the signal reaches the level between it and the next one.
  std::uint32_t CountOvers(std::uint32_t channel, std::uint32_t offset, std::uint32_t count,
                           float level) const;

  /// The highest point of an oversampled piece, as exactly as it can be told. The last two values wait for
  /// the next piece. `cubic` looks between the values, too.
  Peak FindTruePeak(std::uint32_t channel, bool cubic) const;
  /// Takes what the filter still holds back at the end of a recording for a piece; afterwards `FindTruePeak`
  /// leaves nothing waiting. False for pieces too short for that. Allocates.
  bool Flush();

 private:
  const float* magnitudesAt(std::uint32_t channel, std::uint32_t offset) const;

  std::uint32_t m_factor;
  ResampleInt m_oversampler;
  DataTail m_oversampled;
  /// The magnitudes of the piece, behind the latest ones of the piece before.
  DataTail m_magnitudes;
  /// How many magnitudes stand for one sample of the piece: 1, or the factor.
  std::uint32_t m_perSample = 1;
  std::uint32_t m_count = 0;
};

}  // namespace DSP::Meter::Level
