#pragma once

#include <list>
#include <map>

#include "DSP/Processors/PolygonBag.h"

// The sweep of the set operations: a horizontal line that comes down through the edges of both operands and,
// at one height, goes from left to right. It expects coordinates of up to a few hundred.

using PinnedPoints = std::map<EdgeRef, FloatPoint>;

struct SweepContext {
  /// Where the sweep stands.
  FloatPoint sweepPoint;
  /// Where the sweep last stopped on each edge that it is crossing. Rounding may have put that point a little
  /// beside the edge, which runs straight from there to its low end.
  const PinnedPoints& pinnedPoints;
  OperandLoops loops;
};

/// Whether `a` crosses the sweep line to the left of `b`. Two crossing edges change their order exactly where
/// they cross.
bool SweepOrder(const SweepContext& context, const EdgeRef& a, const EdgeRef& b);

/// Whether what the sweep has left of two edges meets, and where. The point is the same, to the bit,
/// whichever edge comes first.
bool IntersectEdges(const SweepContext& context, EdgeRef a, EdgeRef b, FloatPoint* meet);

/// On which side of an edge the result of an operation lies: 'L' when the edge is a left boundary of it, 'R'
/// when it is a right boundary, 'I' when it is none. The flags, 'Y' or 'N', tell whether the face to the
/// right of the edge lies inside the operands.
char ClassifyEdge(std::int32_t loop, char insideDrawn, char insideBag, PolygonBag::SetOp operation);

/// An outline of the result, which the sweep draws from the top down, both sides at once.
struct OutlineChain {
  /// From the end of the right side up over the top and down to the end of the left side. A finished outline
  /// begins and ends with its lowest point.
  std::list<FloatPoint> points;
  /// The finished outlines of holes.
  std::list<std::list<FloatPoint>> holes;
  /// The chain that has taken over the points and holes of this one.
  OutlineChain* joined = nullptr;
};

/// Appends the outlines of the combined areas; chains without points are none. False when rounding has led to
/// a contradiction, as do loops that aren't closed.
bool SweepOperands(const OperandLoops& operands, PolygonBag::SetOp operation,
                   std::list<OutlineChain>& chains);
