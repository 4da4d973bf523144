#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>

namespace Platform {

/// Runs tasks side by side on a few threads that all of the process shares; they start with the first task,
/// one for each processor. May be used on any thread.
class WorkQueue {
 public:
  static WorkQueue& shared();

  /// Tasks start in the order of posting. One that waits for a later one may wait forever. An exception that
  /// leaves a task ends the process.
  void post(std::function<void()> task);

  /// Calls `body` with every index below `count`, in no set order, and returns when all calls have. The
  /// calling thread helps, so this works inside a task too. The first exception of `body` is passed on then.
  void apply(unsigned count, const std::function<void(unsigned)>& body);

 private:
  WorkQueue() = default;
  void startThreads();
  [[noreturn]] void work();

  std::mutex m_lock;
  std::condition_variable m_posted;
  std::deque<std::function<void()>> m_tasks;
  bool m_started = false;
};

}  // namespace Platform
