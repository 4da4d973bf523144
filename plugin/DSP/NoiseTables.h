#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace DSP::Tarvo {

/// The recorded noises of a record and its player, as floats at the sample rate. They never change, so all
/// players at one rate share them, on any thread.
class NoiseTables {
 public:
  static constexpr std::uint32_t kDustCount = 13;
  static constexpr std::uint32_t kScratchCount = 3;

  // The places of the tables. Dust comes first, and each scratch has a left and a right table.

  static constexpr std::uint32_t kFirstScratch = kDustCount;
  static constexpr std::uint32_t kMechanical = kFirstScratch + 2 * kScratchCount;  ///< left, right
  static constexpr std::uint32_t kElectrical = kMechanical + 2;
  static constexpr std::uint32_t kCount = kElectrical + 1;

  /// 16-bit samples at 44100 Hz, which must stay as long as the process; `count` counts those of all
  /// channels.
  struct Recording {
    const std::int16_t* samples = nullptr;
    std::uint32_t count = 0;
    bool operator==(const Recording&) const = default;
  };
  /// Scratches and mechanical noise are interleaved stereo, the others mono.
  struct Recordings {
    std::array<Recording, kDustCount> dust;
    std::array<Recording, kScratchCount> scratch;
    Recording mechanical;
    Recording electrical;
    bool operator==(const Recordings&) const = default;
  };
  /// Those that come with the product. A missing one is replaced by a moment of silence.
  static Recordings FindRecordings();

  /// Converts the recordings at the first use of a sample rate, which takes milliseconds, and keeps the
  /// tables for good: audio stands still while a new rate is set up.
  static std::shared_ptr<const NoiseTables> Get(const Recordings& recordings, float sampleRate);

  /// Never empty.
  const std::vector<float>& operator[](std::uint32_t index) const { return m_tables[index]; }

 private:
  NoiseTables(const Recordings& recordings, float sampleRate);
  void convertMechanical(const Recording& recording, float sampleRate);

  std::array<std::vector<float>, kCount> m_tables;
};

// Conversion of 16-bit recordings to another sample rate, by straight lines between their samples. `ratio` is
// the recording's rate divided by the new one.

/// About how many values `ResampleLinear` writes: make room for 5 more.
std::uint32_t ResampledLength(std::uint32_t count, float ratio);
/// Returns how many values it wrote. The last sample is only ever a neighbour.
std::uint32_t ResampleLinear(std::uint32_t count, const std::int16_t* source, float* destination,
                             float ratio);
/// `count` counts the samples of both channels. Returns the number of frames written.
std::uint32_t ResampleLinearStereo(std::uint32_t count, const std::int16_t* source, float* left, float* right,
                                   float ratio);

}  // namespace DSP::Tarvo
