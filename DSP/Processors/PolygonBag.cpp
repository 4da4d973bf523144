#include "DSP/Processors/PolygonBag.h"

#include <algorithm>
#include <cmath>

namespace {

/// Cross products up to this size count as 0.
constexpr double kCollinear = 1e-8;

void include(value_range<double>& axis, double value) {
  if (std::isnan(value)) return;
  if (PlaneBounds::IsEmpty(axis)) {
    axis = {value, value};
  } else {
    axis = {std::min(axis.min, value), std::max(axis.max, value)};
  }
}

void include(value_range<double>& axis, const value_range<double>& other) {
  if (PlaneBounds::IsEmpty(axis)) {
    axis = other;
  } else if (!PlaneBounds::IsEmpty(other)) {
    axis = {std::min(axis.min, other.min), std::max(axis.max, other.max)};
  }
}

}  // namespace

bool areFinite(const std::vector<EdgeLoop>& loops) {
  return std::all_of(loops.begin(), loops.end(), [](const EdgeLoop& loop) {
    return std::all_of(loop.begin(), loop.end(), [](const FloatPoint& point) {
      return std::isfinite(point.x) && std::isfinite(point.y);
    });
  });
}

PlaneBounds::PlaneBounds(const EdgeLoop& loop) {
  for (const FloatPoint& point : loop) Include(point);
}

void PlaneBounds::Include(const FloatPoint& point) {
  include(x, point.x);
  include(y, point.y);
}

void PlaneBounds::Include(const PlaneBounds& other) {
  include(x, other.x);
  include(y, other.y);
}

PolygonBag::PolygonBag(std::vector<Polygon> polygonList, std::vector<EdgeLoop> loopList)
    : polygons(std::move(polygonList)), loops(std::move(loopList)) {
  for (const Polygon& polygon : polygons) bounds.Include(PlaneBounds(loops[polygon.outerLoop]));
}

void PolygonBag::Clear() {
  polygons.clear();
  loops.clear();
  bounds = {};
}

std::int32_t PolygonBag::addOuterLoop(EdgeLoop loop) {
  const auto index = static_cast<std::int32_t>(polygons.size());
  const PlaneBounds extent(loop);
  if (polygons.empty()) {
    bounds = extent;
  } else {
    bounds.Include(extent);
  }
  polygons.push_back({static_cast<std::int32_t>(loops.size()), {}});
  loops.push_back(std::move(loop));
  return index;
}

void PolygonBag::addHole(std::int32_t polygon, EdgeLoop loop) {
  polygons[polygon].innerLoops.push_back(static_cast<std::int32_t>(loops.size()));
  loops.push_back(std::move(loop));
}

checked_value<std::uint32_t> PolygonBag::FindPolygonAt(double x, double y) const {
  for (std::size_t i = 0; i < polygons.size(); ++i) {
    std::int32_t crossings = 0;
    CountLoopCrossings(loops[polygons[i].outerLoop], crossings, x, y);
    if (crossings == 0) continue;
    for (const std::int32_t hole : polygons[i].innerLoops) CountLoopCrossings(loops[hole], crossings, x, y);
    if (crossings % 2 != 0) return static_cast<std::uint32_t>(i);
  }
  return {};
}

DrawnPath::DrawnPath(const EdgeLoop& points) : outlines(1) {
  for (const FloatPoint& point : points) AppendPoint(point);
}

void DrawnPath::AppendPoint(const FloatPoint& point) {
  EdgeLoop& outline = outlines.front();
  if (outline.empty()) {
    top = bottom = point.y;
    right = left = point.x;
  } else {
    if (point.y > top) top = point.y;
    if (point.y < bottom) bottom = point.y;
    if (point.x > right) right = point.x;
    if (point.x < left) left = point.x;
  }
  outline.push_back(point);
}

void DrawnPath::AppendPointDistinct(const FloatPoint& point) {
  EdgeLoop& outline = outlines.front();
  // The point may be one of those that leave.
  const FloatPoint kept = point;
  while (!outline.empty() && outline.back() == kept) outline.pop_back();
  AppendPoint(kept);
}

