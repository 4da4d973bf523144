#pragma once

#include <cstdint>
#include <vector>

#include "DSP/Processors/DataTail.h"
#include "DSP/Toolkit/IPPMemory.h"
#include "DSP/Toolkit/RealFFT.h"

namespace DSP {

/// Turns audio into a sequence of short-time spectra and such spectra back into audio. The frames overlap;
/// every bin of the transform is one band. Unchanged spectra give back the input, `GetLatency` frames late.
///
/// Needs `Setup` and one of the `Configure` operations, in either order, but `ConfigureForResolution` reads
/// the sample rate and so comes second. These allocate, nothing else does. One thread at a time.
class OversampledFilterbank {
 public:
  /// As a window length: that of the transform.
  static constexpr std::uint32_t kFullLength = 0xFFFFFFFF;

  /// Window shapes below 0; anything else below 0 is `kSincWindow`. Shapes from 0 on are the alpha of a
  /// Kaiser-Bessel-derived window.
  static constexpr float kHannWindow = -1;
  static constexpr float kBlackmanWindow = -2;
  /// Analyses with a flat passband four bins wide.
  static constexpr float kSincWindow = -3;

  virtual ~OversampledFilterbank() = default;

  virtual void Setup(int channelCount, int sampleRate, int maxBlockSize);
  /// Forgets the past of the stream.
  virtual void Reset();
  /// For banks that keep results back to hand them over at the end of a stream. This one doesn't.
  virtual void Flush() {}

  /// `fftSize` is a power of two, the others at least 1. A window is cut to the transform, and a hop to the
  /// window. Forgets the past.
  void Configure(std::uint32_t fftSize, std::uint32_t hopSize, std::uint32_t windowLength, float windowShape);
  /// Takes the transform that suits a time resolution in seconds; a hop is its `overlap`th part.
  void ConfigureForResolution(std::uint32_t overlap, std::uint32_t windowLength, float resolution,
                              float windowShape);

  // What `ConfigureForResolution` leads to. A `windowLength` of -1 is that of the transform; for a shorter
  // one, `ComputeLatency` takes the hop as a part of the window instead of the transform.

  static std::uint32_t ComputeHopSize(std::uint32_t overlap, float sampleRate, float resolution);
  static std::uint32_t ComputeLatency(std::uint32_t overlap, int windowLength, float sampleRate,
                                      float resolution);

  // A block is a multiple of the hop, or the frames of later blocks shift against those of earlier ones.
  // Each hop has one spectrum of `GetFFTSize` + 2 floats (see `RealFFT`); those of a block lie one after
  // another, beginning `spectraOffset` floats into the channel's array.

  void Analyze(const float* const* inputs, int frameCount, float* const* spectra, std::uint32_t inputOffset,
               std::uint32_t spectraOffset);
  void Synthesize(float* const* outputs, int frameCount, const float* const* spectra, int outputOffset,
                  std::uint32_t spectraOffset);

  int GetLatency() const { return m_latency; }
  int GetFFTSize() const { return m_fftSize; }
  int GetHopSize() const { return m_hopSize; }
  int GetMaxBlockSize() const { return m_maxBlockSize; }
  /// In Hz, for each bin. The bands border on each other and reach from 0 to half the sample rate.
  const std::vector<float>& GetBandLowEdges() const { return m_bandLowEdges; }
  const std::vector<float>& GetBandHighEdges() const { return m_bandHighEdges; }
  const IPP::FloatVector& GetAnalysisWindow() const { return m_analysisWindow; }
  const IPP::FloatVector& GetSynthesisWindow() const { return m_synthesisWindow; }

 private:
  void SetupBuffers();
  void fillWindows(float shape);
  void normaliseWindows();
  void windowFrame(const float* past, const float* input, int frameEnd);
  void rememberInput(float* past, const float* input, int frameCount);
  void startOutput(float* pending, float* output, int frameCount);
  void overlapAdd(float* output, int frames, float* pending);

  std::vector<float> m_bandLowEdges, m_bandHighEdges;
  int m_maxBlockSize = 0;
  int m_channelCount = 0;
  int m_sampleRate = 0;
  /// What a window reaches beyond a hop; as many frames of input and output wait between blocks.
  int m_latency = 0;
  int m_fftSize = 0;
  int m_windowLength = 0;
  int m_hopSize = 0;
  RealFFT m_fft;
  IPP::FloatVector m_frame;
  IPP::FloatVector m_analysisWindow, m_synthesisWindow;
  /// The latest input, and output to which later frames will add.
  DataTail m_inputTail, m_outputTail;
};

}  // namespace DSP
