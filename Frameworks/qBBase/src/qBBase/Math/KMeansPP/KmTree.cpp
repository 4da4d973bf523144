#include "qBBase/Math/KMeansPP/KmTree.h"

#include <algorithm>
#include <bit>
#include <limits>
#include <new>
#include <numeric>
#include <stdexcept>

#include "qBBase/Math/KMeansPP/Random.h"

namespace {

template <typename Operation>
auto orFail(Operation operation) {
  try {
    return operation();
  } catch (const std::bad_alloc&) {
    throw KmTree::kFailure;
  } catch (const std::length_error&) {
    throw KmTree::kFailure;
  }
}

}  // namespace

/// What a step gathers on its way through the tree.
struct KmTree::Assignment {
  const double* centres;
  std::int32_t* assignment;
  std::vector<double> sums;
  std::vector<std::int32_t> counts;
  /// The centres that are still possible, as a stack: each box adds those that are left for its halves.
  std::vector<std::int32_t> candidates;
};

struct KmTree::Seeding {
  double* centres;
  /// From each point to its closest seed, in the order of `m_pointIndices`.
  std::vector<double> distances;
};

KmTree::KmTree(std::int32_t n, std::int32_t d, const double* points, std::int32_t exponent)
    : m_pointCount(n), m_dimension(d), m_exponent(exponent), m_points(points) {
  if (n < 1) throw kFailure;
  orFail([&] {
    const std::size_t nodeCount = 2 * std::size_t(n) - 1;
    m_pointIndices.resize(n);
    std::iota(m_pointIndices.begin(), m_pointIndices.end(), 0);
    m_nodes.reserve(nodeCount);
    m_nodeData.resize(nodeCount * 3 * d);
    m_top = buildNode(0, n - 1);
  });
}

double KmTree::step(std::int32_t k, double* centres, std::int32_t* assignment) const {
  return orFail([&] {
    const std::size_t d = m_dimension;
    Assignment state{centres, assignment, std::vector<double>(k * d), std::vector<std::int32_t>(k), {}};
    for (std::int32_t c = 0; c < k; ++c) {
      if (isValid(centres + c * d, m_dimension)) state.candidates.push_back(c);
    }
    if (state.candidates.empty()) throw kFailure;
    const double cost = assignNode(*m_top, state, 0);
    for (std::int32_t c = 0; c < k; ++c) {
      double* centre = centres + c * d;
      if (state.counts[c] == 0) {
        invalidate(centre, m_dimension);
        continue;
      }
      const double scale = 1.0 / state.counts[c];
      for (std::size_t j = 0; j < d; ++j) centre[j] = state.sums[c * d + j] * scale;
    }
    return cost;
  });
}

double KmTree::seedPlusPlus(std::int32_t k, double* centres) {
  return orFail([&] {
    Seeding state{centres, std::vector<double>(m_pointCount)};
    for (Node& node : m_nodes) node.seed = 0;
    double total = chooseFirstSeed(state);
    for (std::int32_t seed = 1; seed < k; ++seed) {
      std::copy_n(pointAt(drawPosition(state, total)), m_dimension,
                  centres + std::size_t(seed) * m_dimension);
      total = updateSeeds(*m_top, state, seed);
    }
    return total;
  });
}

bool KmTree::isValid(const double* centre, std::int32_t d) {
  return !std::all_of(centre, centre + d, [](double x) { return std::bit_cast<std::uint64_t>(x) == ~0ull; });
}

void KmTree::invalidate(double* centre, std::int32_t d) {
  std::fill_n(centre, d, std::bit_cast<double>(~0ull));
}

