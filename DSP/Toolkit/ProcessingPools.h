#pragma once

#include <cstdint>

namespace IPP {
struct FFTState_Float;
}

namespace DSP {

/// Scratch memory for work that must not touch the heap. Blocks are given back in reverse order of
/// allocation, with the size they were asked for. The pool adds no padding: ask for multiples of 8 bytes.
class ProcessingMemoryPool {
 public:
  virtual ~ProcessingMemoryPool() = default;

  /// Makes sure that `bytes` can be handed out without the heap. May move the pool's block, so no allocation
  /// may be outstanding: only for set-up.
  virtual void ReserveMemory(std::uint32_t bytes) = 0;
  virtual void* AllocateMemory(std::uint32_t bytes) = 0;
  virtual void FreeMemory(void* memory, std::uint32_t bytes) = 0;
};

/// Shared real FFTs, one for each order (size 2^order). A state's scratch is written by every transform, so
/// all users of one pool must run one after another.
class ProcessingFFTPool {
 public:
  virtual ~ProcessingFFTPool() = default;

  /// Creates the FFT of this order ahead of time, so that `GetFFT` neither locks nor allocates later.
  virtual void PrepareFFT(std::uint32_t order) = 0;
  /// Null for order 0 and for orders of 32 or more. The pool keeps ownership.
  virtual IPP::FFTState_Float* GetFFT(std::uint32_t order) = 0;
  virtual void* GetFFTWorkBuffer() = 0;
};

}  // namespace DSP
