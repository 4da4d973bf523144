#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <string>

/// For the thread sanitizer. Threads that open displays one after another share a buffer of the X library,
/// and it doesn't see how a graphics driver orders its own threads.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_suppressions() {
  return "race:XauFileName\nrace:swrast_dri.so\n";
}

/// Runs the tests in a home of their own, so that no test reads or writes the user's preferences and files.
int main(int argc, char** argv) {
  std::string home = (std::filesystem::temp_directory_path() / "tarvo-test-XXXXXX").string();
  if (mkdtemp(home.data()) == nullptr) return 1;
  setenv("HOME", home.c_str(), 1);
  setenv("XDG_CONFIG_HOME", (home + "/config").c_str(), 1);
  setenv("XDG_DATA_HOME", (home + "/data").c_str(), 1);
  testing::InitGoogleTest(&argc, argv);
  const int result = RUN_ALL_TESTS();
  std::error_code ignored;
  std::filesystem::remove_all(home, ignored);
  return result;
}
