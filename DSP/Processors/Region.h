#pragma once

#include <cstdint>
#include <memory>

#include "DSP/Processors/PolygonBag.h"
#include "qBBase/Util/DataStream.h"
#include "qBBase/Util/noncopyable.h"

namespace DSP {

/// An area in time and frequency of some audio, as a work order for offline processing: polygons over time in
/// samples (x) and frequency in Hz (y), and how long the processing fades in and out at their ends in time.
/// One thread at a time.
class Region : public noncopyable {
 public:
  /// Without polygons. The fade time is in milliseconds.
  explicit Region(float fadeTime) : m_fadeTime(fadeTime) {}

  /// Reads what `Write` wrote. Null for anything else: other or missing data, numbers that aren't finite,
  /// polygons whose outlines are missing. Failures other than of reading pass on as exceptions.
  static std::unique_ptr<Region> Read(Util::DataStream& stream);

  virtual void GetBounds(value_range<std::uint64_t>& samples, value_range<float>& frequencies) const;
  virtual ~Region() = default;

  /// The first and the last sample touched; {1, 0} when there is none.
  virtual value_range<std::uint64_t> GetSampleRange() const;
  /// In Hz; {1, 0} without polygons.
  virtual value_range<float> GetFrequencyRange() const;
  /// How long the area is, to the nearest sample. It can touch one or two samples more.
  virtual std::uint64_t GetLength() const;

  /// Whether the region is a pure selection of time: one rectangle over all frequencies up to half the sample
  /// rate, or more.
  virtual bool IsFullBandRectangle(float sampleRate) const;
  /// Whether every polygon is a rectangle from exactly 0 Hz to exactly half the sample rate.
  virtual bool IsFullBand(float sampleRate) const;

  /// In milliseconds.
  virtual float GetFadeTime() const { return m_fadeTime; }
  virtual void SetFadeTime(float fadeTime) { m_fadeTime = fadeTime; }
  virtual void Offset(std::int64_t samples, float hertz);

  virtual bool HasPolygons() const { return !m_shape.polygons.empty(); }
  virtual bool IsSingleRectangle() const;
  virtual bool IsEqual(const Region& other) const;
  virtual std::unique_ptr<Region> Clone() const;

  /// Appends the region in a compact form. Always true; failures of the stream pass on as exceptions.
  virtual bool Write(Util::DataStream& stream) const;
  /// Prints the outlines to the standard output, for diagnosis.
  virtual void Dump() const;

  /// The time resolution in seconds, from 0.001 to 2, with which a filter bank serves this region best: short
  /// polygons want a fine one, narrow ones a coarse one.
  float GetFilterbankResolution(float sampleRate) const;

  const PolygonBag& GetShape() const { return m_shape; }
  /// Whoever fills the shape directly keeps its bounds right.
  PolygonBag& GetShape() { return m_shape; }

 private:
  PolygonBag m_shape;
  float m_fadeTime;
};

}  // namespace DSP
