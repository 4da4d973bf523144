#include "DSP/Processors/Conv.h"

#include <algorithm>
#include <bit>

#include "DSP/Toolkit/IPPArithmetic.h"

namespace DSP {

void Conv<float>::SetFilter(std::uint32_t index, const float* taps, std::uint32_t filterCount,
                            std::uint32_t length, bool clear) {
  const std::size_t oldLength = m_filters.empty() ? 0 : m_filters[0].size();
  m_filters.resize(filterCount);
  for (IPP::FloatVector& filter : m_filters) filter.resize(length);
  IPP::Copy_Float(length, taps, m_filters[index].data());
  if (length != oldLength) setLength(length);

  for (IPP::FloatVector& history : m_histories) {
    // For filters of another length, the past would stand at the wrong place.
    if (clear || length != oldLength) history.clear();
    history.resize(m_fftSize);
  }
  m_filterSpectra.resize(filterCount);
  for (Spectrum& spectrum : m_filterSpectra) spectrum.resize(BinCount(m_fftSize));
  IPP::Zero_Float(m_fftSize, m_timeScratch.data());
  IPP::Copy_Float(length, taps, m_timeScratch.data());
  m_fft.Forward(m_timeScratch.data(), AsFloats(m_filterSpectra[index].data()));
}

void Conv<float>::setLength(std::uint32_t length) {
  m_fftSize = std::max(8u, std::bit_ceil(2 * length - 1));
  m_segmentLength = m_fftSize - length + 1;
  m_fft.SetSize(m_fftSize);
  m_timeScratch.resize(m_fftSize);
  m_inputSpectrum.resize(BinCount(m_fftSize));
  m_productSpectrum.resize(BinCount(m_fftSize));
}

void Conv<float>::Reset(std::uint32_t channelCount) {
  m_channelCount = channelCount;
  m_histories.resize(channelCount);
  for (IPP::FloatVector& history : m_histories) std::fill(history.begin(), history.end(), 0.0f);
}

void Conv<float>::Process(const float* const* inputs, std::uint32_t frameCount, float* const* const* outputs,
                          std::uint32_t inputOffset, std::uint32_t outputOffset) {
  const std::uint32_t bins = BinCount(m_fftSize);
  for (std::uint32_t c = 0; c < m_channelCount; ++c) {
    for (std::uint32_t done = 0; done < frameCount; done += m_segmentLength) {
      const std::uint32_t frames = std::min(m_segmentLength, frameCount - done);
      processSegment(m_histories[c], inputs[c] + inputOffset + done, frames);
      for (std::size_t k = 0; k < m_filters.size(); ++k) {
        IPP::Mul_Complex_Float(bins, m_inputSpectrum.data(), m_filterSpectra[k].data(),
                               m_productSpectrum.data());
        m_fft.Inverse(AsFloats(m_productSpectrum.data()), m_timeScratch.data());
        // What lies in front of the last segment has wrapped around.
        IPP::Copy_Float(frames, m_timeScratch.data() + m_fftSize - m_segmentLength,
                        outputs[k][c] + outputOffset + done);
      }
    }
  }
}

/// Transforms the past and the new frames, and makes the latest of them the past.
void Conv<float>::processSegment(IPP::FloatVector& history, const float* input, std::uint32_t frames) {
  const std::uint32_t past = m_fftSize - m_segmentLength;
  IPP::Copy_Float(frames, input, history.data() + past);
  IPP::Zero_Float(m_segmentLength - frames, history.data() + past + frames);
  m_fft.Forward(history.data(), AsFloats(m_inputSpectrum.data()));
  IPP::Move_Float(past, history.data() + frames, history.data());
}

}  // namespace DSP
