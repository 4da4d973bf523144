#include "Canvas/UI/Drawing/PNGEncoder.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>
#include <new>
#include <numeric>
#include <unordered_map>
#include <utility>

#include "Canvas/UI/Drawing/LibPNG.h"
#include "qBBase/Util/noncopyable.h"

namespace UI::PNG {
namespace {

using Bytes = std::vector<uint8_t>;

constexpr size_t kMaxPaletteSize = 256;

/// Rounds to the nearest value, to the even one of two.
template <typename T>
T toInteger(float value) {
  constexpr float kMax = std::numeric_limits<T>::max();
  if (!(value > 0)) return 0;
  return value >= kMax ? std::numeric_limits<T>::max() : static_cast<T>(std::nearbyint(value));
}

// Rows

Rows make16BitRows(const Bitmap& bitmap) {
  Rows rows{.width = bitmap.width(), .height = bitmap.height(), .bitDepth = 16};
  rows.bytes.reserve(bitmap.pixelCount() * 6);
  for (size_t i = 0; i < bitmap.pixelCount(); ++i) {
    for (const Channel channel : {kRed, kGreen, kBlue}) {
      const uint16_t value = toInteger<uint16_t>(bitmap.plane(channel)[i] * 256.0f);
      rows.bytes.push_back(static_cast<uint8_t>(value >> 8));
      rows.bytes.push_back(static_cast<uint8_t>(value));
    }
  }
  return rows;
}

Rows make8BitRows(const Bitmap& bitmap, bool withAlpha) {
  Rows rows{.width = bitmap.width(),
            .height = bitmap.height(),
            .colorType = withAlpha ? PNG_COLOR_TYPE_RGBA : PNG_COLOR_TYPE_RGB};
  const int channels = withAlpha ? 4 : 3;
  rows.bytes.resize(bitmap.pixelCount() * channels);
  for (int channel = kRed; channel < channels; ++channel) {
    const std::vector<float>& plane = bitmap.plane(static_cast<Channel>(channel));
    for (size_t i = 0; i < plane.size(); ++i)
      rows.bytes[i * channels + channel] = toInteger<uint8_t>(plane[i]);
  }
  return rows;
}

bool isTransparent(const Bitmap& bitmap) {
  return !std::ranges::all_of(bitmap.plane(kAlpha), [](float alpha) { return alpha == 255.0f; });
}

bool hasPartialAlpha(const Bitmap& bitmap) {
  return !std::ranges::all_of(bitmap.plane(kAlpha),
                              [](float alpha) { return alpha == 0.0f || alpha == 255.0f; });
}

/// Gives all transparent pixels the colour of the first other one, so that they add none of their own.
void fillTransparentPixels(Bitmap& bitmap) {
  const std::vector<float>& alpha = bitmap.plane(kAlpha);
  const size_t first = std::ranges::find_if(alpha, [](float value) { return value != 0.0f; }) - alpha.begin();
  for (const Channel channel : {kRed, kGreen, kBlue}) {
    std::vector<float>& plane = bitmap.plane(channel);
    const float fill = first < plane.size() ? plane[first] : 255.0f;
    for (size_t i = 0; i < plane.size(); ++i) {
      if (alpha[i] == 0.0f) plane[i] = fill;
    }
  }
}

/// Turns RGB rows into indexed ones, with the colours in the order in which they appear. False, with the rows
/// as they were, when there are too many.
bool indexColors(Rows& rows) {
  std::vector<png_color> palette;
  Bytes indices(rows.bytes.size() / 3);
  std::unordered_map<uint32_t, uint8_t> known;
  for (size_t i = 0; i < indices.size(); ++i) {
    const uint8_t* rgb = &rows.bytes[i * 3];
    if (i > 0 && std::memcmp(rgb, rgb - 3, 3) == 0) {
      indices[i] = indices[i - 1];
      continue;
    }
    const auto [entry, isNew] =
        known.try_emplace(rgb[0] << 16 | rgb[1] << 8 | rgb[2], static_cast<uint8_t>(palette.size()));
    if (isNew) {
      if (palette.size() == kMaxPaletteSize) return false;
      palette.push_back({rgb[0], rgb[1], rgb[2]});
    }
    indices[i] = entry->second;
  }
  rows.colorType = PNG_COLOR_TYPE_PALETTE;
  rows.palette = std::move(palette);
  rows.bytes = std::move(indices);
  return true;
}

/// Puts an entry of its own for the transparent pixels in front: a dark red that no other pixel has.
void addTransparentEntry(Rows& rows, const std::vector<float>& alpha) {
  const auto isTaken = [&](int red) {
    return std::ranges::any_of(rows.palette, [=](const png_color& color) {
      return color.red == red && color.green == 0 && color.blue == 0;
    });
  };
  int red = 0;
  while (isTaken(red)) ++red;
  rows.palette.insert(rows.palette.begin(), {static_cast<png_byte>(red), 0, 0});
  for (size_t i = 0; i < rows.bytes.size(); ++i) rows.bytes[i] = alpha[i] == 0.0f ? 0 : rows.bytes[i] + 1;
  rows.firstEntryIsTransparent = true;
}

void sortPalette(Rows& rows) {
  const auto luma = [&](uint8_t index) {
    const png_color& color = rows.palette[index];
    return 0.299f * color.red + 0.587f * color.green + 0.114f * color.blue;
  };
  std::vector<uint8_t> order(rows.palette.size());
  std::iota(order.begin(), order.end(), uint8_t{0});
  std::ranges::stable_sort(order.begin() + rows.firstEntryIsTransparent, order.end(), {}, luma);

  std::vector<png_color> sorted(order.size());
  std::array<uint8_t, kMaxPaletteSize> newIndex{};
  for (size_t i = 0; i < order.size(); ++i) {
    sorted[i] = rows.palette[order[i]];
    newIndex[order[i]] = static_cast<uint8_t>(i);
  }
  rows.palette = std::move(sorted);
  for (uint8_t& index : rows.bytes) index = newIndex[index];
}

int findBitDepth(size_t paletteSize) {
  return paletteSize <= 2 ? 1 : paletteSize <= 4 ? 2 : paletteSize <= 16 ? 4 : 8;
}

// The file

struct Writer : noncopyable {
  Writer() : png(png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, leaveLibrary, ignoreWarning)) {
    if (png) info = png_create_info_struct(png);
    if (!info) png_destroy_write_struct(&png, nullptr);
  }
  ~Writer() { png_destroy_write_struct(&png, &info); }

