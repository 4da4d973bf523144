#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "qBBase/Util/CriticalSection.h"
#include "qBBase/Util/String.h"

namespace Util {

/// Source of scratch memory for processing code.
class Allocator {
 public:
  virtual ~Allocator() = default;

  /// At least `size` bytes, not aligned: ask for multiples of 8. Throws `std::bad_alloc`.
  virtual void* Allocate(uint32_t size) = 0;
  virtual void Deallocate(void* pointer) = 0;
  /// The largest request that is served.
  virtual uint32_t GetMaxAllocation() const = 0;
  virtual bool IsAvailable() const = 0;
  virtual bool IsUnavailable() const { return !IsAvailable(); }
};

/// Hands out the pieces of one block one behind the other; what doesn't fit comes from the heap. Note
/// `GetPosition` before a piece of work and give it to `SetPosition` afterwards: that releases all that the
/// work took from the block. May be used by several threads, but only one can release in this way.
class PoolAllocator : public Allocator {
 public:
  PoolAllocator(const String& name, uint32_t initialSize);

  void* Allocate(uint32_t size) override;
  /// Gives back a piece that came from the heap; pieces of the block are left to `Free` and `SetPosition`.
  void Deallocate(void* pointer) override;
  uint32_t GetMaxAllocation() const override { return 0xFFFFFFFF; }
  bool IsAvailable() const override { return true; }

  /// Releases the piece that was allocated last.
  void Free(void* pointer, uint32_t size);

  uint32_t GetPosition() const { return m_position; }
  void SetPosition(uint32_t position);

 private:
  /// Begins anew when the position lies past the block; true when it did.
  bool resetOverrun();
  bool releaseHeapPiece(void* pointer);

  String m_name;
  Atomic::CriticalSection m_lock;
  std::vector<uint8_t> m_block;
  std::atomic<uint32_t> m_position = 0;
  std::vector<std::unique_ptr<uint8_t[]>> m_heapPieces;
};

}  // namespace Util
