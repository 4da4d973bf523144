#pragma once

#include <pthread.h>

#include <memory>

#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace Atomic {

/// The lock of the system: recursive, so the thread that holds it may take it again and releases it as often.
/// A thread that holds it while a thread of higher priority waits inherits that priority where the system
/// can do so, because the audio thread may be the one that waits.
class CriticalSection : public noncopyable {
 public:
  /// The name tells the lock's owner in a debugger.
  explicit CriticalSection(const String& name);
  ~CriticalSection();

  void Lock();
  void Unlock();
  /// Takes the lock only when that needs no waiting; true when it did.
  bool TryLock();

  /// For code that needs the native handle, such as condition variables.
  pthread_mutex_t* GetMutex() { return m_mutex.get(); }

 private:
  String m_name;
  std::unique_ptr<pthread_mutex_t> m_mutex;
};

/// Holds a section for the length of a scope.
class ScopedLock : public noncopyable {
 public:
  explicit ScopedLock(CriticalSection& section) : m_section(section) { m_section.Lock(); }
  ~ScopedLock() { m_section.Unlock(); }

 private:
  CriticalSection& m_section;
};

/// Holds a section for the length of a scope when that needs no waiting; `if (lock)` tells whether it does.
class ScopedTryLock : public noncopyable {
 public:
  explicit ScopedTryLock(CriticalSection& section) : m_section(section), m_held(section.TryLock()) {}
  ~ScopedTryLock() {
    if (m_held) m_section.Unlock();
  }
  explicit operator bool() const { return m_held; }

 private:
  CriticalSection& m_section;
  const bool m_held;
};

}  // namespace Atomic
