#pragma once

#include <png.h>

#include <cstdint>
#include <vector>

#include "Canvas/UI/Drawing/PNGCodec.h"

/// How `PNGCodec` writes a picture: first it becomes rows in the smallest form that holds it, then a file.
namespace UI::PNG {

/// Rows in the form in which libpng takes them.
struct Rows {
  uint32_t width = 0;
  uint32_t height = 0;
  int bitDepth = 8;
  int colorType = PNG_COLOR_TYPE_RGB;
  /// Of indexed rows.
  std::vector<png_color> palette = {};
  bool firstEntryIsTransparent = false;
  std::vector<uint8_t> bytes = {};
};

/// May change the colours under transparent pixels.
Rows makeRows(Bitmap& bitmap, bool sixteenBit, const WriteOptions& options);

/// The mask by which libpng knows a filter of `WriteOptions`.
int findFilterMask(int filter);

/// The whole file; empty when libpng refuses.
std::vector<uint8_t> encode(const Rows& rows, const WriteOptions& options);

}  // namespace UI::PNG
