#pragma once

#include <cstddef>

/// Counts the heap allocations that the calling thread makes while the counter lives, whether through `new`
/// or `malloc` and in whatever library. For tests of code that must not allocate.
class AllocationCounter {
 public:
  AllocationCounter();
  ~AllocationCounter();
  AllocationCounter(const AllocationCounter&) = delete;
  AllocationCounter& operator=(const AllocationCounter&) = delete;

  std::size_t Count() const;
  /// What they asked for, all together.
  std::size_t Bytes() const;

  /// False in sanitizer builds, which have their own allocator; both figures are then always 0.
  static bool IsAvailable();

 private:
  std::size_t m_startCount, m_startBytes;
};
