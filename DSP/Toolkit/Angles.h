#pragma once

#include <numbers>

namespace DSP {

constexpr double kPi = std::numbers::pi;
constexpr double kTwoPi = 2 * std::numbers::pi;
/// The same in single precision, for algorithms whose results depend on it.
constexpr float kPiF = std::numbers::pi_v<float>;
constexpr float kTwoPiF = 2 * std::numbers::pi_v<float>;

}  // namespace DSP
