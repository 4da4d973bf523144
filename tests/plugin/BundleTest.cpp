#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <string>

#include "plugin/PluginRecords.h"
#include "qBBase/Util/ConfigFile.h"
#include "tests/Support/PrintString.h"

namespace {

namespace fs = std::filesystem;

uint32_t ignoreNotice(uint32_t, uint32_t, uint32_t, uint64_t, void*) {
  return 0;
}

/// What lives until the process ends counts as leaked once the library is unloaded.
#ifdef __SANITIZE_ADDRESS__
constexpr int kKept = RTLD_NODELETE;
#else
constexpr int kKept = 0;
#endif

/// An instance of the finished bundle, found by a path relative to the build folder.
class BundleInstance {
 public:
  BundleInstance() {
    const fs::path before = fs::current_path();
    fs::current_path(TARVO_BUILD_DIR);
    m_library = dlopen("Tarvo.bundle/Contents/Linux/Tarvo.so", RTLD_NOW | RTLD_LOCAL | kKept);
    fs::current_path("/");
    if (!m_library) throw std::runtime_error(dlerror());
    m_entry = reinterpret_cast<PluginCoreCallbackFunction>(dlsym(m_library, "PluginCoreCallback"));
    const auto request = std::make_unique<PluginCreateRecord>();
    request->hostCallback = &ignoreNotice;
    std::strcpy(request->bundlePath, "Tarvo.bundle");
    request->instance = &m_instance;
    request->sampleRate = 44100;
    request->channelConfig = 1;
    EXPECT_EQ(call(kPluginCreate, request.get()), 0u);
    fs::current_path(before);
  }
  ~BundleInstance() {
    call(kPluginDestroy, nullptr);
    dlclose(m_library);
  }

  uint32_t call(uint32_t operation, void* record) {
    return m_entry(kPluginInterfaceVersion, operation, kPluginThreadUI, m_instance, record);
  }

 private:
  void* m_library;
  PluginCoreCallbackFunction m_entry;
  PluginCore* m_instance = nullptr;
};

/// The loader, and the host's own record, then name the plug-in by a path that leads nowhere any more.
TEST(Bundle, FindsItsResourcesWhenTheHostChangesItsFolder) {
  BundleInstance instance;
  PluginCountRecord count{};
  instance.call(kPluginGetAutomatableParamCount, &count);
  EXPECT_EQ(count.count, 18u);
}

/// As built, without a server that usage reports could go to.
TEST(Bundle, LeavesTheNetworkAlone) {
  Util::ConfigFile analytics("com.quibron.Tarvo.Analytics");
  analytics.SetBool("EnableAnalytics", true);
  const BundleInstance instance;
  EXPECT_NE(analytics.GetString("Usage/OS", {}), "") << "it has tried";
  analytics.SetBool("EnableAnalytics", false);
  std::ifstream map("/proc/self/maps");
  const std::string libraries(std::istreambuf_iterator<char>(map), {});
  EXPECT_NE(libraries.find("/Tarvo.so"), libraries.npos);
  EXPECT_EQ(libraries.find("libcurl"), libraries.npos);
}

}  // namespace
