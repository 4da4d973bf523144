#include "qBBase/Util/TaskQueue.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>

#include "Platform/WorkQueue.h"

namespace Util {

/// Counts the tasks that aren't done yet.
struct TaskQueue::Group {
  std::mutex lock;
  std::condition_variable done;
  unsigned tasks = 0;
};

TaskQueue::TaskQueue(bool serial) : m_concurrent(!serial), m_group(std::make_shared<Group>()) {}

TaskQueue::~TaskQueue() = default;

void TaskQueue::ParallelFor(uint32_t count, const boost::function<void(unsigned)>& body) {
  if (m_concurrent) {
    Platform::WorkQueue::shared().apply(count, [&](unsigned index) { body(index); });
  } else {
    for (uint32_t index = 0; index < count; ++index) body(index);
  }
}

void TaskQueue::ParallelFor(uint32_t count, uint32_t chunk,
                            const boost::function<void(unsigned, unsigned)>& body) {
  if (count == 0) return;
  const uint32_t chunks = (count - 1) / chunk + 1;
  ParallelFor(chunks, [&](unsigned index) {
    const uint32_t start = index * chunk;
    body(start, std::min(chunk, count - start));
  });
}

void TaskQueue::Async(const boost::function<void()>& task) {
  if (!task) throw boost::bad_function_call();  // here someone can catch it
  {
    std::lock_guard lock(m_group->lock);
    ++m_group->tasks;
  }
  Platform::WorkQueue::shared().post([group = m_group, task] {
    task();
    std::lock_guard lock(group->lock);
    if (--group->tasks == 0) group->done.notify_all();
  });
}

void TaskQueue::Wait() {
  std::unique_lock lock(m_group->lock);
  m_group->done.wait(lock, [&] { return m_group->tasks == 0; });
}

}  // namespace Util
