#pragma once

#include <cstdint>

#if defined(__SSE__)
#include <xmmintrin.h>
#endif

namespace DSP {

/// Flushes denormal numbers to zero on this thread while it lives: filters that fade out would otherwise fall
/// into slow arithmetic. Put one around every piece of audio processing.
class DenormalGuard {
 public:
#if defined(__SSE__)
  // Flush to zero, denormals are zero, and no exception for them.
  DenormalGuard() : m_saved(_mm_getcsr()) {
    _mm_setcsr(m_saved | 0x8140);
  }
  ~DenormalGuard() {
    _mm_setcsr(m_saved);
  }
#elif defined(__aarch64__)
  DenormalGuard() {
    __asm__ volatile("mrs %0, fpcr" : "=r"(m_saved));
    const std::uint64_t flush = m_saved | (std::uint64_t(1) << 24);
    __asm__ volatile("msr fpcr, %0" : : "r"(flush));
  }
  ~DenormalGuard() {
    __asm__ volatile("msr fpcr, %0" : : "r"(m_saved));
  }
#else
  DenormalGuard() {}
#endif
  DenormalGuard(const DenormalGuard&) = delete;
  DenormalGuard& operator=(const DenormalGuard&) = delete;

 private:
#if defined(__SSE__)
  std::uint32_t m_saved;
#elif defined(__aarch64__)
  std::uint64_t m_saved;
#endif
};

}  // namespace DSP
