#include "DSP/Toolkit/DCT1.h"

#include <cmath>
#include <cstddef>
#include <numbers>

namespace DSP {

void DCT1::Setup(std::uint32_t pointCount) {
  m_size = pointCount - 1;
  m_fft.SetSize(m_size);
  m_spectrum.resize(std::size_t{m_size} + 2);
  m_sinTable.resize(m_size);
  m_cosTable.resize(m_size);
  for (std::size_t k = 0; k < m_size; ++k) {
    const double angle = std::numbers::pi * static_cast<double>(k) / m_size;
    m_sinTable[k] = static_cast<float>(std::sin(angle));
    m_cosTable[k] = static_cast<float>(std::cos(angle));
  }
}

// Folds the values so that the real parts of a transform of M samples are the even results, and the imaginary
// parts the differences between the odd ones. The first odd result is summed up on the way.
void DCT1::Compute(const float* src, float* dst) {
  const std::size_t size = m_size, half = size / 2;
  float* y = m_spectrum.data();
  double odd = (src[0] - src[size]) * 0.5f;
  y[0] = (src[0] + src[size]) * 0.5f;
  y[half] = src[half];
  for (std::size_t j = 1; j < half; ++j) {
    const float mean = (src[j] + src[size - j]) * 0.5f, difference = src[j] - src[size - j];
    y[j] = mean - m_sinTable[j] * difference;
    y[size - j] = mean + m_sinTable[j] * difference;
    odd += difference * m_cosTable[j];
  }
  m_fft.Forward(y, y);
  for (std::size_t k = 0; k < size; k += 2) {
    dst[k] = y[k];
    odd -= y[k + 1];
    dst[k + 1] = static_cast<float>(odd);
  }
  dst[size] = y[size];
}

}  // namespace DSP
