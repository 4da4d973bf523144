#pragma once

#include <cstdint>
#include <utility>
#include <vector>

/// Frequency bands as weights of, or masks on, the spectra of a real transform of `n` points (see `RealFFT`).
/// The bands are in ascending order and don't overlap; edges below 0 Hz or above half the sample rate count
/// as lying there. Any thread may call the operations; none allocates.
class FrequencyBandSet {
 public:
  /// Edges in Hz.
  struct Band {
    double low, high;
  };

  FrequencyBandSet() = default;
  explicit FrequencyBandSet(std::vector<Band> bands) : m_bands(std::move(bands)) {}

  const std::vector<Band>& GetBands() const { return m_bands; }

  /// Fills `n` / 2 + 1 weights: 1 inside the bands, 0 outside, and at an edge the band's share of the bin. Of
  /// two bands in one bin the later one counts; a band inside one bin leaves it the share of its upper edge.
  void GetBinWeights(std::uint32_t n, float* weights, float sampleRate) const;

  /// Silences what lies between the bands.
  void ApplyMask(std::uint32_t n, std::int32_t channelCount, float* const* spectra, float sampleRate) const;

  /// The same with soft edges, each `transitionMels` wide: wider in Hz the higher they lie. The ends of the
  /// spectrum are edges too, so bands that reach them fade there.
  void ApplySmoothMask(std::uint32_t n, std::int32_t channelCount, float* const* spectra, float sampleRate,
                       float transitionMels) const;

 private:
  std::vector<Band> m_bands;
};
