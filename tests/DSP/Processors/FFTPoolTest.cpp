#include "DSP/Processors/FFTPool.h"

#include <gtest/gtest.h>

#include <thread>

#include "tests/Support/AllocationCounter.h"

namespace {

TEST(FFTPool, MakesEachOrderOnce) {
  Util::FFTPool pool("Test");
  EXPECT_EQ(pool.GetFFT(0), nullptr);
  EXPECT_EQ(pool.GetFFT(32), nullptr);
  pool.PrepareFFT(10);
  const AllocationCounter allocations;
  IPP::FFTState_Float* const state = pool.GetFFT(10);
  EXPECT_EQ(allocations.Count(), 0u);
  EXPECT_NE(state, nullptr);
  EXPECT_EQ(pool.GetFFT(10), state);
  EXPECT_NE(pool.GetFFT(11), state);
}

TEST(FFTPool, ThreadsThatAskAtOnceGetTheSame) {
  Util::FFTPool pool("Test");
  for (std::uint32_t order = 1; order < 12; ++order) {
    IPP::FFTState_Float* other = nullptr;
    std::thread thread([&] { other = pool.GetFFT(order); });
    IPP::FFTState_Float* const own = pool.GetFFT(order);
    thread.join();
    EXPECT_EQ(own, other);
  }
}

TEST(FFTPool, OrderForSize) {
  const std::pair<std::uint32_t, std::uint32_t> cases[] = {{0, 0},    {1, 0},     {2, 1},          {3, 1},
                                                           {1000, 9}, {1024, 10}, {0xFFFFFFFF, 31}};
  for (const auto& [size, order] : cases) EXPECT_EQ(Util::FFTPool::GetOrderForSize(size), order) << size;
}

}  // namespace
