#include "qBBase/Util/PoolAllocator.h"

namespace Util {

PoolAllocator::PoolAllocator(const String& name, uint32_t initialSize)
    : m_name(name), m_lock(String("%1 Critical Section").Arg(name)), m_block(initialSize) {}

void* PoolAllocator::Allocate(uint32_t size) {
  Atomic::ScopedLock lock(m_lock);
  resetOverrun();
  if (size <= m_block.size() - m_position) {
    uint8_t* piece = m_block.data() + m_position;
    m_position += size;
    return piece;
  }
  m_heapPieces.push_back(std::make_unique_for_overwrite<uint8_t[]>(size));
  return m_heapPieces.back().get();
}

void PoolAllocator::Deallocate(void* pointer) {
  Atomic::ScopedLock lock(m_lock);
  releaseHeapPiece(pointer);
}

void PoolAllocator::Free(void* pointer, uint32_t size) {
  Atomic::ScopedLock lock(m_lock);
  if (releaseHeapPiece(pointer) || resetOverrun()) return;
  if (m_position >= size) m_position -= size;
}

void PoolAllocator::SetPosition(uint32_t position) {
  Atomic::ScopedLock lock(m_lock);
  if (!resetOverrun()) m_position = position;
}

bool PoolAllocator::resetOverrun() {
  if (m_position <= m_block.size()) return false;
  m_position = 0;
  return true;
}

bool PoolAllocator::releaseHeapPiece(void* pointer) {
  return std::erase_if(m_heapPieces, [pointer](const auto& piece) { return piece.get() == pointer; }) > 0;
}

}  // namespace Util
