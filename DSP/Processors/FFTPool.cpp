#include "DSP/Processors/FFTPool.h"

#include <bit>

#include "DSP/Toolkit/IPPFFT.h"

namespace Util {

FFTPool::FFTPool(const String& name) : m_name(name), m_lock(String("%1 Critical Section").Arg(name)) {}

FFTPool::~FFTPool() {
  for (const auto& state : m_table) IPP::FFTFree_Float(state.load());
}

void FFTPool::Prepare(std::uint32_t order) {
  GetFFT(order);
}

IPP::FFTState_Float* FFTPool::GetFFT(std::uint32_t order) {
  if (order >= kOrderCount) return nullptr;
  if (!m_table[order].load(std::memory_order_acquire)) create(order);
  return m_table[order].load(std::memory_order_acquire);
}

void FFTPool::create(std::uint32_t order) {
  const Atomic::ScopedLock lock(m_lock);
  if (m_table[order].load(std::memory_order_relaxed)) return;
  IPP::FFTState_Float* state = nullptr;
  IPP::FFTInit_Float(&state, order);
  if (!state) return;
  std::uint32_t workSize = 0;
  IPP::FFTGetBufSize_Float(state, &workSize);
  if (workSize > m_workBuffer.size()) {
    m_workBuffer.resize(workSize);
    m_workPointer.store(m_workBuffer.data(), std::memory_order_release);
  }
  m_table[order].store(state, std::memory_order_release);
}

std::uint32_t FFTPool::GetOrderForSize(std::uint32_t size) {
  return size == 0 ? 0 : static_cast<std::uint32_t>(std::bit_width(size)) - 1;
}

}  // namespace Util
