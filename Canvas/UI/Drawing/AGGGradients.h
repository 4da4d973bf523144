#pragma once

#include <cstdint>
#include <functional>

/// What gradients and anti-aliased text need beside the shapes.
namespace UI {

/// The axis along which a gradient runs; other values draw nothing.
enum GradientMode : uint32_t {
  kGradientX = 0,
  kGradientY = 1,
};

/// The way from the first colour to the second, 0 to 1, at a place from 0 to 100 percent.
using GradientProfile = std::function<float(float percent)>;

inline float linearGradientProfile(float percent) {
  return percent * 0.01f;
}

/// How text is made to look equally dark on any ground: a gamma for the coverage of its edges.
///
/// `level` is the text's brightest component less the brightness of what is below, -255 to 255. The heavier
/// the text, the less it needs.
float glyphGammaForLevel(int level, float weight);
float glyphGammaForPolarity(bool lightOnDark, float weight);

}  // namespace UI
