/// Uses the finished bundle as a busy host does: audio on one thread, everything else on another, and the
/// main thread pumps the run loop.

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <memory>
#include <random>
#include <thread>
#include <vector>

#include "Platform/RunLoop.h"
#include "plugin/PluginRecords.h"

namespace {

#if defined(__SANITIZE_THREAD__)
constexpr int kRounds = 10000;
#else
constexpr int kRounds = 1000;
#endif
/// New configurations among the rounds, which take long.
constexpr int kConfigurations = 50;

/// Ends the program when the rounds stand still, for a deadlock would keep it for ever.
class Watchdog {
 public:
  explicit Watchdog(const std::atomic<int>& rounds) : m_thread([this, &rounds] { watch(rounds); }) {}
  ~Watchdog() {
    m_done = true;
    m_thread.join();
  }

 private:
  void watch(const std::atomic<int>& rounds) {
    using Clock = std::chrono::steady_clock;
    int last = -1;
    Clock::time_point since = Clock::now();
    while (!m_done) {
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      if (const int now = rounds; now != last) {
        last = now;
        since = Clock::now();
      } else if (Clock::now() - since > std::chrono::seconds(60)) {
        std::fprintf(stderr, "Nothing has moved for a minute, at round %d.\n", last);
        abort();
      }
    }
  }

  std::atomic<bool> m_done = false;
  std::thread m_thread;
};

class Bundle {
 public:
  Bundle() {
    m_library = dlopen(TARVO_BUILD_DIR "/Tarvo.bundle/Contents/Linux/Tarvo.so", RTLD_NOW | RTLD_LOCAL);
    if (m_library == nullptr) return;
    m_entry = reinterpret_cast<PluginCoreCallbackFunction>(dlsym(m_library, "PluginCoreCallback"));
    const auto request = std::make_unique<PluginCreateRecord>();
    request->hostCallback = &Bundle::answer;
    request->hostContext = reinterpret_cast<uint64_t>(this);
    std::strcpy(request->bundlePath, TARVO_BUILD_DIR "/Tarvo.bundle");
    request->instance = &m_instance;
    request->sampleRate = 44100;
    request->channelConfig = 1;
    call(kPluginCreate, 1, request.get());
  }
  ~Bundle() {
    if (m_instance != nullptr) call(kPluginDestroy, 1, nullptr);
  }

  bool isLoaded() const { return m_instance != nullptr; }
  void call(uint32_t operation, uint32_t threadIndex, void* record) {
    EXPECT_EQ(m_entry(kPluginInterfaceVersion, operation, threadIndex, m_instance, record), 0u) << operation;
  }

 private:
  /// Asks back right away when the latency changes.
  static uint32_t answer(uint32_t, uint32_t operation, uint32_t argument, uint64_t context, void*) {
    auto& self = *reinterpret_cast<Bundle*>(context);
    PluginResultRecord delay{};
    if (operation == kHostLatencyChanged) self.call(kPluginFlushElementCommands, argument, &delay);
    return 0;
  }

