#include "plugin/DeferredOperations.h"

#include <algorithm>
#include <utility>

#include "qBBase/Util/Thread.h"

namespace {

constexpr std::size_t kReserve = 64;

bool contains(const std::vector<pthread_t>& threads, pthread_t thread) {
  return std::find(threads.begin(), threads.end(), thread) != threads.end();
}

}  // namespace

DeferredOperations::DeferredOperations() {
  m_callingThreads.reserve(kReserve);
  m_holdingThreads.reserve(kReserve);
  m_operations.reserve(kReserve);
}

DeferredOperations::Mark::Mark(DeferredOperations& operations, Threads& threads)
    : m_operations(operations), m_threads(threads) {
  Atomic::ScopedLock lock(m_operations.m_lock);
  m_threads.push_back(Util::Thread::GetCurrentThreadID());
}

DeferredOperations::Mark::~Mark() {
  Atomic::ScopedLock lock(m_operations.m_lock);
  m_threads.erase(std::find(m_threads.begin(), m_threads.end(), Util::Thread::GetCurrentThreadID()));
}

bool DeferredOperations::isInsideHostCall() const {
  Atomic::ScopedLock lock(m_lock);
  return contains(m_callingThreads, Util::Thread::GetCurrentThreadID());
}

void DeferredOperations::add(std::function<void()> operation) {
  Atomic::ScopedLock lock(m_lock);
  m_operations.push_back({Util::Thread::GetCurrentThreadID(), std::move(operation)});
  m_hasOperations = true;
}

void DeferredOperations::run() {
  while (const std::function<void()> operation = takeNext()) operation();
}

void DeferredOperations::clear() {
  Atomic::ScopedLock lock(m_lock);
  m_operations.clear();
  m_hasOperations = false;
}

/// Empty when the calling thread has nothing to do, or can't do it yet.
std::function<void()> DeferredOperations::takeNext() {
  if (!m_hasOperations) return {};
  const pthread_t self = Util::Thread::GetCurrentThreadID();
  Atomic::ScopedLock lock(m_lock);
  if (contains(m_callingThreads, self) || contains(m_holdingThreads, self)) return {};
  const auto next = std::find_if(m_operations.begin(), m_operations.end(),
                                 [self](const Operation& operation) { return operation.thread == self; });
  if (next == m_operations.end()) return {};
  std::function<void()> operation = std::move(next->run);
  m_operations.erase(next);
  m_hasOperations = !m_operations.empty();
  return operation;
}
