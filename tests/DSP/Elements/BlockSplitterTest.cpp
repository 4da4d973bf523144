/*
 * Tests how a splitter cuts audio blocks into pieces for in-place processing. A block goes through
 * BeginBlock, then NextPiece until it returns false, then EndBlock, and the run helper keeps that
 * order. Without a fixed size the caller's own buffers are handed over whole; with one, samples
 * are carried from block to block, so the signal comes out late. The tests feed counting samples,
 * so each output value tells which input frame it came from.
 */
#include "DSP/Elements/BlockSplitter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "tests/Support/AllocationCounter.h"

namespace {

using Bound = checked_value<std::uint32_t>;

/// One block; `process` is called with each piece.
template <typename Process>
int run(DSP::BlockSplitter& splitter, std::vector<float>& left, std::vector<float>& right, Process process,
        Bound start = {}, Bound end = {}) {
  float* inputs[] = {left.data(), right.data()};
  float* piece[2];
  std::uint32_t frames = 0;
  int pieces = 0;
  splitter.BeginBlock(static_cast<std::uint32_t>(left.size()), inputs, nullptr, start, end);
  // The limit ends the loop if the splitter keeps handing out pieces; frames is then not zero, and
  // the check below fails instead of the test hanging.
  while (splitter.NextPiece(frames, piece, nullptr, start, end) && pieces < 1000) {
    process(frames, piece, start, end);
    ++pieces;
  }
  EXPECT_EQ(frames, 0u);
  splitter.EndBlock(true);
  return pieces;
}

TEST(BlockSplitter, HandsWholeBlocksOverInPlace) {
  DSP::BlockSplitter splitter(2, 2);
  // An empty block still yields one piece, of zero frames.
  for (const std::size_t length : {std::size_t(300), std::size_t(0)}) {
    std::vector<float> left(length), right(length);
    const int pieces = run(splitter, left, right, [&](std::uint32_t frames, float** piece, Bound, Bound) {
      EXPECT_EQ(frames, length);
      EXPECT_EQ(piece[0], left.data());
      EXPECT_EQ(piece[1], right.data());
    });
    EXPECT_EQ(pieces, 1);
  }
}

TEST(BlockSplitter, FixedPiecesDelayTheSignalByOneFrameLessThanTheirLength) {
  constexpr std::uint32_t kPiece = 256;
  DSP::BlockSplitter splitter(2, 2);
  // Room for the longest block, 1000 frames, is made before the counter starts, since the blocks
  // themselves must not allocate.
  splitter.Reserve(1000, 0);
  splitter.SetFixedPieceSize(kPiece);
  EXPECT_EQ(splitter.GetLatency(), kPiece - 1);
  float time = 0, expected = 1;
  std::uint32_t total = 0;
  for (const std::size_t length : {100, 100, 100, 1, 256, 1000, 3, 999, 255, 257}) {
    std::vector<float> left(length), right(length);
    for (std::size_t i = 0; i < length; ++i) left[i] = -(right[i] = ++time);
    const AllocationCounter counter;
    run(splitter, left, right, [&](std::uint32_t frames, float** piece, Bound, Bound) {
      EXPECT_EQ(frames, kPiece);
      for (std::uint32_t i = 0; i < frames; ++i) piece[0][i] *= 2;
    });
    EXPECT_EQ(counter.Count(), 0u);
    for (std::size_t i = 0; i < length; ++i, ++total) {
      // The first 255 output frames are silence, then the ramp comes out from 1 without a gap.
      // Doubling the negated left channel gives -2 for every 1 on the right.
      const float value = total < kPiece - 1 ? 0 : expected++;
      ASSERT_EQ(right[i], value) << total;
      ASSERT_EQ(left[i], -2 * value) << total;
    }
  }
}

TEST(BlockSplitter, TakesMonoBlocksBetweenStereoOnes) {
  DSP::BlockSplitter splitter(2, 2);
  splitter.SetFixedPieceSize(16);
  float left[40], right[40], time = 0;
  for (int block = 0; block < 60; ++block) {
    // Three stereo blocks alternate with three mono ones, whose second channel is null.
    const bool stereo = block / 3 % 2 == 0;
    const std::uint32_t frames = 1 + block * 7 % 40;
    for (std::uint32_t i = 0; i < frames; ++i) left[i] = right[i] = ++time;
    float* inputs[] = {left, stereo ? right : nullptr};
    float* piece[2];
    std::uint32_t pieceFrames;
    Bound start, end;
    splitter.BeginBlock(frames, inputs, nullptr, start, end);
    while (splitter.NextPiece(pieceFrames, piece, nullptr, start, end)) {
      for (int c = 0; c < (stereo ? 2 : 1); ++c) {
        for (std::uint32_t i = 0; i < pieceFrames; ++i) piece[c][i] *= 2;
      }
    }
    splitter.EndBlock(true);
    // Pieces of 16 delay by 15 frames, so the last frame holds the doubled sample from 15 frames
    // earlier, or silence at the beginning.
    EXPECT_EQ(left[frames - 1], 2 * std::max(time - 15, 0.0f));
  }
}

TEST(BlockSplitter, ReportsAStreamStartInThePieceThatHoldsIt) {
  DSP::BlockSplitter splitter(2, 2);
  splitter.SetFixedPieceSize(25);
  std::vector<float> carried(20), block(60), other(60);
  // Twenty frames don't fill a piece of 25, so nothing may be handed over yet.
  run(splitter, carried, other, [](std::uint32_t, float**, Bound, Bound) { FAIL(); });
  std::vector<Bound> starts;
  run(
      splitter, block, other, [&](std::uint32_t, float**, Bound start, Bound) { starts.push_back(start); },
      10u);
  EXPECT_EQ(starts, (std::vector<Bound>{{}, 5u, {}}));  // Frame 30 behind the 20 carried ones.
}

}  // namespace
