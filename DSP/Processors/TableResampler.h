#pragma once

#include <cstdint>
#include <vector>

#include "DSP/Processors/DataTail.h"

namespace DSP {

/// Resamples a recording that lies in memory as a whole. The kernels for a ratio are cut from one finely
/// sampled prototype, so a new ratio is cheap; every output blends the results of the two nearest kernels.
///
/// First `DesignPrototype`, then `SetRatio`; both allocate. `Process` doesn't, and may run on several
/// threads.
class TableResampler {
 public:
  /// `oversampling` is the number of prototype values between two zeros of the sinc, `zeroCrossings` the
  /// number of zeros on either side.
  void DesignPrototype(std::uint32_t oversampling, std::uint32_t zeroCrossings, float beta);

  /// The output's rate divided by the input's. Ratios below 1 lower the cutoff.
  void SetRatio(float ratio);

  /// Writes outputs for `position`, `position` + `step` and so on to `dst[c] + dstOffset`, `count` at most:
  /// it ends where the kernel would leave the source. With `exactCopy`, a step of 1 from a whole position
  /// copies.
  void Process(const float* const* src, std::uint32_t numChannels, std::uint32_t srcLength, float* const* dst,
               std::uint32_t dstOffset, std::uint32_t count, bool exactCopy, double position,
               double step) const;

  /// How many samples the kernel needs on either side of a position.
  std::uint32_t GetLatency() const;

 private:
  void BuildBank(bool extraPhase, float step, float gain);
  float readPrototype(double position) const;

  std::uint32_t m_oversampling = 0;
  std::uint32_t m_halfLength = 0;
  std::uint32_t m_phaseCount = 0;
  std::uint32_t m_tapsPerPhase = 0;
  /// From the first tap to the position.
  std::uint32_t m_delay = 0;
  std::vector<float> m_prototype;
  /// The taps of each phase, as a channel of its own.
  DataTail m_bank;
};

}  // namespace DSP
