/*
 * Checks the stopwatch, the replaceable millisecond clock, the time of day and the Tic/Toc
 * reports. Real sleeps are compared with lower bounds, as a sleep may last longer than asked.
 */
#include "qBBase/Util/Clock.h"

#include <gtest/gtest.h>

#include <chrono>
#include <fstream>
#include <thread>

#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

TEST(ClockTest, MeasuresIntervals) {
  Util::Stopwatch watch;
  EXPECT_EQ(watch.Stop(), 0);
  uint64_t before = Util::GetMonotonicMs();
  watch.Start();
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  // Starting a running watch must not restart it: the 0.02 seconds slept before this line still
  // count.
  watch.Start();
  EXPECT_GE(watch.Stop(), 0.02);
  EXPECT_EQ(watch.Stop(), 0);
  EXPECT_GE(Util::GetMonotonicMs() - before, 20u);
}

TEST(ClockTest, TestsDecideHowTimePasses) {
  Util::SetMonotonicClock([]() -> uint64_t { return 42; });
  EXPECT_EQ(Util::GetMonotonicMs(), 42u);
  // Null brings the real clock back, which later tests need because the setting is global.
  Util::SetMonotonicClock(nullptr);
  EXPECT_NE(Util::GetMonotonicMs(), 42u);
}

TEST(ClockTest, TellsTheTimeOfDay) {
  using namespace std::chrono;
  auto now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
  EXPECT_NEAR(static_cast<double>(Util::GetTimeMs()), static_cast<double>(now), 1000);
}

TEST(ClockTest, TocReports) {
  // Static, so the lambda can reach it without a capture.
  static String shown;
  Util::SetTocAlert([](const String& message) { shown = message; });
  Util::Tic();
  Util::Toc(nullptr);
  Util::SetTocAlert(nullptr);
  EXPECT_TRUE(shown.StartsWith("Time elapsed: ") && shown.EndsWith(" ms")) << shown.CStr();

  TemporaryFolder folder;
  std::string path = folder.write("toc.txt", "old");
  Util::Toc(path.c_str());
  // After two calls the file must hold exactly two lines, "mean" in the first and "sum" in the
  // second.
  Util::Toc(path.c_str());
  std::ifstream file(path);
  std::string first, second, more;
  std::getline(file, first);
  std::getline(file, second);
  EXPECT_NE(first.find("  mean = "), std::string::npos) << first;
  EXPECT_NE(second.find("  sum = "), std::string::npos) << second;
  EXPECT_FALSE(std::getline(file, more));
}

}  // namespace
