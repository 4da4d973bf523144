#pragma once

#include <cstdint>
#include <vector>

#include "qBBase/Util/AtomicInt.h"
#include "qBBase/Util/CriticalSection.h"
#include "qBBase/Util/String.h"

namespace DSP {

class DSPCommand;

/// A ring of commands between threads. Readers and writers each have a short lock of their own and never wait
/// for the other side, except while the ring grows; looking at an empty ring takes no lock. It doesn't own
/// the commands.
class CommandFIFO {
 public:
  /// Holds capacity - 1 commands; a growable ring doubles when it is full.
  CommandFIFO(const String& name, std::uint32_t capacity, bool growable);

  /// False only when the ring is full and can't grow.
  bool Push(DSPCommand* command);
  /// Grows the ring until it holds that many commands; pushing them then allocates nothing.
  void Reserve(std::int32_t count);
  /// False when the ring is empty; `command` then stays as it is.
  bool Pop(DSPCommand*& command);
  /// How many commands wait right now.
  std::uint32_t GetCount();

 private:
  bool tryPush(DSPCommand* command);
  void growFrom(std::int32_t capacity);
  std::int32_t next(std::int32_t index) const {
    return index + 1 == static_cast<std::int32_t>(m_ring.size()) ? 0 : index + 1;
  }

  bool m_growable;
  Util::AtomicInt m_capacity;  ///< the ring's size, for those who hold no lock
  Util::AtomicInt m_readIndex;
  Util::AtomicInt m_writeIndex;
  std::vector<DSPCommand*> m_ring;
  Atomic::CriticalSection m_readLock;
  Atomic::CriticalSection m_writeLock;
};

}  // namespace DSP
