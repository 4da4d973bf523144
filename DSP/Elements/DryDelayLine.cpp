#include "DSP/Elements/DryDelayLine.h"

#include <algorithm>

namespace DSP {

DryDelayLine::DryDelayLine(std::uint32_t capacity, std::uint32_t fadeLength)
    : m_ring(std::size_t(capacity) + 1), m_fadeStep(1.0f / static_cast<float>(fadeLength)) {}

std::uint32_t DryDelayLine::indexBehindWrite(std::uint32_t delay) const {
  return m_writeIndex >= delay ? m_writeIndex - delay : m_writeIndex + size() - delay;
}

std::uint32_t DryDelayLine::GetDelay() const {
  if (m_pendingDelay) return *m_pendingDelay;
  return m_writeIndex >= m_readIndex ? m_writeIndex - m_readIndex : m_writeIndex + size() - m_readIndex;
}

void DryDelayLine::SetDelay(std::uint32_t samples) {
  if (samples == GetDelay() || samples >= size()) return;
  if (m_hasHistory) {
    m_pendingDelay = samples;
  } else {
    m_readIndex = indexBehindWrite(samples);
  }
}

void DryDelayLine::startFade() {
  m_oldReadIndex = m_readIndex;
  m_readIndex = indexBehindWrite(*m_pendingDelay);
  m_fadeGain = m_fadeStep;
  m_fading = true;
  m_pendingDelay.reset();
}

float DryDelayLine::processFading(float sample) {
  m_ring[m_writeIndex] = sample;
  const float result = m_ring[m_readIndex] * m_fadeGain + (1 - m_fadeGain) * m_ring[m_oldReadIndex];
  for (std::uint32_t* index : {&m_writeIndex, &m_readIndex, &m_oldReadIndex}) {
    if (++*index == size()) *index = 0;
  }
  m_fadeGain += m_fadeStep;
  m_fading = m_fadeGain < 1;
  return result;
}

/// Goes in runs in which no index wraps. Within a run the tap may read what the run has written before.
void DryDelayLine::processSteady(std::uint32_t frames, float* samples) {
  if (size() == 1) return;  // It never delays anything.
  if (GetDelay() == 0) {
    const std::uint32_t kept = std::min(frames, size());
    const std::uint32_t start = (m_writeIndex + frames - kept) % size();
    const std::uint32_t first = std::min(kept, size() - start);
    IPP::Copy_Float(first, samples + frames - kept, m_ring.data() + start);
    IPP::Copy_Float(kept - first, samples + frames - kept + first, m_ring.data());
    m_readIndex = m_writeIndex = (m_writeIndex + frames) % size();
    return;
  }
  while (frames > 0) {
    const std::uint32_t run = std::min({frames, size() - m_writeIndex, size() - m_readIndex});
    float* write = m_ring.data() + m_writeIndex;
    const float* read = m_ring.data() + m_readIndex;
    for (std::uint32_t i = 0; i < run; ++i) {
      const float delayed = read[i];
      write[i] = samples[i];
      samples[i] = delayed;
    }
    m_writeIndex = (m_writeIndex + run) % size();
    m_readIndex = (m_readIndex + run) % size();
    samples += run;
    frames -= run;
  }
}

void DryDelayLine::Process(std::uint32_t frames, float* samples) {
  if (frames == 0) return;
  m_hasHistory = true;
  while (frames > 0 && (m_fading || m_pendingDelay)) {
    if (!m_fading) startFade();
    *samples = processFading(*samples);
    ++samples;
    --frames;
  }
  processSteady(frames, samples);
}

void DryDelayLine::Clear() {
  const std::uint32_t delay = GetDelay();
  IPP::Zero_Float(size(), m_ring.data());
  m_fadeGain = 0;
  m_pendingDelay.reset();
  m_fading = false;
  m_hasHistory = false;
  m_writeIndex = 0;
  m_readIndex = indexBehindWrite(delay);
}

}  // namespace DSP
