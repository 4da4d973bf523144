#include "qBBase/Math/KMeansPP/KMeans.h"

#include <algorithm>
#include <ctime>
#include <new>
#include <numeric>
#include <sstream>
#include <vector>

#include "qBBase/Math/KMeansPP/KmTree.h"
#include "qBBase/Math/KMeansPP/LogStreams.h"
#include "qBBase/Math/KMeansPP/Random.h"

namespace KMeans {
namespace {

template <typename... Parts>
void log(const std::vector<std::ostream*>& streams, const Parts&... parts) {
  if (streams.empty()) return;
  std::ostringstream line;
  (line << ... << parts);
  for (std::ostream* stream : streams) *stream << line.str();
}

double processorSeconds(std::clock_t since) {
  return double(std::clock() - since) / CLOCKS_PER_SEC;
}

struct Statistics {
  double min = -1, max = -1, total = 0;

  void add(double value) {
    min = min < 0 ? value : std::min(min, value);
    max = std::max(max, value);
    total += value;
  }
};

/// Runs the attempts and keeps the best one.
class Clustering {
 public:
  Clustering(const KmTree& tree, std::int32_t k, std::int32_t d, double* outCentres,
             std::int32_t* outAssignment)
      : m_tree(tree),
        m_k(k),
        m_centres(std::size_t(k) * d),
        m_outCentres(outCentres),
        m_outAssignment(outAssignment) {}

  /// `seed(centres)` fills in the centres to start from.
  template <typename Seed>
  void runAttempt(Seed seed) {
    const std::clock_t start = std::clock();
    seed(m_centres.data());
    const double cost = iterate();
    const double seconds = processorSeconds(start);
    log(logStreams, "Completed run: cost=", cost, " (", seconds, " seconds)\n");
    m_costs.add(cost);
    m_times.add(seconds);
    if (m_best < 0 || cost < m_best) keep(cost);
  }

  double finish(std::int32_t attempts) const {
    log(logStreams, "Aggregate info over ", attempts, " runs:\n");
    log(logStreams, "  Cost: min=", m_costs.min, " average=", m_costs.total / attempts, " max=", m_costs.max,
        "\n");
    log(logStreams, "  Time: min=", m_times.min, " average=", m_times.total / attempts, " max=", m_times.max,
        "\n\n");
    return m_best;
  }

 private:
  /// Goes on as long as an iteration improves the cost by more than a hundred-thousandth.
  double iterate() {
    double previous = 0;
    for (int iteration = 1;; ++iteration) {
      const double cost = m_tree.step(m_k, m_centres.data(), nullptr);
      log(verboseLogStreams, "Completed iteration #", iteration, ", cost=", cost, "...\n");
      if (iteration > 1 && !(cost < previous * 0.99999)) return cost;
      previous = cost;
    }
  }

  void keep(double cost) {
    m_best = cost;
    if (m_outAssignment) m_tree.step(m_k, m_centres.data(), m_outAssignment);
    if (m_outCentres) std::copy(m_centres.begin(), m_centres.end(), m_outCentres);
  }

  const KmTree& m_tree;
  std::int32_t m_k;
  std::vector<double> m_centres;
  double* m_outCentres;
  std::int32_t* m_outAssignment;
  double m_best = -1;
  Statistics m_costs, m_times;
};

/// Fills the centres with different points; those for which no point is left become invalid.
void seedEvenly(std::int32_t n, std::int32_t k, std::int32_t d, const double* points, double* centres) {
  std::vector<std::int32_t> unused(n);
  std::iota(unused.begin(), unused.end(), 0);
  for (std::int32_t c = 0; c < k; ++c) {
    double* centre = centres + std::size_t(c) * d;
    if (unused.empty()) {
      KmTree::invalidate(centre, d);
      continue;
    }
    std::int32_t& drawn = unused[RandomIndex(std::int32_t(unused.size()))];
    std::copy_n(points + std::size_t(drawn) * d, d, centre);
    drawn = unused.back();
    unused.pop_back();
  }
}

}  // namespace

double clusterRandomSeeds(std::int32_t n, std::int32_t k, std::int32_t d, const double* points,
                          std::int32_t attempts, double* outCentres, std::int32_t* outAssignment) try {
  if (k < 1) throw KmTree::kFailure;
  log(logStreams, "Running k-means...\n");
  const KmTree tree(n, d, points, 2);
  log(logStreams, "Done preprocessing...\n");
  Clustering clustering(tree, k, d, outCentres, outAssignment);
  for (std::int32_t i = 0; i < attempts; ++i) {
    clustering.runAttempt([&](double* centres) { seedEvenly(n, k, d, points, centres); });
  }
  return clustering.finish(attempts);
} catch (const std::bad_alloc&) {
  throw KmTree::kFailure;
}

double clusterPlusPlus(std::int32_t n, std::int32_t k, std::int32_t d, const double* points,
                       std::int32_t attempts, double* outCentres, std::int32_t* outAssignment,
                       std::int32_t exponent, Progress progress, void* context) try {
  if (k < 1) throw KmTree::kFailure;
  log(logStreams, "Running k-means++...\n");
  KmTree tree(n, d, points, exponent);
  log(logStreams, "Done preprocessing...\n");
  Clustering clustering(tree, k, d, outCentres, outAssignment);
  for (std::int32_t i = 0; i < attempts; ++i) {
    clustering.runAttempt([&](double* centres) { tree.seedPlusPlus(k, centres); });
    if (progress) progress(context, float(i) * 100 / float(attempts));
  }
  return clustering.finish(attempts);
} catch (const std::bad_alloc&) {
  throw KmTree::kFailure;
}

}  // namespace KMeans
