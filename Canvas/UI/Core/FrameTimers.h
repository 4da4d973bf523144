#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "qBBase/Util/checked_value.h"

namespace UI {

class Window;

/// The timers of one Frame, known by the smallest free number from 1. A timer fires at most once a turn, and
/// whoever it calls may add and remove timers, that one included.
class FrameTimers {
 public:
  /// `now` is the clock of the user interface in milliseconds, which may wrap.
  unsigned add(Window* target, uint32_t intervalMs, bool oneShot, uint32_t now);
  /// False for an unknown id.
  bool remove(unsigned id);
  void removeTarget(const Window* target);
  /// Calls `timerFired` of every target whose interval has passed. Timers added meanwhile wait for the next
  /// turn.
  void fireDue(uint32_t now);
  size_t size() const { return m_timers.size(); }

 private:
  struct Timer {
    unsigned id;
    uint32_t interval;
    uint32_t lastFired;
    Window* target;
    bool ready;
    bool oneShot;
  };

  /// Sorted by id.
  std::vector<Timer> m_timers;
  /// While a timer is being called: its index, unless it was removed, and that of the one to look at next.
  checked_value<unsigned> m_current;
  checked_value<unsigned> m_next;
  /// Tells `fireDue` whether a target has closed the editor with all of its Frames.
  std::shared_ptr<const void> m_lifetime = std::make_shared<char>();
};

}  // namespace UI
