/// What a host waits for: opening instances of the finished bundle, new sample rates, and saving.

#include <benchmark/benchmark.h>
#include <dlfcn.h>

#include <cstring>
#include <memory>
#include <vector>

#include "plugin/PluginRecords.h"

namespace {

PluginCoreCallbackFunction loadBundle() {
  void* library = dlopen(TARVO_BUILD_DIR "/Tarvo.bundle/Contents/Linux/Tarvo.so", RTLD_NOW | RTLD_LOCAL);
  if (library == nullptr) return nullptr;
  return reinterpret_cast<PluginCoreCallbackFunction>(dlsym(library, "PluginCoreCallback"));
}

class Instance {
 public:
  explicit Instance(PluginCoreCallbackFunction entry) : m_entry(entry) {
    const auto request = std::make_unique<PluginCreateRecord>();
    request->hostCallback = [](uint32_t, uint32_t, uint32_t, uint64_t, void*) { return 1u; };
    std::strcpy(request->bundlePath, TARVO_BUILD_DIR "/Tarvo.bundle");
    request->instance = &m_instance;
    request->sampleRate = 44100;
    request->channelConfig = 1;
    call(kPluginCreate, request.get());
  }
  ~Instance() { call(kPluginDestroy, nullptr); }

  void call(uint32_t operation, void* record) {
    m_entry(kPluginInterfaceVersion, operation, kPluginThreadUI, m_instance, record);
  }

 private:
  PluginCoreCallbackFunction m_entry;
  PluginCore* m_instance = nullptr;
};

/// Once only, since later instances find the resources loaded.
void openFirst(benchmark::State& state) {
  for (auto _ : state) {
    const auto entry = loadBundle();
    if (entry == nullptr) {
      state.SkipWithError("There is no bundle.");
      return;
    }
    Instance instance(entry);
  }
}

void openAnother(benchmark::State& state) {
  const auto entry = loadBundle();
  Instance first(entry);
  for (auto _ : state) Instance another(entry);
}

void changeSampleRate(benchmark::State& state) {
  Instance instance(loadBundle());
  PluginAudioConfigRecord configuration{44100, 1};
  for (auto _ : state) {
    configuration.sampleRate = configuration.sampleRate == 44100 ? 48000 : 44100;
    instance.call(kPluginSetSampleRateAndChannels, &configuration);
  }
}

void saveState(benchmark::State& state) {
  Instance instance(loadBundle());
  std::vector<char> chunk;
  for (auto _ : state) {
    PluginStateChunkRecord record{};
    instance.call(kPluginStateChunk, &record);
    chunk.resize(record.size);
    record.operation = kPluginStateWrite;
    record.buffer = chunk.data();
    instance.call(kPluginStateChunk, &record);
  }
}

BENCHMARK(openFirst)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(openAnother)->Unit(benchmark::kMillisecond);
BENCHMARK(changeSampleRate)->Unit(benchmark::kMillisecond);
BENCHMARK(saveState)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
