#include "DSP/Toolkit/Levels.h"

#include <cmath>

namespace DSP {

float LinearToDecibels(float x) {
  return double(x) < 1e-20 ? -400.0f : std::log(x) * 8.685889f;
}

float DecibelsToLinear(float decibels) {
  return std::exp(decibels * 0.115129255f);
}

float OnePoleCoefficient(float time, float rate) {
  return time == 0 ? 1 : -std::expm1(-1 / (time * rate));
}

std::uint32_t FindMaxIndex(const float* data, int first, int last) {
  int largest = first;
  for (int i = first + 1; i <= last; ++i) {
    if (data[i] > data[largest]) largest = i;
  }
  return std::uint32_t(largest);
}

}  // namespace DSP
