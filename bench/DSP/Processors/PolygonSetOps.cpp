// The common area of two hand-drawn outlines of so many points each. The time may grow only a little faster
// than their number.
#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>
#include <random>

#include "DSP/Processors/PolygonBag.h"

namespace {

/// A shaky round outline in time and frequency.
EdgeLoop lasso(std::size_t count, double centre) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> radius(0.99, 1);
  EdgeLoop points(count);
  for (std::size_t i = 0; i < count; ++i) {
    const double angle = 2 * std::numbers::pi * i / count;
    const double r = radius(random);
    points[i] = {centre + 1e6 * r * std::cos(angle), 11000 + 9000 * r * std::sin(angle)};
  }
  points.push_back(FloatPoint(points.front()));
  return points;
}

void Intersection(benchmark::State& bench) {
  const EdgeLoop first = lasso(bench.range(0), 5e6);
  const std::vector<EdgeLoop> drawn = {lasso(bench.range(0), 5.5e6)};
  PolygonBag bag, result;
  bag.AddPolygon(first.begin(), first.end(), first.rend(), first.rend());
  for (auto _ : bench) {
    if (!bag.SimplifyAndApplyOperation(drawn, PolygonBag::Intersection, result))
      bench.SkipWithError("failed");
  }
}

BENCHMARK(Intersection)->RangeMultiplier(10)->Range(100, 100000)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
