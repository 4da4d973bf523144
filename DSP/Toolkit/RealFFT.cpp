#include "DSP/Toolkit/RealFFT.h"

#include <bit>

namespace DSP {

RealFFT::RealFFT(std::uint32_t size) {
  if (size != 0) SetSize(size);
}

RealFFT::RealFFT(const RealFFT& other) : RealFFT(other.m_size) {}

RealFFT& RealFFT::operator=(const RealFFT& other) {
  if (other.m_size == 0 && m_size != 0) {
    m_fft.reset();
    m_size = 0;
  } else {
    SetSize(other.m_size);
  }
  return *this;
}

void RealFFT::SetSize(std::uint32_t size) {
  if (size == m_size) return;
  const std::uint32_t order = size <= 2 ? 1 : static_cast<std::uint32_t>(std::bit_width(size - 1));
  m_fft = std::make_unique<FFTImpl<float>>(order);
  m_size = size;
}

void RealFFT::Forward(const float* src, float* dst) {
  IPP::FFTFwd_RToCCS_Float(src, dst, m_fft->state, m_fft->buffer);
}

void RealFFT::Inverse(const float* src, float* dst) {
  IPP::FFTInv_CCSToR_Float(src, dst, m_fft->state, m_fft->buffer);
}

}  // namespace DSP
