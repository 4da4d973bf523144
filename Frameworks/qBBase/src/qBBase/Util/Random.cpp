#include "qBBase/Util/Random.h"

#include <ctime>

namespace Util {
namespace {

uint64_t seedOrTime(checked_value<unsigned> seed) {
  return seed ? *seed : static_cast<uint64_t>(std::time(nullptr));
}

}  // namespace

void RandomGenerator::Seed(checked_value<unsigned> seed) {
  m_seed = seedOrTime(seed);
  m_state = static_cast<uint32_t>(m_seed);
}

uint32_t RandomGenerator::Next() {
  m_state = m_state * 214013u + 2531011u;
  return m_state >> 16 & 0x7FFF;
}

RandomUniform::RandomUniform(value_range<float> range, bool skipInitialisation, checked_value<unsigned> seed)
    : m_range(range), m_seed(seedOrTime(seed)) {
  if (!skipInitialisation) initialise();
}

void RandomUniform::Fill(std::vector<float>& values) {
  Fill(static_cast<uint32_t>(values.size()), values.data());
}

void RandomUniform::Fill(uint32_t count, float* values) {
  if (count == 0) return;
  if (!m_state) initialise();
  IPP::RandUniform_Float(m_state.get(), count, values);
}

float RandomUniform::Get() {
  float value;
  Fill(1, &value);
  return value;
}

void RandomUniform::initialise() {
  IPP::RandUniformState_Float* state = nullptr;
  IPP::RandUniformInit_Float(&state, static_cast<uint32_t>(m_seed), m_range.min, m_range.max);
  m_state.reset(state);
}

}  // namespace Util
