/*
 * Checks the exchange through which meters share audio: finding and loading its library,
 * describing sources, and carrying audio and events to subscribers. Listener writes whatever
 * reaches it into one string, so a single comparison covers content, order and absence of calls.
 * Sources, sinks and subscriptions are known by numeric ids, and a sink has to be registered
 * before it can subscribe.
 */
#include "DSP/Meter/SharedDataMux.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "tests/DSP/Meter/ExchangeUnderTest.h"
#include "tests/Support/PrintString.h"

namespace {

/// Writes down what arrives.
struct Listener : SharedDataMux::DataSink, SharedDataMux::DataSinkSubscriber {
  void note(const std::string& what, std::uint32_t value) { notes += what + std::to_string(value) + ' '; }

  void OnSinkEvent0(std::uint32_t value) override { note("sink0:", value); }
  void OnSinkEvent1(std::uint32_t value) override { note("sink1:", value); }
  void OnSinkEvent2(std::uint32_t value) override { note("sink2:", value); }
  void OnAudioData(std::uint32_t source, checked_value<std::uint64_t> time, std::uint32_t channels,
                   std::uint32_t frames, float** data) override {
    note("audio:", source);
    // The time is optional: a block posted at 0 notes "at 0", one without a time notes nothing.
    notes += time ? "at " + std::to_string(*time) + ' ' : "";
    note("channels:", channels);
    note("frames:", frames);
    // The last sample of the last channel shows that pointers and counts fit together. Both counts
    // must be at least 1.
    note("last:", static_cast<std::uint32_t>(data[channels - 1][frames - 1]));
  }
  void Reset(std::uint32_t source) override { note("reset:", source); }
  void OnSubscriptionEvent0(std::uint32_t value) override { note("event0:", value); }
  void OnSubscriptionEvent1(std::uint32_t value) override { note("event1:", value); }
  void OnSubscriptionEvent2(std::uint32_t value) override { note("event2:", value); }

  // Empties the notes as it returns them, so the next check sees just what came since.
  std::string TakeNotes() { return std::exchange(notes, {}); }

