#pragma once

#include <cstdint>

/// Operations on rectangles of 0xAARRGGBB pixels. `stride` leads from one row to the next, in pixels, and may
/// be negative. Both leave the pixels opaque. Empty rectangles are allowed.
namespace IPP {

/// Adds red, green and blue of `colour`, up to 255 each. Its alpha is not read.
void AddSaturate_Pixel32(std::uint32_t colour, std::uint32_t* pixels, std::int32_t stride, std::int32_t width,
                         std::int32_t rows);

/// Multiplies red, green and blue by the low 8 bits of `factor`, of which 255 stands for 1, and rounds down.
void ScaleChannels_Pixel32(std::uint32_t factor, std::uint32_t* pixels, std::int32_t stride,
                           std::int32_t width, std::int32_t rows);

}  // namespace IPP
