#include "DSP/Processors/PolygonSweep.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

/// A point that is closer to an edge lies on it. Far above the rounding of coordinates up to some hundred.
constexpr double kTouchingDistance = 1e-12;

/// What the sweep still has before it of an edge.
struct SweptEdge {
  FloatPoint from;
  FloatPoint low;

  SweptEdge(const SweepContext& context, const EdgeRef& edge) {
    const FloatPoint& first = context.loops.FirstPoint(edge);
    const FloatPoint& second = context.loops.SecondPoint(edge);
    const bool isDownward = IsSweptBefore(first, second);
    low = isDownward ? second : first;
    const auto pinned = context.pinnedPoints.find(edge);
    from = pinned != context.pinnedPoints.end() ? pinned->second : isDownward ? first : second;
  }

  FloatPoint pointAt(double y) const {
    if (y == from.y || low.y == from.y) return from;
    return {from.x + (y - from.y) * (low.x - from.x) / (low.y - from.y), y};
  }

  /// How far a point lies to the right of the edge; negative to the left.
  double distanceTo(const FloatPoint& point) const {
    return CrossProduct(from, low, point) / std::hypot(low.x - from.x, low.y - from.y);
  }
};

}  // namespace

bool SweepOrder(const SweepContext& context, const EdgeRef& refA, const EdgeRef& refB) {
  if (refA == refB) return false;
  const SweptEdge a(context, refA);
  const SweptEdge b(context, refB);

  // The edge that came last is the one whose place is known best.
  const bool isALast = IsSweptBefore(b.from, a.from);
  const FloatPoint place = (isALast ? a : b).pointAt(context.sweepPoint.y);
  const double distance = (isALast ? b : a).distanceTo(place);
  if (std::abs(distance) >= kTouchingDistance) return (distance < 0) == isALast;

  // They meet here. While that point still lies ahead, they are in the order in which they came, then in that
  // in which they go on.
  const FloatPoint wayA{a.low.x - a.from.x, a.low.y - a.from.y};
  const FloatPoint wayB{b.low.x - b.from.x, b.low.y - b.from.y};
  const double turn = CrossProduct({0, 0}, wayA, wayB);
  if (turn != 0) return (turn > 0) != IsSweptBefore(context.sweepPoint, place);
  return a.from == b.from ? refA < refB : !isALast;
}

bool IntersectEdges(const SweepContext& context, EdgeRef a, EdgeRef b, FloatPoint* meet) {
  if (b < a) std::swap(a, b);
  const SweptEdge first(context, a);
  const SweptEdge second(context, b);
  const char code = IntersectSegments(meet, first.from, first.low, second.from, second.low);
  return code != '0' && code != '?';
}

char ClassifyEdge(std::int32_t loop, char insideDrawn, char insideBag, PolygonBag::SetOp operation) {
  const bool isOfBag = loop >= 0;
  const char own = isOfBag ? insideBag : insideDrawn;
  const char other = isOfBag ? insideDrawn : insideBag;
  const auto isKnown = [](char flag) { return flag == 'Y' || flag == 'N'; };
  switch (operation) {
    case PolygonBag::Intersection:
      if (other != 'Y') return 'I';
      return own == 'Y' ? 'L' : 'R';
    case PolygonBag::Union:
      if (!isKnown(own) || other != 'N') return 'I';
      return own == 'Y' ? 'L' : 'R';
    case PolygonBag::Subtraction:
      if (!isKnown(own) || !isKnown(other)) return 'I';
      // The bag bounds what remains from within, the drawn outlines cut it from without.
      if (isOfBag) return other == 'Y' ? 'I' : own == 'Y' ? 'L' : 'R';
      return other == 'N' ? 'I' : own == 'Y' ? 'R' : 'L';
    case PolygonBag::ExclusiveOr:
      return insideDrawn != insideBag ? 'L' : 'R';
  }
  return 'I';
}

