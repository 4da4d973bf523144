#pragma once

#include <cstdint>
#include <memory>

namespace DSP {

class Region;

/// What the offline processing runs at: the element's rate, channels and delay in frames, and the longest
/// block that it takes.
struct OfflineFormat {
  float sampleRate;
  std::uint32_t channelCount;
  std::uint32_t elementDelay;
  std::uint32_t maxBlockSize;
};

/// Keeps what an element does to a stretch of audio inside a region: it takes each block before the element
/// has processed it, and mixes both versions afterwards. This one leaves the processed audio as it is, which
/// suits regions that cover all frequencies. Used by one thread at a time.
class OfflineBlend {
 public:
  explicit OfflineBlend(std::uint32_t blockSize) : m_blockSize(blockSize) {}
  OfflineBlend(const OfflineBlend&) = delete;
  OfflineBlend& operator=(const OfflineBlend&) = delete;
  virtual ~OfflineBlend() = default;

  /// Every block has this many frames.
  std::uint32_t GetBlockSize() const { return m_blockSize; }
  /// What it adds to the element's delay, in frames.
  virtual std::uint32_t GetLatency() const { return 0; }
  /// How far beyond the ends of the region its result must replace the audio, in frames, when the region
  /// fades over `fade` frames.
  virtual std::uint64_t GetReach(std::uint32_t fade) const { return fade / 2; }
  /// Whether the result still has to be faded in and out.
  virtual bool NeedsFades() const { return true; }

  virtual void Keep(const float* const* /*block*/) {}
  /// Replaces the block, whose first `frames` frames the element has processed, by the mixture. `position` is
  /// that of the block in the source. False when the region makes no sense.
  virtual bool Blend(float* const* /*block*/, std::uint32_t /*frames*/, std::uint64_t /*position*/) {
    return true;
  }

 protected:
  std::uint32_t m_blockSize;
};

/// A band of frequencies, cut out by a crossover.
std::unique_ptr<OfflineBlend> MakeBandBlend(const Region& region, const OfflineFormat& format);
/// Any shape, as a mask over short-time spectra. The region must stay as it is while the blend is used.
std::unique_ptr<OfflineBlend> MakeMaskBlend(const Region& region, const OfflineFormat& format,
                                            std::uint32_t fade);

}  // namespace DSP
