#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "DSP/Toolkit/IPPFilters.h"
#include "DSP/Toolkit/IPPMemory.h"

namespace DSP {

/// Runs one recursive filter over several channels, each with a memory of its own. The filter is either a
/// single record of any order or a cascade of second-order ones (see `IIRTaps.h`).
///
/// Processing never allocates. One thread at a time; new taps must not meet a running block.
///
/// Channels run in double precision, samples may be floats or doubles. In single precision the operations on
/// doubles do nothing. An impossible configuration (order or channel count 0, or several records of another
/// order than 2) gives a filter that leaves all output as it was.
class IIRFilter {
 public:
  enum Precision : std::uint32_t { kDoublePrecision = 0, kSinglePrecision = 1 };

  /// Null `taps` pass everything.
  IIRFilter(std::uint32_t order, const double* taps, std::uint32_t numSets, std::uint32_t numChannels,
            std::uint32_t precision = kDoublePrecision);
  IIRFilter(const IIRFilter&) = delete;
  IIRFilter& operator=(const IIRFilter&) = delete;

  /// Each record is divided by its a0, unless that is 0. With `keepState` the filter goes on from where it
  /// is, else from silence. Null passes everything.
  void SetTaps(const double* taps, bool keepState);
  /// Does nothing unless `out` has the right size.
  void GetTaps(std::vector<double>& out) const;
  void GetTaps(double* out) const;
  /// Changes only what `GetTaps`, `GetMagnitude` and `GetGroupDelay` tell, not what is heard.
  void SetPassThroughTaps();
  /// Silences the memory of every channel.
  void Reset();

  // The first channel alone.

  float ProcessSample(float x);
  double ProcessSample(double x);
  void Process(std::uint32_t len, const float* src, float* dst);
  void Process(std::uint32_t len, const double* src, double* dst);
  void ProcessInPlace(std::uint32_t len, float* srcDst);
  void ProcessInPlace(std::uint32_t len, double* srcDst);

  // All channels, one array for each.

  void ProcessChannels(std::uint32_t len, const float* const* src, float* const* dst);
  void ProcessChannels(std::uint32_t len, const double* const* src, double* const* dst);
  void ProcessChannelsInPlace(std::uint32_t len, float* const* srcDst);

  /// At `w` radians per sample.
  float GetMagnitude(float w) const;
  /// In samples.
  float GetGroupDelay(float w) const;

  /// How many floats are converted at once, from 16 to 256. Allocates.
  void ReserveScratch(std::uint32_t count);

 private:
  struct Free {
    void operator()(IPP::IIRState_Double* state) const { IPP::IIRFree_Double(state); }
    void operator()(IPP::IIRState_Float* state) const { IPP::IIRFree_Float(state); }
  };

  bool hasStates() const { return !m_states64.empty() || !m_states32.empty(); }
  void createStates();
  void processChannel(std::uint32_t channel, std::uint32_t len, const float* src, float* dst);

  bool m_singlePrecision;
  std::vector<std::unique_ptr<IPP::IIRState_Double, Free>> m_states64;
  std::vector<std::unique_ptr<IPP::IIRState_Float, Free>> m_states32;
  std::uint32_t m_order;
  std::uint32_t m_numSets;
  std::uint32_t m_numChannels;
  std::vector<double> m_taps;
  std::vector<float> m_tapsFloat;
  std::vector<double, IPP::Allocator<double>> m_scratch;
};

}  // namespace DSP
