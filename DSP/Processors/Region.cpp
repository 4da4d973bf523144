/*
 * Keeps a shape of polygons over time in samples and frequency in hertz, together with a fade
 * time. `Read` builds a region from a stream once the values have passed its checks, and `Write`
 * puts out the same fields in the same order. Queries about the whole extent use the bounds stored
 * with the shape, while the filterbank resolution measures the outer loop of each polygon.
 * `Offset` moves points and bounds alike, so the two stay in step.
 */
#include "DSP/Processors/Region.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <limits>

namespace DSP {

namespace {

constexpr std::uint32_t kMagic = 0xa7ea00;

/// Takes what doesn't fit to the nearest number that does.
std::uint64_t toSampleCount(double value) {
  // Written this way round, the test sends NaN to 0 along with negative numbers. The next one
  // starts at 2^64, the first double out of range, because casting it would be undefined.
  if (!(value > 0)) return 0;
  if (value >= 0x1p64) return std::numeric_limits<std::uint64_t>::max();
  return static_cast<std::uint64_t>(value);
}

// The lists grow as data arrives: the counts in a damaged stream may be anything.

std::vector<EdgeLoop> readLoops(Util::DataStream& stream) {
  std::vector<EdgeLoop> loops;
  for (std::uint32_t remaining = stream.GetUInt(); remaining > 0; --remaining) {
    EdgeLoop& loop = loops.emplace_back();
    for (std::uint32_t points = stream.GetUInt(); points > 0; --points) {
      const double x = stream.GetDouble();
      const double y = stream.GetDouble();
      loop.push_back({x, y});
    }
  }
  return loops;
}

std::vector<PolygonBag::Polygon> readPolygons(Util::DataStream& stream) {
  std::vector<PolygonBag::Polygon> polygons;
  for (std::uint32_t remaining = stream.GetUInt(); remaining > 0; --remaining) {
    PolygonBag::Polygon& polygon = polygons.emplace_back();
    polygon.outerLoop = static_cast<std::int32_t>(stream.GetUInt());
    for (std::uint32_t holes = stream.GetUInt(); holes > 0; --holes) {
      polygon.innerLoops.push_back(static_cast<std::int32_t>(stream.GetUInt()));
    }
  }
  return polygons;
}

bool haveLoops(const std::vector<PolygonBag::Polygon>& polygons, std::size_t loopCount) {
  // An index is stored unsigned and read back signed, so 0xFFFFFFFF arrives as -1 and has to be
  // refused here: later code looks up `loops` by these numbers without a check.
  const auto exists = [loopCount](std::int32_t loop) {
    return loop >= 0 && static_cast<std::size_t>(loop) < loopCount;
  };
  return std::all_of(polygons.begin(), polygons.end(), [&](const PolygonBag::Polygon& polygon) {
    return exists(polygon.outerLoop) &&
           std::all_of(polygon.innerLoops.begin(), polygon.innerLoops.end(), exists);
  });
}

}  // namespace

std::unique_ptr<Region> Region::Read(Util::DataStream& stream) {
  try {
    if (stream.GetUInt() != kMagic) return nullptr;
    // `Write` puts a 0 here. Its value doesn't matter, but the byte must be consumed for the fade
    // time to line up.
    stream.GetUChar();
    const float fadeTime = stream.GetFloat();
    std::vector<EdgeLoop> loops = readLoops(stream);
    std::vector<PolygonBag::Polygon> polygons = readPolygons(stream);
    if (!std::isfinite(fadeTime) || !areFinite(loops) || !haveLoops(polygons, loops.size())) return nullptr;

    auto region = std::make_unique<Region>(fadeTime);
    region->m_shape = PolygonBag(std::move(polygons), std::move(loops));
    return region;
  } catch (const Util::Exception::DataStreamIO&) {
    return nullptr;
  }
}

void Region::GetBounds(value_range<std::uint64_t>& samples, value_range<float>& frequencies) const {
  samples = GetSampleRange();
  frequencies = GetFrequencyRange();
}

// Widens to whole samples: a shape from -3.5 to 10.2 gives {0, 11}, its negative start cut to 0.
// One that is empty or ends before sample 0 gives {1, 0}, with the minimum above the maximum.
value_range<std::uint64_t> Region::GetSampleRange() const {
  const value_range<double>& time = m_shape.bounds.x;
  if (PlaneBounds::IsEmpty(time) || time.max < 0) return {1, 0};
  return {toSampleCount(std::floor(time.min)), toSampleCount(std::ceil(time.max))};
}

value_range<float> Region::GetFrequencyRange() const {
  return {static_cast<float>(m_shape.bounds.y.min), static_cast<float>(m_shape.bounds.y.max)};
}

// Rounds the width alone, so it can differ from the sample range: 0.6 to 10.4 is 9.8 wide and
// gives 10, while that range is {0, 11}.
std::uint64_t Region::GetLength() const {
  return toSampleCount(m_shape.bounds.Width() + 0.5);
}

bool Region::IsFullBandRectangle(float sampleRate) const {
  if (!IsSingleRectangle()) return false;
  const value_range<float> frequencies = GetFrequencyRange();
  return frequencies.min <= 0 && frequencies.max >= sampleRate * 0.5f;
}

// Every outer loop must reach from exactly 0 to half the sample rate: at 48000 a top of 24000
// passes and 25000 doesn't, unlike in `IsFullBandRectangle`. Without polygons the answer is true.
bool Region::IsFullBand(float sampleRate) const {
  const double top = sampleRate * 0.5f;
  for (std::uint32_t i = 0; i < m_shape.polygons.size(); ++i) {
    if (!m_shape.IsRectangle(i)) return false;
    const PlaneBounds bounds(m_shape.loops[m_shape.polygons[i].outerLoop]);
    if (bounds.Height() != top || bounds.y.min != 0) return false;
  }
  return true;
}

void Region::Offset(std::int64_t samples, float hertz) {
  const FloatPoint distance{static_cast<double>(samples), static_cast<double>(hertz)};
  for (EdgeLoop& loop : m_shape.loops) {
    for (FloatPoint& point : loop) point = {point.x + distance.x, point.y + distance.y};
  }
  const auto shift = [](value_range<double>& axis, double by) {
    if (!PlaneBounds::IsEmpty(axis)) axis = {axis.min + by, axis.max + by};
  };
  shift(m_shape.bounds.x, distance.x);
  shift(m_shape.bounds.y, distance.y);
}

bool Region::IsSingleRectangle() const {
  // The count comes first so that polygon 0 exists when asked about.
  return m_shape.polygons.size() == 1 && m_shape.loops.size() == 1 && m_shape.IsRectangle(0);
}

bool Region::IsEqual(const Region& other) const {
  return other.m_fadeTime == m_fadeTime && m_shape == other.m_shape;
}

std::unique_ptr<Region> Region::Clone() const {
  auto copy = std::make_unique<Region>(m_fadeTime);
  copy->m_shape = m_shape;
  return copy;
}

bool Region::Write(Util::DataStream& stream) const {
  // Counts go out as 32-bit numbers, the type `Read` takes them into; a change to the order or
  // width of a field has to be made in both.
  stream << kMagic << static_cast<unsigned char>(0) << m_fadeTime;
  stream << static_cast<std::uint32_t>(m_shape.loops.size());
  for (const EdgeLoop& loop : m_shape.loops) {
    stream << static_cast<std::uint32_t>(loop.size());
    for (const FloatPoint& point : loop) stream << point.x << point.y;
  }
  stream << static_cast<std::uint32_t>(m_shape.polygons.size());
  for (const PolygonBag::Polygon& polygon : m_shape.polygons) {
    stream << static_cast<std::uint32_t>(polygon.outerLoop)
           << static_cast<std::uint32_t>(polygon.innerLoops.size());
    for (const std::int32_t hole : polygon.innerLoops) stream << static_cast<std::uint32_t>(hole);
  }
  return true;
}

void Region::Dump() const {
  std::printf("PolyRegion: ");
  for (std::size_t i = 0; i < m_shape.polygons.size(); ++i) {
    const PolygonBag::Polygon& polygon = m_shape.polygons[i];
    std::printf("\tPoly %d edgeloops: %d", static_cast<int>(i), polygon.outerLoop);
    for (const std::int32_t hole : polygon.innerLoops) std::printf(",%d", hole);
    std::printf("\n");
  }
  for (std::size_t i = 0; i < m_shape.loops.size(); ++i) {
    std::printf("\t edge loop %d vertices: ", static_cast<int>(i));
    const char* separator = "";
    for (const FloatPoint& point : m_shape.loops[i]) {
      std::printf("%s%a,%a", separator, point.x, point.y);
      separator = " ";
    }
    std::printf("\n");
  }
}

float Region::GetFilterbankResolution(float sampleRate) const {
  // How much the shortest polygon refines the resolution, and the narrowest one coarsens it.
  float refine = 1;
  float coarsen = 1;
  // At 48000 the wanted width is 38400: a polygon 9600 wide and 64 high gives a `refine` of 4 and
  // a `coarsen` of 32 / 3.2 = 10, hence 10 * 0.05 / 4 = 0.125. Both factors start at 1, so widths
  // from 38400 and heights from 640 up change nothing.
  for (const PolygonBag::Polygon& polygon : m_shape.polygons) {
    const PlaneBounds bounds(m_shape.loops[polygon.outerLoop]);
    const double wantedWidth = sampleRate * 0.8f;
    refine = std::max(refine, static_cast<float>(wantedWidth / bounds.Width()));
    coarsen = std::max(coarsen, static_cast<float>(32.0 / (bounds.Height() * 0.05f)));
  }
  const float resolution = coarsen * 0.05f / refine;
  // A polygon without any extent leaves no number; it counts as short.
  return resolution >= 0.001f ? std::min(resolution, 2.0f) : 0.001f;
}

}  // namespace DSP