KmTree::Node* KmTree::buildNode(std::int32_t first, std::int32_t last) {
  double* data = m_nodeData.data() + m_nodes.size() * 3 * m_dimension;
  Node& node = m_nodes.emplace_back(
      Node{last - first + 1, first, data, data + m_dimension, data + 2 * std::size_t(m_dimension)});
  const std::int32_t widest = computeBox(node);
  if (widest < 0) {
    const double* point = pointAt(first);
    for (std::int32_t j = 0; j < m_dimension; ++j) node.sum[j] = point[j] * node.pointCount;
    return &node;
  }

  const std::int32_t lowerCount = partition(node, widest);
  if (lowerCount < 1 || lowerCount > last - first) throw kFailure;
  node.lower = buildNode(first, first + lowerCount - 1);
  node.upper = buildNode(first + lowerCount, last);
  std::vector<double> mean(m_dimension);
  for (std::int32_t j = 0; j < m_dimension; ++j) {
    node.sum[j] = node.lower->sum[j] + node.upper->sum[j];
    mean[j] = node.sum[j] / node.pointCount;
  }
  node.optimalCost = nodeCost(*node.lower, mean.data()) + nodeCost(*node.upper, mean.data());
  return &node;
}

/// Returns the coordinate in which the box is the widest, or -1 when all its points are equal.
std::int32_t KmTree::computeBox(Node& node) const {
  std::int32_t widest = -1;
  double largest = 0;
  for (std::int32_t j = 0; j < m_dimension; ++j) {
    double low = pointAt(node.firstIndex)[j], high = low;
    for (std::int32_t i = 1; i < node.pointCount; ++i) {
      const double value = pointAt(node.firstIndex + i)[j];
      low = std::min(low, value);
      high = std::max(high, value);
    }
    node.boxCentre[j] = (low + high) * 0.5;
    node.boxHalfSize[j] = (high - low) * 0.5;
    // Between neighbouring numbers there is no middle, and one half would stay empty.
    if (node.boxCentre[j] == low) node.boxCentre[j] = high;
    if (node.boxHalfSize[j] > largest) {
      largest = node.boxHalfSize[j];
      widest = j;
    }
  }
  return widest;
}

/// Moves the points below the middle of the box to the front and returns their number.
std::int32_t KmTree::partition(const Node& node, std::int32_t coordinate) {
  const auto first = m_pointIndices.begin() + node.firstIndex;
  const auto isLow = [&](std::int32_t index) {
    return m_points[std::size_t(index) * m_dimension + coordinate] < node.boxCentre[coordinate];
  };
  return std::int32_t(std::partition(first, first + node.pointCount, isLow) - first);
}

const double* KmTree::pointAt(std::int32_t position) const {
  return m_points + std::size_t(m_pointIndices[position]) * m_dimension;
}

double KmTree::power(double difference) const {
  const double square = difference * difference;
  if (m_exponent == 8) return square * square * (square * square);
  return m_exponent == 4 ? square * square : square;
}

double KmTree::distance(const double* a, const double* b) const {
  double sum = 0;
  for (std::int32_t j = 0; j < m_dimension; ++j) sum += power(a[j] - b[j]);
  return sum;
}

/// The distances of all points of the box to `centre`.
double KmTree::nodeCost(const Node& node, const double* centre) const {
  double toMean = 0;
  for (std::int32_t j = 0; j < m_dimension; ++j) toMean += power(node.sum[j] / node.pointCount - centre[j]);
  return node.pointCount * toMean + node.optimalCost;
}

/// Whether no point of the box can be closer to `candidate` than to `closest`: asks the corner that lies the
/// farthest towards the candidate.
bool KmTree::isPruned(const Node& node, const double* closest, const double* candidate) const {
  double apart = 0, along = 0;
  for (std::int32_t j = 0; j < m_dimension; ++j) {
    const double way = candidate[j] - closest[j];
    const double corner = node.boxCentre[j] + (way > 0 ? node.boxHalfSize[j] : -node.boxHalfSize[j]);
    apart += way * way;
    along += way * (corner - closest[j]);
  }
  return apart >= 2 * along;
}

