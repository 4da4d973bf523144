#include "DSP/Processors/AudioProcessor.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

class Recorder : public DSP::AudioProcessor {
 public:
  Recorder() : AudioProcessor(0, 0, 4) {}
  void Setup(int channelCount, int sampleRate, int maxBlockSize) override {
    AudioProcessor::Setup(channelCount, sampleRate, maxBlockSize);
    setups.push_back({channelCount, sampleRate, maxBlockSize});
  }
  std::vector<std::vector<int>> setups;
};

TEST(AudioProcessor, SetsItselfUpAgainForLongerBlocksOnly) {
  Recorder processor;
  processor.Setup(2, 48000, 512);
  processor.Process(nullptr, 512, nullptr);
  processor.Process(nullptr, 513, nullptr);
  processor.Process(nullptr, 1, nullptr);
  EXPECT_EQ(processor.setups, (std::vector<std::vector<int>>{{2, 48000, 512}, {2, 48000, 513}}));
}

}  // namespace
