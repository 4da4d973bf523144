#include "DSP/Processors/DataTail.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <numeric>
#include <vector>

#include "tests/Support/AllocationCounter.h"

namespace {

/// Two channels of counting samples: 1, 2, 3 ... and their negatives.
class Ramp {
 public:
  explicit Ramp(int frames) : m_left(frames), m_right(frames), m_channels{m_left.data(), m_right.data()} {
    std::iota(m_left.begin(), m_left.end(), 1.0f);
    for (int i = 0; i < frames; ++i) m_right[i] = -m_left[i];
  }
  const float* const* Channels() const { return m_channels; }

 private:
  std::vector<float> m_left, m_right;
  const float* m_channels[2];
};

std::vector<float> contents(const DSP::DataTail& tail, int channel, int frames) {
  return {tail.GetChannel(channel), tail.GetChannel(channel) + frames};
}

using Samples = std::vector<float>;

TEST(DataTail, HistoryMovesFromBlockToBlock) {
  DSP::DataTail tail(2, 5, 3);
  EXPECT_EQ(tail.GetFill(), 3);
  const Ramp ramp(10);
  tail.Append(ramp.Channels(), 5, 0);
  EXPECT_EQ(contents(tail, 0, 8), (Samples{0, 0, 0, 1, 2, 3, 4, 5}));
  tail.Shift(5);
  EXPECT_EQ(tail.GetFill(), 3);
  tail.Append(ramp.Channels(), 2, 5);
  EXPECT_EQ(contents(tail, 1, 5), (Samples{-3, -4, -5, -6, -7}));
  tail.Shift(4);
  EXPECT_EQ(tail.GetFill(), 1);
  EXPECT_EQ(tail.GetChannel(0)[0], 7);
  tail.Shift(4);
  EXPECT_EQ(tail.GetFill(), 0);
}

TEST(DataTail, ReadAndConsumeTakeTheOldestFrames) {
  DSP::DataTail tail(2, 10);
  tail.Append(Ramp(6).Channels(), 6, 0);
  Samples left(4), right(4);
  float* const outputs[] = {left.data(), right.data()};
  tail.Read(outputs, 3, 1);
  EXPECT_EQ(left, (Samples{0, 1, 2, 3}));
  EXPECT_EQ(right, (Samples{0, -1, -2, -3}));
  tail.Consume(1);
  EXPECT_EQ(tail.GetFill(), 2);
  EXPECT_EQ(contents(tail, 0, 2), (Samples{5, 6}));
  tail.Consume(10);
  EXPECT_EQ(tail.GetFill(), 0);
}

TEST(DataTail, ChangedLengthsKeepTheLatestFrames) {
  DSP::DataTail tail(2, 8, 4);
  tail.SetFill(0);
  tail.Append(Ramp(10).Channels(), 10, 0);
  DSP::DataTail shorter(tail), longer(tail);
  shorter.SetTailLength(2);
  EXPECT_EQ(shorter.GetFill(), 8);
  EXPECT_EQ(contents(shorter, 0, 8), (Samples{3, 4, 5, 6, 7, 8, 9, 10}));
  longer.SetTailLength(6);
  EXPECT_EQ(longer.GetFill(), 12);
  EXPECT_EQ(contents(longer, 1, 5), (Samples{0, 0, -1, -2, -3}));
  tail.Resize(3);
  EXPECT_EQ(tail.GetFill(), 4);
  EXPECT_EQ(contents(tail, 0, 7), (Samples{1, 2, 3, 4, 0, 0, 0}));

  longer.Setup(2, 0, 2, 1, false);
  EXPECT_EQ(longer.GetFill(), 3) << "the fill must not lie beyond a smaller capacity";
  longer.Reserve(1, 100);
  longer.Append(Ramp(1).Channels(), 0, 0);
  EXPECT_EQ(longer.GetChannelPointers(1)[1][1], -1) << "channels in use survive a smaller reservation";
}

TEST(DataTail, RingWrapsAtItsEnds) {
  DSP::DataTailCirc ring(2, 8);
  const Ramp ramp(20);
  ring.Exchange(ramp.Channels(), 6, 0);
  ring.Exchange(ramp.Channels(), 5, 6);
  EXPECT_EQ(ring.GetFill(), 3);
  EXPECT_EQ(contents(ring, 0, 8), (Samples{9, 10, 11, 4, 5, 6, 7, 8}));

  const DSP::DataTailCirc whole(ring);
  EXPECT_EQ(contents(whole, 1, 8), contents(ring, 1, 8));
  const DSP::DataTail valid(ring);
  EXPECT_EQ(contents(valid, 0, 4), (Samples{9, 10, 11, 0}));

  Samples left(5), right(5, 77);
  float* const outputs[] = {left.data(), right.data()};
  for (int turns : {0, -2, 3}) {
    ring.ReadCircular(outputs, 4, -7 + 8 * turns, 1, 0);
    EXPECT_EQ(left, (Samples{0, 5, 6, 7, 8}));
  }
  EXPECT_EQ(right, Samples(5, 77)) << "only one channel was asked for";
  ring.ReadCircular(outputs, 5, -5, 0);
  EXPECT_EQ(right, (Samples{-7, -8, -9, -10, -11}));

  ring.Exchange(ramp.Channels(), 20, 0);
  ring.ReadCircular(outputs, 5, -5, 0);
  EXPECT_EQ(left, (Samples{16, 17, 18, 19, 20})) << "a block longer than the ring leaves its end";
}

// What the record simulation does with every block, for lengths that don't divide the ring.
TEST(DataTail, RingDelaysAStreamWithoutAllocating) {
  DSP::DataTailCirc ring(2, 30, 7);
  Samples left(7), right(7);
  float* const outputs[] = {left.data(), right.data()};
  const Ramp ramp(1000);
  const AllocationCounter allocations;
  int position = 0;
  for (int length = 1; position + length < 1000; position += length, length = length % 7 + 1) {
    ring.Exchange(ramp.Channels(), length, position);
    ring.ReadCircular(outputs, length, -(20 + length), 0);
    for (int i = 0; i < length; ++i) ASSERT_EQ(left[i], std::max(0, position + i + 1 - 20));
  }
  EXPECT_EQ(allocations.Count(), 0u);
}

TEST(DataTail, SavedStateComesBack) {
  DSP::DataTail tail(2, 4, 2);
  tail.Append(Ramp(3).Channels(), 3, 0);
  std::vector<char> state(tail.GetStateSize());
  EXPECT_EQ(state.size(), 16u + 2 * 6 * 4);
  EXPECT_EQ(tail.SaveState(state.data(), state.size()), state.size());
  DSP::DataTail restored;
  EXPECT_EQ(restored.LoadState(state.data(), state.size()), state.size());
  EXPECT_EQ(restored.GetFill(), 5);
  EXPECT_EQ(contents(restored, 1, 6), (Samples{0, 0, -1, -2, -3, 0}));
}

TEST(DataTail, DamagedStateChangesNothing) {
  DSP::DataTail tail(1, 4);
  tail.Reset(5);
  std::vector<char> sound(tail.GetStateSize());
  ASSERT_EQ(tail.SaveState(sound.data(), sound.size()), sound.size());

  enum Word { kChannels, kRate, kCapacity, kFill };
  const std::pair<Word, std::uint32_t> damages[] = {
      {kChannels, 0},          {kChannels, 65537}, {kCapacity, 0}, {kCapacity, 1000000001},
      {kChannels, 0x80000001}, {kFill, 5},         {kFill, ~0u},   {kCapacity, 0xFFFFFFFF}};
  for (const auto& [word, value] : damages) {
    std::vector<char> damaged = sound;
    std::memcpy(damaged.data() + 4 * word, &value, 4);
    EXPECT_EQ(tail.LoadState(damaged.data(), damaged.size()), 0u) << word << " " << value;
  }
  std::vector<char> huge = sound;
  const std::uint32_t channelsAndCapacity[] = {65536, 0, 16385};
  std::memcpy(huge.data(), channelsAndCapacity, 12);
  EXPECT_EQ(tail.LoadState(huge.data(), huge.size()), 0u);
  EXPECT_EQ(tail.LoadState(sound.data(), 15), 0u);
  EXPECT_EQ(contents(tail, 0, 4), Samples(4, 5));
}

// Whatever the header says, and however much of the samples is there.
TEST(DataTail, LoadsNothingFromBeyondTheState) {
  for (int channels = 0; channels < 4; ++channels) {
    for (int capacity = 0; capacity < 6; ++capacity) {
      for (int fill = -1; fill < 8; ++fill) {
        for (std::size_t size = 0; size < 100; ++size) {
          const int header[] = {channels, 48000, capacity, fill};
          const std::unique_ptr<char[]> state(new char[size]());
          std::memcpy(state.get(), header, std::min(size, sizeof(header)));
          DSP::DataTail tail(1, 4);
          const std::size_t read = tail.LoadState(state.get(), size);
          const bool isSound = size >= 16 && channels > 0 && capacity > 0 && fill >= 0 && fill <= capacity;
          ASSERT_EQ(read >= 16, isSound);
          ASSERT_LE(read, size);
          ASSERT_EQ(tail.GetCapacity(), isSound ? capacity : 4);
        }
      }
    }
  }
}

}  // namespace
