/*
 * Checks the conversion between slider positions and parameter values for several scale curves, in
 * both directions and in a signed and an unsigned form. Two tables hold expected results for
 * single points, including input beyond the range and a position range without length. The last
 * test sends whole ranges of positions to values and back, which must give the same position
 * again.
 */
#include "Controller/ValueMapping.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using Scale = UI::SliderScaleType;

// One row for position to value. With a positive range kLog is geometric: half way from 20 to
// 20000 lies sqrt(20 * 20000) = 632.46. With a minimum of 0 or less the rows fit min + (max - min)
// * (11^t - 1) / 10, where t is the share of the travel: from 0 to 1, t = 0.5 gives 0.2317.
struct ValueCase {
  Scale scale;
  value_range<int> positions;
  value_range<float> values;
  // Where on the travel the ratio scales reach 1, in percent; 0 in the rows of the other scales.
  // Positions 10 to 210 with 30 put it at 10 + 0.3 * 200 = 70. Below that point kRatioLinear runs
  // evenly in 1 / value: for 0.5 to 2 split at 50, position 25 has the reciprocal 1.5, hence
  // 0.6667.
  float percent;
  int position;
  // The root scales run evenly in the signed root: -8 to 27 has cube roots -2 to 3, so position 10
  // of 100 gives -1.5, and its cube is -3.375. For kMirroredLog from -100 to 10, zero sits at 67,
  // which fits log10(100) to log10(10), or 2 to 1.
  float value;
};

// Computed by numpy in float32.
const ValueCase kValueCases[] = {
    {Scale::kLinear, {0, 100}, {-60.0f, 6.0f}, 0, 37, -35.580002f},
    {Scale::kLinear, {0, 100}, {-60.0f, 6.0f}, 0, 150, 6.0f},
    {Scale::kLog, {0, 100}, {20.0f, 20000.0f}, 0, 50, 632.45575f},
    {Scale::kLog, {0, 100}, {20.0f, 20000.0f}, 0, 83, 6180.5908f},
    {Scale::kLog, {0, 100}, {0.0f, 1.0f}, 0, 50, 0.23166248f},
    {Scale::kLog, {0, 100}, {0.0f, 1.0f}, 0, 100, 1.0f},
    {Scale::kLog, {1, 20000}, {-10.0f, 50.0f}, 0, 123, -9.9115868f},
    {Scale::kLog, {1, 20000}, {-10.0f, 50.0f}, 0, 15000, 20.239546f},
    {Scale::kRatioLinear, {0, 100}, {0.5f, 2.0f}, 50, 25, 0.66666669f},
    {Scale::kRatioLinear, {0, 100}, {0.5f, 2.0f}, 50, 50, 1.0f},
    {Scale::kRatioLinear, {0, 100}, {0.5f, 2.0f}, 50, 81, 1.62f},
    {Scale::kRatioLinear, {10, 210}, {0.25f, 3.0f}, 30, 11, 0.25316456f},
    {Scale::kRatioLinear, {10, 210}, {0.25f, 3.0f}, 30, 69, 0.95238101f},
    {Scale::kRatioLinear, {10, 210}, {0.25f, 3.0f}, 30, 71, 1.0142857f},
    {Scale::kRatioLog, {0, 100}, {0.25f, 4.0f}, 50, 25, 0.5f},
    {Scale::kRatioLog, {0, 100}, {0.25f, 4.0f}, 50, 75, 2.0f},
    {Scale::kRatioLog, {5, 505}, {0.1f, 8.0f}, 40, 50, 0.16788042f},
    {Scale::kRatioLog, {5, 505}, {0.1f, 8.0f}, 40, 204, 0.98855305f},
    {Scale::kRatioLog, {5, 505}, {0.1f, 8.0f}, 40, 400, 3.8637452f},
    {Scale::kSquareRoot, {0, 100}, {-1.0f, 1.0f}, 0, 25, -0.25f},
    {Scale::kSquareRoot, {0, 100}, {-1.0f, 1.0f}, 0, 50, 0.0f},
    {Scale::kSquareRoot, {0, 100}, {-1.0f, 1.0f}, 0, 90, 0.63999993f},
    {Scale::kCubeRoot, {0, 100}, {-8.0f, 27.0f}, 0, 10, -3.375f},
    {Scale::kCubeRoot, {0, 100}, {-8.0f, 27.0f}, 0, 77, 6.331624f},
    {Scale::kQuarticRoot, {0, 100}, {-16.0f, 16.0f}, 0, 0, -16.0f},
    {Scale::kQuarticRoot, {0, 100}, {-16.0f, 16.0f}, 0, 31, -0.33362174f},
    {Scale::kQuarticRoot, {0, 100}, {-16.0f, 16.0f}, 0, 100, 16.0f},
    {Scale::kQuarticRoot, {0, 500}, {1.0f, 81.0f}, 0, 123, 4.9553609f},
    {Scale::kMirroredLog, {0, 100}, {-100.0f, 10.0f}, 0, 0, -100.0f},
    {Scale::kMirroredLog, {0, 100}, {-100.0f, 10.0f}, 0, 20, -43.768673f},
    {Scale::kMirroredLog, {0, 100}, {-100.0f, 10.0f}, 0, 67, 0.0f},
    {Scale::kMirroredLog, {0, 100}, {-100.0f, 10.0f}, 0, 80, 1.5718498f},
    {Scale::kMirroredLog, {0, 100}, {-100.0f, 10.0f}, 0, 100, 10.0f},
    {Scale::kMirroredLog, {0, 100}, {1.0f, 10.0f}, 0, 40, 0.0f},
    {Scale::kMirroredLog, {0, 100}, {-1.0f, 1.0f}, 0, 1, 0.0024268776f},
    {Scale::kMirroredLog, {0, 100}, {-1.0f, 1.0f}, 0, 50, 0.23166248f},
    {Scale::kMirroredLog, {0, 100}, {-0.5f, 5.0f}, 0, 0, -0.5f},
    {Scale::kMirroredLog, {0, 100}, {-0.5f, 5.0f}, 0, 1, 0.012134373f},
    {Scale::kMirroredLog, {0, 100}, {-0.5f, 5.0f}, 0, 50, 1.1583123f},
    {Scale::kMirroredLog, {20, 520}, {-30.0f, 0.0f}, 0, 100, -19.484917f},
    {Scale::kMirroredLog, {10, 10}, {-100.0f, 10.0f}, 0, 50, -100.0f},
};

