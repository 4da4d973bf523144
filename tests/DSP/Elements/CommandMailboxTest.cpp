/*
 * Tests the way of a command between the user interface and the audio side: it is posted, executed
 * by a block, completed by a user interface tick, and then goes round again or is deleted. Each
 * command writes its steps to a shared log, and the tests compare that log as text. The ring that
 * holds the commands is tested on its own as well.
 */
#include <gtest/gtest.h>

#include <future>
#include <string>

#include "DSP/Elements/CommandFIFO.h"
#include "tests/DSP/Elements/TestHost.h"

namespace {

/// Notes its steps under its name; goes round `rounds` times.
class LoggedCommand : public DSP::DSPCommand {
 public:
  LoggedCommand(std::string& log, char name, int rounds = 1) : m_log(log), m_name(name), m_rounds(rounds) {}
  // In the log "a" means executed, "+a" completed and "~a" deleted.
  ~LoggedCommand() override { m_log += '~', m_log += m_name; }
  bool Execute() override {
    m_log += m_name;
    return true;
  }
  bool CompleteOnUI() override {
    m_log += '+', m_log += m_name;
    // True sends the command round again, so a command with 2 rounds is executed and completed
    // twice.
    return --m_rounds > 0;
  }

 private:
  std::string& m_log;
  char m_name;
  int m_rounds;
};

class CommandMailbox : public testing::Test {
 protected:
  CommandMailbox() : element(std::make_unique<TestElement>(&host)) { host.processingActive = true; }
  ~CommandMailbox() override {
    // The element goes first, so that commands it still holds are deleted before the host's count
    // is checked.
    element.reset();
    EXPECT_EQ(host.GetTrackedCount(), 0u);
    EXPECT_EQ(host.trackingErrors, 0);
  }
  DSP::DSPCommand* post(char name, int rounds = 1) {
    auto* command = new LoggedCommand(log, name, rounds);
    element->PostCommand(command);
    // Without active audio the command may already be deleted here, so the result is of use only
    // while processingActive is set.
    return command;
  }
  void processBlock() { element->Process(0, nullptr); }
  std::string takeLog() { return std::exchange(log, {}); }

  std::string log;
  TestHost host;
  std::unique_ptr<TestElement> element;
};

TEST(CommandFIFO, KeepsEveryCommandInOrderWhereverItGrows) {
  DSP::DSPCommand* const none = nullptr;
  // The pointers are mere numbers for comparison and must never be followed.
  const auto command = [&](std::size_t i) { return reinterpret_cast<DSP::DSPCommand*>(i * 16); };
  for (std::size_t start = 0; start < 4; ++start) {
    DSP::CommandFIFO fifo("Ring", 4, true);
    DSP::DSPCommand* popped = none;
    // Moves the ring's position forward, so that it has to grow from each of its four starting
    // places.
    for (std::size_t i = 0; i < start; ++i) fifo.Push(command(99)), fifo.Pop(popped);
    std::size_t next = 1;
    for (std::size_t i = 1; i <= 20; ++i) {
      EXPECT_TRUE(fifo.Push(command(i)));
      if (i % 5 == 0) {
        ASSERT_TRUE(fifo.Pop(popped));
        ASSERT_EQ(popped, command(next++)) << start;
      }
    }
    while (fifo.Pop(popped)) ASSERT_EQ(popped, command(next++)) << start;
    // Twenty were pushed; four came out on the way and sixteen at the end.
    EXPECT_EQ(next, 21u);
    EXPECT_EQ(popped, command(20));  // An empty ring leaves the result alone.
  }
  DSP::CommandFIFO fixed("Ring", 4, false);
  // A ring of 4 that may not grow holds three commands and refuses the fourth.
  for (std::size_t i = 1; i <= 3; ++i) EXPECT_TRUE(fixed.Push(command(i)));
  EXPECT_FALSE(fixed.Push(command(4)));
}

TEST_F(CommandMailbox, ACommandGoesRoundOncePerBlockAndTick) {
  post('a', 2);
  element->RunUICommands();
  EXPECT_EQ(takeLog(), "");
  processBlock();
  processBlock();
  EXPECT_EQ(takeLog(), "a");
  element->RunUICommands();
  element->RunUICommands();
  EXPECT_EQ(takeLog(), "+a");
  processBlock();
  element->RunUICommands();
  EXPECT_EQ(takeLog(), "a+a~a");
}

TEST_F(CommandMailbox, ACommandThatComesBackDuringABlockWaitsForTheNextOne) {
  /// Lets the user interface come round in the middle of a block.
  class Tick : public DSP::DSPCommand {
   public:
    explicit Tick(DSP::Element& element) : m_element(element) {}
    bool Execute() override {
      m_element.RunUICommands();
      return true;
    }

   private:
    DSP::Element& m_element;
  };
  post('a', 100);
  element->PostCommand(new Tick(*element));
  processBlock();
  // The tick completes "a" inside the block and sends it back, yet this block doesn't execute it a
  // second time.
  EXPECT_EQ(takeLog(), "a+a");
  processBlock();
  EXPECT_EQ(takeLog(), "a");
}

TEST_F(CommandMailbox, WithoutAudioAPostRunsAtOnceBehindWhatWaits) {
  post('a');
  host.processingActive = false;
  post('b');
  // "a" is executed first to keep the order, but the post completes only its own command; "a"
  // waits for the tick.
  EXPECT_EQ(takeLog(), "ab+b~b");
  element->RunUICommands();
  EXPECT_EQ(takeLog(), "+a~a");
  post('c', 3);  // Cycling: the tick drives it while no audio does.
  EXPECT_EQ(takeLog(), "c+c");
  element->RunUICommands();
  EXPECT_EQ(takeLog(), "c+c");
}

TEST_F(CommandMailbox, NobodyWaitsForABlockUnderWay) {
  host.processingActive = false;
  std::promise<void> started, ended;
  std::thread audio([&] {
    // Holds the processing lock until the checks are done. A post or tick that waited for it would
    // hang the test.
    const Atomic::ScopedLock block(host.GetProcessingMutex());
    started.set_value();
    ended.get_future().wait();
  });
  started.get_future().wait();
  post('a');
  element->RunUICommands();
  EXPECT_EQ(takeLog(), "");
  ended.set_value();
  audio.join();
}

TEST_F(CommandMailbox, ACancelledCommandIsDroppedWithoutCompletion) {
  post('a', 100)->Cancel();
  processBlock();
  element->RunUICommands();
  // Cancelling skips the completion, not the execution.
  EXPECT_EQ(takeLog(), "a~a");
}

TEST_F(CommandMailbox, AnElementTakesItsCommandsWithIt) {
  post('a', 100);
  processBlock();
  post('b');
  host.CancelTrackedCommands();
  element.reset();
  // "a" was executed and awaits completion, "b" was never executed; both are deleted with the
  // element.
  EXPECT_EQ(takeLog(), "a~b~a");
}

TEST_F(CommandMailbox, APausedQueueWaitsUntilAudioStops) {
  post('a');
  element->PauseDSPCommandQueueUI();
  post('b');
  processBlock();
  processBlock();
  EXPECT_EQ(takeLog(), "a");
  host.processingActive = false;
  post('c');
  EXPECT_EQ(takeLog(), "");
  element->RunUICommands();
  // The tick first completes "a", which lifts the pause, then takes "b" and "c" through in order.
  EXPECT_EQ(takeLog(), "+a~ab+b~bc+c~c");
}

}  // namespace
