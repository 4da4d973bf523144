/*
 * Checks the k-means code against a brute-force iteration and pins how it treats degenerate input,
 * repeated seeds, progress reports and log streams. Points and centres travel as flat arrays in
 * which coordinate j of point i sits at i * d + j. The tree and the plain reference start from
 * equal centres, and their costs, assignments and moved centres are then compared. The random seed
 * and the registered log streams outlast a single call, so the tests that depend on them set or
 * clear them themselves.
 */
#include "qBBase/Math/KMeansPP/KMeans.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>
#include <set>
#include <sstream>
#include <vector>

#include "qBBase/Math/KMeansPP/KmTree.h"
#include "qBBase/Math/KMeansPP/LogStreams.h"
#include "qBBase/Math/KMeansPP/Random.h"

namespace {

using Values = std::vector<double>;

// The fixed seed makes repeated calls return the same values, so a failure can be reproduced.
Values randomPoints(int count, int dimension) {
  std::mt19937 random(3);
  std::normal_distribution<double> level;
  Values points(count * dimension);
  for (double& value : points) value = level(random);
  return points;
}

// One coordinate's share of a distance. The shares are summed and no root is taken, so exponent 2
// gives the squared Euclidean distance.
double power(double difference, int exponent) {
  return std::pow(std::abs(difference), exponent);
}

/// One iteration the plain way: every point asks every centre.
double plainStep(const Values& points, int d, Values& centres, std::vector<int>& assignment, int exponent) {
  // Both counts follow from the array sizes, which must therefore be multiples of d.
  const int n = int(points.size()) / d, k = int(centres.size()) / d;
  Values sums(centres.size());
  std::vector<int> counts(k);
  double cost = 0;
  for (int i = 0; i < n; ++i) {
    double best = std::numeric_limits<double>::infinity();
    for (int c = 0; c < k; ++c) {
      double distance = 0;
      for (int j = 0; j < d; ++j) distance += power(points[i * d + j] - centres[c * d + j], exponent);
      // The strict comparison gives a tie to the centre with the lower index.
      if (distance < best) {
        best = distance;
        assignment[i] = c;
      }
    }
    // The cost is measured against the centres as passed in, because they move only after the loop
    // over the points.
    cost += best;
    ++counts[assignment[i]];
    for (int j = 0; j < d; ++j) sums[assignment[i] * d + j] += points[i * d + j];
  }
  for (int c = 0; c < k; ++c) {
    // Each centre must have won at least one point. With a count of 0 this would be 0 / 0, and the
    // NaN would spoil later iterations.
    for (int j = 0; j < d; ++j) centres[c * d + j] = sums[c * d + j] / counts[c];
  }
  return cost;
}

TEST(KMeans, StepsEqualPlainAssignment) {
  constexpr int kPoints = 2000, kDimension = 3, kCentres = 12;
  const Values points = randomPoints(kPoints, kDimension);
  const KmTree tree(kPoints, kDimension, points.data(), 2);
  // The first 12 points, 36 numbers, serve as starting centres for both sides. Each side gets its
  // own copy because a step moves the centres in place.
  Values centres(points.begin(), points.begin() + kCentres * kDimension), plain = centres;
  std::vector<int> assignment(kPoints), plainAssignment(kPoints);
  for (int step = 0; step < 10; ++step) {
    const double cost = tree.step(kCentres, centres.data(), assignment.data());
    EXPECT_NEAR(cost, plainStep(points, kDimension, plain, plainAssignment, 2), 1e-8);
    // A differing assignment leads to differing centres, so going on after a mismatch would only
    // repeat the failure.
    ASSERT_EQ(assignment, plainAssignment);
    // The tolerance leaves room for sums that were added up in another order.
    for (std::size_t i = 0; i < centres.size(); ++i) ASSERT_NEAR(centres[i], plain[i], 1e-12);
  }
}

TEST(KMeans, SeedsArePointsAndTheirCostIsExact) {
  constexpr int kPoints = 500, kDimension = 2, kCentres = 9;
  const Values points = randomPoints(kPoints, kDimension);
  KmTree tree(kPoints, kDimension, points.data(), 2);
  // Seeding the same tree repeatedly shows that one run leaves it fit for the next.
  for (int run = 0; run < 3; ++run) {
    Values seeds(kCentres * kDimension);
    const double cost = tree.seedPlusPlus(kCentres, seeds.data());
    std::set<std::pair<double, double>> distinct, all;
    for (int c = 0; c < kCentres; ++c) distinct.emplace(seeds[2 * c], seeds[2 * c + 1]);
    for (int i = 0; i < kPoints; ++i) all.emplace(points[2 * i], points[2 * i + 1]);
    // Nine different pairs mean that no point was drawn twice.
    EXPECT_EQ(distinct.size(), kCentres);
    for (const auto& seed : distinct) EXPECT_TRUE(all.count(seed));
    std::vector<int> assignment(kPoints);
    // This has to come last, since plainStep overwrites the seeds with cluster means. The cost it
    // returns still belongs to the seeds as drawn.
    EXPECT_NEAR(cost, plainStep(points, kDimension, seeds, assignment, 2), 1e-8);
  }
}

TEST(KMeans, FindsSeparateClustersWithEveryDistance) {
  const Values noise = randomPoints(400, 2);
  Values points;
  for (int i = 0; i < 400; ++i) {
    // The remainder of i by 4 picks a corner of a square with side 10: 0 gives (0, 0), 1 gives
    // (10, 0), 2 gives (0, 10) and 3 gives (10, 10). Noise scaled to a deviation of 0.1 keeps the
    // four groups far apart.
    points.push_back(noise[2 * i] * 0.1 + 10 * (i % 2));
    points.push_back(noise[2 * i + 1] * 0.1 + 10 * (i / 2 % 2));
  }
  for (int exponent : {2, 4, 8}) {
    std::vector<int> assignment(400);
    Values centres(8), reports;
    KMeans::SeedRandom(25);
    const auto report = [](void* context, float percent) {
      static_cast<Values*>(context)->push_back(percent);
    };
    const double cost = KMeans::clusterPlusPlus(400, 4, 2, points.data(), 8, centres.data(),
                                                assignment.data(), exponent, report, &reports);
    double expected = 0;
    for (int i = 0; i < 400; ++i) {
      // Points whose indices have the same remainder by 4 share a corner, so the first four points
      // name the label of each group.
      EXPECT_EQ(assignment[i], assignment[i % 4]);
      for (int j : {0, 1}) expected += power(points[2 * i + j] - centres[2 * assignment[i] + j], exponent);
    }
    EXPECT_EQ((std::set<int>(assignment.begin(), assignment.end()).size()), 4u);
    // The ratio below may be off by 1 for exponents 4 and 8, which a cost of 0 would satisfy, so
    // that is ruled out here.
    EXPECT_GT(cost, 0);
    // Other distances of whole boxes are estimates.
    EXPECT_NEAR(cost / expected, 1, exponent == 2 ? 1e-9 : 1);
    // Eight attempts report at their start, in steps of 100 / 8 = 12.5, so 100 is not among the
    // values.
    EXPECT_EQ(reports, (Values{0, 12.5, 25, 37.5, 50, 62.5, 75, 87.5}));

    // The same seed leads to the same result.
    Values again(8);
    KMeans::SeedRandom(25);
    EXPECT_EQ(cost, KMeans::clusterPlusPlus(400, 4, 2, points.data(), 8, again.data(), nullptr, exponent,
                                            nullptr, nullptr));
    EXPECT_EQ(centres, again);
  }
}

TEST(KMeans, CopesWithFewAndEqualPoints) {
  const Values points = {1, 5, 5};
  Values centres(5);
  // Five clusters are asked of three points. The two centres left over are marked as invalid
  // instead of holding made-up positions.
  EXPECT_EQ(KMeans::clusterRandomSeeds(3, 5, 1, points.data(), 2, centres.data(), nullptr), 0);
  EXPECT_FALSE(KmTree::isValid(&centres[3], 1));
  EXPECT_FALSE(KmTree::isValid(&centres[4], 1));

  // Three adjacent doubles: the mean of two neighbours has no representation of its own and rounds
  // to one of them. The squared gap is about 5e-32, well within the tolerance.
  const double neighbours[] = {1, std::nextafter(1, 2), std::nextafter(std::nextafter(1, 2), 2)};
  EXPECT_NEAR(KMeans::clusterPlusPlus(3, 2, 1, neighbours, 3, nullptr, nullptr, 2, nullptr, nullptr), 0,
              1e-30);

  // No distances to draw from are left, and those there were rounded.
  const Values equal(50, 0.1);
  EXPECT_NEAR(KMeans::clusterPlusPlus(50, 4, 1, equal.data(), 3, nullptr, nullptr, 2, nullptr, nullptr), 0,
              1e-28);

  // With no attempts there is no cost to return, and -1 says so. Zero clusters or zero points
  // throw an int instead.
  EXPECT_EQ(KMeans::clusterRandomSeeds(3, 2, 1, points.data(), 0, nullptr, nullptr), -1);
  EXPECT_THROW(KMeans::clusterRandomSeeds(3, 0, 1, points.data(), 1, nullptr, nullptr), int);
  EXPECT_THROW(KMeans::clusterRandomSeeds(0, 2, 1, points.data(), 1, nullptr, nullptr), int);
}

TEST(KMeans, LogsToRegisteredStreams) {
  std::ostringstream brief, verbose;
  KMeans::AddLogStream(brief, false);
  KMeans::AddLogStream(verbose, true);
  // With one centre the run can be followed by hand: it starts on a point and costs 8 * 8 = 64,
  // then moves to 4 and costs 16 + 16 = 32.
  const Values points = {0, 8};
  KMeans::clusterPlusPlus(2, 1, 1, points.data(), 1, nullptr, nullptr, 2, nullptr, nullptr);
  // The streams are locals of this test, so they must be deregistered before they go out of scope.
  KMeans::ClearLogStreams();
  KMeans::clusterPlusPlus(2, 1, 1, points.data(), 1, nullptr, nullptr, 2, nullptr, nullptr);

  // Position 0 pins the start of the log. The text stops before the elapsed time, which differs
  // from run to run.
  EXPECT_EQ(brief.str().find("Running k-means++...\nDone preprocessing...\nCompleted run: cost=32 ("), 0u);
  EXPECT_NE(brief.str().find(
                " seconds)\nAggregate info over 1 runs:\n  Cost: min=32 average=32 max=32\n  Time: min="),
            std::string::npos);
  EXPECT_EQ(brief.str().find("iteration"), std::string::npos);
  EXPECT_NE(verbose.str().find("Completed iteration #1, cost=64...\nCompleted iteration #2, cost=32...\n"),
            std::string::npos);
}

}  // namespace
