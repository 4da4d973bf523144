#pragma once

#include <cstdint>
#include <utility>
#include <vector>

/// Holds the frames that the offline processing has read ahead: all channels in one block of memory, one
/// after another. A plain record, filled and managed by the cache that owns it. One thread at a time.
struct ReadaheadBuffer {
  using ChannelView = std::pair<float*, std::uint64_t>;

  explicit ReadaheadBuffer(std::uint32_t channelCount);
  /// Copies would point into the original's samples.
  ReadaheadBuffer(const ReadaheadBuffer&) = delete;
  ReadaheadBuffer& operator=(const ReadaheadBuffer&) = delete;

  /// Makes room for at least `frames` frames of each channel and keeps those that are valid.
  void SetCapacity(std::uint32_t frames);
  /// Brings pointers and views up to date. Call it after a change of `frameCount`.
  void Rebuild();

  std::uint32_t channelCount;
  /// Room in each channel, in frames.
  std::uint32_t capacity = 0;
  /// How many frames of each channel are valid.
  std::uint32_t frameCount = 0;
  std::vector<float> samples;
  std::vector<float*> channelPointers;
  /// Start and valid frames of each channel.
  std::vector<ChannelView> channelViews;

  /// Places the buffer in the cache's list; for the cache alone.
  void* owner = nullptr;
  void* previous = nullptr;
  void* next = nullptr;
};
