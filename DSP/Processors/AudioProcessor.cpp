#include "DSP/Processors/AudioProcessor.h"

namespace DSP {

void AudioProcessor::Setup(int channelCount, int sampleRate, int maxBlockSize) {
  m_channelCount = channelCount;
  m_sampleRate = sampleRate;
  m_maxBlockSize = maxBlockSize;
}

void AudioProcessor::Process(const float* const*, int frameCount, float* const*) {
  if (frameCount > m_maxBlockSize) SetMaxBlockSize(frameCount);
}

void AudioProcessor::SetMaxBlockSize(int maxBlockSize) {
  Setup(m_channelCount, m_sampleRate, maxBlockSize);
}

}  // namespace DSP
