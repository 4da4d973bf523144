#include "DSP/Processors/PolygonScan.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/Support/AllocationCounter.h"

namespace {

using Spans = std::vector<std::pair<double, double>>;

void add(PolygonBag& bag, const EdgeLoop& loop) {
  bag.AddPolygon(loop.begin(), loop.end(), loop.rend(), loop.rend());
}

PolygonBag squareWithHole() {
  PolygonBag bag;
  // The hole repeats a point, as the results of set operations do.
  const EdgeLoop hole = {{1, 1}, {1, 1}, {3, 1}, {3, 3}, {1, 3}, {1, 1}};
  add(bag, {{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}});
  bag.AddInnerLoop(0, hole.begin(), hole.end(), hole.rend(), hole.rend());
  add(bag, {});
  add(bag, {{2, 2}});
  return bag;
}

std::vector<SpanLine> linesAt(std::initializer_list<double> positions) {
  std::vector<SpanLine> lines;
  for (const double position : positions) lines.push_back({position, {}});
  return lines;
}

TEST(PolygonScan, FindsWhereLinesRunInsideTheArea) {
  const PolygonBag bag = squareWithHole();
  std::vector<SpanLine> columns = linesAt({0, 0.5, 2, 3.5, 5});
  columns[0].spans = {{8, 9}};
  columns[4].spans = {{8, 9}};
  bag.ScanColumnsOnce(columns);
  EXPECT_EQ(columns[0].spans, (Spans{{8, 9}})) << "edges that begin there don't count yet";
  EXPECT_EQ(columns[1].spans, (Spans{{0, 4}}));
  EXPECT_EQ(columns[2].spans, (Spans{{0, 1}, {3, 4}}));
  EXPECT_EQ(columns[3].spans, (Spans{{0, 4}}));
  EXPECT_EQ(columns[4].spans, Spans()) << "cleared behind the last polygon";

  std::vector<SpanLine> rows = linesAt({5, 4, 2, 0, -1});
  rows[4].spans = {{8, 9}};
  bag.ScanRows(rows);
  EXPECT_EQ(rows[0].spans, Spans());
  EXPECT_EQ(rows[1].spans, Spans());
  EXPECT_EQ(rows[2].spans, (Spans{{0, 1}, {3, 4}}));
  EXPECT_EQ(rows[3].spans, (Spans{{0, 4}}));
  EXPECT_EQ(rows[4].spans, (Spans{{8, 9}}));
}

TEST(PolygonScan, GoesOnFromTheLastColumn) {
  // A fan of triangles that all begin at once and end one after another.
  PolygonBag bag;
  constexpr int kTriangles = 200;
  for (int i = 0; i < kTriangles; ++i) {
    const double y = 2 * i, end = 1000 + 10 * i;
    add(bag, {{0, y}, {end, y}, {end, y + 1}, {0, y}});
  }
  const std::unique_ptr<ColumnScanner> scanner = bag.MakeColumnScanner();
  double position = 1;
  for (int batch = 1; batch < 60; ++batch) {
    std::vector<SpanLine> columns(batch);
    for (SpanLine& column : columns) column.position = position += 0.9;
    std::vector<SpanLine> fresh = columns;

    // Starting anew would enter all edges again, each with an allocation. What remains is one list for each
    // column's crossings and the growth of its spans.
    AllocationCounter counter;
    bag.ScanColumns(columns, *scanner);
    const auto allocations = counter.Count();
    if (batch > 1) {
      EXPECT_LT(allocations, 12u * batch);
    }

    bag.ScanColumnsOnce(fresh);
    for (int i = 0; i < batch; ++i) ASSERT_EQ(columns[i].spans, fresh[i].spans) << columns[i].position;
  }
  ASSERT_GT(position, 1100) << "some triangles must have ended";

  std::vector<SpanLine> back = linesAt({0.5});
  bag.ScanColumns(back, *scanner);
  EXPECT_EQ(back[0].spans.size(), kTriangles) << "a column further left starts anew";
}

TEST(PolygonScan, RecognisesRectangles) {
  const auto isRectangle = [](const EdgeLoop& loop) {
    PolygonBag bag;
    add(bag, loop);
    return bag.IsRectangle(0);
  };
  EXPECT_TRUE(isRectangle({{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}}));
  EXPECT_TRUE(isRectangle({{0, 0}, {0, 4}, {4, 4}, {4, 0}, {0, 0}}));
  EXPECT_TRUE(isRectangle({{0, 0}, {4.000005, 0}, {4, 4}, {0, 4.000005}, {0, 0}}));
  EXPECT_FALSE(isRectangle({{0, 0}, {4.0001, 0}, {4, 4}, {0, 4}, {0, 0}}));
  EXPECT_FALSE(isRectangle({{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 1e-9}}));
  EXPECT_FALSE(isRectangle({{0, 0}, {4, 1}, {5, 5}, {1, 4}, {0, 0}}));
  EXPECT_FALSE(isRectangle({{0, 0}, {4, 0}, {4, 4}, {0, 0}}));
  EXPECT_FALSE(isRectangle({{0, 0}, {4, 0}, {NAN, 4}, {0, 4}, {0, 0}}));
  EXPECT_FALSE(squareWithHole().IsRectangle(0));
  EXPECT_FALSE(squareWithHole().IsRectangle(9));
}

TEST(PolygonScan, MergesTheStretchesThatPolygonsCover) {
  PolygonBag bag;
  std::vector<value_range<double>> extents = {{7, 8}};
  bag.GetXExtents(extents);
  EXPECT_TRUE(extents.empty());
  for (const auto& [from, to] : Spans{{5, 6}, {0, 2}, {1, 3}, {1, 1.5}, {6, 7}}) {
    add(bag, {{from, 0}, {to, 0}, {to, 1}, {from, 0}});
  }
  bag.GetXExtents(extents);
  EXPECT_EQ(extents, (std::vector<value_range<double>>{{0, 3}, {5, 7}}));
}

}  // namespace
