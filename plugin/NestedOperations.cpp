#include "plugin/NestedOperations.h"

#include <algorithm>
#include <utility>

#include "qBBase/Util/Thread.h"

NestedOperations::NestedOperations() {
  m_callingThreads.reserve(32);  // so that notices from the processing thread don't allocate
}

NestedOperations::HostCall::HostCall(NestedOperations& operations) : m_operations(operations) {
  Atomic::ScopedLock lock(m_operations.m_lock);
  m_operations.m_callingThreads.push_back(Util::Thread::GetCurrentThreadID());
}

NestedOperations::HostCall::~HostCall() {
  Atomic::ScopedLock lock(m_operations.m_lock);
  auto& threads = m_operations.m_callingThreads;
  threads.erase(std::find(threads.begin(), threads.end(), Util::Thread::GetCurrentThreadID()));
}

bool NestedOperations::isInsideHostCall() const {
  Atomic::ScopedLock lock(m_lock);
  return std::find(m_callingThreads.begin(), m_callingThreads.end(), Util::Thread::GetCurrentThreadID()) !=
         m_callingThreads.end();
}

void NestedOperations::add(std::function<void()> operation) {
  Atomic::ScopedLock lock(m_lock);
  m_operations.push_back({Util::Thread::GetCurrentThreadID(), std::move(operation)});
  m_hasOperations = true;
}

void NestedOperations::run() {
  while (const std::function<void()> operation = takeNext()) operation();
}

void NestedOperations::clear() {
  Atomic::ScopedLock lock(m_lock);
  m_operations.clear();
  m_hasOperations = false;
}

/// Empty when nothing waits for this thread.
std::function<void()> NestedOperations::takeNext() {
  if (!m_hasOperations || isInsideHostCall()) return {};
  Atomic::ScopedLock lock(m_lock);
  const auto next = std::find_if(m_operations.begin(), m_operations.end(), [](const Operation& operation) {
    return operation.thread == Util::Thread::GetCurrentThreadID();
  });
  if (next == m_operations.end()) return {};
  std::function<void()> operation = std::move(next->run);
  m_operations.erase(next);
  m_hasOperations = !m_operations.empty();
  return operation;
}
