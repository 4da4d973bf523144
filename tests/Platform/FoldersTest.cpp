#include "Platform/Folders.h"

#include <gtest/gtest.h>
#include <stdlib.h>

namespace {

using Platform::Folder;

TEST(FoldersTest, TakesOnlyAbsolutePathsFromTheEnvironment) {
  setenv("HOME", "/home/u", 1);
  struct {
    const char* variable;
    const char* expected;
  } cases[] = {{"/data", "/data/"}, {"data", "/home/u/.local/share/"}, {"", "/home/u/.local/share/"}};
  for (const auto& c : cases) {
    setenv("XDG_DATA_HOME", c.variable, 1);
    EXPECT_EQ(Platform::folderPath(Folder::kUserData), c.expected) << c.variable;
  }
  setenv("HOME", "u", 1);  // the system's list of users knows better
  EXPECT_TRUE(Platform::folderPath(Folder::kUserData).starts_with('/'));
}

}  // namespace
