/*
 * Checks how readings travel from audio processing to their observers, as streams of results and
 * through commands. Level::Process produces them, and RunUICommands hands them to the connected
 * callbacks. A connection alone brings nothing: a MeterSubscriberSentry has to keep the stream
 * subscribed. Some tests alternate both sides on one thread, others let AudioThread process at the
 * same time and also count its memory allocations.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "DSP/Meter/LevelMeterCommand.h"
#include "DSP/Meter/MeterSubscriberSentry.h"
#include "tests/DSP/Meter/MeterUnderTest.h"
#include "tests/Support/AllocationCounter.h"

using DSP::ChannelConfig;
using DSP::Meter::MeterDSPHolder;
using DSP::Meter::MeterResultDelegate;
using DSP::Meter::MeterSubscriberSentry;
using DSP::Meter::ResultBase;
using DSP::Meter::Level::LevelMeterCommand;
using DSP::Meter::Level::LevelResult;
using DSP::Meter::Level::LoudnessHistoryResult;
using DSP::Meter::Level::SurroundResult;
using Level = DSP::Meter::Level::Level;

namespace {

// Delegates are stored by name with their type erased. An unknown name or an R that does not match
// the stream throws, which fails the test at once.
template <typename R>
MeterResultDelegate<R>& stream(Level& level, const char* name) {
  return *boost::any_cast<MeterResultDelegate<R>*>(level.GetMeterDelegates().at(name));
}

constexpr std::uint32_t kFrames = 512;

void processSilence(Level& level) {
  static float samples[2][kFrames] = {};
  float* channels[] = {samples[0], samples[1]};
  level.Process(kFrames, channels);
}

/// Processes blocks on a thread of its own while the caller is the user interface. Neither gets far ahead of
/// the other, on a busy machine either: in real time they couldn't, and the mailbox and the pool of results
/// have room for no more.
class AudioThread {
 public:
  AudioThread(Level& level, int blocks) : m_thread([this, &level, blocks] { run(level, blocks); }) {}
  // Waits for the last block. The audio side pauses when it is 50 blocks ahead of the user
  // interface, so the owner has to keep calling UserInterfaceCameRound until IsRunning is false,
  // or the join may never return.
  ~AudioThread() { m_thread.join(); }

  bool IsRunning() const { return !m_done; }
  void UserInterfaceCameRound() {
    // Lets the audio side go on if it was waiting. After more than 100 rounds without a new block
    // this side waits in turn; looking at m_done as well keeps it from waiting for a block after
    // the last.
    m_blocksInThisRound = 0;
    ++m_roundsInThisBlock;
    while (m_roundsInThisBlock > 100 && !m_done) std::this_thread::yield();
  }
  std::size_t GetAllocations() const { return m_allocations; }

 private:
  void run(Level& level, int blocks) {
    float left[kFrames], right[kFrames];
    float* channels[] = {left, right};
    for (int block = 0; block < blocks; ++block) {
      while (m_blocksInThisRound >= 50) std::this_thread::yield();
      // The left channel changes from block to block, from 0 to 0.99, while the right one stays at
      // 0.5. Tests look at the right channel to tell an intact reading from a damaged one.
      std::fill_n(left, kFrames, static_cast<float>(block % 100) / 100);
      std::fill_n(right, kFrames, 0.5f);
      // A new counter for each block, read right after Process, so that filling the buffers and
      // waiting stay out of the count.
      const AllocationCounter counter;
      level.Process(kFrames, channels);
      m_allocations += counter.Count();
      ++m_blocksInThisRound;
      m_roundsInThisBlock = 0;
    }
    m_done = true;
  }

  std::atomic<bool> m_done = false;
  std::atomic<int> m_blocksInThisRound = 0;
  std::atomic<int> m_roundsInThisBlock = 0;
  std::atomic<std::size_t> m_allocations = 0;
  // Declared last, because the thread starts during construction and uses the atomics above at
  // once.
  std::thread m_thread;
};

}  // namespace

TEST(MeterResults, ArriveInOrderWithTheirReadings) {
  MeterUnderTest meter;
  auto& levels = stream<LevelResult>(*meter.level, "LevelMeter Stream Level 0");
  std::vector<float> peaks;
  levels.TypedResultsReceived.connect([&](MeterDSPHolder* source, const std::vector<LevelResult*>& results) {
    EXPECT_EQ(boost::any_cast<Level*>(source->GetDSP()), meter.level.get());
    for (const LevelResult* result : results) {
      EXPECT_EQ(result->channelCount, 2u);
      EXPECT_EQ(result->frameCount, 64u);
      EXPECT_TRUE(result->time);
      EXPECT_EQ(result->ToDictionary().count("Time"), 1u);
      peaks.push_back(result->channels[1].peak);
    }
  });
  // 64 samples fit into a single block, so each call makes one result, with a frame count of 64.
  const auto play = [&](float value) { meter.Process(Audio(2, std::vector<float>(64, value))); };

  meter.host.processing = true;
  play(0.1f);  // Nobody has subscribed yet.
  auto sentry = MeterSubscriberSentry::Create(&levels);
  play(0.2f);
  play(0.3f);
  play(0.4f);
  meter.level->RunUICommands();
  play(0.5f);  // The shuttle takes up what came after its start.
  meter.level->RunUICommands();
  // 0.1 was played before the subscription, and 0.5 is still on its way at this point.
  EXPECT_EQ(peaks, (std::vector<float>{0.2f, 0.3f, 0.4f}));
  sentry.reset();
  play(0.6f);
  meter.level->RunUICommands();
  // Once the sentry is gone, neither 0.5, which was under way, nor 0.6 may arrive.
  EXPECT_EQ(peaks.size(), 3u);
}

TEST(MeterResults, StayReadableForObserversThatLeaveWhileReading) {
  MeterUnderTest meter;
  meter.host.processing = true;
  auto& levels = stream<LevelResult>(*meter.level, "LevelMeter Stream Level 0");
  const auto play = [&](float value) { meter.Process(Audio(2, std::vector<float>(64, value))); };
  auto sentry = MeterSubscriberSentry::Create(&levels);
  int batches = 0;
  levels.TypedResultsReceived.connect([&](MeterDSPHolder*, const std::vector<LevelResult*>& results) {
    // Only the first batch leaves and returns; doing so in later ones would repeat the scene
    // without end.
    if (++batches > 1) return;
    const float peak = results[0]->channels[0].peak;
    sentry.reset();
    sentry = MeterSubscriberSentry::Create(&levels);
    play(0.75f);  // Audio goes on meanwhile.
    play(0.75f);
    // The observer has left the stream, but its callback still holds the results. Had they been
    // freed for reuse with the sentry, the blocks of 0.75 could have overwritten the 0.25.
    EXPECT_EQ(results[0]->channels[0].peak, peak);
  });
  for (int round = 0; round < 5; ++round) {
    play(0.25f);
    meter.level->RunUICommands();
  }
  EXPECT_GE(batches, 2);
}

TEST(MeterResults, SurviveSubscribersThatComeAndGo) {
  MeterUnderTest meter;
  meter.host.processing = true;
  meter.Set(Level::kEnableLufs, true);
  meter.Set(Level::kAllowNoIntersamplePeaksInLufs, true);
  Level& level = *meter.level;
  auto& loudness = stream<LoudnessHistoryResult>(level, "LevelMeter Loudness");
  auto& surround = stream<SurroundResult>(level, "LevelMeter Surround Level");

  std::shared_ptr<MeterSubscriberSentry> first, second;
  std::uint64_t next = 0;
  std::size_t received = 0, gaps = 0, damaged = 0;
  loudness.TypedResultsReceived.connect(
      [&](MeterDSPHolder*, const std::vector<LoudnessHistoryResult*>& results) {
        // Unsubscribes from within the stream's own callback, at a moment that shifts with the
        // number of results. It happens in the first batch too, as 0 % 7 is 0.
        if (received % 7 == 0) first.reset();
        for (const LoudnessHistoryResult* result : results) {
          // Results must follow each other without a hole: after one at 5120 samples the next has
          // to say 5632. A value of 0 in next means that there is nothing to compare with yet.
          if (next != 0 && result->samplesSinceReset != next) ++gaps;
          next = result->samplesSinceReset + kFrames;
          ++received;
        }
      });
  surround.ResultsReceived.connect([&](const std::vector<ResultBase*>& results) {
    for (const ResultBase* result : results) {
      // The second value may reach the square root of 0.5, about 0.707; more than a thousandth
      // above that counts as damage.
      if (std::abs(static_cast<const SurroundResult*>(result)->values[1] / std::sqrt(0.5f)) > 1.001)
        ++damaged;
    }
  });

  AudioThread audio(level, 10000);
  for (int round = 0; audio.IsRunning(); ++round) {
    if (round % 3 == 0 && !first) {
      first = MeterSubscriberSentry::Create(&loudness);
      // Blocks that passed without a subscriber are no gap, so the comparison starts afresh.
      next = 0;
    }
    if (round % 5 == 0) second = second ? nullptr : MeterSubscriberSentry::Create(&surround);
    level.RunUICommands();
    audio.UserInterfaceCameRound();
  }
  // Makes sure that the zeros below come from a stream that was really running.
  EXPECT_GT(received, 100u);
  EXPECT_EQ(gaps, 0u);
  EXPECT_EQ(damaged, 0u);
  EXPECT_EQ(audio.GetAllocations(), 0u);
}

TEST(MeterResults, EndWithTheMeter) {
  auto meter = std::make_unique<MeterUnderTest>();
  meter->host.processing = true;
  auto sentry = MeterSubscriberSentry::Create(meter->level->GetResultDelegates().at("LevelMeter Loudness"));
  processSilence(*meter->level);
  meter->level->RunUICommands();
  // The meter goes first, with a subscription open and a result possibly under way. Releasing the
  // sentry afterwards must not reach for the meter.
  meter.reset();
  sentry.reset();
}

TEST(LevelMeterCommand, LivesOnInAReopenedEditor) {
  /// What a level display in an editor does.
  class Display : public Trackable {
   public:
    // The meter owns the command once it is posted; the display keeps a plain pointer and listens
    // for Destroyed to know when that pointer ends.
    explicit Display(Level& level) : m_command(new LevelMeterCommand(&level, 0, 0)) {
      m_command->Updated.connectMember(this, &Display::update);
      m_command->Destroyed.connectMember(this, &Display::forget);
      level.PostCommand(m_command);
    }
    ~Display() {
      // Cancels instead of deleting, since the audio thread may be using the command. After
      // Destroyed the pointer is null and there is nothing left to cancel.
      if (m_command) m_command->Cancel();
    }
    int updates = 0;
    float peak = 0;

   private:
    void update() {
      ++updates;
      peak = m_command->GetRecords()[1].peak;
    }
    void forget() { m_command = nullptr; }
    LevelMeterCommand* m_command;
  };

  MeterUnderTest meter;
  meter.host.processing = true;
  std::unique_ptr<Display> display;
  int opened = 0, alive = 0;
  {
    AudioThread audio(*meter.level, 10000);
    while (audio.IsRunning()) {
      if (!display || display->updates > 2) {
        // The new display is built before the assignment destroys the old one, so for a moment two
        // commands are with the meter.
        display = std::make_unique<Display>(*meter.level);
        ++opened;
      }
      meter.level->RunUICommands();
      audio.UserInterfaceCameRound();
      if (display->updates == 1) ++alive;
    }
    EXPECT_EQ(audio.GetAllocations(), 0u);
  }
  EXPECT_GT(opened, 10);
  // The last display may have opened too late to get an update, hence one less.
  EXPECT_GE(alive, opened - 1);

  for (int block = 0; block < 2; ++block) {
    meter.level->RunUICommands();
    meter.Process(Audio(2, std::vector<float>(kFrames, 0.5f)));
  }
  meter.level->RunUICommands();
  EXPECT_EQ(display->peak, 0.5f);
  // The command dies with the meter, and its display hears of it.
  meter.level.reset();
}
