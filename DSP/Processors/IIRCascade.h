#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "DSP/Toolkit/IPPMemory.h"

namespace DSP {

/// Filters one channel through second-order sections in series. The coefficients may change while audio runs:
/// the old filter goes on for 20 ms, in which the new one settles from silence unheard, and then fades into
/// the new one over another 20 ms.
///
/// One thread at a time. Only the constructor allocates.
class IIRCascade {
 public:
  /// `order` is that of each section; 2 is the only one that is processed, others pass the samples through.
  /// `coefficients` are as for `SetCoefficients` and are heard without a fade.
  IIRCascade(std::uint32_t order, const double* coefficients, std::uint32_t sectionCount, float sampleRate);

  /// Takes one record of `IIRTaps` for each section; null makes the filter pass its input through. A change
  /// that comes during a fade waits for its end, and only the latest one counts.
  void SetCoefficients(const double* coefficients);

  /// Filters in place.
  void Process(std::uint32_t count, double* samples);
  double ProcessSample(double x);
  /// The same as `first.Process` and then `second.Process`, in little more than the time of one.
  static void ProcessInSeries(IIRCascade& first, IIRCascade& second, std::uint32_t count, double* samples);
  /// The same for two channels at once, each with two filters of its own, in the time of one channel. Answers
  /// false, and leaves the samples, while a filter fades, is bypassed or has more than one section.
  static bool ProcessStereoInSeries(std::span<IIRCascade, 2> left, std::span<IIRCascade, 2> right,
                                    std::uint32_t count, float* leftSamples, float* rightSamples);

  /// Forgets the past of the signal and ends a fade: the latest coefficients start from silence.
  void Reset();

  /// While set, the samples stay as they are.
  void SetBypass(bool bypass) { m_bypass = bypass; }
  bool IsBypassed() const { return m_bypass; }

 private:
  using DoubleVector = std::vector<double, IPP::Allocator<double>>;
  using Routine = std::uint32_t (IIRCascade::*)(std::uint32_t count, double* samples);

  bool prepare();
  bool isFading() const { return m_rampPosition < 1.0; }
  /// Whether it is one section that doesn't change.
  bool isSteadySection();
  void StartCrossfade();
  void processSteady(std::uint32_t count, double* samples);

  // Each of these filters until the fade or the block ends, and returns the number of samples done.
  std::uint32_t ProcessOneSection(std::uint32_t count, double* samples);
  std::uint32_t ProcessSections(std::uint32_t count, double* samples);
  std::uint32_t ProcessSectionsPortable(std::uint32_t count, double* samples);

  bool m_bypass = false;
  std::uint32_t m_order;
  std::uint32_t m_sectionCount;
  std::uint32_t m_tapsPerSection;
  std::uint32_t m_totalTaps;
  /// Of the fade, for each sample.
  double m_rampStep;
  /// Each coefficient of the new filter, followed by that of the old one: the two run as the lanes of one
  /// vector. Empty until the first sample.
  DoubleVector m_pairedTaps;
  /// Waits for the next fade; empty when nothing does.
  DoubleVector m_pendingTaps;
  /// For each section w[n-1] and w[n-2], again as pairs of new and old. The old ones count during a fade
  /// only.
  DoubleVector m_state;
  /// -1 to 0 while the new filter settles, 0 to 1 while it fades in, 1 afterwards.
  double m_rampPosition = 1.0;
  Routine m_routine;
};

}  // namespace DSP
