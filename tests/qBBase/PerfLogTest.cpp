/*
 * Checks which detail levels PerfLog writes to standard error, when it reads its preference, and
 * what a scoped timer prints.
 */
#include "qBBase/Util/PerfLog.h"

#include <gtest/gtest.h>

#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/MakerDomain.h"

namespace {

TEST(PerfLogTest, PreferenceDecidesWhichLevelsAreWritten) {
  // A preference of n lets levels below n through, and a negative one lets through as many as a
  // large one. Level 3 is never written, not even with 7.
  struct {
    int preference;
    const char* expected;
  } cases[] = {{0, ""},
               {1, "[PerfLog] level 0\n"},
               {2, "[PerfLog] level 0\n[PerfLog] level 1\n"},
               {7, "[PerfLog] level 0\n[PerfLog] level 1\n[PerfLog] level 2\n"},
               {-1, "[PerfLog] level 0\n[PerfLog] level 1\n[PerfLog] level 2\n"}};
  for (const auto& c : cases) {
    PerfLog log(c.preference);
    testing::internal::CaptureStderr();
    for (int level = 0; level < 4; ++level) log.Printf(level, "level %d", level);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), c.expected) << c.preference;
  }
}

TEST(PerfLogTest, ReadsThePreferenceOnce) {
  Util::ConfigFile preferences(Util::kMakerDomain);
  // This must precede the first use of Instance() in the process, because the later change to 0
  // goes unnoticed.
  preferences.SetInt("PerfLogLevel", 1);
  EXPECT_TRUE(PerfLog::Instance().IsEnabled());
  preferences.SetInt("PerfLogLevel", 0);
  EXPECT_TRUE(PerfLog::Instance().IsEnabled());
}

TEST(PerfLogTest, ScopedTimerWritesOneLine) {
  PerfLog log(1);
  testing::internal::CaptureStderr();
  {
    // Timers write when they are destroyed, so the inner block has to close before the captured
    // text is fetched.
    PerfLog::ScopedTimer written(&log, 0, "step");
    PerfLog::ScopedTimer tooDetailed(&log, 1, "detail");
  }
  double ms = -1;
  std::string line = testing::internal::GetCapturedStderr();
  EXPECT_EQ(std::sscanf(line.c_str(), "[PerfLog] step: %lf ms\n", &ms), 1) << line;
  EXPECT_GE(ms, 0);
  EXPECT_LT(ms, 1000);
}

}  // namespace
