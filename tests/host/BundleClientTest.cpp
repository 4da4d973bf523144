#include "host/BundleClient.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <filesystem>

namespace {

namespace fs = std::filesystem;

/// The loader then knows the plug-in by a name that leads nowhere any more.
TEST(BundleClient, FindsItsResourcesWhenTheHostChangesItsFolder) {
  const fs::path before = fs::current_path();
  fs::current_path(TARVO_BUILD_DIR);
  const std::unique_ptr<void, CloseLibrary> library(
      dlopen("Tarvo.bundle/Contents/Linux/Tarvo.so", RTLD_NOW | RTLD_LOCAL));
  fs::current_path("/");
  ASSERT_TRUE(library);
  BundleClient plugin(TARVO_BUILD_DIR "/Tarvo.bundle", 44100, 2, false);
  EXPECT_EQ(plugin.parameters().size(), 18u);
  fs::current_path(before);
}

}  // namespace