  png_structp png;
  png_infop info = nullptr;
};

void appendBytes(png_structp png, png_bytep bytes, size_t count) {
  bool done = true;
  try {
    Bytes& file = *static_cast<Bytes*>(png_get_io_ptr(png));
    file.insert(file.end(), bytes, bytes + count);
  } catch (const std::bad_alloc&) {
    done = false;
  }
  if (!done) png_error(png, "out of memory");
}

int findStrategy(int strategy) {
  return strategy == 1 ? Z_FILTERED : strategy == 2 ? Z_RLE : Z_DEFAULT_STRATEGY;
}

/// Runs libpng, whose errors jump back here: nothing in this function may need a destructor.
bool write(const Writer& writer, const Rows& rows, png_bytepp rowPointers, const WriteOptions& options) {
  if (setjmp(png_jmpbuf(writer.png))) return false;
  png_set_IHDR(writer.png, writer.info, rows.width, rows.height, rows.bitDepth, rows.colorType,
               PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  if (rows.colorType == PNG_COLOR_TYPE_PALETTE) {
    png_set_PLTE(writer.png, writer.info, rows.palette.data(), static_cast<int>(rows.palette.size()));
    const png_byte transparent = 0;
    if (rows.firstEntryIsTransparent) png_set_tRNS(writer.png, writer.info, &transparent, 1, nullptr);
  }
  png_set_filter(writer.png, PNG_FILTER_TYPE_BASE, findFilterMask(options.filter));
  png_set_compression_strategy(writer.png, findStrategy(options.strategy));
  png_set_compression_level(writer.png, 9);
  png_set_compression_mem_level(writer.png, options.memoryLevel);
  png_set_rows(writer.png, writer.info, rowPointers);
  png_write_png(writer.png, writer.info, PNG_TRANSFORM_PACKING, nullptr);
  return true;
}

}  // namespace

Rows makeRows(Bitmap& bitmap, bool sixteenBit, const WriteOptions& options) {
  if (sixteenBit) return make16BitRows(bitmap);
  const bool transparent = isTransparent(bitmap);
  if (!options.allowPalette || hasPartialAlpha(bitmap)) return make8BitRows(bitmap, transparent);
  if (transparent) fillTransparentPixels(bitmap);
  Rows rows = make8BitRows(bitmap, false);
  const bool indexed = indexColors(rows) && rows.palette.size() + transparent <= kMaxPaletteSize;
  if (!indexed) return make8BitRows(bitmap, transparent);
  if (transparent) addTransparentEntry(rows, bitmap.plane(kAlpha));
  if (options.sortPalette) sortPalette(rows);
  rows.bitDepth = findBitDepth(rows.palette.size());
  return rows;
}

int findFilterMask(int filter) {
  constexpr int kMasks[] = {PNG_FILTER_NONE, PNG_FILTER_SUB,   PNG_FILTER_UP,
                            PNG_FILTER_AVG,  PNG_FILTER_PAETH, PNG_ALL_FILTERS};
  return filter >= 0 && filter < static_cast<int>(std::size(kMasks)) ? kMasks[filter] : filter;
}

Bytes encode(const Rows& rows, const WriteOptions& options) {
  Bytes file;
  Writer writer;
  if (!writer.png || rows.bytes.empty()) return file;
  png_set_write_fn(writer.png, &file, appendBytes, nullptr);
  std::vector<png_bytep> rowPointers(rows.height);
  const size_t rowSize = rows.bytes.size() / rows.height;
  for (size_t y = 0; y < rowPointers.size(); ++y) {
    rowPointers[y] = const_cast<png_bytep>(&rows.bytes[y * rowSize]);  // libpng only reads them
  }
  if (!write(writer, rows, rowPointers.data(), options)) file.clear();
  return file;
}

}  // namespace UI::PNG
