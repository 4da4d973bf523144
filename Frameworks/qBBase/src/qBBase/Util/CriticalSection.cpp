#include "qBBase/Util/CriticalSection.h"

namespace Atomic {

CriticalSection::CriticalSection(const String& name) : m_name(name), m_mutex(new pthread_mutex_t) {
  pthread_mutexattr_t attributes;
  pthread_mutexattr_init(&attributes);
  pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
  pthread_mutexattr_setprotocol(&attributes, PTHREAD_PRIO_INHERIT);
  if (pthread_mutex_init(m_mutex.get(), &attributes) != 0) {
    // Some kernels and emulators don't know inheritance.
    pthread_mutexattr_setprotocol(&attributes, PTHREAD_PRIO_NONE);
    pthread_mutex_init(m_mutex.get(), &attributes);
  }
  pthread_mutexattr_destroy(&attributes);
}

CriticalSection::~CriticalSection() {
  pthread_mutex_destroy(m_mutex.get());
}

void CriticalSection::Lock() {
  pthread_mutex_lock(m_mutex.get());
}

void CriticalSection::Unlock() {
  pthread_mutex_unlock(m_mutex.get());
}

bool CriticalSection::TryLock() {
  return pthread_mutex_trylock(m_mutex.get()) == 0;
}

}  // namespace Atomic
