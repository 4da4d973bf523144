#pragma once

#include <array>
#include <vector>

#include "tests/Support/Noise.h"

inline constexpr int kFrames = 512;

/// Stereo noise in blocks of `kFrames`.
class Programme {
 public:
  /// Everything works in place, so each block gets a fresh copy.
  float** Next() {
    m_block = m_samples;
    return m_channels;
  }

 private:
  using Block = std::array<std::vector<float>, 2>;
  const Block m_samples = {noise(kFrames, 1), noise(kFrames, 2)};
  Block m_block = m_samples;
  float* m_channels[2] = {m_block[0].data(), m_block[1].data()};
};
