#pragma once

#include <cstdint>

#include "qBBase/Util/value_range.h"

namespace UI {

/// How the positions of a knob or slider are spread over the values of its parameter.
enum class SliderScaleType : uint32_t {
  kLinear,
  kLog,          ///< Equal steps multiply the value; shifted for ranges that reach zero or below.
  kRatioLinear,  ///< Around 1.0: linear above, linear in 1 / value below.
  kRatioLog,     ///< Around 1.0: logarithmic on both sides.
  kSquareRoot,   ///< Linear in the signed square root.
  kCubeRoot,
  kQuarticRoot,
  kMirroredLog,  ///< Logarithmic on both sides of a zero inside the range.
};

}  // namespace UI

/// Maps the integer positions of a control to the values of its parameter and back. Both directions clamp
/// what they are given; a value goes to the nearest position, and that position gives the value back up to
/// its width. Everything is computed in single precision. Positions are unsigned for sliders (below 2^31) and
/// signed for knobs.
///
/// Value ranges run upwards. `inverseRatioPercent` tells the two ratio curves how much of the position range
/// lies below the value 1.0; the others ignore it.
namespace ValueMapping {

using Positions = value_range<unsigned int>;
using SignedPositions = value_range<int>;
using FloatPositions = value_range<float>;
using Values = value_range<float>;

float PositionToValue(UI::SliderScaleType scale, unsigned int position, const Positions& positions,
                      const Values& values, float inverseRatioPercent);
unsigned int ValueToPosition(UI::SliderScaleType scale, const Positions& positions, const Values& values,
                             float value, float inverseRatioPercent);
float PositionToValueSigned(UI::SliderScaleType scale, int position, const SignedPositions& positions,
                            const Values& values, float inverseRatioPercent);
int ValueToPositionSigned(UI::SliderScaleType scale, const SignedPositions& positions, const Values& values,
                          float value, float inverseRatioPercent);

float PositionToValueLinear(unsigned int position, const Positions& positions, const Values& values);
float PositionToValueLinearSigned(int position, const SignedPositions& positions, const Values& values);
unsigned int ValueToPositionLinear(const Positions& positions, const Values& values, float value);
int ValueToPositionLinearSigned(const SignedPositions& positions, const Values& values, float value);

float PositionToValueLog(unsigned int position, const Positions& positions, const Values& values);
float PositionToValueLog(int position, const SignedPositions& positions, const Values& values);
unsigned int ValueToPositionLog(const Positions& positions, const Values& values, float value);
int ValueToPositionLogSigned(const SignedPositions& positions, const Values& values, float value);
/// Not rounded.
float ValueToPositionLogFloat(const FloatPositions& positions, const Values& values, float value);

float PositionToValueRatioLinear(unsigned int position, const Positions& positions, const Values& values,
                                 float inverseRatioPercent);
unsigned int ValueToPositionRatioLinear(const Positions& positions, const Values& values, float value,
                                        float inverseRatioPercent);

float PositionToValueRatioLog(unsigned int position, const Positions& positions, const Values& values,
                              float inverseRatioPercent);
float PositionToValueRatioLog(int position, const SignedPositions& positions, const Values& values,
                              float inverseRatioPercent);
unsigned int ValueToPositionRatioLog(const Positions& positions, const Values& values, float value,
                                     float inverseRatioPercent);
int ValueToPositionRatioLog(const SignedPositions& positions, const Values& values, float value,
                            float inverseRatioPercent);

float PositionToValueSquareRoot(unsigned int position, const Positions& positions, const Values& values);
unsigned int ValueToPositionSquareRoot(const Positions& positions, const Values& values, float value);

float PositionToValueCubeRoot(unsigned int position, const Positions& positions, const Values& values);
float PositionToValueCubeRoot(int position, const SignedPositions& positions, const Values& values);
unsigned int ValueToPositionCubeRoot(const Positions& positions, const Values& values, float value);
int ValueToPositionCubeRootSigned(const SignedPositions& positions, const Values& values, float value);

float PositionToValueQuarticRoot(unsigned int position, const Positions& positions, const Values& values);
float PositionToValueQuarticRoot(int position, const SignedPositions& positions, const Values& values);
unsigned int ValueToPositionQuarticRoot(const Positions& positions, const Values& values, float value);
int ValueToPositionQuarticRootSigned(const SignedPositions& positions, const Values& values, float value);

/// Value 0 at every position, and position 0 for every value, when the value range does not hold zero.
float PositionToValueMirroredLog(unsigned int position, const Positions& positions, const Values& values);
float PositionToValueMirroredLog(int position, const SignedPositions& positions, const Values& values);
unsigned int ValueToPositionMirroredLog(const Positions& positions, const Values& values, float value);
int ValueToPositionMirroredLog(const SignedPositions& positions, const Values& values, float value);
/// Not rounded.
float ValueToPositionMirroredLogFloat(const FloatPositions& positions, const Values& values, float value);

}  // namespace ValueMapping
