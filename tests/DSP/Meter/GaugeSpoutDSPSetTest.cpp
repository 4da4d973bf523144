#include "DSP/Meter/GaugeSpoutDSPSet.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "DSP/Meter/Level.h"
#include "DSP/Meter/LevelMeterCommand.h"
#include "tests/DSP/Elements/TestHost.h"
#include "tests/DSP/Meter/ExchangeUnderTest.h"
#include "tests/DSP/Meter/MeterUnderTest.h"
#include "tests/Support/AllocationCounter.h"

namespace {

using DSP::Meter::GaugeSpoutDSPSet;
using DSP::Meter::Level::Level;
using DSP::Meter::Level::LevelMeterCommand;

GaugeSpoutDSPSet::TappedElement makeLevel(DSP::ElementHost* host, DSP::ChannelConfig config,
                                          float sampleRate) {
  const auto level = Level::Create(host, sampleRate, config, "Tapped", {});
  level->SetBypassCrossfadeEnabled(true);  // takes scratch memory of the host
  return {level, level->GetMeterDelegates()};
}

/// Publishes one source and has a plug-in's set of elements tick the meters on it.
struct GaugeSpoutDSPSetTest : testing::Test {
  GaugeSpoutDSPSetTest() {
    elements.SetTapSetRefresh([this] { tapped.Refresh(); });
    tapped.RegisterFactory("Level", makeLevel);
  }

  void Play(Audio audio, std::size_t blockSize, checked_value<std::uint64_t> time = {}) const {
    for (std::size_t start = 0; start < audio[0].size(); start += blockSize) {
      float* channels[] = {&audio[0][start], &audio[1][start]};
      const std::size_t frames = std::min(blockSize, audio[0].size() - start);
      SharedDataMux::PostAudioData(*input, time, 2, static_cast<std::uint32_t>(frames), channels);
    }
  }

  ExchangeUnderTest exchange;
  const std::uint32_t source = exchange.Publish(2, 48000);
  const std::unique_ptr<SharedDataMux::DataInput> input =
      SharedDataMux::GetDataInput(*exchange.registry, source, 0);
  TestHost host;
  TestSet elements{&host};
  GaugeSpoutDSPSet tapped{exchange.registry.get(), &host};
};

TEST_F(GaugeSpoutDSPSetTest, MakesEachElementOnce) {
  EXPECT_EQ(tapped.GetElement(source, "Level"), nullptr) << "before the first refresh";
  elements.RunUICommands();
  EXPECT_EQ(tapped.GetElement(source, "Unknown"), nullptr);
  EXPECT_EQ(tapped.GetElement(source + 1, "Level"), nullptr);
  tapped.RegisterFactory("Empty", {});
  try {
    tapped.GetElement(source, "Empty");
    ADD_FAILURE() << "an empty factory must throw";
  } catch (const std::runtime_error& error) {
    EXPECT_STREQ(error.what(), "call to empty boost::function");
  }

  DSP::Element* const level = tapped.GetElement(source, "Level");
  ASSERT_NE(level, nullptr);
  EXPECT_EQ(tapped.GetElement(source, "Level"), level);
  EXPECT_EQ(level->GetChannelConfig(), DSP::ChannelConfig::Stereo);
  EXPECT_EQ(level->GetSampleRate(), 48000);
}

TEST_F(GaugeSpoutDSPSetTest, MeasuresPublishedAudio) {
  elements.RunUICommands();
  auto* level = static_cast<Level*>(tapped.GetElement(source, "Level"));
  ASSERT_NE(level, nullptr);
  // One command takes the sink's mailbox, the other the meter's own.
  for (const bool throughSink : {true, false}) {
    const double amplitude = throughSink ? 0.25 : 0.5;
    float peaks[2] = {};
    auto* command = new LevelMeterCommand(level, 0, 0);
    command->Updated.connect([command, &peaks] {
      for (int c : {0, 1}) peaks[c] = command->GetRecords()[c].peakMax;
    });
    if (throughSink) {
      EXPECT_TRUE(tapped.PostCommand(source, command));
    } else {
      level->PostCommand(command);
    }
    // The command reads at the start of a block, so it sees the first second's audio in the second one.
    const Audio audio = makeAudio(2, 1, 48000, [amplitude](std::size_t channel, double time) {
      return amplitude * sine(1000, time) / (channel == 0 ? 1 : 4);
    });
    for (int second = 0; second < 2; ++second) {
      std::thread([&] { Play(audio, 700); }).join();
      elements.RunUICommands();
    }
    EXPECT_NEAR(toDecibels(peaks[0]), toDecibels(amplitude), 0.1);
    EXPECT_NEAR(toDecibels(peaks[1]), toDecibels(amplitude / 4), 0.1);
    command->Cancel();
    elements.RunUICommands();
  }

  LevelMeterCommand nobody(level, 0, 0);
  EXPECT_FALSE(tapped.PostCommand(source + 1, &nobody));
}

/// Notes what it is asked to do.
class ProbeElement : public TestElement {
 public:
  ProbeElement(DSP::ElementHost* host, const char* name, std::string& notes)
      : TestElement(host, name), m_notes(notes) {}
  void ProcessStage(std::uint32_t, float**) override {
    const auto position = GetElementHost()->GetTransportSamplePosition();
    m_notes += GetName().CStr() + (position ? std::to_string(*position) : "-") + ' ';
    if (GetElementHost()->IsNotProcessingThread()) m_notes += "on the wrong thread ";
  }
  void Reset() override { m_notes += String("reset %1 ").Arg(GetName()).CStr(); }

