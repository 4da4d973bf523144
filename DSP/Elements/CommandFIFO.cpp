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
  // Nearly every block finds the ring empty and needs no lock for that.
  if (m_readIndex.Get() == m_writeIndex.Get()) return false;
  Atomic::ScopedLock lock(m_readLock);
  const std::int32_t slot = m_readIndex.Get();
  if (slot == m_writeIndex.Get()) return false;
  command = m_ring[slot];
  m_readIndex.Set(next(slot));
  return true;
}

std::uint32_t CommandFIFO::GetCount() {
  if (m_readIndex.Get() == m_writeIndex.Get()) return 0;
  Atomic::ScopedLock lock(m_readLock);
  const std::int32_t count = m_writeIndex.Get() - m_readIndex.Get();
  return static_cast<std::uint32_t>(count < 0 ? count + static_cast<std::int32_t>(m_ring.size()) : count);
}

/// Called with the write lock held; the read lock keeps readers off while the ring moves. The read index
/// stays, so that at no moment the ring looks empty to a reader without the lock.
void CommandFIFO::Grow() {
  Atomic::ScopedLock lock(m_readLock);
  if (!isFull()) return;  // A reader made room before it let go of its lock.
  const auto first = static_cast<std::size_t>(m_readIndex.Get());
  const std::size_t count = m_ring.size() - 1;
  std::vector<DSPCommand*> ring(2 * m_ring.size());
  for (std::size_t i = first; i < first + count; ++i) ring[i] = m_ring[i % m_ring.size()];
  m_ring = std::move(ring);
  m_writeIndex.Set(static_cast<std::int32_t>(first + count));
}

}  // namespace DSP
