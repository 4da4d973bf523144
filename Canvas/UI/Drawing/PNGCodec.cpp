#include "Canvas/UI/Drawing/PNGCodec.h"

#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <map>
#include <new>
#include <numeric>
#include <optional>
#include <span>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "Canvas/UI/Drawing/DIBits.h"
#include "qBBase/Util/AtomicFile.h"
#include "qBBase/Util/Path.h"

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

/// A failed allocation is a failure like any other.
template <typename Function>
Result catchFailedAllocation(Function function) {
  try {
    return function();
  } catch (const std::bad_alloc&) {
    return Result::kFailed;
  }
}

// Writing

/// Rows in the form in which libpng takes them.
struct Rows {
  uint32_t width = 0;
  uint32_t height = 0;
  int bitDepth = 8;
  int colorType = PNG_COLOR_TYPE_RGB;
  /// Of indexed rows.
  std::vector<png_color> palette = {};
  bool firstEntryIsTransparent = false;
  Bytes bytes = {};
};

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

/// Chooses the smallest form that holds the picture.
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

[[noreturn]] void leaveLibrary(png_structp png, png_const_charp) {
  png_longjmp(png, 1);
}

void ignoreWarning(png_structp, png_const_charp) {}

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

int findFilterMask(int filter) {
  constexpr int kMasks[] = {PNG_FILTER_NONE, PNG_FILTER_SUB,   PNG_FILTER_UP,
                            PNG_FILTER_AVG,  PNG_FILTER_PAETH, PNG_ALL_FILTERS};
  return filter >= 0 && filter < static_cast<int>(std::size(kMasks)) ? kMasks[filter] : filter;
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

/// The whole file; empty when libpng refuses.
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

/// Looks for the settings that give the smallest file, one setting after the other.
class SettingsSearch {
 public:
  SettingsSearch(Bitmap& bitmap, bool sixteenBit, const WriteOptions& given, ProgressCallback callback,
                 void* context)
      : m_bitmap(bitmap),
        m_sixteenBit(sixteenBit),
        m_given(given),
        m_best(given),
        m_callback(callback),
        m_context(context) {}

  /// False when it was cancelled.
  bool run() {
    return tryFiltersAndStrategies() && tryPalette() && tryFilterPair() && tryPaletteOrder() &&
           tryDeflateParameters() && tryMemoryLevels() && tryTuning() && report(kLastStep);
  }
  const WriteOptions& best() const { return m_best; }

 private:
  static constexpr int kFilters = 6;
  static constexpr int kStrategies = 3;
  static constexpr int kLastStep = 35;
  static constexpr size_t kNoSize = 1000000000;

  bool report(int step) {
    return !m_callback || m_callback(m_context, static_cast<float>(step) * 100.0f / 37.0f);
  }

  /// A size is measured once: settings that libpng doesn't offer make no difference and cost no time.
  size_t measure(const WriteOptions& trial) {
    const auto key = std::tuple(findFilterMask(trial.filter), trial.strategy, trial.memoryLevel,
                                trial.allowPalette, trial.sortPalette);
    if (const auto known = m_sizes.find(key); known != m_sizes.end()) return known->second;
    const std::pair form(trial.allowPalette, trial.sortPalette);
    if (form != m_form) m_rows = makeRows(m_bitmap, m_sixteenBit, trial);
    m_form = form;
    const size_t size = encode(m_rows, trial).size();
    return m_sizes[key] = size == 0 ? kNoSize : size;
  }

  /// Keeps the settings when they give a smaller file than all before.
  bool improves(const WriteOptions& trial) {
    const size_t size = measure(trial);
    if (size >= m_bestSize) return false;
    m_bestSize = size;
    m_best = trial;
    return true;
  }

  bool tryFiltersAndStrategies() {
    for (int step = 0; step < kFilters * kStrategies; ++step) {
      if (!report(step)) return false;
      WriteOptions trial = m_given;
      trial.filter = step % kFilters;
      trial.strategy = step / kFilters;
      improves(trial);
    }
    return true;
  }

  bool tryPalette() {
    WriteOptions trial = m_best;
    trial.allowPalette = false;
    if (!improves(trial)) m_best.allowPalette = true;
    return true;
  }

  /// The best filter together with the best other one.
  bool tryFilterPair() {
    if (!report(18)) return false;
    if (m_best.filter < 1 || m_best.filter > 4) return true;
    int second = 5;
    size_t secondSize = kNoSize;
    for (int filter = 1; filter <= 4; ++filter) {
      WriteOptions measured = m_given;
      measured.filter = filter;
      measured.strategy = m_best.strategy;
      if (filter == m_best.filter || measure(measured) >= secondSize) continue;
      second = filter;
      secondSize = measure(measured);
    }
    WriteOptions trial = m_best;
    trial.filter = findFilterMask(m_best.filter) | findFilterMask(second);
    improves(trial);
    return true;
  }

  bool tryPaletteOrder() {
    if (!report(19)) return false;
    WriteOptions trial = m_best;
    trial.sortPalette = !trial.sortPalette;
    improves(trial);
    return true;
  }

  bool tryDeflateParameters() {
    int step = 20;
    for (const int parameter : {4096, 5783, 8192, 11585, 16384, 23170, 32767}) {
      if (!report(step++)) return false;
      WriteOptions trial = m_best;
      trial.extraDeflateParameter = parameter;
      if (trial.strategy == 1) trial.strategy = 0;
      improves(trial);
    }
    return true;
  }

  bool tryMemoryLevels() {
    for (int level = 1; level <= 9; ++level) {
      if (!report(26 + level)) return false;
      WriteOptions trial = m_best;
      trial.memoryLevel = level;
      if (level != m_given.memoryLevel) improves(trial);
    }
    return true;
  }

  bool tryTuning() {
    if (!report(kLastStep)) return false;
    WriteOptions trial = m_best;
    trial.tuning = {1032, 458, 458, 8596};
    improves(trial);
    return true;
  }

  Bitmap& m_bitmap;
  const bool m_sixteenBit;
  const WriteOptions m_given;
  WriteOptions m_best;
  size_t m_bestSize = kNoSize;
  std::map<std::tuple<int, int, int, bool, bool>, size_t> m_sizes;
  /// The picture in the form that was measured last.
  Rows m_rows;
  std::optional<std::pair<bool, bool>> m_form;
  const ProgressCallback m_callback;
  void* const m_context;
};

// Reading

struct Reader : noncopyable {
  Reader() : png(png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, leaveLibrary, ignoreWarning)) {
    if (png) info = png_create_info_struct(png);
    if (!info) png_destroy_read_struct(&png, nullptr, nullptr);
  }
  ~Reader() { png_destroy_read_struct(&png, &info, nullptr); }

  png_structp png;
  png_infop info = nullptr;
};

