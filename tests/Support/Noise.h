#pragma once

#include <cstddef>
#include <random>
#include <vector>

/// White noise from -1 to 1, the same in every run. Its values fit into floats, whatever T is.
template <typename T = float>
std::vector<T> noise(std::size_t count, unsigned seed = 1) {
  std::mt19937 generator(seed);
  std::uniform_real_distribution<float> distribution(-1, 1);
  std::vector<T> values(count);
  for (T& value : values) value = distribution(generator);
  return values;
}
