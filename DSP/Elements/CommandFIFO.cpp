#include "DSP/Elements/CommandFIFO.h"

#include <utility>

namespace DSP {

CommandFIFO::CommandFIFO(const String& name, std::uint32_t capacity, bool growable)
    : m_growable(growable),
      m_ring(capacity),
      m_readLock(String("%1 Read Lock").Arg(name)),
      m_writeLock(String("%1 Write Lock").Arg(name)) {}

bool CommandFIFO::isFull() const {
  return next(m_writeIndex.Get()) == m_readIndex.Get();
}

bool CommandFIFO::Push(DSPCommand* command) {
  Atomic::ScopedLock lock(m_writeLock);
  if (isFull()) {
    if (!m_growable) return false;
    Grow();
  }
  const std::int32_t slot = m_writeIndex.Get();
  m_ring[slot] = command;
  m_writeIndex.Set(next(slot));
  return true;
}

bool CommandFIFO::Pop(DSPCommand*& command) {
  Atomic::ScopedLock lock(m_readLock);
  const std::int32_t slot = m_readIndex.Get();
  if (slot == m_writeIndex.Get()) return false;
  command = m_ring[slot];
  m_readIndex.Set(next(slot));
  return true;
}

/// Called with the write lock held; the read lock keeps readers off while the ring moves.
void CommandFIFO::Grow() {
  Atomic::ScopedLock lock(m_readLock);
  if (!isFull()) return;  // A reader made room before it let go of its lock.
  std::vector<DSPCommand*> ring(2 * m_ring.size());
  std::int32_t count = 0;
  for (std::int32_t slot = m_readIndex.Get(); slot != m_writeIndex.Get(); slot = next(slot)) {
    ring[count++] = m_ring[slot];
  }
  m_ring = std::move(ring);
  m_readIndex.Set(0);
  m_writeIndex.Set(count);
}

}  // namespace DSP