void takeBytes(png_structp png, png_bytep bytes, size_t count) {
  std::span<const uint8_t>& rest = *static_cast<std::span<const uint8_t>*>(png_get_io_ptr(png));
  if (count > rest.size()) png_error(png, "end of data");
  std::memcpy(bytes, rest.data(), count);
  rest = rest.subspan(count);
}

/// Has every kind of picture come out as 8-bit grey or RGB. Like `readRows`, this must need no destructor.
bool readHeader(const Reader& reader, bool withAlpha) {
  if (setjmp(png_jmpbuf(reader.png))) return false;
  png_read_info(reader.png, reader.info);
  const uint64_t pixels =
      uint64_t{png_get_image_width(reader.png, reader.info)} * png_get_image_height(reader.png, reader.info);
  if (pixels > kMaxPixels) return false;
  png_set_expand(reader.png);
  png_set_strip_16(reader.png);
  if (!withAlpha) png_set_strip_alpha(reader.png);
  png_set_interlace_handling(reader.png);
  png_read_update_info(reader.png, reader.info);
  return true;
}

bool readRows(const Reader& reader, png_bytepp rows) {
  if (setjmp(png_jmpbuf(reader.png))) return false;
  png_read_image(reader.png, rows);
  png_read_end(reader.png, nullptr);
  return true;
}

void fillPlanes(Bitmap& bitmap, const Bytes& bytes, int channels) {
  const bool gray = channels < 3;
  for (const Channel channel : {kRed, kGreen, kBlue, kAlpha}) {
    const int offset = channel == kAlpha ? channels - 1 : gray ? 0 : channel;
    std::vector<float>& plane = bitmap.plane(channel);
    for (size_t i = 0; i < plane.size(); ++i) plane[i] = bytes[i * channels + offset];
  }
}

/// Reads from where the reader has been told to. A failure leaves the bitmap as it was.
Result read(const Reader& reader, Bitmap& bitmap, bool withAlpha, bool tolerant) {
  if (!readHeader(reader, withAlpha)) return Result::kFailed;
  const uint32_t width = png_get_image_width(reader.png, reader.info);
  const uint32_t height = png_get_image_height(reader.png, reader.info);
  const int channels = png_get_channels(reader.png, reader.info);
  Bytes bytes(size_t{width} * height * channels);
  std::vector<png_bytep> rows(height);
  for (size_t y = 0; y < height; ++y) rows[y] = &bytes[y * width * channels];
  if (!readRows(reader, rows.data()) && !tolerant) return Result::kFailed;
  bitmap.resize(width, height, channels == 2 || channels == 4);
  fillPlanes(bitmap, bytes, channels);
  return Result::kDone;
}

}  // namespace

Bitmap::Bitmap(uint32_t width, uint32_t height) {
  resize(width, height, false);
}

Bitmap::Bitmap(const Bitmap& other) {
  *this = other;
}

