#include "DSP/Processors/ReadaheadBuffer.h"

#include <gtest/gtest.h>

namespace {

TEST(ReadaheadBuffer, GrowthKeepsTheValidFramesOfEachChannel) {
  ReadaheadBuffer buffer(2);
  buffer.SetCapacity(3);
  buffer.frameCount = 2;
  buffer.Rebuild();
  buffer.samples = {1, 2, 9, 3, 4, 9};
  buffer.SetCapacity(2);
  EXPECT_EQ(buffer.capacity, 3u);
  buffer.SetCapacity(5);
  EXPECT_EQ(buffer.samples, (std::vector<float>{1, 2, 0, 0, 0, 3, 4, 0, 0, 0}));
  EXPECT_EQ(buffer.channelPointers[1], buffer.samples.data() + 5);
  EXPECT_EQ(buffer.channelViews[1], ReadaheadBuffer::ChannelView(buffer.samples.data() + 5, 2));
}

}  // namespace
