#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

#include "DSP/Toolkit/ProcessingPools.h"
#include "qBBase/Util/CriticalSection.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace Util {

/// Makes one real FFT of each size on first request and keeps it for all who ask later.
///
/// Any thread may ask for an FFT. Making one takes a lock and allocates, so the processing thread asks only
/// for orders that were prepared. The FFTs themselves serve one thread at a time.
class FFTPool : public DSP::ProcessingFFTPool, public noncopyable {
 public:
  /// The name tells the pool's owner in a debugger.
  explicit FFTPool(const String& name);
  ~FFTPool() override;

  /// Makes the FFT of size 2^order unless it exists. Orders of 32 and more are ignored.
  void Prepare(std::uint32_t order);
  void PrepareFFT(std::uint32_t order) override { Prepare(order); }
  IPP::FFTState_Float* GetFFT(std::uint32_t order) override;
  /// Long enough for every FFT made so far; null if none needs one.
  void* GetFFTWorkBuffer() override { return m_workPointer.load(std::memory_order_acquire); }

  /// The order of the largest FFT that `size` samples fill.
  static std::uint32_t GetOrderForSize(std::uint32_t size);

 private:
  static constexpr std::uint32_t kOrderCount = 32;

  void create(std::uint32_t order);

  String m_name;
  Atomic::CriticalSection m_lock;
  std::array<std::atomic<IPP::FFTState_Float*>, kOrderCount> m_table = {};
  std::vector<std::uint8_t> m_workBuffer;
  std::atomic<void*> m_workPointer = nullptr;
};

}  // namespace Util