TEST(ValueMapping, GivesTheValuesOfAnIndependentComputation) {
  for (const auto& [scale, positions, values, percent, position, expected] : kValueCases) {
    SCOPED_TRACE(testing::Message() << "scale " << static_cast<int>(scale) << ", position " << position);
    // Measured against the larger of result and span, since for an expected 0 a purely relative
    // tolerance would be 0. From -100 to 10 it is 2e-6 * 110 = 0.00022.
    const float tolerance = 2e-6f * std::max(std::abs(expected), values.max - values.min);
    EXPECT_NEAR(ValueMapping::PositionToValueSigned(scale, position, positions, values, percent), expected,
                tolerance);
    // The casts need positions of 0 or more, as the rows have; a negative minimum would wrap to a
    // huge number.
    const value_range<unsigned> unsignedPositions{static_cast<unsigned>(positions.min),
                                                  static_cast<unsigned>(positions.max)};
    EXPECT_NEAR(ValueMapping::PositionToValue(scale, position, unsignedPositions, values, percent), expected,
                tolerance);
  }
}

struct PositionCase {
  Scale scale;
  value_range<int> positions;
  value_range<float> values;
  float percent;
  float value;
  int position;
};

const PositionCase kPositionCases[] = {
    {Scale::kLinear, {0, 100}, {0.0f, 1.0f}, 0, 0.125f, 13},
    {Scale::kLinear, {0, 100}, {0.0f, 1.0f}, 0, -3.0f, 0},
    {Scale::kLinear, {0, 100}, {0.0f, 1.0f}, 0, 9.0f, 100},
    {Scale::kLog, {0, 100}, {20.0f, 20000.0f}, 0, 100.0f, 23},
    {Scale::kLog, {0, 100}, {20.0f, 20000.0f}, 0, 632.46f, 50},
    {Scale::kRatioLinear, {0, 100}, {0.5f, 2.0f}, 50, 0.6f, 17},
    {Scale::kRatioLinear, {0, 100}, {0.5f, 2.0f}, 50, 1.5f, 75},
    {Scale::kRatioLinear, {0, 100}, {0.5f, 2.0f}, 50, 0.0f, 0},
    {Scale::kRatioLog, {0, 100}, {0.25f, 4.0f}, 50, 0.3f, 7},
    {Scale::kRatioLog, {0, 100}, {0.25f, 4.0f}, 50, 0.5f, 25},
    {Scale::kRatioLog, {0, 100}, {0.25f, 4.0f}, 50, 3.0f, 90},
    {Scale::kSquareRoot, {0, 100}, {-1.0f, 1.0f}, 0, -0.3f, 23},
    {Scale::kSquareRoot, {0, 100}, {-1.0f, 1.0f}, 0, 0.3f, 77},
    {Scale::kCubeRoot, {0, 100}, {-8.0f, 27.0f}, 0, -1.0f, 20},
    {Scale::kCubeRoot, {0, 100}, {-8.0f, 27.0f}, 0, 10.0f, 83},
    {Scale::kQuarticRoot, {0, 100}, {-16.0f, 16.0f}, 0, -1.0f, 25},
    {Scale::kQuarticRoot, {0, 100}, {-16.0f, 16.0f}, 0, 3.0f, 83},
    {Scale::kMirroredLog, {0, 100}, {-100.0f, 10.0f}, 0, -50.0f, 17},
    {Scale::kMirroredLog, {0, 100}, {-100.0f, 10.0f}, 0, -1.0f, 64},
    {Scale::kMirroredLog, {0, 100}, {-100.0f, 10.0f}, 0, 0.0f, 67},
    {Scale::kMirroredLog, {0, 100}, {-100.0f, 10.0f}, 0, 2.0f, 82},
    {Scale::kMirroredLog, {0, 100}, {1.0f, 10.0f}, 0, 5.0f, 0},
    {Scale::kLog, {10, 10}, {2.0f, 5.0f}, 0, 3.0f, 10},
};

