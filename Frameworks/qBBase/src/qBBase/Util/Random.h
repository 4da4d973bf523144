#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "DSP/Toolkit/IPPRandom.h"
#include "qBBase/Util/checked_value.h"
#include "qBBase/Util/noncopyable.h"
#include "qBBase/Util/value_range.h"

/// Cheap generators for looks and tests, not for secrets. The same seed gives the same sequence; without one
/// the time in seconds is the seed. One thread at a time.
namespace Util {

/// Random integers of 15 bits.
class RandomGenerator {
 public:
  explicit RandomGenerator(checked_value<unsigned> seed = {}) { Seed(seed); }

  /// Begins the sequence of `seed`.
  void Seed(checked_value<unsigned> seed);
  /// 0 to 32767.
  uint32_t Next();
  /// 0 to 1, both included.
  float NextFloat() { return static_cast<float>(Next()) * m_scale; }

 private:
  uint64_t m_seed = 0;
  uint32_t m_state = 0;
  float m_scale = 1.0f / 32767;
};

/// Random floats on 32768 evenly spaced levels of a range, both ends included.
class RandomUniform : public noncopyable {
 public:
  /// `skipInitialisation` puts off making the generator until the first value is asked for.
  explicit RandomUniform(value_range<float> range, bool skipInitialisation = false,
                         checked_value<unsigned> seed = {});

  /// Overwrites every element.
  void Fill(std::vector<float>& values);
  void Fill(uint32_t count, float* values);
  float Get();

 private:
  struct Release {
    void operator()(IPP::RandUniformState_Float* state) const { IPP::RandUniformFree_Float(state); }
  };

  void initialise();

  value_range<float> m_range;
  uint64_t m_seed;
  std::unique_ptr<IPP::RandUniformState_Float, Release> m_state;
};

}  // namespace Util
