#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/value_range.h"

class ColumnScanner;
class String;
struct SpanLine;

/// A point of the plane. In regions of audio, x is a time in samples and y a frequency in Hz; the geometry
/// itself knows no units. y grows upwards.
struct FloatPoint {
  double x = 0;
  double y = 0;

  /// Exact, so a NaN differs from everything.
  friend bool operator==(const FloatPoint&, const FloatPoint&) = default;
};

/// A closed outline: the last point repeats the first. Edge k joins the points k and k + 1.
using EdgeLoop = std::vector<FloatPoint>;

/// Whether no coordinate is infinite or NaN.
bool areFinite(const std::vector<EdgeLoop>& loops);

/// How far something reaches along both axes. An axis is empty unless `max >= min`; {1, 0} marks that.
struct PlaneBounds {
  value_range<double> x{1, 0};
  value_range<double> y{1, 0};

  PlaneBounds() = default;
  explicit PlaneBounds(const EdgeLoop& loop);

  /// Widens each axis by one coordinate. NaN changes nothing.
  void Include(const FloatPoint& point);
  /// Widens each axis by the other's, leaving out its empty ones.
  void Include(const PlaneBounds& other);

  static bool IsEmpty(const value_range<double>& axis) { return !(axis.max >= axis.min); }
  static double Length(const value_range<double>& axis) { return IsEmpty(axis) ? 0 : axis.max - axis.min; }
  double Width() const { return Length(x); }
  double Height() const { return Length(y); }
};

/// A set of polygons with holes, and what can be asked of and done with them.
///
/// An area is what lies within an odd number of outlines. The lists can be read and filled directly; whoever
/// does so keeps the indexes within the loops. One thread at a time.
class PolygonBag {
 public:
  struct Polygon {
    /// Both index the loops of the bag.
    std::int32_t outerLoop = 0;
    std::vector<std::int32_t> innerLoops;

    friend bool operator==(const Polygon&, const Polygon&) = default;
  };

  enum SetOp : std::uint32_t {
    Intersection = 0,
    Union = 1,
    /// The bag without the second operand.
    Subtraction = 2,
    ExclusiveOr = 3,
  };

  PolygonBag() = default;
  /// Computes the bounds from the outer loops.
  PolygonBag(std::vector<Polygon> polygonList, std::vector<EdgeLoop> loopList);

  void Clear();

  /// Adds a polygon bounded by the points of both ranges, the first range first, and returns its index.
  /// `(begin, end, rend, rend)` takes a list as it stands, `(end, end, rbegin, rend)` takes it reversed.
  template <typename Forward, typename Reverse>
  std::int32_t AddPolygon(Forward first, Forward last, Reverse rfirst, Reverse rlast) {
    return addOuterLoop(joined(first, last, rfirst, rlast));
  }
  /// Adds a hole to an existing polygon. The bounds stay, for a hole lies within its polygon.
  template <typename Forward, typename Reverse>
  void AddInnerLoop(std::int32_t polygon, Forward first, Forward last, Reverse rfirst, Reverse rlast) {
    addHole(polygon, joined(first, last, rfirst, rlast));
  }

  /// The first polygon that contains the point outside of its holes.
  checked_value<std::uint32_t> FindPolygonAt(double x, double y) const;
  /// Whether a polygon is an axis-parallel rectangle without holes, to within 1e-5. False for a bad index.
  bool IsRectangle(std::uint32_t polygon) const;
  /// Replaces `extents` by the stretches of the x axis that polygons cover, ascending and apart.
  void GetXExtents(std::vector<value_range<double>>& extents) const;

  /// Appends to every row the x intervals inside the area. Rows come with descending y.
  void ScanRows(std::vector<SpanLine>& rows) const;
  /// For many calls of `ScanColumns` on the same bag, which must stay unchanged meanwhile.
  std::unique_ptr<ColumnScanner> MakeColumnScanner() const;
  /// Appends to every column the y intervals inside the area; the spans of columns behind the last polygon
  /// are cleared. Columns come with ascending x. A call that goes on to the right of the last one costs only
  /// what lies between them.
  void ScanColumns(std::vector<SpanLine>& columns, ColumnScanner& scanner) const;
  void ScanColumnsOnce(std::vector<SpanLine>& columns) const;

  /// Combines the bag with the area within `drawnVertices`, outlines that may cross themselves and each other
  /// and needn't be closed. Without a drawn outline, or with fewer than three points in the last one, `Union`
  /// and `Subtraction` copy the bag and the others give nothing.
  ///
  /// The result may be the bag itself. Its outer loops run counter-clockwise and its holes clockwise, each
  /// from its top; every loop holds its bottom point twice in a row, which has to go before the next
  /// operation on the result. What is thinner than a ten-billionth of the whole is left out.
  ///
  /// False when a coordinate isn't finite, when a loop of the bag repeats a point or isn't closed, or, hardly
  /// ever, when rounding leads to a contradiction; the result is then as before.
  bool SimplifyAndApplyOperation(const std::vector<EdgeLoop>& drawnVertices, SetOp currentOp,
                                 PolygonBag& result) const;

