#pragma once

#include <cstdint>
#include <vector>

#include "qBBase/Util/checked_value.h"

namespace DSP {

/// Reads a ring at a steady speed through one sinc table. Speeds above 1 read the table in smaller steps,
/// which lowers the cutoff with them, so it serves every speed.
///
/// `Design` allocates. `Process` doesn't, and may run on several threads.
class SincTableResampler {
 public:
  /// Each step of `quality` adds four zero crossings on either side. Without `beta` the window suits the
  /// quality. A positive `cutoffShift` moves the cutoff down, the more the higher beta is.
  void Design(std::uint32_t quality, checked_value<float> beta, float cutoffShift);

  /// Writes `count` samples to `dst[c] + dstOffset`, read at `position`, `position` + `step` and so on. Two
  /// channels at most; further ones stay as they are.
  void Process(const float* const* src, std::uint32_t numChannels, std::uint32_t ringLength,
               float* const* dst, std::uint32_t dstOffset, std::uint32_t count, double position,
               double step) const;

 private:
  std::vector<float> m_table;
  /// Table entries for each input sample, at speeds up to 1.
  float m_density = 0;
  std::uint32_t m_halfLength = 0;
};

}  // namespace DSP
