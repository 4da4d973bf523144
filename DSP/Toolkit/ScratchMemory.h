#pragma once

#include <cstdint>
#include <limits>
#include <new>

#include "DSP/Toolkit/IPPMemory.h"
#include "DSP/Toolkit/ProcessingPools.h"

/// Uninitialised memory for the length of a scope, from the pool if there is one, else from the heap. The
/// pool wants its blocks back in reverse order, which is that of destruction.
template <typename T>
class ScratchMemory {
 public:
  ScratchMemory(DSP::ProcessingMemoryPool* pool, std::uint32_t count)
      : m_pool(pool), m_bytes(paddedBytes(count)) {
    m_data =
        static_cast<T*>(pool ? pool->AllocateMemory(m_bytes) : static_cast<void*>(IPP::Malloc_Byte(m_bytes)));
  }
  ~ScratchMemory() {
    if (m_pool) {
      m_pool->FreeMemory(m_data, m_bytes);
    } else {
      IPP::Free_Byte(reinterpret_cast<std::uint8_t*>(m_data));
    }
  }
  ScratchMemory(const ScratchMemory&) = delete;
  ScratchMemory& operator=(const ScratchMemory&) = delete;

  operator T*() const { return m_data; }

 private:
  /// Multiples of 8 keep the next block of the pool aligned.
  static std::uint32_t paddedBytes(std::uint32_t count) {
    const std::uint64_t bytes = (std::uint64_t(count) * sizeof(T) + 7) & ~std::uint64_t(7);
    if (bytes > std::numeric_limits<std::uint32_t>::max()) throw std::bad_alloc();
    return std::uint32_t(bytes);
  }

  DSP::ProcessingMemoryPool* m_pool;
  std::uint32_t m_bytes;
  T* m_data;
};