TEST(ValueMapping, GivesThePositionsOfAnIndependentComputation) {
  for (const auto& [scale, positions, values, percent, value, expected] : kPositionCases) {
    SCOPED_TRACE(testing::Message() << "scale " << static_cast<int>(scale) << ", value " << value);
    EXPECT_EQ(ValueMapping::ValueToPositionSigned(scale, positions, values, value, percent), expected);
    const value_range<unsigned> unsignedPositions{static_cast<unsigned>(positions.min),
                                                  static_cast<unsigned>(positions.max)};
    EXPECT_EQ(ValueMapping::ValueToPosition(scale, unsignedPositions, values, value, percent),
              static_cast<unsigned>(expected));
  }
}

TEST(ValueMapping, EveryPositionComesBackFromItsValue) {
  const struct {
    Scale scale;
    value_range<float> values;
    float percent;
  } kCurves[] = {{Scale::kLinear, {-60, 6}, 0},        {Scale::kLog, {20, 20000}, 0},
                 {Scale::kLog, {-10, 50}, 0},          {Scale::kRatioLinear, {0.5f, 2}, 50},
                 {Scale::kRatioLinear, {0.1f, 4}, 30}, {Scale::kRatioLog, {0.25f, 8}, 40},
                 {Scale::kSquareRoot, {-1, 1}, 0},     {Scale::kCubeRoot, {-8, 27}, 0},
                 {Scale::kQuarticRoot, {-16, 16}, 0},  {Scale::kMirroredLog, {-100, 10}, 0},
                 {Scale::kMirroredLog, {0, 10}, 0},    {Scale::kMirroredLog, {-10, 0}, 0}};
  for (const auto& [scale, values, percent] : kCurves) {
    SCOPED_TRACE(testing::Message() << "scale " << static_cast<int>(scale) << " from " << values.min);
    // Starts below zero, which only the signed functions can take, and has 2001 positions, so
    // neighbouring values lie close together.
    const value_range<int> knob{-100, 1900};
    for (int position = knob.min; position <= knob.max; ++position) {
      const float value = ValueMapping::PositionToValueSigned(scale, position, knob, values, percent);
      // ASSERT stops at the first position that does not come back, instead of repeating the
      // message for the rest of the range. Truncating instead of rounding would fail here, as a
      // value just below its exact spot would lose a step.
      ASSERT_EQ(ValueMapping::ValueToPositionSigned(scale, knob, values, value, percent), position);
    }
    const value_range<unsigned> slider{0, 200};
    for (unsigned position = 0; position <= slider.max; ++position) {
      const float value = ValueMapping::PositionToValue(scale, position, slider, values, percent);
      ASSERT_EQ(ValueMapping::ValueToPosition(scale, slider, values, value, percent), position);
    }
  }
}

}  // namespace
