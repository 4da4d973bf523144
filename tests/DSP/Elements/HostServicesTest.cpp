/*
 * Tests a memory pool that hands out one block in sequence and falls back to the heap, and a guard
 * that flushes denormal numbers while it lives.
 */
#include <gtest/gtest.h>

#include <limits>
#include <new>

#include "DSP/Elements/DenormalGuard.h"
#include "DSP/Elements/MemoryPool.h"

namespace {

TEST(MemoryPool, HandsOutItsBlockInSequenceAndTheHeapBeyondIt) {
  Util::MemoryPool pool("Pool", 256);
  auto* first = static_cast<std::uint8_t*>(pool.Allocate(104));
  auto* second = static_cast<std::uint8_t*>(pool.Allocate(56));
  EXPECT_EQ(second - first, 104);
  EXPECT_EQ(pool.GetPosition(), 160u);

  void* heap = pool.Allocate(200);
  // 160 + 200 exceeds 256, so this came from the heap and the position stays.
  EXPECT_EQ(pool.GetPosition(), 160u);
  pool.Free(heap, 200);
  EXPECT_EQ(pool.GetPosition(), 160u);

  pool.Free(second, 56);
  pool.Free(first, 104);
  EXPECT_EQ(pool.GetPosition(), 0u);
  pool.SetPosition(257);
  EXPECT_EQ(pool.GetPosition(), 0u);
}

TEST(MemoryPool, EmptyRequestsAtTheEndOfTheBlockAndHugeOnesAreSafe) {
  Util::MemoryPool pool("Pool", 0);
  pool.Free(pool.Allocate(16), 16);
  pool.Reserve(64);
  void* all = pool.Allocate(64);
  pool.Free(pool.Allocate(0), 0);
  EXPECT_EQ(pool.GetPosition(), 64u);
  // 64 + 0xFFFFFFE0 wraps round to 32, which would seem to fit.
  constexpr std::uint32_t kHuge = 0xFFFFFFE0;  // Position and size together pass 32 bits.
  try {
    pool.Free(pool.Allocate(kHuge), kHuge);
  } catch (const std::bad_alloc&) {
  }
  EXPECT_EQ(pool.GetPosition(), 64u);
  pool.Free(all, 64);
}

TEST(DenormalGuard, FlushesDenormalsUntilItEndsEvenByAnException) {
  // Volatile makes the divisions happen at run time, under the mode then in force.
  volatile float small = std::numeric_limits<float>::min();
  try {
    const DSP::DenormalGuard guard;
    volatile float half = small / 2;
    EXPECT_EQ(half, 0.0f);
    throw 0;
  } catch (int) {
  }
  volatile float half = small / 2;
  EXPECT_GT(half, 0.0f);
}

}  // namespace