  /// C++ source that rebuilds the bag and the drawn outlines and applies a `SetOp` to them, to replay an
  /// operation elsewhere.
  String WriteReproduction(const std::vector<EdgeLoop>& drawnVertices, std::uint32_t operation) const;

  /// Compares lists and points, not the bounds.
  bool operator==(const PolygonBag& other) const {
    return polygons == other.polygons && loops == other.loops;
  }

  std::vector<Polygon> polygons;
  std::vector<EdgeLoop> loops;
  /// Of all outer loops.
  PlaneBounds bounds;

 private:
  template <typename Forward, typename Reverse>
  static EdgeLoop joined(Forward first, Forward last, Reverse rfirst, Reverse rlast) {
    EdgeLoop loop(first, last);
    loop.insert(loop.end(), rfirst, rlast);
    return loop;
  }
  std::int32_t addOuterLoop(EdgeLoop loop);
  void addHole(std::int32_t polygon, EdgeLoop loop);
};

/// An outline that grows while it is drawn, and its bounds.
struct DrawnPath {
  explicit DrawnPath(const EdgeLoop& points);

  void AppendPoint(const FloatPoint& point);
  /// Doesn't repeat the point when the outline already ends with it.
  void AppendPointDistinct(const FloatPoint& point);

  /// The first one grows.
  std::vector<EdgeLoop> outlines;
  double top = 0;
  double bottom = 0;
  double right = 0;
  double left = 0;
};

// Points and segments. The results depend on how the products are rounded, so these functions must not be
// compiled with relaxed or fused arithmetic.

/// Positive when `c` lies to the left of the line from `a` to `b`.
double CrossProduct(const FloatPoint& a, const FloatPoint& b, const FloatPoint& c);
/// The sign of the cross product, with 0 for anything within 1e-8.
int OrientationSign(const FloatPoint& a, const FloatPoint& b, const FloatPoint& c);
bool ArePointsCollinear(const FloatPoint& a, const FloatPoint& b, const FloatPoint& c);
/// Whether `c`, a point on the line through `a` and `b`, lies between them or on one of them.
bool IsBetween(const FloatPoint& a, const FloatPoint& b, const FloatPoint& c);

/// How the segments a and b meet, and where:
/// '0' not at all, '1' they cross inside both, 'v' at an end of at least one, 'e' they overlap (the point is
/// the upper end of the common part), '?' can't be told. '0' and '?' write no point.
char IntersectSegments(FloatPoint* meet, const FloatPoint& a0, const FloatPoint& a1, const FloatPoint& b0,
                       const FloatPoint& b1);
/// The same for segments known to be parallel: '0' or 'e'.
char IntersectParallelSegments(FloatPoint* meet, const FloatPoint& a0, const FloatPoint& a1,
                               const FloatPoint& b0, const FloatPoint& b1);

/// Adds to `counter` how often the ray from (x, y) straight up crosses the loop.
void CountLoopCrossings(const EdgeLoop& loop, std::int32_t& counter, double x, double y);

/// Names the edge from point `vertex` of a loop to the next one. Loops from 0 on are the bag's; -1 is the
/// first drawn loop, -2 the second.
struct EdgeRef {
  std::int32_t loop = 0;
  std::uint32_t vertex = 0;

  friend auto operator<=>(const EdgeRef&, const EdgeRef&) = default;
};

/// The loops that an `EdgeRef` can name.
struct OperandLoops {
  const std::vector<EdgeLoop>& drawnLoops;
  const PolygonBag& bag;

  const EdgeLoop& LoopOf(const EdgeRef& edge) const {
    return edge.loop < 0 ? drawnLoops[static_cast<std::size_t>(~edge.loop)]
                         : bag.loops[static_cast<std::size_t>(edge.loop)];
  }
  /// The ends in stored order.
  const FloatPoint& FirstPoint(const EdgeRef& edge) const { return LoopOf(edge)[edge.vertex]; }
  const FloatPoint& SecondPoint(const EdgeRef& edge) const { return LoopOf(edge)[edge.vertex + 1]; }
};

/// Whether the sweep meets `a` before `b`: a point further up, or as high and further left.
inline bool IsSweptBefore(const FloatPoint& a, const FloatPoint& b) {
  return a.y > b.y || (a.y == b.y && a.x < b.x);
}
