/*
 * Checks how a data sink cuts incoming audio into pieces and how it passes commands back and forth
 * between processing and user interface. RecordingSink notes what it is handed, and
 * CountingCommand counts its calls and those made in the wrong thread role. The tests call
 * OnAudioData themselves, and one thread plays both roles in turn.
 */
#include "DSP/Meter/MeterDataSink.h"

#include <gtest/gtest.h>

#include <numeric>

#include "DSP/Elements/DSPCommand.h"
#include "tests/DSP/Meter/ExchangeUnderTest.h"

namespace {

/// Writes down the pieces: their lengths and the first sample of each.
class RecordingSink : public DSP::Meter::MeterDataSinkAdaptorImpl {
 public:
  RecordingSink(SharedDataMux::Registry* registry, std::uint32_t source)
      : MeterDataSinkAdaptorImpl(registry, source) {
    // Connecting in this constructor's body means that a callback finds the overrides and vectors
    // below ready. The destructor disconnects while they still exist.
    Connect();
  }
  ~RecordingSink() override { Disconnect(); }

  void ProcessPiece(std::uint32_t, checked_value<std::uint64_t> time, std::uint32_t frames,
                    float** channels) override {
    pieces.push_back(frames);
    // Reads the second channel, so a piece needs at least two. The test fills that channel with a
    // ramp, and the first sample tells where in the block the piece began.
    starts.push_back(channels[1][0]);
    times.push_back(*time);
  }
  void OnReset(std::uint32_t) override { ++resets; }
  void OnSinkEvent0(std::uint32_t) override {}
  void OnSinkEvent1(std::uint32_t) override {}
  void OnSinkEvent2(std::uint32_t) override {}
  void OnSubscriptionEvent0(std::uint32_t) override {}
  void OnSubscriptionEvent1(std::uint32_t) override {}
  void OnSubscriptionEvent2(std::uint32_t) override {}

  std::vector<std::uint32_t> pieces;
  std::vector<float> starts;
  std::vector<std::uint64_t> times;
  int resets = 0;
};

TEST(MeterDataSinkTest, CutsBlocksIntoPieces) {
  const ExchangeUnderTest exchange;
  RecordingSink sink(exchange.registry.get(), exchange.Publish(2, 44100));
  std::vector<float> left(20000), right(20000);
  // Sample i has the value i, which a float holds exactly at this size. A block of 20000 is cut at
  // 8192 and 16384 and leaves 3616 for the last piece.
  std::iota(right.begin(), right.end(), 0.0f);
  struct {
    std::uint32_t channels, frames;
    std::vector<std::uint32_t> pieces;
    std::vector<float> starts;
  } cases[] = {{2, 0, {}, {}},         {2, 1, {1}, {0}},
               {2, 8192, {8192}, {0}}, {2, 20000, {8192, 8192, 3616}, {0, 8192, 16384}},
               {1, 100, {}, {}},  // not the source's channels
               {3, 100, {}, {}}};
  for (const auto& c : cases) {
    // Three pointers, so that the case with three channels has valid data too and is turned away
    // for its count alone.
    float* channels[] = {left.data(), right.data(), left.data()};
    sink.pieces.clear();
    sink.starts.clear();
    sink.times.clear();
    sink.OnAudioData(1, 500u, c.channels, c.frames, channels);
    EXPECT_EQ(sink.pieces, c.pieces) << c.frames;
    EXPECT_EQ(sink.starts, c.starts) << c.frames;
    // Pieces of one block all carry the block's own time; it does not advance from piece to piece.
    EXPECT_EQ(sink.times, std::vector<std::uint64_t>(c.pieces.size(), 500)) << c.frames;
  }
}

/// Goes on for a number of rounds and notes where it has been.
class CountingCommand : public DSP::DSPCommand {
 public:
  struct Record {
    int executed = 0, completed = 0, deleted = 0, wrongThread = 0;
  };
  CountingCommand(RecordingSink& sink, Record& record, int rounds)
      : m_sink(sink), m_record(record), m_rounds(rounds) {}
  ~CountingCommand() override { ++m_record.deleted; }

  bool Execute() override {
    if (!m_sink.IsThread(DSP::kProcessingThread) || m_sink.IsThread(DSP::kUIThread)) ++m_record.wrongThread;
    ++m_record.executed;
    return true;
  }
  // Returning true asks for another round. With two rounds the first call compares 1 < 2 and goes
  // on, the second 2 < 2 and ends the command.
  bool CompleteOnUI() override {
    if (m_sink.IsThread(DSP::kProcessingThread) || !m_sink.IsThread(DSP::kUIThread)) ++m_record.wrongThread;
    return ++m_record.completed < m_rounds;
  }

 private:
  RecordingSink& m_sink;
  Record& m_record;
  int m_rounds;
};

TEST(MeterDataSinkTest, RunsCommandsForAsLongAsTheyArePending) {
  const ExchangeUnderTest exchange;
  // Declared outside the sink's scope because commands write to their records when they are
  // deleted, which may be as late as the sink's own end.
  CountingCommand::Record twice, cancelled, left, waiting;
  {
    RecordingSink sink(exchange.registry.get(), exchange.Publish(2, 44100));
    const auto round = [&sink] {
      float* channels[] = {nullptr, nullptr};
      // A block without frames still runs the commands waiting for the processing side. No sample
      // is read, so null channels will do.
      sink.OnAudioData(1, {}, 2, 0, channels);
      sink.RunUICommands();
    };
    EXPECT_EQ(sink.GetLastAudioTime(), 0u);
    sink.PostCommand(new CountingCommand(sink, twice, 2));
    auto* command = new CountingCommand(sink, cancelled, 1000);
    sink.PostCommand(command);
    sink.PostCommand(new CountingCommand(sink, left, 1000));
    round();
    // Cancelled after one full round, so its completed count must stay at 1 although it asked for
    // 1000.
    command->Cancel();
    round();
    round();
    EXPECT_EQ(left.deleted, 0);
    EXPECT_NE(sink.GetLastAudioTime(), 0u);
    // No round follows, so this command never executes, yet the sink has to delete it.
    sink.PostCommand(new CountingCommand(sink, waiting, 1));
  }
  EXPECT_EQ(twice.executed, 2);
  EXPECT_EQ(twice.completed, 2);
  EXPECT_EQ(cancelled.completed, 1);
  EXPECT_EQ(left.completed, 3);
  EXPECT_EQ(waiting.executed, 0);
  for (const auto& record : {twice, cancelled, left, waiting}) {
    EXPECT_EQ(record.deleted, 1);
    EXPECT_EQ(record.wrongThread, 0);
  }
}

}  // namespace