  std::string notes;
};

// Without the library, queries have to return empty values and registrations have to fail. The
// last three calls return nothing to check; they just have to come back.
void expectNoAnswers(const SharedDataMux::Registry& registry) {
  Listener listener;
  EXPECT_EQ(registry.GetHandle(), 0u);
  EXPECT_TRUE(SharedDataMux::GetSources(registry).empty());
  EXPECT_TRUE(SharedDataMux::GetProperties(registry, 1).empty());
  EXPECT_EQ(SharedDataMux::GetChannelCount(registry, 1), 0);
  EXPECT_EQ(SharedDataMux::GetSamplingRate(registry, 1), 0);
  EXPECT_FALSE(SharedDataMux::RegisterSink(registry, &listener));
  EXPECT_FALSE(SharedDataMux::Subscribe(registry, 1, 1, &listener));
  EXPECT_FALSE(SharedDataMux::Unsubscribe(registry, 1, 1));
  EXPECT_FALSE(SharedDataMux::RegisterSource(registry, 1, 2, 3, 4));
  EXPECT_EQ(SharedDataMux::GetDataInput(registry, 1, 0), nullptr);
  SharedDataMux::UnregisterSink(registry, 1);
  SharedDataMux::UnregisterSource(registry, 1, 2, 3, 4, 5);
  SharedDataMux::SetProperty(registry, 1, "key", "value");
}

TEST(SharedDataMuxTest, AnswersNothingWithoutTheExchange) {
  const TemporaryFolder empty;
  SharedDataMux::replaceBundle(empty.path().c_str());
  expectNoAnswers(SharedDataMux::Registry(SharedDataMux::kRegistryName, 0));
  SharedDataMux::replaceBundle((empty / "missing").c_str());
  expectNoAnswers(SharedDataMux::Registry(SharedDataMux::kRegistryName, 0));
  // The replacement is not tied to a registry object, so it is taken back before other tests load
  // theirs.
  SharedDataMux::replaceBundle({});
}

TEST(SharedDataMuxTest, LoadsNoLibraryThatOthersCanChange) {
  ExchangeUnderTest exchange;
  EXPECT_NE(exchange.registry->GetHandle(), 0u);
  // The empty name stands for the folder itself. Write access to the folder is enough to exchange
  // the file in it, so both have to be refused.
  for (const char* name : {"FakeExchange.so", ""}) {
    const std::filesystem::path path = exchange.folder / name;
    std::filesystem::permissions(path, std::filesystem::perms(0777));
    // Loads again, for the registry to meet the changed permissions.
    exchange.Load();
    expectNoAnswers(*exchange.registry);
    std::filesystem::permissions(path, std::filesystem::perms(0755));
  }
  // With the old permissions back it loads once more, which shows that nothing else caused the
  // refusals.
  exchange.Load();
  EXPECT_NE(exchange.registry->GetHandle(), 0u);
}

TEST(SharedDataMuxTest, DescribesTheSources) {
  const ExchangeUnderTest exchange;
  const std::uint32_t first = exchange.Publish(2, 44100), second = exchange.Publish(6, 96000);
  EXPECT_EQ(SharedDataMux::GetSources(*exchange.registry), (std::vector{first, second}));
  EXPECT_EQ(SharedDataMux::GetChannelCount(*exchange.registry, second), 6);
  EXPECT_EQ(SharedDataMux::GetSamplingRate(*exchange.registry, first), 44100);

  SharedDataMux::SetProperty(*exchange.registry, first, "Name", "Strings");
  SharedDataMux::SetProperty(*exchange.registry, first, "Comment", {});
  // The registry contributes an entry of its own beside the two that were set.
  const std::map<String, String> expected = {
      {"Comment", ""}, {"Name", "Strings"}, {"Registry", "QuibronDataMux/7"}};
  EXPECT_EQ(SharedDataMux::GetProperties(*exchange.registry, first), expected);

  SharedDataMux::UnregisterSource(*exchange.registry, first, 0, 0, 0, 0);
  EXPECT_EQ(SharedDataMux::GetSources(*exchange.registry), std::vector{second});
}

TEST(SharedDataMuxTest, CarriesAudioAndEventsToTheirOperations) {
  const ExchangeUnderTest exchange;
  const SharedDataMux::Registry& registry = *exchange.registry;
  const std::uint32_t source = exchange.Publish(2, 44100);  // 1
  Listener listener;
  const auto sink = SharedDataMux::RegisterSink(registry, &listener);
  ASSERT_TRUE(sink);
  ASSERT_TRUE(SharedDataMux::Subscribe(registry, source, *sink, &listener));
  // Subscribing alone brings these three events, each with the source's id; clearing them here
  // keeps them out of the next comparison.
  EXPECT_EQ(listener.TakeNotes(), "event0:1 event1:1 event2:1 ");

  const auto input = SharedDataMux::GetDataInput(registry, source, 0);
  ASSERT_TRUE(input);
  // One sample more than the longest block accepted. Left is all 0 and right all 5, so "last:5"
  // proves that the right channel came last.
  std::vector<float> left(8193), right(8193, 5);
  float* channels[] = {left.data(), right.data()};
  SharedDataMux::PostAudioData(*input, 0u, 2, 10, channels);
  SharedDataMux::PostAudioData(*input, {}, 2, 8192, channels);
  SharedDataMux::PostAudioData(*input, {}, 2, 8193, channels);  // too long
  // Reaches the subscriber as a reset, behind the audio posted before it. The block of 8193 frames
  // leaves no trace in between.
  SharedDataMux::PostSettle(*input);
  EXPECT_EQ(listener.TakeNotes(),
            "audio:1 at 0 channels:2 frames:10 last:5 audio:1 channels:2 frames:8192 last:5 reset:1 ");

  SharedDataMux::SetProperty(registry, source, "Name", "Strings");
  EXPECT_TRUE(SharedDataMux::Unsubscribe(registry, source, *sink));
  // The subscription is gone already, so a second attempt reports failure.
  EXPECT_FALSE(SharedDataMux::Unsubscribe(registry, source, *sink));
  SharedDataMux::PostAudioData(*input, {}, 2, 10, channels);
  const std::uint32_t other = exchange.Publish(1, 44100);  // 3, behind the sink's own id
  SharedDataMux::UnregisterSource(registry, other, 0, 0, 0, 0);
  SharedDataMux::UnregisterSink(registry, *sink);
  exchange.Publish(1, 44100);
  // The sink outlives its subscription and still hears of a changed property, a new source and a
  // removed one, in this order. The audio posted after unsubscribing and the source published
  // after the sink's removal leave no note.
  EXPECT_EQ(listener.TakeNotes(), "sink2:1 sink0:3 sink1:3 ");
}

}  // namespace
