#pragma once

#include <boost/function.hpp>
#include <cstdint>
#include <memory>

#include "Canvas/UI/Basics/CanvasUICodeToken.h"
#include "Platform/RunLoop.h"
#include "qBBase/Util/noncopyable.h"

namespace UI {

/// Calls a function again and again on the main thread, from the next turn of the run loop until the timer is
/// destroyed; with an interval of 0 only once. Goes on while a menu, a dialog or a drag has a loop of its
/// own, but never calls a function that still runs.
///
/// Each call holds the code token and its critical section, if there are any. The timer may be destroyed by
/// the function it calls, or on another thread: that one waits until a running call has returned, so it must
/// hold nothing that the call may want.
class SimpleTimer : public noncopyable {
 public:
  /// What a firing does when the token has a critical section. Other values then never call the function.
  static constexpr uint8_t kWaitForSection = 0;
  static constexpr uint8_t kSkipWhenBusy = 1;

  SimpleTimer(boost::function<void()> callback, unsigned intervalMs, uint8_t lockMode,
              std::shared_ptr<CanvasUICodeToken> token);
  SimpleTimer(void (*function)(void*), void* argument, unsigned intervalMs, uint8_t lockMode,
              std::shared_ptr<CanvasUICodeToken> token);
  virtual ~SimpleTimer();

  /// The token that later calls hold. Main thread only.
  void setToken(std::shared_ptr<CanvasUICodeToken> token);

 private:
  class Firing;

  const std::shared_ptr<Firing> m_firing;
  const Platform::RunLoop::TimerId m_timer;
};

}  // namespace UI
