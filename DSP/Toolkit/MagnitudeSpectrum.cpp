#include "DSP/Toolkit/MagnitudeSpectrum.h"

#include <cmath>
#include <cstddef>
#include <numbers>

#include "DSP/Toolkit/IPPArithmetic.h"

namespace DSP {

void MagnitudeSpectrum::Setup(std::uint32_t length) {
  m_length = length;
  m_binCount = length / 2 + 1;
  m_window.resize(length);
  m_windowed.resize(length);
  m_spectrum.resize(m_binCount);
  for (std::size_t i = 0; i < length; ++i) {
    const float middle = static_cast<float>(i) + 0.5f;
    m_window[i] = 1.0f - std::cos((middle + middle) * std::numbers::pi_v<float> / static_cast<float>(length));
  }
  m_fft.SetSize(length);
}

void MagnitudeSpectrum::Compute(const float* src, float* dst) {
  IPP::Mul_Float(m_length, src, m_window.data(), m_windowed.data());
  m_fft.Forward(m_windowed.data(), &m_spectrum.data()->re);
  IPP::Magnitude_Complex_Float(m_binCount, m_spectrum.data(), dst);
}

}  // namespace DSP
