#include "plugin/HostDetection.h"

#include <gtest/gtest.h>

namespace {

TEST(HostDetection, RecognisesApplicationsByTheirProcess) {
  struct {
    const char* process;
    unsigned code;
    const char* name;
  } const cases[] = {
      {"Digital Performer", 0, "Digital Performer"},
      {"SomeDPTool Cubase", 0, "Digital Performer"},  // the first test that matches counts
      {"Pro Tools", 2, "Pro Tools"},
      {"AvidMediaComposer", 4, "Media Composer 8"},
      {"Cubase 9.5", 5, "Cubase"},
      {"Sample Editor", 8, "Sample Editor"},
      {"WaveEditor", 9, "Wave Editor"},
      {"wavelab", 11, "Wavelab"},
      {"Adobe Premiere Pro", 15, "Premiere Pro"},
      {"Logic Pro X", 17, "Logic Pro"},
      {"Logic Express 9", 18, "Logic Express"},
      {"LIVE", 20, "Live"},
      {"reaper", 24, "Reaper"},
      {"Samplitude Pro", 25, "Samplitude"},
      {"xctest", 34, "gtest (unit tests)"},
      {"ZENK", 35, "ZENK"},
      {"logic", 36, "Unknown"},
      {"", 36, "Unknown"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(DetectHostApplication(c.process), c.code) << c.process;
    EXPECT_EQ(GetHostApplicationName(c.code), c.name);
  }
  EXPECT_EQ(GetHostApplicationName(99), "Unknown");
}

}  // namespace
