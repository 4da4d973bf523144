/*
 * Checks when SimpleTimer makes its calls on the main run loop, how they take a token's critical
 * section, and what holds once a timer is destroyed. The calls arrive while a test runs the loop,
 * through pump for a fixed time or pumpUntil for a condition. Token logs its entering and leaving,
 * and Holder keeps its section busy from another thread.
 */
#include "Canvas/UI/Basics/SimpleTimer.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <thread>

namespace {

using Platform::RunLoop;
using UI::SimpleTimer;

// Brackets in the log show whether a call ran inside the token: "(once)" did, a bare "x" did not.
// Holder locks the section itself, without retain, and so leaves no trace in the log.
class Token : public UI::CanvasUICodeToken {
 public:
  Atomic::CriticalSection* getCriticalSection() override { return &section; }

  Atomic::CriticalSection section{"test"};
  std::string log;

 protected:
  void enter() override { log += "("; }
  void leave() override { log += ")"; }
};

void pump(double seconds = 0.01) {
  RunLoop::main().runFor(seconds);
}
void pumpUntil(const std::function<bool()>& done) {
  RunLoop::main().runUntil(done);
}

/// Holds the token's section on a thread of its own, as a host does that calls the instance meanwhile.
class Holder {
 public:
  explicit Holder(Token& token) {
    m_thread = std::thread([this, &token] {
      Atomic::ScopedLock lock(token.section);
      m_holds = true;
      while (!m_release) std::this_thread::yield();
    });
    while (!m_holds) std::this_thread::yield();
  }
  // The flag goes first, as join would otherwise wait forever for a thread that still spins.
  ~Holder() {
    m_release = true;
    m_thread.join();
  }

 private:
  std::atomic<bool> m_holds = false, m_release = false;
  std::thread m_thread;
};

TEST(CodeTokenTest, EntersOnce) {
  Token token;
  token.retain();
  token.retain();
  EXPECT_EQ(token.release(), 1);
  EXPECT_EQ(token.release(), 0);
  EXPECT_EQ(token.log, "()");
}

TEST(SimpleTimerTest, CallsInsideTheToken) {
  auto token = std::make_shared<Token>();
  {
    SimpleTimer once([&] { token->log += "once"; }, 0, SimpleTimer::kWaitForSection, token);
    pump();
  }
  EXPECT_EQ(token->log, "(once)");
  token->log.clear();
  auto note = [](void* log) { *static_cast<std::string*>(log) += "x"; };
  {
    SimpleTimer repeated(note, &token->log, 1, SimpleTimer::kSkipWhenBusy, token);
    pumpUntil([&] { return token->log == "(x)(x)(x)"; });
    repeated.setToken(nullptr);
    pumpUntil([&] { return token->log == "(x)(x)(x)xx"; });
  }
  pump();
  EXPECT_EQ(token->log, "(x)(x)(x)xx");
}

TEST(SimpleTimerTest, HonoursTheLockMode) {
  auto token = std::make_shared<Token>();
  int skipping = 0, waiting = 0, never = 0;
  SimpleTimer first([&] { ++skipping; }, 1, SimpleTimer::kSkipWhenBusy, token);
  SimpleTimer second([&] { ++never; }, 1, 2, token);
  {
    Holder holder(*token);
    pump();
    EXPECT_EQ(skipping, 0);
  }
  // Created only now: this mode blocks the main thread until the section is free, so during the
  // pump above it would have waited forever for a holder that the same thread was to release.
  SimpleTimer third([&] { ++waiting; }, 1, SimpleTimer::kWaitForSection, token);
  auto holder = std::make_unique<Holder>(*token);
  // Another thread has to free the section, because the main one may be blocked inside the third
  // timer's call.
  std::thread later([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(waiting, 0);
    holder.reset();
  });
  pumpUntil([&] { return skipping > 0 && waiting > 0; });
  later.join();
  EXPECT_EQ(never, 0);
}

TEST(SimpleTimerTest, MayDieInItsOwnCall) {
  std::weak_ptr<Token> observed;
  int calls = 0;
  {
    auto token = std::make_shared<Token>();
    observed = token;
    std::unique_ptr<SimpleTimer> timer;
    std::string captured(100, 'c');
    // The closure takes over the test's token, and the timer gets its own reference from observed.
    // The call then destroys the timer and drops the closure's token, so callable and token have
    // to stay alive until the call has returned and the section is free.
    timer = std::make_unique<SimpleTimer>(
        [&, captured, token = std::move(token)]() mutable {
          ++calls;
          timer.reset();
          token.reset();
          EXPECT_EQ(captured, std::string(100, 'c'));
        },
        1, SimpleTimer::kWaitForSection, observed.lock());
    pump();
  }
  EXPECT_EQ(calls, 1);
  EXPECT_TRUE(observed.expired());
}

TEST(SimpleTimerTest, MayDieOnAnotherThread) {
  for (int round = 0; round < 20; ++round) {
    auto token = std::make_shared<Token>();
    int calls = 0;  // not atomic: after the destructor nothing may touch it any more
    auto timer = std::make_unique<SimpleTimer>([&] { ++calls; }, 1, SimpleTimer::kWaitForSection, token);
    std::atomic<bool> done = false;
    std::thread other([&] {
      // Shifts the destruction by 0 to 5.7 ms over the rounds, so that it meets the timer in
      // different phases.
      std::this_thread::sleep_for(std::chrono::microseconds(300 * round));
      Atomic::ScopedLock lock(token->section);  // a call that waits for it must not be waited for
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      timer.reset();
      // A call after the destructor would raise this to 0 or more and fail the check below.
      calls = -1;
      done = true;
      RunLoop::main().post([] {});
    });
    pumpUntil([&] { return done.load(); });
    pump(0.003);
    other.join();
    EXPECT_EQ(calls, -1);
  }
}

TEST(SimpleTimerTest, WaitsForARunningCall) {
  std::atomic<bool> inCall = false, returned = false, destroyed = false;
  auto timer = std::make_unique<SimpleTimer>(
      [&] {
        inCall = true;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        EXPECT_FALSE(destroyed);
        returned = true;
      },
      1, SimpleTimer::kWaitForSection, nullptr);
  std::thread other([&] {
    while (!inCall) std::this_thread::yield();
    // Has to block until the running call has returned, although there is no token whose section
    // could order the two.
    timer.reset();
    destroyed = true;
    EXPECT_TRUE(returned);
    RunLoop::main().post([] {});
  });
  pumpUntil([&] { return destroyed.load(); });
  other.join();
}

TEST(SimpleTimerTest, AnExceptionReleasesEverything) {
  auto token = std::make_shared<Token>();
  SimpleTimer timer([] { throw std::runtime_error("from a call"); }, 0, SimpleTimer::kWaitForSection, token);
  EXPECT_THROW(pump(), std::runtime_error);
  EXPECT_EQ(token->log, "()");
  // Tried from another thread, since a section that its owner can enter again would let the main
  // one in even while still held.
  std::thread([&] {
    EXPECT_TRUE(token->section.TryLock());
    token->section.Unlock();
  }).join();
}

}  // namespace
