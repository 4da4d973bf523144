#pragma once

#include <cstdint>

/// Colours that widgets have in common, as 0xAARRGGBB.
namespace UI {

constexpr uint32_t kBlack = 0xFF000000;
constexpr uint32_t kGrey = 0xFF888888;
constexpr uint32_t kWhite = 0xFFFFFFFF;

/// The chequered ground that shows through transparent colours.
constexpr uint32_t kDarkChecker = 0xFF646464;
constexpr uint32_t kLightChecker = 0xFF969696;

}  // namespace UI
