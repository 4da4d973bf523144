#include "qBBase/Util/Thread.h"

#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <mutex>
#include <system_error>
#include <utility>

#include "Platform/RunLoop.h"
#include "Platform/ThreadPriority.h"

namespace Util {
namespace {

/// Gives a section the operation names of the standard library.
class Lockable {
 public:
  explicit Lockable(Atomic::CriticalSection& section) : m_section(section) {}
  void lock() { m_section.Lock(); }
  void unlock() { m_section.Unlock(); }

 private:
  Atomic::CriticalSection& m_section;
};

/// The system's nice values belong to single threads. Greater ones come later.
void lowerPriority(uint32_t priority) {
  constexpr uint32_t kDefaultPriority = 3;
  if (priority >= kDefaultPriority) return;
  setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), static_cast<int>(kDefaultPriority - priority));
}

}  // namespace

Thread::Thread(const String& name, uint32_t priority)
    : m_name(name),
      m_priority(priority),
      m_lock(std::make_unique<Atomic::CriticalSection>(String("%1 critical section").Arg(name))) {}

Thread::~Thread() {
  Wait();
}

bool Thread::Start() {
  if (!Wait()) return false;
  Atomic::ScopedLock lock(*m_lock);
  if (m_state != State::kIdle) return true;  // another thread was quicker
  try {
    m_thread = std::thread(&Thread::enter, this);
  } catch (const std::system_error&) {
    return false;
  }
  m_state = State::kStarting;
  return true;
}

bool Thread::Wait(checked_value<unsigned int> limitMs) {
  std::thread finished;
  {
    Lockable lockable(*m_lock);
    std::unique_lock lock(lockable);
    if (m_thread.get_id() == std::this_thread::get_id()) return false;
    auto hasFinished = [&] { return m_state == State::kIdle || m_state == State::kFinished; };
    if (!limitMs) {
      m_finished.wait(lock, hasFinished);
    } else if (!m_finished.wait_for(lock, std::chrono::milliseconds(*limitMs), hasFinished)) {
      return false;
    }
    m_state = State::kIdle;
    finished = std::move(m_thread);
  }
  if (finished.joinable()) finished.join();
  return true;
}

bool Thread::IsRunning() {
  Atomic::ScopedLock lock(*m_lock);
  return m_state == State::kStarting || m_state == State::kRunning;
}

void Thread::enter() {
  Platform::leaveRealTime();
  lowerPriority(m_priority);
  SetThreadName(m_name);
  setState(State::kRunning);
  Run();
  OnRunFinished();
  setState(State::kFinished);
}

void Thread::setState(State state) {
  Atomic::ScopedLock lock(*m_lock);
  m_state = state;
  if (state == State::kFinished) m_finished.notify_all();
}

bool Thread::IsMainThread() {
  return Platform::RunLoop::main().isMainThread();
}

void Thread::SetThreadName(const String& name, checked_value<unsigned int> thread) {
  if (thread) return;
  constexpr unsigned kLongestName = 15;  // the system refuses longer ones
  String shortName = name;
  shortName.Truncate(kLongestName);
  pthread_setname_np(pthread_self(), shortName.CStr());
}

}  // namespace Util
