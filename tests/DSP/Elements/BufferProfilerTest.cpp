/*
 * Tests the log and the dropout alert of a profiler whose Begin and End enclose each audio block.
 * Settings live in one registry for the whole process, so the tests change them there and the last
 * one puts them back.
 */
#include "DSP/Elements/BufferProfiler.h"

#include <gtest/gtest.h>

#include <thread>

#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/MakerDomain.h"
#include "tests/Support/AllocationCounter.h"

namespace {

using Registry = DSP::BufferProfilerRegistry;

/// The preference counts when the registry is made, which is on the first use in the process. So all tests of
/// this program have logs.
class PerfLoggingOn : public testing::Environment {
 public:
  void SetUp() override { Util::ConfigFile(Util::kMakerDomain).SetBool("EnablePerfLogging", true); }
};
// Registered while statics are set up, so SetUp runs before the first test can make the registry.
// GoogleTest owns and deletes the object.
const auto* const environment = testing::AddGlobalTestEnvironment(new PerfLoggingOn);

TEST(BufferProfiler, KeepsTheFirstBlocksUntilTheLogIsCleared) {
  DSP::BufferProfiler profiler("Test");
  std::vector<DSP::BufferProfiler::LogEntry> log;
  {
    const AllocationCounter counter;
    // Five blocks more than the log holds: entry 7 is still block 7 afterwards, so the surplus is
    // dropped and nothing old is overwritten.
    for (std::uint32_t i = 0; i < DSP::BufferProfiler::kLogSize + 5; ++i)
      profiler.Begin(i, true), profiler.End();
    EXPECT_EQ(counter.Count(), 0u);
  }
  EXPECT_FALSE(profiler.CopyLog(log));
  ASSERT_EQ(log.size(), DSP::BufferProfiler::kLogSize);
  EXPECT_EQ(log[7].frames, 7u);

  Registry::Instance().ClearLogs();
  profiler.Begin(99, true);
  profiler.End();
  EXPECT_TRUE(profiler.CopyLog(log));
  ASSERT_EQ(log.size(), 1u);
  EXPECT_EQ(log[0].frames, 99u);

  Registry::Instance().SetLoggingState(true);
  profiler.Begin(1, true);
  profiler.End();
  Registry::Instance().SetLoggingState(false);
  profiler.CopyLog(log);
  // The entry for 99 and the new one don't add up to two.
  EXPECT_EQ(log.size(), 1u);
}

TEST(BufferProfiler, NotesTheFirstDropoutUntilItIsAcknowledged) {
  DSP::BufferProfiler follower("Follower", {}, 48000.0f);
  DSP::BufferProfiler grouped("Grouped", 0u, 48000.0f);
  Registry::Instance().SetDropoutThreshold(0.0001f);
  Registry::Instance().SetDropoutAlerts(true);
  for (auto* profiler : {&follower, &grouped}) {
    // The block of 0 frames lasts no time and must not count. 480 is then the first dropout, and
    // 960 must not replace it.
    for (const std::uint32_t frames : {0, 480, 960}) {
      profiler->Begin(frames, true);
      std::this_thread::sleep_for(std::chrono::microseconds(100));
      profiler->End();
    }
  }
  EXPECT_TRUE(follower.IsAlertPending());
  EXPECT_EQ(follower.GetDropoutFrames(), 480u);
  EXPECT_GE(follower.GetDropoutSeconds(), 100e-6);
  EXPECT_FALSE(grouped.IsAlertPending());  // 85 % of 10 ms are a long way off.
  follower.SetAlertState(true);
  EXPECT_FALSE(follower.IsAlertPending());
  Registry::Instance().SetDropoutThreshold(85);
  Registry::Instance().SetDropoutAlerts(false);
}

}  // namespace
