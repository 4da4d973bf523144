/*
 * Checks the lock, the atomic integer, strings shared between threads and the pool allocator. The
 * threaded tests combine plain data with the primitive under test: if locking or memory ordering
 * failed, the plain data could come out wrong. The pool tests compare returned addresses with the
 * start of the block to tell pool memory from heap memory.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "qBBase/Util/AtomicInt.h"
#include "qBBase/Util/CriticalSection.h"
#include "qBBase/Util/PoolAllocator.h"
#include "tests/Support/PrintString.h"

namespace {

void onOtherThread(std::function<void()> work) {
  std::thread(std::move(work)).join();
}

TEST(CriticalSectionTest, IsReleasedAsOftenAsTaken) {
  Atomic::CriticalSection section("Test");
  auto othersGetIt = [&] {
    bool taken = false;
    // The owner may lock again, so only another thread can find out whether the section is free.
    onOtherThread([&] {
      taken = section.TryLock();
      if (taken) section.Unlock();
    });
    return taken;
  };
  section.Lock();
  EXPECT_TRUE(section.TryLock());
  section.Unlock();
  // Lock and TryLock have taken the section twice and one Unlock has run, so one hold remains.
  EXPECT_FALSE(othersGetIt());
  section.Unlock();
  EXPECT_TRUE(othersGetIt());
}

TEST(CriticalSectionTest, ProtectsSharedData) {
  Atomic::CriticalSection section("Test");
  // Deliberately not atomic: lost additions would leave it below 4 * 5000 = 20000.
  int plain = 0;
  Util::AtomicInt counted;
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([&] {
      for (int i = 0; i < 5000; ++i) {
        Atomic::ScopedLock lock(section);
        ++plain;
        counted.Increment();
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(plain, 20000);
  EXPECT_EQ(counted.Get(), 20000);
}

TEST(AtomicIntTest, ReturnsNewValuesAndSwapsOnlyTheExpectedOne) {
  Util::AtomicInt value(1);
  EXPECT_EQ(value.Decrement(), 0);
  EXPECT_FALSE(value.CompareAndSwap(5, 9));
  EXPECT_EQ(value.Get(), 0);
  EXPECT_TRUE(value.CompareAndSwap(0, 9));
  EXPECT_EQ(value.Increment(), 10);
}

TEST(AtomicIntTest, PublishesWhatWasWrittenBefore) {
  // A plain int, so the reader may rely on the 7 only because Set(1) publishes it and Get() picks
  // it up.
  int payload = 0;
  Util::AtomicInt ready;
  std::thread reader([&] {
    while (!ready.Get()) std::this_thread::yield();
    EXPECT_EQ(payload, 7);
  });
  payload = 7;
  ready.Set(1);
  reader.join();
}

/// The writer changes the text in place as soon as the reader has given up its copy.
TEST(StringThreadsTest, WritesOnlyTextsThatNobodyElseReads) {
  // Many rounds, because whether the writer or the reader comes first differs from run to run.
  for (int round = 0; round < 200; ++round) {
    String text("aaaa");
    // The copy is made on this thread before the reader starts, so both hold the same text when
    // the writing begins.
    std::thread reader([copy = text]() mutable {
      EXPECT_EQ(copy, "aaaa");
      copy = String();
    });
    for (int i = 0; i < 4; ++i) text.MakeWritable(i) = 'b';
    reader.join();
    EXPECT_EQ(text, "bbbb");
  }
}

TEST(PoolAllocatorTest, HandsOutTheBlockThenTheHeap) {
  Util::PoolAllocator pool("Test", 100);
  auto* start = static_cast<uint8_t*>(pool.Allocate(60));
  EXPECT_EQ(pool.GetPosition(), 60u);
  // 60 + 50 exceeds the 100 bytes, so this comes from the heap and the position stays at 60. The
  // 40 bytes below fit exactly.
  void* heap = pool.Allocate(50);
  EXPECT_TRUE(heap < start || heap >= start + 100);
  EXPECT_EQ(pool.GetPosition(), 60u);
  EXPECT_EQ(pool.Allocate(40), start + 60);
  pool.Free(heap, 50);
  EXPECT_EQ(pool.GetPosition(), 100u);
  pool.Free(start + 60, 40);
  EXPECT_EQ(pool.GetPosition(), 60u);
  // The piece has 60 bytes; with a size of 70 it doesn't end at the position, so nothing is taken
  // back.
  pool.Free(start, 70);
  EXPECT_EQ(pool.GetPosition(), 60u);
  // A position beyond the block makes the pool begin at its start again.
  pool.SetPosition(500);
  EXPECT_EQ(pool.Allocate(8), start);
}

TEST(PoolAllocatorTest, HugeRequestsDontWrapIntoTheBlock) {
  Util::PoolAllocator pool("Test", 100);
  auto* start = static_cast<uint8_t*>(pool.Allocate(60));
  void* piece = nullptr;
  try {
    // In 32 bits, 60 + 4294967275 wraps to 39, which would seem to fit into 100. The heap may
    // serve the request or throw; if it throws, the null pointer passes the check below as well.
    piece = pool.Allocate(0xFFFFFFFF - 20);
  } catch (const std::bad_alloc&) {
  }
  EXPECT_TRUE(piece < start || piece >= start + 100);
  EXPECT_EQ(pool.GetPosition(), 60u);
}

TEST(PoolAllocatorTest, EmptyPoolServesFromTheHeap) {
  Util::PoolAllocator pool("Test", 0);
  auto* piece = static_cast<uint8_t*>(pool.Allocate(16));
  // Touches the last byte to show that all 16 are usable.
  piece[15] = 1;
  EXPECT_EQ(pool.GetPosition(), 0u);
  pool.Deallocate(piece);
}

}  // namespace
