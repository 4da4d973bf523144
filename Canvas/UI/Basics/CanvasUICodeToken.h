#pragma once

#include <cassert>
#include <cstdint>

#include "Platform/RunLoop.h"
#include "qBBase/Util/AtomicInt.h"
#include "qBBase/Util/CriticalSection.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

/// What code holds while it runs inside the user interface: every call from the system into it and every
/// timer. The first holder enters, the last one leaves; in the plug-in that locks out the host's own calls
/// meanwhile. Retained and released on the main thread only, since a lock must be released by the thread that
/// took it.
class CanvasUICodeToken : public noncopyable {
 public:
  CanvasUICodeToken() = default;
  virtual ~CanvasUICodeToken() = default;

  /// The lock that timers hold beside the token; null when there is none. It lives as long as the token,
  /// which a timer that waits for the lock keeps alive.
  virtual Atomic::CriticalSection* getCriticalSection() = 0;

  void retain() {
    assertMainThread();
    if (m_count.Increment() == 1) enter();
  }
  /// The number of holders that are left.
  int32_t release() {
    assertMainThread();
    const int32_t count = m_count.Decrement();
    if (count == 0) leave();
    return count;
  }

 protected:
  virtual void enter() = 0;
  virtual void leave() = 0;

 private:
  static void assertMainThread() {
    assert(!Platform::RunLoop::main().hasPumped() || Platform::RunLoop::main().isMainThread());
  }

  Util::AtomicInt m_count{0};
};

}  // namespace UI
