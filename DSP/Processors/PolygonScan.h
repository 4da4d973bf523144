#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <utility>
#include <vector>

#include "DSP/Processors/PolygonBag.h"

/// One horizontal (row) or vertical (column) line through a `PolygonBag` and where it runs inside the area.
struct SpanLine {
  /// The y of a row, the x of a column.
  double position = 0;
  /// From and to, along the line. Scans append here.
  std::vector<std::pair<double, double>> spans;
};

/// An end of an edge, where a scan line begins or ceases to cross it.
struct ScanEvent {
  /// In the order in which they are handled at one point.
  enum Kind : std::int32_t { kLeave = 1, kEnter = 2 };

  FloatPoint point;
  EdgeRef edge;
  Kind kind = kEnter;
};

/// Remembers how far the columns of a `PolygonBag` have been scanned. Made by
/// `PolygonBag::MakeColumnScanner`; refers to the loops of that bag by index, so the bag must stay unchanged.
/// One thread at a time.
class ColumnScanner {
 public:
  explicit ColumnScanner(const PolygonBag& bag);

 private:
  friend class PolygonBag;

  /// From left to right.
  std::vector<ScanEvent> m_events;
  /// The last column of the previous scan.
  double m_lastPosition = 0;
  /// False until the first scan ends.
  bool m_valid = false;
  /// The first event not yet applied.
  std::size_t m_resume = 0;
  /// The edges that cross the current column.
  std::set<EdgeRef> m_active;
};

/// Orders ranges by where they start.
bool CompareRangeStart(const value_range<double>& a, const value_range<double>& b);