/// The candidates are those on the stack from `firstCandidate` on.
double KmTree::assignNode(const Node& node, Assignment& state, std::size_t firstCandidate) const {
  const std::size_t end = state.candidates.size();
  const auto centreOf = [&](std::int32_t c) { return state.centres + std::size_t(c) * m_dimension; };
  std::int32_t closest = state.candidates[firstCandidate];
  double closestDistance = std::numeric_limits<double>::infinity();
  for (std::size_t i = firstCandidate; i < end; ++i) {
    const double candidateDistance = distance(node.boxCentre, centreOf(state.candidates[i]));
    if (candidateDistance >= closestDistance) continue;
    closestDistance = candidateDistance;
    closest = state.candidates[i];
  }
  if (!node.lower) return assignToCentre(node, state, closest);

  for (std::size_t i = firstCandidate; i < end; ++i) {
    const std::int32_t c = state.candidates[i];
    if (c == closest || !isPruned(node, centreOf(closest), centreOf(c))) state.candidates.push_back(c);
  }
  const bool isShared = state.candidates.size() - end > 1;
  const double cost = isShared ? assignNode(*node.lower, state, end) + assignNode(*node.upper, state, end)
                               : assignToCentre(node, state, closest);
  state.candidates.resize(end);
  return cost;
}

double KmTree::assignToCentre(const Node& node, Assignment& state, std::int32_t centre) const {
  const std::size_t offset = std::size_t(centre) * m_dimension;
  for (std::int32_t j = 0; j < m_dimension; ++j) state.sums[offset + j] += node.sum[j];
  state.counts[centre] += node.pointCount;
  if (state.assignment) {
    for (std::int32_t i = 0; i < node.pointCount; ++i) {
      state.assignment[m_pointIndices[node.firstIndex + i]] = centre;
    }
  }
  return nodeCost(node, state.centres + offset);
}

double KmTree::chooseFirstSeed(Seeding& state) const {
  std::copy_n(pointAt(KMeans::RandomIndex(m_pointCount)), m_dimension, state.centres);
  double total = 0;
  for (std::int32_t i = 0; i < m_pointCount; ++i) {
    total += state.distances[i] = distance(pointAt(i), state.centres);
  }
  return total;
}

/// Draws a point with a probability that grows with its distance.
std::int32_t KmTree::drawPosition(const Seeding& state, double total) const {
  while (true) {
    const double cutoff = KMeans::Random() / double(KMeans::kMaxRandom) * total;
    double sum = 0;
    for (std::int32_t i = 0; i < m_pointCount; ++i) {
      sum += state.distances[i];
      if (!(sum < cutoff)) return i;
    }
    // The total was summed up in another order, and rounding has put it out of reach.
    total = sum;
  }
}

/// Gives the points that are closer to `newSeed` to it, and returns the cost of the box.
double KmTree::updateSeeds(Node& node, Seeding& state, std::int32_t newSeed) {
  if (node.seed != kSplit) {
    const double* current = state.centres + std::size_t(node.seed) * m_dimension;
    const double* added = state.centres + std::size_t(newSeed) * m_dimension;
    if (isPruned(node, current, added)) return nodeCost(node, current);
    if (isPruned(node, added, current)) {
      takeOver(node, newSeed);
      for (std::int32_t i = node.firstIndex; i < node.firstIndex + node.pointCount; ++i) {
        state.distances[i] = distance(pointAt(i), added);
      }
      return nodeCost(node, added);
    }
    if (!node.lower) return nodeCost(node, current);
  }
  const double cost = updateSeeds(*node.lower, state, newSeed) + updateSeeds(*node.upper, state, newSeed);
  node.seed = node.lower->seed == node.upper->seed ? node.lower->seed : kSplit;
  return cost;
}

void KmTree::takeOver(Node& node, std::int32_t newSeed) {
  node.seed = newSeed;
  if (!node.lower) return;
  takeOver(*node.lower, newSeed);
  takeOver(*node.upper, newSeed);
}