 private:
  std::string& m_notes;
};

TEST_F(GaugeSpoutDSPSetTest, RunsElementsInTheOrderOfTheirNames) {
  std::string notes;
  elements.RunUICommands();
  for (const char* name : {"B", "A"}) {
    tapped.RegisterFactory(name, [&notes, name](DSP::ElementHost* owner, DSP::ChannelConfig, float) {
      return GaugeSpoutDSPSet::TappedElement{std::make_shared<ProbeElement>(owner, name, notes), {}};
    });
    ASSERT_NE(tapped.GetElement(source, name), nullptr);
  }
  const Audio audio(2, std::vector<float>(100));
  Play(audio, 100);
  Play(audio, 100, 4800u);
  SharedDataMux::PostSettle(*input);
  EXPECT_EQ(notes, "A- B- A4800 B4800 reset A reset B ");
}

TEST_F(GaugeSpoutDSPSetTest, AllocatesNothingWhileAudioArrives) {
  elements.RunUICommands();
  auto* level = static_cast<Level*>(tapped.GetElement(source, "Level"));
  tapped.PostCommand(source, new LevelMeterCommand(level, 0, 0));
  std::vector<float> silence(512);
  float* channels[] = {silence.data(), silence.data()};
  const auto play = [&] { SharedDataMux::PostAudioData(*input, 0u, 2, 512, channels); };
  play();
  elements.RunUICommands();
  const AllocationCounter allocations;
  for (int i = 0; i < 100; ++i) play();
  EXPECT_EQ(allocations.Count(), 0u);
}

TEST_F(GaugeSpoutDSPSetTest, SinkTellsOfTheExchangesEvents) {
  DSP::Meter::MeterDataSink sink(exchange.registry.get(), &tapped, source);
  std::vector<unsigned> values[3];
  sink.SinkEvent0.connect([&](unsigned value) { values[0].push_back(value); });
  sink.SinkEvent1.connect([&](unsigned value) { values[1].push_back(value); });
  sink.SinkEvent2.connect([&](unsigned value) { values[2].push_back(value); });
  const std::uint32_t other = exchange.Publish(1, 44100);
  SharedDataMux::UnregisterSource(*exchange.registry, other, 0, 0, 0, 0);
  SharedDataMux::SetProperty(*exchange.registry, source, "Name", "Strings");
  EXPECT_EQ(values[0], std::vector{other});
  EXPECT_EQ(values[1], std::vector{other});
  EXPECT_EQ(values[2], std::vector{source});
}

TEST(GaugeSpoutElementHostTest, ScratchMemoryStaysInPlaceDuringABlock) {
  DSP::Meter::GaugeSpoutElementHost host({});
  host.ReserveMemory(64);
  EXPECT_TRUE(host.IsNotProcessingThread());
  std::atomic<bool> grown = false;
  std::thread builder;
  {
    const DSP::Meter::GaugeSpoutElementHost::ProcessingScope block(host);
    EXPECT_FALSE(host.IsNotProcessingThread());
    builder = std::thread([&] {
      EXPECT_TRUE(host.IsNotProcessingThread());
      host.ReserveMemory(1 << 20);
      grown = true;
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_FALSE(grown);
  }
  builder.join();
  EXPECT_TRUE(grown);
}

/// For the thread sanitizer: meters come and go, with their commands, while the source plays.
TEST_F(GaugeSpoutDSPSetTest, SourcePlaysOnWhileMetersComeAndGo) {
  std::atomic<bool> stop = false;
  std::thread publisher([&] {
    const Audio audio(2, std::vector<float>(512, 0.5f));
    while (!stop) {
      Play(audio, 64, 0u);
      SharedDataMux::PostSettle(*input);
    }
  });
  for (int i = 0; i < 5; ++i) {
    GaugeSpoutDSPSet set(exchange.registry.get(), &host);
    set.Refresh();
    for (const char* name : {"First", "Second", "Third"}) {
      set.RegisterFactory(name, makeLevel);
      auto* level = static_cast<Level*>(set.GetElement(source, name));
      set.PostCommand(source, new LevelMeterCommand(level, 0, 0));
      level->PostCommand(new LevelMeterCommand(level, 0, 0));
      for (int tick = 0; tick < 20; ++tick) set.Refresh();
    }
  }
  stop = true;
  publisher.join();
}

}  // namespace