double CrossProduct(const FloatPoint& a, const FloatPoint& b, const FloatPoint& c) {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

int OrientationSign(const FloatPoint& a, const FloatPoint& b, const FloatPoint& c) {
  const double product = CrossProduct(a, b, c);
  return product > kCollinear ? 1 : product < -kCollinear ? -1 : 0;
}

bool ArePointsCollinear(const FloatPoint& a, const FloatPoint& b, const FloatPoint& c) {
  return OrientationSign(a, b, c) == 0;
}

bool IsBetween(const FloatPoint& a, const FloatPoint& b, const FloatPoint& c) {
  if (a.x == b.x) return (a.y <= c.y && c.y <= b.y) || (b.y <= c.y && c.y <= a.y);
  return (a.x <= c.x && c.x <= b.x) || (b.x <= c.x && c.x <= a.x);
}

char IntersectSegments(FloatPoint* meet, const FloatPoint& a0, const FloatPoint& a1, const FloatPoint& b0,
                       const FloatPoint& b1) {
  // Products of differences alone: those of whole coordinates would lose the digits of short segments.
  const FloatPoint a{a1.x - a0.x, a1.y - a0.y};
  const FloatPoint b{b1.x - b0.x, b1.y - b0.y};
  const double denominator = a.x * b.y - a.y * b.x;
  if (denominator == 0) return IntersectParallelSegments(meet, a0, a1, b0, b1);

  if (a0 == b0 || a0 == b1) {
    *meet = a0;
    return 'v';
  }
  if (a1 == b0 || a1 == b1) {
    *meet = a1;
    return 'v';
  }

  // How far along each segment the lines meet, 0 to 1.
  const double alongA = CrossProduct(b0, b1, a0);
  const double alongB = -CrossProduct(a0, a1, b0);
  const double s = alongA / denominator;
  const double t = alongB / denominator;
  if (!(0 < s && s < 1 && 0 < t && t < 1)) {
    if (s < 0 || s > 1 || t < 0 || t > 1) return '0';
    if (alongA == 0) {
      *meet = a0;
    } else if (alongA == denominator) {
      *meet = a1;
    } else if (alongB == 0) {
      *meet = b0;
    } else if (alongB == denominator) {
      *meet = b1;
    } else {
      return '?';
    }
    return 'v';
  }

  // Both coordinates come from one segment: the point would lie beside two that are almost parallel if each
  // came from another. The more level one loses the least of y, and an upright one knows its x.
  *meet = std::abs(a.y) < std::abs(b.y) ? FloatPoint{a0.x + s * a.x, a0.y + s * a.y}
                                        : FloatPoint{b0.x + t * b.x, b0.y + t * b.y};
  if (a.x == 0) meet->x = a0.x;
  if (b.x == 0) meet->x = b0.x;
  return '1';
}

char IntersectParallelSegments(FloatPoint* meet, const FloatPoint& a0, const FloatPoint& a1,
                               const FloatPoint& b0, const FloatPoint& b1) {
  if (!ArePointsCollinear(a0, a1, b0)) return '0';
  const FloatPoint& upperA = IsSweptBefore(a1, a0) ? a1 : a0;
  const FloatPoint& upperB = IsSweptBefore(b1, b0) ? b1 : b0;
  const bool holdsB0 = IsBetween(a0, a1, b0);
  const bool holdsB1 = IsBetween(a0, a1, b1);
  if (holdsB0 && holdsB1) {
    *meet = upperB;
  } else if (holdsB0 || holdsB1) {
    const FloatPoint& held = holdsB0 ? b0 : b1;
    *meet = held == upperB ? upperB : upperA;
  } else if (IsBetween(b0, b1, a0)) {
    *meet = upperA;
  } else {
    return '0';
  }
  return 'e';
}

void CountLoopCrossings(const EdgeLoop& loop, std::int32_t& counter, double x, double y) {
  const PlaneBounds bounds(loop);
  const bool inside = bounds.x.min <= x && x <= bounds.x.max && bounds.y.min <= y && y <= bounds.y.max;
  if (!inside) return;
  for (std::size_t i = 1; i < loop.size(); ++i) {
    const FloatPoint& p = loop[i - 1];
    const FloatPoint& q = loop[i];
    if (y > p.y && y > q.y) continue;
    // A point with the ray's own x counts as right of it, so a corner on the ray is counted once.
    if ((x > p.x) == (x > q.x)) continue;
    const FloatPoint& left = p.x < q.x ? p : q;
    const FloatPoint& right = p.x < q.x ? q : p;
    const bool isAbove = p.y > y && q.y > y;
    if (isAbove || (y - left.y) * (right.x - left.x) - (right.y - left.y) * (x - left.x) < 0) ++counter;
  }
}
