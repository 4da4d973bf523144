/*
 * Checks the token that holds the user-interface lock while such code runs and tells the host when
 * it is entered and left. The tests count nested holders, let the token outlive its plugin, and
 * start detach() on a second thread to see that it waits. Two host callbacks serve them: noteCall
 * records operation numbers in `calls`, and runWhenTold runs `whenTold` when the operation in
 * `awaited` arrives. These variables are shared by the tests, so a test sets or clears them before
 * it relies on them.
 */
#include "plugin/PluginUICodeToken.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <string>
#include <thread>

#include "Platform/RunLoop.h"
#include "tests/plugin/FakePlugin.h"

namespace {

std::string calls;

uint32_t noteCall(uint32_t, uint32_t operation, uint32_t, uint64_t, void*) {
  calls += std::to_string(operation) + " ";
  return 0;
}

TEST(UICodeToken, LocksAndTellsTheHostOnceForNestedHolders) {
  FakePlugin plugin(noteCall);
  PluginUICodeToken token(plugin.GetThreadController().GetCriticalSection(kPluginThreadUI), &plugin);
  calls.clear();
  token.retain();
  token.retain();
  // Two holders take one lock and send one notice: the section stays held after the first release,
  // and the host hears 5 on entering and 4 on leaving.
  EXPECT_EQ(plugin.findHeldSections(), FakePlugin::kUI);
  token.release();
  EXPECT_EQ(plugin.findHeldSections(), FakePlugin::kUI);
  token.release();
  EXPECT_EQ(plugin.findHeldSections(), FakePlugin::kNone);
  EXPECT_EQ(calls, "5 4 ");
}

TEST(UICodeToken, OutlivesItsInstance) {
  auto plugin = std::make_unique<FakePlugin>(noteCall);
  // Kept here so that the section can still be tried after the plugin is gone.
  const auto section = plugin->GetThreadController().GetCriticalSection(kPluginThreadUI);
  PluginUICodeToken token(section, plugin.get());
  calls.clear();
  token.retain();
  token.detach();  // as when user-interface code has the host destroy the instance
  plugin.reset();
  token.release();
  token.retain();
  token.release();
  // The 5 stems from the first retain; once detached, the token tells the host nothing more.
  EXPECT_EQ(calls, "5 ");
  bool isFree = false;
  // Another thread has to try, since this one might get the section even while holding it.
  std::thread([&] {
    isFree = section->TryLock();
    if (isFree) section->Unlock();
  }).join();
  EXPECT_TRUE(isFree);
}

uint32_t awaited;
std::function<void()> whenTold;

uint32_t runWhenTold(uint32_t, uint32_t operation, uint32_t, uint64_t, void*) {
  if (operation == awaited) whenTold();
  return 0;
}

/// Who detaches the token destroys the instance next.
TEST(UICodeToken, DetachingWaitsForTheMainThread) {
  FakePlugin plugin(runWhenTold);
  PluginUICodeToken token(plugin.GetThreadController().GetCriticalSection(kPluginThreadUI), &plugin);
  std::atomic<bool> detached = false;
  // The 20 ms give the other thread time to get through detach() if it doesn't wait as it should.
  const auto expectWaiting = [&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_FALSE(detached);
  };
  awaited = kHostUICodeLeft;
  // Checks once more during the notice itself: detach() must not return before the host has
  // finished handling it.
  whenTold = expectWaiting;
  token.retain();
  std::thread other([&] {
    token.detach();
    detached = true;
  });
  expectWaiting();
  token.release();
  other.join();
}

TEST(UICodeToken, DetachingWaitsUntilTheHostKnowsWhatTheCodeHasChanged) {
  FakePlugin plugin(runWhenTold);
  const auto token = std::make_shared<PluginUICodeToken>(
      plugin.GetThreadController().GetCriticalSection(kPluginThreadUI), &plugin);
  std::atomic<bool> detached = false;
  std::thread other;
  awaited = kHostAutomation;
  whenTold = [&] {
    // Starting the thread inside the notice makes detach() begin while the host is still being
    // told of the change.
    other = std::thread([&] {
      token->detach();
      detached = true;
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_FALSE(detached);
  };
  token->retain();
  plugin.sendAutomation(kAutomationValue, 0, 1);
  token->release();
  Platform::RunLoop::main().runFor(0);
  // Fails if the automation notice never came, because nothing would have started the thread.
  ASSERT_TRUE(other.joinable());
  other.join();
}

TEST(UICodeToken, ItsHooksStandAsideForTheHost) {
  FakePlugin plugin(noteCall);
  PluginUICodeToken token(plugin.GetThreadController().GetCriticalSection(kPluginThreadUI), &plugin);
  std::string hooks;
  token.setHooks([&] { hooks += "enter "; }, [&] { hooks += "leave "; });
  token.beginHostCall();  // no user-interface code is running
  token.endHostCall();
  token.retain();
  token.beginHostCall();
  token.beginHostCall();
  token.endHostCall();
  token.endHostCall();
  token.release();
  // Entering comes from retain, the first leaving from the outer beginHostCall, the second
  // entering from the outer endHostCall, and the last leaving from release. The inner pair and the
  // calls before retain add nothing.
  EXPECT_EQ(hooks, "enter leave enter leave ");
}

}  // namespace
