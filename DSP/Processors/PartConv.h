#pragma once

#include <vector>

#include "DSP/Processors/AudioProcessor.h"
#include "DSP/Processors/DataTail.h"
#include "DSP/Processors/Spectrum.h"
#include "DSP/Toolkit/RealFFT.h"

/// Convolves every channel with a long impulse response, without a delay.
///
/// The start of the response is convolved at the length of a block. The rest goes to a child that works on
/// blocks twice as long, and so on. The work of the deepest child is spread over the blocks of the root, so
/// that no block takes much longer than the others.
///
/// Responses longer than a block need blocks of one length: any other length sets the convolver up again,
/// which allocates and loses the past of the stream. One thread at a time. Silent until a response is set.
class PartConv : public DSP::AudioProcessor {
 public:
  PartConv();

  /// Setting the same values again only forgets the past of the stream.
  void Setup(int channelCount, int sampleRate, int maxBlockSize) override;

  /// Channel c is convolved with response c, further channels with the last one. Responses of unchanged
  /// length and number keep the past of the stream.
  void SetImpulseResponses(const float* const* responses, int length, int count);

  /// Keeps the transforms of each block for the convolvers that share them.
  void SetCacheInputSpectra(bool cache);
  /// Takes the transforms of the input from `source`, which must cache them, have the same set-up and
  /// response length, and process each block first. Responses longer than a block make their own all the
  /// same.
  void ShareInputSpectra(const PartConv* source) { m_spectrumSource = source; }

  /// `outputs` may be null or equal `inputs`: then the results replace the input.
  void Process(const float* const* inputs, int frameCount, float* const* outputs) override;
  void Reset() override;

 private:
  void Release();
  void Prepare();
  void createChild();
  void sizeSpectrumCache();
  void ComputeIRSpectra();
  void FindDeepest();
  PartConv& parentOfDeepest();

  void runStagedWork();
  void feedChild(const float* const* inputs);
  void ProcessStaged(const float* const* inputs, float* const* outputs, int limit);
  void processHead(const float* const* inputs, int frameCount, float* const* outputs);
  void processPartitions(const float* const* inputs, float* const* outputs);

  const IPP::Complex_Float* segmentSpectrum(int channel, int segment, const float* input, int frames);
  void transform(const float* input, int frames, IPP::Complex_Float* spectrum);
  void accumulatePartitions(int channel, int begin, int end, IPP::Complex_Float* sum);
  void overlapAdd(int channel, const IPP::Complex_Float* spectrum, float* output);
  void advanceDelayLine();
  int binCount() const { return m_fftSize / 2 + 1; }
  int responseOf(int channel) const;

  std::vector<IPP::FloatVector> m_impulseResponses;
  /// What this level convolves itself.
  int m_headLength = 0;
  int m_irCount = 1;
  int m_partitionCount = 0;
  int m_partitionLength = 0;
  /// Where the delay line of input spectra takes the next one. The older ones follow.
  int m_fdlPosition = 0;
  /// 0 until prepared.
  int m_fftSize = 0;
  int m_overlapLength = 0;
  bool m_partitioned = false;
  /// One convolver or none; in a vector, copies get a child of their own.
  std::vector<PartConv> m_child;
  int m_irLength = 1;
  /// Length of the head in blocks when there is a child.
  int m_headBlocks = 2;
  DSP::DataTail m_childInput;
  DSP::DataTail m_childOutput;

  DSP::RealFFT m_fft;
  IPP::FloatVector m_timeScratch;
  DSP::Spectrum m_spectrumScratch;
  /// For each channel one spectrum after another.
  std::vector<DSP::Spectrum> m_inputSpectra;
  /// For each response the spectra of its partitions.
  std::vector<DSP::Spectrum> m_irSpectra;
  std::vector<IPP::FloatVector> m_overlap;

  bool m_cacheInputSpectra = false;
  std::vector<DSP::Spectrum> m_spectrumCache;
  const PartConv* m_spectrumSource = nullptr;

  // The root's schedule for the deepest level.
  bool m_isRoot = true;
  int m_deepestPartitions = 0;
  /// Blocks of the root in one block of the deepest level.
  int m_deepestRatio = 0;
  int m_phase = 0;

  // The deepest level's own progress.
  int m_stage = 1;
  std::vector<IPP::FloatVector> m_stagedInput;
  std::vector<DSP::Spectrum> m_stagedAccumulator;
};
