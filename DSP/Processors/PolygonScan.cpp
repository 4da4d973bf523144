#include "DSP/Processors/PolygonScan.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <tuple>

namespace {

/// Rows are scanned from top to bottom, columns from left to right.
enum class Direction { kRows, kColumns };

/// Where a point lies in the direction of the scan: the position of the line through it.
double positionOf(const FloatPoint& point, Direction direction) {
  return direction == Direction::kRows ? point.y : point.x;
}

/// Where a point lies on its line.
double placeOf(const FloatPoint& point, Direction direction) {
  return direction == Direction::kRows ? point.x : point.y;
}

bool isScannedBefore(const FloatPoint& a, const FloatPoint& b, Direction direction) {
  if (direction == Direction::kRows) return IsSweptBefore(a, b);
  return a.x < b.x || (a.x == b.x && a.y > b.y);
}

bool isFinite(const FloatPoint& point) {
  return std::isfinite(point.x) && std::isfinite(point.y);
}

std::vector<ScanEvent> collectEvents(const PolygonBag& bag, Direction direction) {
  std::vector<ScanEvent> events;
  for (std::size_t loop = 0; loop < bag.loops.size(); ++loop) {
    const EdgeLoop& points = bag.loops[loop];
    for (std::size_t i = 1; i < points.size(); ++i) {
      const FloatPoint& from = points[i - 1];
      const FloatPoint& to = points[i];
      // An edge without length would leave before it enters and then stay for ever.
      if (from == to || !isFinite(from) || !isFinite(to)) continue;
      const EdgeRef edge{static_cast<std::int32_t>(loop), static_cast<std::uint32_t>(i - 1)};
      const bool isForward = isScannedBefore(from, to, direction);
      events.push_back({from, edge, isForward ? ScanEvent::kEnter : ScanEvent::kLeave});
      events.push_back({to, edge, isForward ? ScanEvent::kLeave : ScanEvent::kEnter});
    }
  }
  std::sort(events.begin(), events.end(), [direction](const ScanEvent& a, const ScanEvent& b) {
    if (a.point != b.point) return isScannedBefore(a.point, b.point, direction);
    return std::tie(a.kind, a.edge) < std::tie(b.kind, b.edge);
  });
  return events;
}

/// Where an edge crosses the line at `position`.
double crossingOf(const PolygonBag& bag, const EdgeRef& edge, double position, Direction direction) {
  const EdgeLoop& points = bag.loops[edge.loop];
  const FloatPoint* first = &points[edge.vertex];
  const FloatPoint* second = &points[edge.vertex + 1];
  if (!isScannedBefore(*first, *second, direction)) std::swap(first, second);
  const double start = positionOf(*first, direction);
  const double length = positionOf(*second, direction) - start;
  const double place = placeOf(*first, direction);
  if (length == 0) return place;
  return place + (position - start) * (placeOf(*second, direction) - place) / length;
}

void appendSpans(const PolygonBag& bag, const std::set<EdgeRef>& active, Direction direction,
                 SpanLine& line) {
  std::vector<double> crossings;
  crossings.reserve(active.size());
  for (const EdgeRef& edge : active) crossings.push_back(crossingOf(bag, edge, line.position, direction));
  std::sort(crossings.begin(), crossings.end());
  for (std::size_t i = 1; i < crossings.size(); i += 2)
    line.spans.emplace_back(crossings[i - 1], crossings[i]);
}

/// Scans lines until all are done or no event is left. A line through a corner sees the edges that end there
/// and not those that begin. Advances `resume` to the first event not applied; returns how many lines are
/// done.
std::size_t scanLines(const PolygonBag& bag, std::span<const ScanEvent> events, Direction direction,
                      std::vector<SpanLine>& lines, std::size_t& resume, std::set<EdgeRef>& active) {
  std::size_t done = 0;
  while (resume < events.size()) {
    const double next = positionOf(events[resume].point, direction);
    const auto isReached = [&](double position) {
      return direction == Direction::kRows ? position >= next : position <= next;
    };
    for (; done < lines.size() && isReached(lines[done].position); ++done) {
      appendSpans(bag, active, direction, lines[done]);
    }
    if (done == lines.size()) break;
    for (; resume < events.size() && positionOf(events[resume].point, direction) == next; ++resume) {
      const ScanEvent& event = events[resume];
      if (event.kind == ScanEvent::kEnter) {
        active.insert(event.edge);
      } else {
        active.erase(event.edge);
      }
    }
  }
  return done;
}

}  // namespace

ColumnScanner::ColumnScanner(const PolygonBag& bag) : m_events(collectEvents(bag, Direction::kColumns)) {}

void PolygonBag::ScanRows(std::vector<SpanLine>& rows) const {
  if (rows.empty()) return;
  std::size_t resume = 0;
  std::set<EdgeRef> active;
  scanLines(*this, collectEvents(*this, Direction::kRows), Direction::kRows, rows, resume, active);
}

std::unique_ptr<ColumnScanner> PolygonBag::MakeColumnScanner() const {
  return std::make_unique<ColumnScanner>(*this);
}

void PolygonBag::ScanColumns(std::vector<SpanLine>& columns, ColumnScanner& scanner) const {
  if (columns.empty()) return;
  if (!scanner.m_valid || columns.front().position <= scanner.m_lastPosition) {
    scanner.m_active.clear();
    scanner.m_resume = 0;
  }
  const std::size_t done =
      scanLines(*this, scanner.m_events, Direction::kColumns, columns, scanner.m_resume, scanner.m_active);
  for (std::size_t i = done; i < columns.size(); ++i) columns[i].spans.clear();
  scanner.m_lastPosition = columns.back().position;
  scanner.m_valid = true;
}

void PolygonBag::ScanColumnsOnce(std::vector<SpanLine>& columns) const {
  ScanColumns(columns, *MakeColumnScanner());
}

bool PolygonBag::IsRectangle(std::uint32_t polygon) const {
  if (polygon >= polygons.size() || !polygons[polygon].innerLoops.empty()) return false;
  const EdgeLoop& p = loops[polygons[polygon].outerLoop];
  if (p.size() != 5 || p[4] != p[0]) return false;
  const auto matches = [](double a, double b) { return a + 1e-5 >= b && b + 1e-5 >= a; };
  if (matches(p[1].x, p[2].x) && matches(p[1].y, p[0].y)) {
    return matches(p[3].x, p[0].x) && matches(p[3].y, p[2].y);
  }
  return matches(p[1].x, p[0].x) && matches(p[1].y, p[2].y) && matches(p[3].x, p[2].x) &&
         matches(p[3].y, p[0].y);
}

bool CompareRangeStart(const value_range<double>& a, const value_range<double>& b) {
  return a.min < b.min;
}

void PolygonBag::GetXExtents(std::vector<value_range<double>>& extents) const {
  std::vector<value_range<double>> ranges;
  for (const Polygon& polygon : polygons) ranges.push_back(PlaneBounds(loops[polygon.outerLoop]).x);
  std::stable_sort(ranges.begin(), ranges.end(), CompareRangeStart);

  extents.clear();
  for (const value_range<double>& range : ranges) {
    if (extents.empty() || range.min > extents.back().max) {
      extents.push_back(range);
    } else if (PlaneBounds::IsEmpty(extents.back())) {
      extents.back() = range;
    } else if (!PlaneBounds::IsEmpty(range)) {
      extents.back().max = std::max(extents.back().max, range.max);
    }
  }
}