namespace {

/// What happens to edges at a point. Where they merely cross, neither happens, yet the sweep has to stop.
struct SweepEvent {
  std::vector<EdgeRef> starting;
  std::size_t endingCount = 0;
};

/// An edge on the sweep line.
struct SweepEdge {
  /// Whether the face to the right of the edge lies inside the operands, 'Y' or 'N'.
  char insideDrawn = 'N';
  char insideBag = 'N';
  /// As by `ClassifyEdge`, but 'I' as well for two edges that lie on each other, with nothing in between.
  char side = 'I';
  /// What the edge draws while it bounds the result.
  OutlineChain* chain = nullptr;

  /// The chain that has its points by now.
  OutlineChain& currentChain() {
    while (chain->joined) chain = chain->joined;
    return *chain;
  }
};

class Sweep {
 public:
  Sweep(const OperandLoops& operands, PolygonBag::SetOp operation, std::list<OutlineChain>& chains)
      : m_operation(operation),
        m_context{{}, m_pinnedPoints, operands},
        m_line(LineOrder{&m_context}),
        m_chains(chains) {
    for (std::size_t i = 0; i < operands.drawnLoops.size(); ++i) addEvents(~static_cast<std::int32_t>(i));
    for (std::size_t i = 0; i < operands.bag.loops.size(); ++i) addEvents(static_cast<std::int32_t>(i));
  }

  bool run() {
    while (!m_events.empty()) {
      const auto next = m_events.extract(m_events.begin());
      m_context.sweepPoint = next.key();
      if (!passPoint(next.mapped())) return false;
    }
    return true;
  }

 private:
  struct PointOrder {
    bool operator()(const FloatPoint& a, const FloatPoint& b) const { return IsSweptBefore(a, b); }
  };

  struct LineOrder {
    using is_transparent = void;
    const SweepContext* context;

    bool operator()(const EdgeRef& a, const EdgeRef& b) const { return SweepOrder(*context, a, b); }
    bool operator()(const EdgeRef& edge, const FloatPoint& point) const {
      return SweptEdge(*context, edge).distanceTo(point) > 0;
    }
  };
  using Line = std::map<EdgeRef, SweepEdge, LineOrder>;
  using Entry = Line::iterator;

  /// Sides of the result that come down to the sweep point and have yet to go on: the right side of what lies
  /// to the left of the point, and the left side of what lies to the right.
  struct OpenSides {
    OutlineChain* right = nullptr;
    OutlineChain* left = nullptr;
  };

  void addEvents(std::int32_t loop);
  bool passPoint(const SweepEvent& event);
  std::pair<Entry, Entry> findTouched();
  bool insert(std::vector<EdgeRef>& edges, Entry& first, Entry right);
  bool endPieces(std::vector<SweepEdge>& arrivals, OpenSides& open);
  std::vector<Entry> findBoundaries(Entry first, Entry right);
  bool lieOnEachOther(const EdgeRef& a, const EdgeRef& b) const;
  bool drawOn(const std::vector<Entry>& boundaries, OpenSides open, Entry right);
  bool closeGap(OpenSides open, Entry right);
  bool join(OutlineChain& left, OutlineChain& right, OutlineChain& kept);
  void stopAtCrossing(Entry entry);

