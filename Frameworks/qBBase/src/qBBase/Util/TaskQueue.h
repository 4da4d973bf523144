#pragma once

#include <boost/function.hpp>
#include <cstdint>
#include <memory>

#include "qBBase/Util/noncopyable.h"

namespace Util {

/// Spreads work over the processors and waits for it. In serial mode the loops run on the calling thread, one
/// index after the other. May be used on any thread.
class TaskQueue : public noncopyable {
 public:
  explicit TaskQueue(bool serial);
  /// Tasks that still run are left alone.
  virtual ~TaskQueue();

  /// Calls `body` with every index below `count`, in no set order, and returns when all calls have.
  void ParallelFor(uint32_t count, const boost::function<void(unsigned)>& body);
  /// Calls `body` with the start and the length of every piece of at most `chunk` indexes. `chunk` is at
  /// least 1.
  void ParallelFor(uint32_t count, uint32_t chunk, const boost::function<void(unsigned, unsigned)>& body);

  /// Runs `task` on another thread, in either mode, and returns at once. An exception that leaves the task
  /// ends the process.
  void Async(const boost::function<void()>& task);
  /// Returns when all tasks of `Async` are done.
  void Wait();

 private:
  struct Group;

  const bool m_concurrent;
  const std::shared_ptr<Group> m_group;
};

}  // namespace Util
