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

float PositionToValue(UI::SliderScaleType scale, unsigned int position, Positions const& positions,
                      Values const& values, float inverseRatioPercent);
unsigned int ValueToPosition(UI::SliderScaleType scale, Positions const& positions, Values const& values,
                             float value, float inverseRatioPercent);
float PositionToValueSigned(UI::SliderScaleType scale, int position, SignedPositions const& positions,
                            Values const& values, float inverseRatioPercent);
int ValueToPositionSigned(UI::SliderScaleType scale, SignedPositions const& positions, Values const& values,
                          float value, float inverseRatioPercent);

float PositionToValueLinear(unsigned int position, Positions const& positions, Values const& values);
float PositionToValueLinearSigned(int position, SignedPositions const& positions, Values const& values);
unsigned int ValueToPositionLinear(Positions const& positions, Values const& values, float value);
int ValueToPositionLinearSigned(SignedPositions const& positions, Values const& values, float value);

float PositionToValueLog(unsigned int position, Positions const& positions, Values const& values);
float PositionToValueLog(int position, SignedPositions const& positions, Values const& values);
unsigned int ValueToPositionLog(Positions const& positions, Values const& values, float value);
int ValueToPositionLogSigned(SignedPositions const& positions, Values const& values, float value);
/// Not rounded.
float ValueToPositionLogFloat(FloatPositions const& positions, Values const& values, float value);

float PositionToValueRatioLinear(unsigned int position, Positions const& positions, Values const& values,
                                 float inverseRatioPercent);
unsigned int ValueToPositionRatioLinear(Positions const& positions, Values const& values, float value,
                                        float inverseRatioPercent);

float PositionToValueRatioLog(unsigned int position, Positions const& positions, Values const& values,
                              float inverseRatioPercent);
float PositionToValueRatioLog(int position, SignedPositions const& positions, Values const& values,
                              float inverseRatioPercent);
unsigned int ValueToPositionRatioLog(Positions const& positions, Values const& values, float value,
                                     float inverseRatioPercent);
int ValueToPositionRatioLog(SignedPositions const& positions, Values const& values, float value,
                            float inverseRatioPercent);

float PositionToValueSquareRoot(unsigned int position, Positions const& positions, Values const& values);
unsigned int ValueToPositionSquareRoot(Positions const& positions, Values const& values, float value);

float PositionToValueCubeRoot(unsigned int position, Positions const& positions, Values const& values);
float PositionToValueCubeRoot(int position, SignedPositions const& positions, Values const& values);
unsigned int ValueToPositionCubeRoot(Positions const& positions, Values const& values, float value);
int ValueToPositionCubeRootSigned(SignedPositions const& positions, Values const& values, float value);

float PositionToValueQuarticRoot(unsigned int position, Positions const& positions, Values const& values);
float PositionToValueQuarticRoot(int position, SignedPositions const& positions, Values const& values);
unsigned int ValueToPositionQuarticRoot(Positions const& positions, Values const& values, float value);
int ValueToPositionQuarticRootSigned(SignedPositions const& positions, Values const& values, float value);

/// Value 0 at every position, and position 0 for every value, when the value range does not hold zero.
float PositionToValueMirroredLog(unsigned int position, Positions const& positions, Values const& values);
float PositionToValueMirroredLog(int position, SignedPositions const& positions, Values const& values);
unsigned int ValueToPositionMirroredLog(Positions const& positions, Values const& values, float value);
int ValueToPositionMirroredLog(SignedPositions const& positions, Values const& values, float value);
/// Not rounded.
float ValueToPositionMirroredLogFloat(FloatPositions const& positions, Values const& values, float value);

}  // namespace ValueMapping