Bitmap& Bitmap::operator=(const Bitmap& other) {
  if (this == &other) return *this;
  resize(other.m_width, other.m_height, other.hasAlpha());
  for (size_t i = 0; i < m_planes.size(); ++i) std::ranges::copy(other.m_planes[i], m_planes[i].begin());
  return *this;
}

void Bitmap::resize(uint32_t width, uint32_t height, bool withAlpha) {
  if (width == m_width && height == m_height && withAlpha == hasAlpha()) return;
  const size_t count = size_t{width} * height;
  const auto isUsed = [&](int channel) { return count > 0 && (channel != kAlpha || withAlpha); };
  // All memory first, so that a failure changes nothing.
  for (const int channel : {kRed, kGreen, kBlue, kAlpha}) {
    if (!isUsed(channel)) continue;
    m_planes[channel].reserve(count);
    m_rows[channel].reserve(height);
  }
  for (const int channel : {kRed, kGreen, kBlue, kAlpha}) {
    m_planes[channel].resize(isUsed(channel) ? count : 0);
    m_rows[channel].resize(isUsed(channel) ? height : 0);
    for (size_t y = 0; y < m_rows[channel].size(); ++y) m_rows[channel][y] = &m_planes[channel][y * width];
  }
  m_width = width;
  m_height = height;
}

Result writeFile(const String& path, Bitmap& bitmap, bool sixteenBit, bool optimise,
                 ProgressCallback callback, void* context, const WriteOptions& options) {
  return catchFailedAllocation([&] {
    Util::AtomicFile file(path);
    if (!file) return Result::kCannotOpen;
    if (bitmap.pixelCount() > kMaxPixels) return Result::kFailed;
    WriteOptions chosen = options;
    if (optimise) {
      SettingsSearch search(bitmap, sixteenBit, options, callback, context);
      if (!search.run()) return Result::kCancelled;
      chosen = search.best();
    }
    const Bytes bytes = encode(makeRows(bitmap, sixteenBit, chosen), chosen);
    return !bytes.empty() && file.Write(bytes) && file.Commit() ? Result::kDone : Result::kFailed;
  });
}

std::vector<uint8_t> writeMemory(Bitmap& bitmap, const WriteOptions& options) {
  std::vector<uint8_t> file;
  catchFailedAllocation([&] {
    if (bitmap.pixelCount() <= kMaxPixels) file = encode(makeRows(bitmap, false, options), options);
    return file.empty() ? Result::kFailed : Result::kDone;
  });
  return file;
}

Bitmap copyColors(const DIBits* bits) {
  if (!bits || bits->getWidth() <= 0 || bits->getHeight() <= 0) return Bitmap(0, 0);
  Bitmap bitmap(static_cast<uint32_t>(bits->getWidth()), static_cast<uint32_t>(bits->getHeight()));
  for (uint32_t y = 0; y < bitmap.height(); ++y) {
    const uint32_t* pixels = bits->getPixels() + size_t{y} * bits->getStride();
    for (uint32_t x = 0; x < bitmap.width(); ++x) {
      bitmap.row(kRed, y)[x] = static_cast<float>(pixels[x] >> 16 & 0xFF);
      bitmap.row(kGreen, y)[x] = static_cast<float>(pixels[x] >> 8 & 0xFF);
      bitmap.row(kBlue, y)[x] = static_cast<float>(pixels[x] & 0xFF);
    }
  }
  return bitmap;
}

Result saveDIBits(const std::shared_ptr<DIBits>& bits, const String& path, ProgressCallback callback,
                  void* context, bool optimise) {
  return catchFailedAllocation([&] {
    if (bits && int64_t{bits->getWidth()} * bits->getHeight() > int64_t{kMaxPixels}) return Result::kFailed;
    Bitmap bitmap = copyColors(bits.get());
    return writeFile(Util::Path::ToNative(path), bitmap, false, optimise, callback, context, {});
  });
}

Result readFile(const char* path, Bitmap& bitmap, bool tolerant) {
  return catchFailedAllocation([&] {
    const std::unique_ptr<std::FILE, decltype(&std::fclose)> file(std::fopen(path, "rb"), &std::fclose);
    if (!file) return Result::kCannotOpen;
    Reader reader;
    if (!reader.png) return Result::kFailed;
    png_init_io(reader.png, file.get());
    return read(reader, bitmap, true, tolerant);
  });
}

Result readMemory(const void* bytes, uint32_t count, Bitmap& bitmap) {
  return catchFailedAllocation([&] {
    std::span<const uint8_t> rest(static_cast<const uint8_t*>(bytes), count);
    Reader reader;
    if (!reader.png) return Result::kFailed;
    png_set_read_fn(reader.png, &rest, takeBytes);
    return read(reader, bitmap, false, false);
  });
}

}  // namespace UI::PNG
