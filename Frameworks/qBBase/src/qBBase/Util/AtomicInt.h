#pragma once

#include <atomic>
#include <cstdint>

namespace Util {

/// A 32-bit integer that several threads share. What a thread wrote before `Set` is seen by the thread whose
/// `Get` returns that value.
class AtomicInt {
 public:
  constexpr AtomicInt(int32_t value = 0) : m_value(value) {}

  int32_t Get() const { return m_value.load(std::memory_order_acquire); }
  void Set(int32_t value) { m_value.store(value, std::memory_order_release); }
  /// Replaces the value by `desired` when it equals `expected`; true when it did.
  bool CompareAndSwap(int32_t expected, int32_t desired) {
    return m_value.compare_exchange_strong(expected, desired);
  }
  /// Both return the new value.
  int32_t Increment() { return m_value.fetch_add(1) + 1; }
  int32_t Decrement() { return m_value.fetch_sub(1) - 1; }

 private:
  std::atomic<int32_t> m_value;
};

/// The 64-bit form, which can only be read and written.
class AtomicInt64 {
 public:
  constexpr AtomicInt64(int64_t value = 0) : m_value(value) {}

  int64_t Get() const { return m_value.load(std::memory_order_acquire); }
  void Set(int64_t value) { m_value.store(value, std::memory_order_release); }

 private:
  std::atomic<int64_t> m_value;
};

}  // namespace Util