  const PolygonBag::SetOp m_operation;
  std::map<FloatPoint, SweepEvent, PointOrder> m_events;
  PinnedPoints m_pinnedPoints;
  SweepContext m_context;
  /// The edges that cross the sweep line, from left to right.
  Line m_line;
  std::list<OutlineChain>& m_chains;
};

void Sweep::addEvents(std::int32_t loop) {
  const EdgeLoop& points = m_context.loops.LoopOf({loop, 0});
  for (std::size_t i = 1; i < points.size(); ++i) {
    const FloatPoint& first = points[i - 1];
    const FloatPoint& second = points[i];
    if (first == second) continue;
    const bool isDownward = IsSweptBefore(first, second);
    m_events[isDownward ? first : second].starting.push_back({loop, static_cast<std::uint32_t>(i - 1)});
    ++m_events[isDownward ? second : first].endingCount;
  }
}

/// Takes the edges that come down to the sweep point from the line and puts those that leave it in, sorted by
/// how they leave. Between the ones, pieces of the result end; between the others, they begin.
bool Sweep::passPoint(const SweepEvent& event) {
  auto [first, right] = findTouched();
  if (first == right && event.starting.empty()) return event.endingCount == 0;
  std::vector<SweepEdge> arrivals;
  std::vector<EdgeRef> leaving = event.starting;
  std::size_t endedCount = 0;
  for (Entry entry = first; entry != right; ++entry) {
    arrivals.push_back(entry->second);
    if (SweptEdge(m_context, entry->first).low == m_context.sweepPoint) {
      ++endedCount;
      m_pinnedPoints.erase(entry->first);
    } else {
      leaving.push_back(entry->first);
    }
  }
  if (endedCount != event.endingCount) return false;
  m_line.erase(first, right);

  OpenSides open;
  if (!insert(leaving, first, right) || !endPieces(arrivals, open)) return false;
  if (!drawOn(findBoundaries(first, right), open, right)) return false;
  stopAtCrossing(first);
  if (first != right) stopAtCrossing(right);
  return true;
}

/// The edges on which the sweep point lies: from the first up to the second of the returned entries.
std::pair<Sweep::Entry, Sweep::Entry> Sweep::findTouched() {
  const auto isTouched = [this](Entry entry) {
    return std::abs(SweptEdge(m_context, entry->first).distanceTo(m_context.sweepPoint)) < kTouchingDistance;
  };
  Entry first = m_line.lower_bound(m_context.sweepPoint);
  Entry right = first;
  while (right != m_line.end() && isTouched(right)) ++right;
  while (first != m_line.begin() && isTouched(std::prev(first))) --first;
  return {first, right};
}

/// Puts the edges that leave the sweep point into the line: from `first` up to `right`.
bool Sweep::insert(std::vector<EdgeRef>& edges, Entry& first, Entry right) {
  for (const EdgeRef& edge : edges) m_pinnedPoints[edge] = m_context.sweepPoint;
  // Rounding may contradict itself about edges that all but coincide. A stable sort gets over that.
  std::stable_sort(edges.begin(), edges.end(), m_line.key_comp());
  first = right;
  for (auto edge = edges.rbegin(); edge != edges.rend(); ++edge) {
    const Entry inserted = m_line.emplace_hint(first, *edge, SweepEdge());
    if (std::next(inserted) != first) return false;
    first = inserted;
  }
  return true;
}

/// Ends the parts of the result that narrow down to the sweep point.
bool Sweep::endPieces(std::vector<SweepEdge>& arrivals, OpenSides& open) {
  for (SweepEdge& edge : arrivals) {
    if (edge.side == 'I') continue;
    OutlineChain& chain = edge.currentChain();
    if (edge.side == 'L') {
      if (open.left) return false;
      open.left = &chain;
    } else if (open.left) {
      join(*open.left, chain, *open.left);
      open.left = nullptr;
    } else {
      if (open.right) return false;
      open.right = &chain;
    }
  }
  return true;
}

/// Tells the edges that leave the sweep point what lies beside them. Returns those that bound the result.
std::vector<Sweep::Entry> Sweep::findBoundaries(Entry first, Entry right) {
  std::vector<Entry> boundaries;
  SweepEdge face;
  if (first != m_line.begin()) face = std::prev(first)->second;
  face.chain = nullptr;
  for (Entry entry = first; entry != right; ++entry) {
    auto& [ref, edge] = *entry;
    char& inside = ref.loop < 0 ? face.insideDrawn : face.insideBag;
    inside = inside == 'Y' ? 'N' : 'Y';
    face.side = ClassifyEdge(ref.loop, face.insideDrawn, face.insideBag, m_operation);
    edge = face;
    if (face.side == 'I') continue;
    if (!boundaries.empty() && lieOnEachOther(boundaries.back()->first, ref)) {
      edge.side = boundaries.back()->second.side = 'I';
      boundaries.pop_back();
    } else {
      boundaries.push_back(entry);
    }
  }
  return boundaries;
}

/// Whether two edges that leave the sweep point run together until one of them ends.
bool Sweep::lieOnEachOther(const EdgeRef& refA, const EdgeRef& refB) const {
  const SweptEdge a(m_context, refA);
  const SweptEdge b(m_context, refB);
  return (IsSweptBefore(a.low, b.low) ? b.distanceTo(a.low) : a.distanceTo(b.low)) == 0;
}

/// Lets the edges that bound the result below the sweep point draw: the outermost ones go on with the open
/// sides, each two of the others begin a chain.
bool Sweep::drawOn(const std::vector<Entry>& boundaries, OpenSides open, Entry right) {
  if (boundaries.empty()) return closeGap(open, right);
  auto next = boundaries.begin();
  auto end = boundaries.end();
  if (open.right) {
    SweepEdge& edge = (*next++)->second;
    if (edge.side != 'R') return false;
    edge.chain = open.right;
    open.right->points.push_front(m_context.sweepPoint);
  }
  if (open.left) {
    if (next == end) return false;
    SweepEdge& edge = (*--end)->second;
    if (edge.side != 'L') return false;
    edge.chain = open.left;
    open.left->points.push_back(m_context.sweepPoint);
  }
  if ((end - next) % 2 != 0) return false;
  for (; next != end; next += 2) {
    OutlineChain& chain = m_chains.emplace_back();
    chain.points.push_back(m_context.sweepPoint);
    next[0]->second.chain = next[1]->second.chain = &chain;
  }
  return true;
}

/// Ends a gap in the result that narrows down to the sweep point. With one chain all around it, the gap is a
/// hole of what lies to its right.
bool Sweep::closeGap(OpenSides open, Entry right) {
  if (!open.left && !open.right) return true;
  if (!open.left || !open.right) return false;
  if (!join(*open.left, *open.right, *open.right)) return true;
  while (right != m_line.end() && right->second.side == 'I') ++right;
  if (right == m_line.end()) return false;
  OutlineChain& hole = *open.left;
  OutlineChain& piece = right->second.currentChain();
  piece.holes.emplace_back().swap(hole.points);
  piece.holes.splice(piece.holes.end(), hole.holes);
  return true;
}

/// Joins the left side of one chain and the right side of another at the sweep point. True when they belong
/// to the same chain, which is finished then. Otherwise `kept`, one of the two, goes on with what both have.
bool Sweep::join(OutlineChain& left, OutlineChain& right, OutlineChain& kept) {
  left.points.push_back(m_context.sweepPoint);
  if (&left == &right) {
    left.points.push_front(m_context.sweepPoint);
    return true;
  }
  left.points.splice(left.points.end(), right.points);
  if (&kept == &right) right.points.swap(left.points);
  OutlineChain& other = &kept == &right ? left : right;
  kept.holes.splice(kept.holes.end(), other.holes);
  other.joined = &kept;
  return false;
}

/// Makes the sweep stop where an edge crosses the one to its left.
void Sweep::stopAtCrossing(Entry entry) {
  if (entry == m_line.end() || entry == m_line.begin()) return;
  const EdgeRef& refA = std::prev(entry)->first;
  const EdgeRef& refB = entry->first;
  const SweptEdge a(m_context, refA);
  const SweptEdge b(m_context, refB);
  const bool endsAFirst = IsSweptBefore(a.low, b.low);
  const FloatPoint& end = endsAFirst ? a.low : b.low;
  const bool isCrossing = endsAFirst ? b.distanceTo(end) > 0 : a.distanceTo(end) < 0;
  if (!isCrossing) return;

  FloatPoint meet = end;
  IntersectEdges(m_context, refA, refB, &meet);
  // From one crossing to the next, an edge that is almost level may get down by less than coordinates can
  // tell. Still the crossing has to come after this point and before the end.
  if (IsSweptBefore(end, meet)) meet.y = std::nextafter(end.y, HUGE_VAL);
  if (!IsSweptBefore(m_context.sweepPoint, meet)) meet.y = std::nextafter(m_context.sweepPoint.y, -HUGE_VAL);
  m_events.try_emplace(meet);
}

}  // namespace

bool SweepOperands(const OperandLoops& operands, PolygonBag::SetOp operation,
                   std::list<OutlineChain>& chains) {
  return Sweep(operands, operation, chains).run();
}
