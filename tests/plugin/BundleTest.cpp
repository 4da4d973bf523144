#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <memory>

#include "plugin/PluginRecords.h"

namespace {

namespace fs = std::filesystem;

uint32_t ignoreNotice(uint32_t, uint32_t, uint32_t, uint64_t, void*) {
  return 0;
}

/// The loader, and the host's own record, then name the plug-in by a path that leads nowhere any more.
TEST(Bundle, FindsItsResourcesWhenTheHostChangesItsFolder) {
  const fs::path before = fs::current_path();
  fs::current_path(TARVO_BUILD_DIR);
  void* const library = dlopen("Tarvo.bundle/Contents/Linux/Tarvo.so", RTLD_NOW | RTLD_LOCAL);
  fs::current_path("/");
  ASSERT_NE(library, nullptr) << dlerror();
  const auto entry = reinterpret_cast<PluginCoreCallbackFunction>(dlsym(library, "PluginCoreCallback"));

  PluginCore* instance = nullptr;
  const auto request = std::make_unique<PluginCreateRecord>();
  request->hostCallback = &ignoreNotice;
  std::strcpy(request->bundlePath, "Tarvo.bundle");
  request->instance = &instance;
  request->sampleRate = 44100;
  request->channelConfig = 1;
  ASSERT_EQ(entry(kPluginInterfaceVersion, kPluginCreate, kPluginThreadUI, nullptr, request.get()), 0u);
  PluginCountRecord count{};
  entry(kPluginInterfaceVersion, kPluginGetAutomatableParamCount, kPluginThreadUI, instance, &count);
  EXPECT_EQ(count.count, 18u);

  entry(kPluginInterfaceVersion, kPluginDestroy, kPluginThreadUI, instance, nullptr);
  dlclose(library);
  fs::current_path(before);
}

}  // namespace