  void* m_library = nullptr;
  PluginCoreCallbackFunction m_entry = nullptr;
  PluginCore* m_instance = nullptr;
};

void processBlock(Bundle& bundle, int round) {
  float samples[2][256];
  for (int i = 0; i < 256; ++i) samples[0][i] = samples[1][i] = std::sin(0.05f * static_cast<float>(i));
  float* channels[] = {samples[0], samples[1]};
  PluginTransportBlock transport{};
  transport.samplePosition = round * 256.0;
  transport.samplePositionValid = 1;
  PluginProcessRecord block{};
  block.frames = 256;
  block.channels = channels;
  block.transport = &transport;
  bundle.call(kPluginProcess, 0, &block);
  for (float sample : samples[0]) ASSERT_TRUE(std::isfinite(sample));
  PluginValueRecord value{static_cast<uint32_t>(round % 18), static_cast<float>(round % 3)};
  bundle.call(round % 2 == 0 ? kPluginGetAutomatableParamValue : kPluginSetAutomatableParamValue, 0, &value);
}

/// What the user-interface side of a host does. `chunk` lives on from round to round.
void useInterface(Bundle& bundle, int round, std::vector<uint8_t>& chunk) {
  constexpr float kRates[] = {44100, 48000, 96000};
  PluginValueRecord value{static_cast<uint32_t>(round % 18), static_cast<float>(round % 5)};
  bundle.call(kPluginSetAutomatableParamValue, 1, &value);
  constexpr int kInterval = kRounds / kConfigurations;
  if (round % kInterval == 0) {
    PluginAudioConfigRecord configuration{kRates[round / kInterval % 3], 1};
    bundle.call(kPluginSetSampleRateAndChannels, 1, &configuration);
  }
  if (round % 25 == 0) {
    PluginIdleRecord settle{1, 0};
    bundle.call(kPluginIdle, 1, &settle);
  }
  // On a machine that is busy for seconds between the question for the size and the writing, the size may no
  // longer hold.
  using Clock = std::chrono::steady_clock;
  Clock::time_point begin;
  PluginStateChunkRecord state;
  do {
    begin = Clock::now();
    state = {};
    if (round % 2 == 0) {
      bundle.call(kPluginStateChunk, 1, &state);
      chunk.resize(state.size);
      state.operation = kPluginStateWrite;
    } else {
      state.operation = kPluginStateRestore;
      state.version = 3;
    }
    state.size = static_cast<uint32_t>(chunk.size());
    state.buffer = chunk.data();
    bundle.call(kPluginStateChunk, 1, &state);
  } while (state.failed != 0 && Clock::now() - begin > std::chrono::seconds(4));
  EXPECT_EQ(state.failed, 0) << "round " << round;
}

/// The automatable parameters, or all of them, as one side sees them.
std::vector<float> readParams(Bundle& bundle, uint32_t threadIndex, bool all) {
  PluginCountRecord count{};
  bundle.call(all ? kPluginGetElementParamCount : kPluginGetAutomatableParamCount, threadIndex, &count);
  std::vector<float> values;
  for (uint32_t i = 0; i < count.count; ++i) {
    PluginValueRecord value{i, -1};
    bundle.call(all ? kPluginGetElementParamValue : kPluginGetAutomatableParamValue, threadIndex, &value);
    values.push_back(value.value);
  }
  return values;
}

/// Runs both sides until the last changes have arrived.
void letChangesArrive(Bundle& bundle) {
  for (int turn = 0; turn < 3; ++turn) {
    processBlock(bundle, 0);
    Platform::RunLoop::main().runFor(0.2);
  }
}

TEST(Stress, AudioAndInterfaceAtOnce) {
  Bundle bundle;
  ASSERT_TRUE(bundle.isLoaded()) << dlerror();
  bundle.call(kPluginActivate, 1, nullptr);
  std::atomic<int> rounds = 0, blocks = 0;
  Watchdog watchdog(rounds);
  std::thread audio([&] {
    while (rounds < kRounds) processBlock(bundle, blocks++);
  });
  std::thread interface([&] {
    std::vector<uint8_t> chunk;
    while (rounds < kRounds) {
      useInterface(bundle, rounds, chunk);
      ++rounds;
    }
  });
  Platform::RunLoop::main().runUntil([&] { return rounds >= kRounds; });
  audio.join();
  interface.join();
  EXPECT_GT(blocks, kRounds / 10);
  letChangesArrive(bundle);
  EXPECT_EQ(readParams(bundle, 0, true), readParams(bundle, 1, true));
}

/// Each side sets half of the parameters, and both replace the elements behind them now and then.
TEST(Stress, NoValueIsLost) {
  Bundle bundle;
  ASSERT_TRUE(bundle.isLoaded()) << dlerror();
  bundle.call(kPluginActivate, 1, nullptr);
  std::vector<float> expected = readParams(bundle, 1, false);
  std::atomic<int> rounds = 0;
  Watchdog watchdog(rounds);
  const auto side = [&](uint32_t threadIndex) {
    return std::thread([&, threadIndex] {
      std::minstd_rand random(threadIndex + 1);
      for (int round = 0; round < kRounds; ++round) {
        const auto index = static_cast<uint32_t>(random() % (expected.size() / 2) * 2 + threadIndex);
        PluginValueRecord value{index, static_cast<float>(random() % 2)};
        bundle.call(kPluginSetAutomatableParamValue, threadIndex, &value);
        expected[index] = value.value;
        if (threadIndex == 0) processBlock(bundle, 0);
        if (random() % (kRounds / 10) == 0) {
          PluginAudioConfigRecord configuration{44100.0f + static_cast<float>(random() % 4), 1};
          bundle.call(kPluginSetSampleRateAndChannels, threadIndex, &configuration);
        }
        ++rounds;
      }
    });
  };
  std::thread sides[] = {side(0), side(1)};
  Platform::RunLoop::main().runUntil([&] { return rounds >= 2 * kRounds; });
  for (std::thread& thread : sides) thread.join();
  letChangesArrive(bundle);
  EXPECT_EQ(readParams(bundle, 0, false), expected);
  EXPECT_EQ(readParams(bundle, 1, false), expected);
}

TEST(Stress, NewConfigurationsOnBothSides) {
  Bundle bundle;
  ASSERT_TRUE(bundle.isLoaded()) << dlerror();
  bundle.call(kPluginActivate, 1, nullptr);
  std::atomic<int> rounds = 0;
  Watchdog watchdog(rounds);
  const auto side = [&](uint32_t threadIndex) {
    return std::thread([&, threadIndex] {
      for (int i = 0; i < kConfigurations / 5; ++i) {
        PluginAudioConfigRecord configuration{threadIndex == 0 ? 44100.0f + i : 48000.0f + i, 1};
        bundle.call(kPluginSetSampleRateAndChannels, threadIndex, &configuration);
        if (threadIndex == 0) processBlock(bundle, i);
        ++rounds;
      }
    });
  };
  std::thread sides[] = {side(0), side(1)};
  Platform::RunLoop::main().runUntil([&] { return rounds >= 2 * (kConfigurations / 5); });
  for (std::thread& thread : sides) thread.join();
}

}  // namespace
