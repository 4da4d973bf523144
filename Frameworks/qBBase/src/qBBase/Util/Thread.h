#pragma once

#include <pthread.h>

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <thread>

#include "qBBase/Util/CriticalSection.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"

namespace Util {

/// A named worker thread; a subclass says what it does. It can be started again when it has finished. Its
/// operations may be called on any thread.
///
/// The destructor waits for the thread, but by then the subclass is gone: a subclass ends its work and calls
/// `Join` in its own destructor.
class Thread : public noncopyable {
 public:
  /// With priorities 0, 1 and 2 the thread lets others go first, with 0 the most; 3 and more leave it to the
  /// system.
  Thread(const String& name, uint32_t priority);
  virtual ~Thread();

  /// Waits for an earlier run first. False when the system has no thread to give, or when it is the thread
  /// itself that asks.
  bool Start();
  /// Waits until the thread has finished, at most `limitMs` milliseconds if given. False when it still runs
  /// then, or when it is the thread itself that asks.
  bool Wait(checked_value<unsigned int> limitMs = {});
  void Join() { Wait(); }
  bool IsRunning();

  static pthread_t GetCurrentThreadID() { return pthread_self(); }
  /// True on the thread that pumps the main run loop.
  static bool IsMainThread();
  /// Names the calling thread for debuggers, which show the first 15 bytes. With another thread it does
  /// nothing.
  static void SetThreadName(const String& name, checked_value<unsigned int> thread = {});

 protected:
  /// Called on the thread right after `Run`.
  virtual void OnRunFinished() {}
  /// The work. An exception that leaves it ends the process.
  virtual void Run() = 0;

 private:
  enum class State : uint32_t { kIdle, kStarting, kRunning, kFinished };

  void enter();
  void setState(State state);

  const String m_name;
  const uint32_t m_priority;
  // Guards what follows; never held while a thread is joined.
  const std::unique_ptr<Atomic::CriticalSection> m_lock;
  std::condition_variable_any m_finished;
  State m_state = State::kIdle;
  std::thread m_thread;
};

}  // namespace Util
