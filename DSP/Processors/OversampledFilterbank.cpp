#include "DSP/Processors/OversampledFilterbank.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "DSP/Toolkit/IPPArithmetic.h"
#include "DSP/Toolkit/Windows.h"

namespace DSP {
namespace {

/// Longer transforms would take gigabytes.
constexpr std::uint32_t kMaxFFTSize = 1 << 24;

std::uint32_t fftSizeFor(float sampleRate, float resolution) {
  const float target = resolution * 0.7f * sampleRate;
  std::uint32_t size = 8;
  while (target > float(size) && size < kMaxFFTSize) size *= 2;
  return size;
}

/// Short transforms can't overlap more than sample by sample.
std::uint32_t hopSizeFor(std::uint32_t length, std::uint32_t overlap) {
  return std::max(length / overlap, 1u);
}

void fillKaiserBesselDerived(IPP::FloatVector& window, float alpha) {
  // The middle of an odd length is the peak.
  std::vector<double> values(window.size(), 1.0);
  FillKBDWindowDouble(values.data(), int(values.size()), alpha);
  std::copy(values.begin(), values.end(), window.begin());
}

void multiplyBySinc(IPP::FloatVector& window) {
  const auto length = float(window.size());
  for (std::size_t n = 0; n < window.size(); ++n) {
    const float time = float(n) + 0.5f - (length - 1) * 0.5f;
    const float x = time * 4 * std::numbers::pi_v<float> / length;
    if (x != 0) window[n] *= std::sin(x) / x;
  }
}

}  // namespace

void OversampledFilterbank::Setup(int channelCount, int sampleRate, int maxBlockSize) {
  m_channelCount = channelCount;
  m_sampleRate = sampleRate;
  m_maxBlockSize = maxBlockSize;
  if (m_fftSize != 0) SetupBuffers();
  Reset();
}

void OversampledFilterbank::Reset() {
  m_inputTail.Reset(0);
  m_outputTail.Reset(0);
}

void OversampledFilterbank::Configure(std::uint32_t fftSize, std::uint32_t hopSize,
                                      std::uint32_t windowLength, float windowShape) {
  m_fftSize = int(fftSize);
  m_windowLength = int(std::min(windowLength, fftSize));
  m_hopSize = int(std::min(hopSize, std::uint32_t(m_windowLength)));
  m_latency = m_windowLength - m_hopSize;
  m_fft.SetSize(fftSize);
  m_frame.resize(m_fftSize);
  m_analysisWindow.resize(m_windowLength);
  m_synthesisWindow.resize(m_windowLength);
  if (m_channelCount != 0) SetupBuffers();
  fillWindows(windowShape);
  normaliseWindows();
}

void OversampledFilterbank::ConfigureForResolution(std::uint32_t overlap, std::uint32_t windowLength,
                                                   float resolution, float windowShape) {
  const std::uint32_t fftSize = fftSizeFor(float(m_sampleRate), resolution);
  Configure(fftSize, hopSizeFor(fftSize, overlap), windowLength, windowShape);
}

std::uint32_t OversampledFilterbank::ComputeHopSize(std::uint32_t overlap, float sampleRate,
                                                    float resolution) {
  return hopSizeFor(fftSizeFor(sampleRate, resolution), overlap);
}

std::uint32_t OversampledFilterbank::ComputeLatency(std::uint32_t overlap, int windowLength, float sampleRate,
                                                    float resolution) {
  const std::uint32_t length = std::min(std::uint32_t(windowLength), fftSizeFor(sampleRate, resolution));
  return length - hopSizeFor(length, overlap);
}

void OversampledFilterbank::Analyze(const float* const* inputs, int frameCount, float* const* spectra,
                                    std::uint32_t inputOffset, std::uint32_t spectraOffset) {
  if (frameCount == 0) return;
  for (int c = 0; c < m_channelCount; ++c) {
    const float* input = inputs[c] + inputOffset;
    float* spectrum = spectra[c] + spectraOffset;
    float* past = m_inputTail.GetChannel(c);
    for (int end = m_hopSize; end <= frameCount; end += m_hopSize) {
      windowFrame(past, input, end);
      m_fft.Forward(m_frame.data(), spectrum);
      spectrum += m_fftSize + 2;
    }
    rememberInput(past, input, frameCount);
  }
}

void OversampledFilterbank::Synthesize(float* const* outputs, int frameCount, const float* const* spectra,
                                       int outputOffset, std::uint32_t spectraOffset) {
  if (frameCount == 0) return;
  for (int c = 0; c < m_channelCount; ++c) {
    float* output = outputs[c] + outputOffset;
    const float* spectrum = spectra[c] + spectraOffset;
    float* pending = m_outputTail.GetChannel(c);
    startOutput(pending, output, frameCount);
    for (int start = 0; start + m_hopSize <= frameCount; start += m_hopSize) {
      m_fft.Inverse(spectrum, m_frame.data());
      overlapAdd(output + start, frameCount - start, pending);
      spectrum += m_fftSize + 2;
    }
  }
}

void OversampledFilterbank::SetupBuffers() {
  m_inputTail.Setup(m_channelCount, 0, m_latency, 0, true);
  m_outputTail.Setup(m_channelCount, 0, m_latency, 0, true);

  const int lastBin = m_fftSize / 2;
  m_bandLowEdges.resize(lastBin + 1);
  m_bandHighEdges.resize(lastBin + 1);
  const auto rate = float(m_sampleRate), size = float(m_fftSize);
  for (int k = 0; k <= lastBin; ++k) {
    m_bandLowEdges[k] = (float(k) - 0.5f) * rate / size;
    m_bandHighEdges[k] = (float(k) + 0.5f) * rate / size;
  }
  m_bandLowEdges[0] = 0;
  m_bandHighEdges[lastBin] = rate * 0.5f;
}

void OversampledFilterbank::fillWindows(float shape) {
  if (shape >= 0) {
    fillKaiserBesselDerived(m_analysisWindow, shape);
  } else if (shape == kBlackmanWindow) {
    FillBlackmanWindow(m_analysisWindow.data(), m_windowLength);
  } else {
    FillHannWindow(m_analysisWindow.data(), m_windowLength, 2, 1);
  }
  m_synthesisWindow = m_analysisWindow;
  if (shape >= 0 || shape == kBlackmanWindow || shape == kHannWindow) return;

  multiplyBySinc(m_analysisWindow);
  std::fill(m_synthesisWindow.begin(), m_synthesisWindow.end(), 1.0f);
  ApplyKaiserWindow(m_synthesisWindow.data(), m_windowLength, 1, 14);
  IPP::MulC_Float_InPlace(m_windowLength, m_synthesisWindow.data(),
                          float(m_hopSize) / (float(m_windowLength) * 0.5f));
}

/// Makes the products of both windows, laid over each other hop by hop, average 1.
void OversampledFilterbank::normaliseWindows() {
  float sum = 0;
  for (int n = 0; n < m_windowLength; ++n) sum += m_analysisWindow[n] * m_synthesisWindow[n];
  const float half = float(m_windowLength) * 0.5f;
  IPP::MulC_Float_InPlace(m_windowLength, m_analysisWindow.data(), half / sum);
  IPP::MulC_Float_InPlace(m_windowLength, m_synthesisWindow.data(), float(m_hopSize) / half);
}

/// Fills `m_frame` with the window that ends `frameEnd` frames into the block.
void OversampledFilterbank::windowFrame(const float* past, const float* input, int frameEnd) {
  const int fromPast = std::max(m_windowLength - frameEnd, 0);
  const float* window = m_analysisWindow.data();
  float* frame = m_frame.data();
  IPP::Mul_Float(fromPast, past + m_latency - fromPast, window, frame);
  IPP::Mul_Float(m_windowLength - fromPast, input + frameEnd - m_windowLength + fromPast, window + fromPast,
                 frame + fromPast);
  IPP::Zero_Float(m_fftSize - m_windowLength, frame + m_windowLength);
}

void OversampledFilterbank::rememberInput(float* past, const float* input, int frameCount) {
  const int kept = std::max(m_latency - frameCount, 0);
  if (kept > 0) IPP::Move_Float(kept, past + frameCount, past);
  const int fresh = m_latency - kept;
  IPP::Copy_Float(fresh, input + frameCount - fresh, past + kept);
}

/// Begins a block with what earlier frames have left for it.
void OversampledFilterbank::startOutput(float* pending, float* output, int frameCount) {
  const int ready = std::min(frameCount, m_latency);
  IPP::Copy_Float(ready, pending, output);
  IPP::Zero_Float(frameCount - ready, output + ready);
  IPP::Move_Float(m_latency - ready, pending + ready, pending);
  IPP::Zero_Float(ready, pending + m_latency - ready);
}

/// Adds `m_frame` to the `frames` left of the block, and what reaches beyond it to the pending output.
void OversampledFilterbank::overlapAdd(float* output, int frames, float* pending) {
  const int inBlock = std::min(frames, m_windowLength);
  const float* window = m_synthesisWindow.data();
  IPP::AddProduct_Float(inBlock, m_frame.data(), window, output);
  IPP::AddProduct_Float(m_windowLength - inBlock, m_frame.data() + inBlock, window + inBlock, pending);
}

}  // namespace DSP
