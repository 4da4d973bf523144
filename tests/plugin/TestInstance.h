/*
 * Drives a plugin through its C entry point as a host would, and plays the host's side of the
 * conversation as well. Requests go out through call() with an operation, a thread index and a
 * record that carries arguments and results; the plugin's own calls come back to answer(), which
 * finds the object through the context given at creation. There they are turned into texts in
 * `notices`, unless onHostCall takes them over. The object can't be copied or moved, since the
 * plugin keeps its address.
 */
#pragma once

#include <algorithm>
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "Platform/RunLoop.h"
#include "plugin/Plugin.h"

extern "C" uint32_t PluginCoreCallback(uint32_t version, uint32_t operation, uint32_t threadIndex,
                                       PluginCore* instance, void* record);

/// An instance as a host has it: made, used and destroyed through the entry point.
class TestInstance {
 public:
  // The creating call gets the address of m_instance to store the new instance in. The host
  // callback and its context are filled in beforehand, so the plugin can call back during
  // creation; the members are initialised by then, although m_instance is declared last.
  explicit TestInstance(float sampleRate = 44100, uint32_t channelConfig = 1, uint32_t formatCode = 11) {
    const auto request = std::make_unique<PluginCreateRecord>();
    request->hostCallback = &TestInstance::answer;
    request->hostContext = reinterpret_cast<uint64_t>(this);
    std::strcpy(request->bundlePath, TARVO_BUILD_DIR "/Tarvo.bundle");
    request->creation.formatCode = formatCode;
    request->instance = &m_instance;
    request->sampleRate = sampleRate;
    request->channelConfig = channelConfig;
    call(kPluginCreate, 1, request.get());
  }
  ~TestInstance() { destroy(); }
  TestInstance(const TestInstance&) = delete;
  TestInstance& operator=(const TestInstance&) = delete;

  // Clearing the pointer makes a second call harmless, such as the destructor's after a test has
  // destroyed the instance itself.
  void destroy() {
    if (m_instance != nullptr) call(kPluginDestroy, 1);
    m_instance = nullptr;
  }

  /// "automation 1 2 0.5" (kind, index, value), "latency 0 64" (side, samples), "property 800523BB"; the
  /// notices of entered and left user-interface code are left out.
  std::vector<std::string> notices;
  /// Run after each notice, on the thread that sends it.
  std::function<void()> onNotice;
  /// Gets every call to the host instead, with operation, argument and record, on the thread that makes it.
  std::function<void(uint32_t, uint32_t, void*)> onHostCall;

  // Requires a living instance: the pointer is null after destroy().
  Plugin& plugin() { return static_cast<Plugin&>(*m_instance); }

  uint32_t call(uint32_t operation, uint32_t threadIndex, void* record = nullptr) {
    return PluginCoreCallback(kPluginInterfaceVersion, operation, threadIndex, m_instance, record);
  }

  float get(uint32_t threadIndex, uint32_t index) {
    // The -1 comes back if the call leaves the record untouched, which sets it apart from a value
    // of 0.
    PluginValueRecord record{index, -1};
    call(kPluginGetAutomatableParamValue, threadIndex, &record);
    return record.value;
  }
  void set(uint32_t threadIndex, uint32_t index, float value) {
    PluginValueRecord record{index, value};
    call(kPluginSetAutomatableParamValue, threadIndex, &record);
  }

  void configure(float sampleRate, uint32_t channelConfig = 1, uint32_t threadIndex = 1) {
    PluginAudioConfigRecord record{sampleRate, channelConfig};
    call(kPluginSetSampleRateAndChannels, threadIndex, &record);
  }
  uint32_t delay(uint32_t threadIndex) {
    PluginResultRecord record{};
    call(kPluginGetSystemDelay, threadIndex, &record);
    return record.result;
  }

  /// Processes the channels in place, from `offset` on.
  void process(std::vector<std::vector<float>>& channels, uint32_t offset, uint32_t frames,
               const PluginTransportBlock* transport = nullptr) {
    // Room for 24 channels; callers must not pass more. Every channel needs at least offset +
    // frames samples.
    float* pointers[24];
    std::transform(channels.begin(), channels.end(), pointers,
                   [offset](std::vector<float>& channel) { return channel.data() + offset; });
    PluginProcessRecord record{};
    record.frames = frames;
    record.channels = pointers;
    record.transport = transport;
    // Blocks go out under thread index 0, whereas creation, destruction and saved states use 1.
    call(kPluginProcess, 0, &record);
  }
  void processSilence(uint32_t frames = 64, const PluginTransportBlock* transport = nullptr) {
    std::vector<std::vector<float>> channels(2, std::vector<float>(frames));
    process(channels, 0, frames, transport);
  }

  // Asks for the size first, then has the same record filled into a buffer of that size. An empty
  // result stands for a failed write.
  std::vector<uint8_t> save() {
    PluginStateChunkRecord state{};
    state.operation = kPluginStateGetSize;
    call(kPluginStateChunk, 1, &state);
    std::vector<uint8_t> chunk(state.size);
    state.operation = kPluginStateWrite;
    state.buffer = chunk.data();
    call(kPluginStateChunk, 1, &state);
    if (state.failed != 0) chunk.clear();
    return chunk;
  }
  // Takes a copy of the chunk, because the record holds a writable pointer and the caller's bytes
  // should stay as they are.
  bool restore(std::vector<uint8_t> chunk, uint32_t version = 3) {
    PluginStateChunkRecord state{};
    state.operation = kPluginStateRestore;
    state.size = static_cast<uint32_t>(chunk.size());
    state.buffer = chunk.data();
    state.version = version;
    call(kPluginStateChunk, 1, &state);
    return state.failed == 0;
  }

  // Lets work that waits for the main run loop take place; call it on the main thread.
  static void pump(double seconds) { Platform::RunLoop::main().runFor(seconds); }

 private:
  // Static, so that it fits a plain C callback; the context carries the object. The operation
  // decides which type the record has. Returns 0 for calls it handles and 1 for the others.
  static uint32_t answer(uint32_t, uint32_t operation, uint32_t argument, uint64_t context, void* record) {
    auto& self = *reinterpret_cast<TestInstance*>(context);
    // The comma runs the hook, drops its empty result and returns 0; nothing is added to `notices`
    // then.
    if (self.onHostCall) return self.onHostCall(operation, argument, record), 0;
    char text[64];
    if (operation == kHostAutomation) {
      const auto& notice = *static_cast<PluginHostAutomationRecord*>(record);
      std::snprintf(text, sizeof text, "automation %u %u %g", notice.kind, notice.index, notice.value);
    } else if (operation == kHostLatencyChanged) {
      std::snprintf(text, sizeof text, "latency %u %u", argument,
                    static_cast<PluginResultRecord*>(record)->result);
    } else if (operation == kHostProperty) {
      std::snprintf(text, sizeof text, "property %X", static_cast<PluginPropertyRecord*>(record)->selector);
    } else {
      return 1;
    }
    self.notices.push_back(text);
    // Comes after push_back, so the hook finds the new text at the end of `notices`.
    if (self.onNotice) self.onNotice();
    return 0;
  }

  PluginCore* m_instance = nullptr;
};
