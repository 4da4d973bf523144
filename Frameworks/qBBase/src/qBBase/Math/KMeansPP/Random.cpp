#include "qBBase/Math/KMeansPP/Random.h"

#include <random>

namespace KMeans {
namespace {

thread_local std::mt19937 generator;

}  // namespace

void SeedRandom(std::uint32_t seed) {
  generator.seed(seed);
}

std::int32_t Random() {
  return std::int32_t(generator() >> 1);
}

std::int32_t RandomIndex(std::int32_t count) {
  const auto high = std::uint32_t(Random());
  const auto mixed = std::int32_t(high * std::uint32_t(kMaxRandom) + std::uint32_t(Random()));
  const std::int32_t remainder = mixed % count;
  return remainder < 0 ? remainder + count : remainder;
}

}  // namespace KMeans
