/*
 * Lays the channels out end to end, `capacity` floats apart, and derives each pointer and view
 * from that stride.
 */
#include "DSP/Processors/ReadaheadBuffer.h"

#include <algorithm>

ReadaheadBuffer::ReadaheadBuffer(std::uint32_t channels) : channelCount(channels) {
  Rebuild();
}

void ReadaheadBuffer::SetCapacity(std::uint32_t frames) {
  if (capacity >= frames) return;
  std::vector<float> newSamples(std::size_t{frames} * channelCount);
  // Keeps the old block alive, since the old views still point into it. `capacity` has to change
  // before `Rebuild`, which spaces the new pointers by it.
  const std::vector<float> oldSamples = std::exchange(samples, std::move(newSamples));
  const std::vector<ChannelView> oldViews = channelViews;
  capacity = frames;
  Rebuild();
  for (std::size_t c = 0; c < std::min(oldViews.size(), channelPointers.size()); ++c) {
    std::copy_n(oldViews[c].first, oldViews[c].second, channelPointers[c]);
  }
}

void ReadaheadBuffer::Rebuild() {
  channelPointers.resize(channelCount);
  channelViews.resize(channelCount);
  for (std::size_t c = 0; c < channelCount; ++c) {
    channelPointers[c] = samples.data() + c * capacity;
    channelViews[c] = {channelPointers[c], frameCount};
  }
}
