#include "DSP/Elements/CommandFIFO.h"

namespace DSP {

CommandFIFO::CommandFIFO(const String& name, std::uint32_t capacity, bool growable)
    : m_growable(growable),
      m_capacity(static_cast<std::int32_t>(capacity)),
      m_ring(capacity),
      m_readLock(String("%1 Read Lock").Arg(name)),
      m_writeLock(String("%1 Write Lock").Arg(name)) {}

bool CommandFIFO::Push(DSPCommand* command) {
  while (true) {
    const std::int32_t capacity = m_capacity.Get();
    if (tryPush(command)) return true;
    if (!m_growable) return false;
    growFrom(capacity);
  }
}

bool CommandFIFO::tryPush(DSPCommand* command) {
  Atomic::ScopedLock lock(m_writeLock);
  const std::int32_t slot = m_writeIndex.Get();
  if (next(slot) == m_readIndex.Get()) return false;
  m_ring[slot] = command;
  m_writeIndex.Set(next(slot));
  return true;
}

void CommandFIFO::Reserve(std::int32_t count) {
  for (std::int32_t capacity = m_capacity.Get(); capacity <= count; capacity = m_capacity.Get()) {
    growFrom(capacity);
  }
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

/// Doubles a ring of that capacity, unless another thread has done so. The audio thread may wait for the
/// locks, so the heap is left alone while they are held. The read index stays, so that at no moment the ring
/// looks empty to a reader without the lock.
void CommandFIFO::growFrom(std::int32_t capacity) {
  std::vector<DSPCommand*> ring(2 * static_cast<std::size_t>(capacity));
  Atomic::ScopedLock writers(m_writeLock);
  Atomic::ScopedLock readers(m_readLock);
  if (capacity != m_capacity.Get()) return;
  std::int32_t end = m_readIndex.Get();
  for (std::int32_t slot = end; slot != m_writeIndex.Get(); slot = next(slot)) ring[end++] = m_ring[slot];
  m_ring.swap(ring);
  m_writeIndex.Set(end);
  m_capacity.Set(2 * capacity);
}

}  // namespace DSP
