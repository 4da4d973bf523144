#pragma once

#include <cstdint>

/// Finds `k` centres for `n` points so that the points lie close to them. See `KmTree` for the layout of
/// points and centres, the distance, invalid centres and failures; `k` < 1 is a failure too.
///
/// Every attempt starts from other random centres (`Random.h`) and the cheapest one counts. The result is its
/// cost, or -1 without any attempt. `outCentres` (`k` * `d`) and `outAssignment` (`n`) may be null.
namespace KMeans {

/// Called after each attempt. `percent` counts those before it: the first call says 0.
using Progress = void (*)(void* context, float percent);

/// Starts from points that are chosen evenly. Centres beyond `n` are invalid.
double clusterRandomSeeds(std::int32_t n, std::int32_t k, std::int32_t d, const double* points,
                          std::int32_t attempts, double* outCentres, std::int32_t* outAssignment);

/// Starts from points that lie far apart, which gives better results sooner. `progress` may be null.
double clusterPlusPlus(std::int32_t n, std::int32_t k, std::int32_t d, const double* points,
                       std::int32_t attempts, double* outCentres, std::int32_t* outAssignment,
                       std::int32_t exponent, Progress progress, void* context);

}  // namespace KMeans
