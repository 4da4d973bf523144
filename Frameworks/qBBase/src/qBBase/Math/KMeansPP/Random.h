#pragma once

#include <cstdint>

/// The random numbers of the clustering. Each thread has a sequence of its own, which begins the same way in
/// every thread; seed it before a run for results that can be repeated.
namespace KMeans {

constexpr std::int32_t kMaxRandom = 2147483647;

void SeedRandom(std::uint32_t seed);
/// 0 to `kMaxRandom`, both included.
std::int32_t Random();
/// 0 to `count` - 1.
std::int32_t RandomIndex(std::int32_t count);

}  // namespace KMeans
