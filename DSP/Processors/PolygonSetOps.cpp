#include <algorithm>
#include <cmath>
#include <iterator>

#include "DSP/Processors/PolygonSweep.h"

namespace {

/// Distances on the plane of the sweep that nobody can tell from nothing.
constexpr double kNegligible = 1e-8;

/// Maps an axis to that of the sweep, where the operands are 64 to 128 long. Shifts only by what can be
/// subtracted without rounding and scales by powers of two, so every point comes back as it was.
class SweepAxis {
 public:
  explicit SweepAxis(const value_range<double>& extent) {
    if (extent.min > 0 && extent.max <= 2 * extent.min) m_origin = extent.min;
    if (extent.max < 0 && extent.min >= 2 * extent.max) m_origin = extent.max;
    int lengthExponent = 0;
    std::frexp(PlaneBounds::Length(extent), &lengthExponent);
    m_exponent = 7 - lengthExponent;
  }

  double toSweep(double value) const { return std::ldexp(value - m_origin, m_exponent); }
  double fromSweep(double value) const { return std::ldexp(value, -m_exponent) + m_origin; }

 private:
  double m_origin = 0;
  int m_exponent = 0;
};

struct SweepPlane {
  SweepAxis x;
  SweepAxis y;

  std::vector<EdgeLoop> toSweep(std::vector<EdgeLoop> loops) const {
    for (EdgeLoop& loop : loops) {
      for (FloatPoint& point : loop) point = {x.toSweep(point.x), y.toSweep(point.y)};
    }
    return loops;
  }
};

PlaneBounds boundsOf(const std::vector<EdgeLoop>& drawn, const std::vector<EdgeLoop>& bag) {
  PlaneBounds bounds;
  for (const EdgeLoop& loop : drawn) bounds.Include(PlaneBounds(loop));
  for (const EdgeLoop& loop : bag) bounds.Include(PlaneBounds(loop));
  return bounds;
}

/// Whether the loops are closed and repeat no point in a row.
bool areProper(const std::vector<EdgeLoop>& loops) {
  return std::all_of(loops.begin(), loops.end(), [](const EdgeLoop& loop) {
    return loop.empty() ||
           (loop.front() == loop.back() && std::adjacent_find(loop.begin(), loop.end()) == loop.end());
  });
}

/// Gives points that differ negligibly in height the same one. The sweep knows level edges, but one that is
/// level but for the rounding of its ends may leave no room for its crossings in between.
void levelHeights(std::vector<EdgeLoop>& drawn, std::vector<EdgeLoop>& bag) {
  std::vector<double*> heights;
  for (std::vector<EdgeLoop>* loops : {&drawn, &bag}) {
    for (EdgeLoop& loop : *loops) {
      for (FloatPoint& point : loop) heights.push_back(&point.y);
    }
  }
  std::sort(heights.begin(), heights.end(), [](const double* a, const double* b) { return *a < *b; });
  for (std::size_t i = 1; i < heights.size(); ++i) {
    if (*heights[i] - *heights[i - 1] < kNegligible) *heights[i] = *heights[i - 1];
  }
}

/// Whether an outline encloses nothing but a line, as those between edges that lie on each other do.
bool isFlat(const std::list<FloatPoint>& outline) {
  double area = 0;
  double length = 0;
  for (auto next = outline.begin(), point = next++; next != outline.end(); point = next++) {
    area += CrossProduct(outline.front(), *point, *next) / 2;
    length += std::hypot(next->x - point->x, next->y - point->y);
  }
  return std::abs(area) <= kNegligible * length;
}

/// Takes an outline from the sweep and hands it to `add` as the left side down and the right side up again.
template <typename Add>
void addOutline(std::list<FloatPoint>& outline, const SweepPlane& plane, Add add) {
  for (FloatPoint& point : outline) point = {plane.x.fromSweep(point.x), plane.y.fromSweep(point.y)};
  // Rounding may have brought neighbours together.
  outline.unique();
  const auto top = std::min_element(outline.begin(), outline.end(), IsSweptBefore);
  add(top, outline.end(), outline.begin(), std::next(top));
}

}  // namespace

bool PolygonBag::SimplifyAndApplyOperation(const std::vector<EdgeLoop>& drawnVertices, SetOp currentOp,
                                           PolygonBag& result) const {
  if (drawnVertices.empty() || drawnVertices.back().size() < 3) {
    if (currentOp == Union || currentOp == Subtraction) {
      result = *this;
    } else {
      result.Clear();
    }
    return true;
  }
  const PlaneBounds bounds = boundsOf(drawnVertices, loops);
  if (!std::isfinite(bounds.Width() + bounds.Height()) || !areFinite(drawnVertices) || !areFinite(loops) ||
      !areProper(loops)) {
    return false;
  }

  const SweepPlane plane{SweepAxis(bounds.x), SweepAxis(bounds.y)};
  std::vector<EdgeLoop> drawn = plane.toSweep(drawnVertices);
  for (EdgeLoop& loop : drawn) {
    if (!loop.empty()) loop.push_back(FloatPoint(loop.front()));
  }
  PolygonBag bag;
  bag.loops = plane.toSweep(loops);
  levelHeights(drawn, bag.loops);

  std::list<OutlineChain> chains;
  if (!SweepOperands({drawn, bag}, currentOp, chains)) return false;

  PolygonBag combined;
  for (OutlineChain& chain : chains) {
    if (chain.points.empty() || isFlat(chain.points)) continue;
    std::int32_t polygon = 0;
    addOutline(chain.points, plane, [&](auto... ends) { polygon = combined.AddPolygon(ends...); });
    for (std::list<FloatPoint>& hole : chain.holes) {
      if (!isFlat(hole))
        addOutline(hole, plane, [&](auto... ends) { combined.AddInnerLoop(polygon, ends...); });
    }
  }
  result = std::move(combined);
  return true;
}
