#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "qBBase/Util/String.h"

namespace UI {

class DIBits;

/// Reads and writes PNG files. Nothing is shared between calls, so different pictures may be handled on
/// different threads.
namespace PNG {

enum Channel { kRed, kGreen, kBlue, kAlpha };

/// A picture of floats from 0 to 255, one plane for each channel. A picture without pixels has no planes.
class Bitmap {
 public:
  /// Black, without alpha.
  Bitmap(uint32_t width, uint32_t height);
  Bitmap(const Bitmap& other);
  Bitmap& operator=(const Bitmap& other);
  virtual ~Bitmap() = default;

  /// Keeps the values in the order in which they lie in memory, not at their places; new ones are 0.
  void resize(uint32_t width, uint32_t height, bool withAlpha);

  uint32_t width() const { return m_width; }
  uint32_t height() const { return m_height; }
  size_t pixelCount() const { return m_planes[kRed].size(); }
  bool hasAlpha() const { return !m_rows[kAlpha].empty(); }

  /// Row by row from the top, without gaps. The alpha plane is empty when there is no alpha.
  std::vector<float>& plane(Channel channel) { return m_planes[channel]; }
  const std::vector<float>& plane(Channel channel) const { return m_planes[channel]; }
  float* row(Channel channel, uint32_t y) { return m_rows[channel][y]; }
  const float* row(Channel channel, uint32_t y) const { return m_rows[channel][y]; }

 private:
  std::array<std::vector<float*>, 4> m_rows;
  std::array<std::vector<float>, 4> m_planes;
  uint32_t m_width = 0;
  uint32_t m_height = 0;
};

enum class Result {
  kDone = 0,
  /// The file can't be opened, or none can be written there.
  kCannotOpen = 1,
  /// Not a PNG file, a damaged one, more than `kMaxPixels`, or writing failed.
  kFailed = 2,
  kCancelled = 3,
};

constexpr uint64_t kMaxPixels = uint64_t{1} << 26;

/// Told how far the search for the smallest file is, in percent. False cancels it.
using ProgressCallback = bool (*)(void* context, float percent);

/// Settings of the encoder. They change the size of the file, never the picture.
struct WriteOptions {
  /// 0 none, 1 sub, 2 up, 3 average, 4 Paeth, 5 whichever suits each row; above that a mask of libpng's.
  int filter = 5;
  /// 0 default, 1 for filtered data, 2 run lengths.
  int strategy = 0;
  /// This and `tuning` ask for settings that libpng doesn't offer; they have no effect.
  int extraDeflateParameter = 4096;
  /// 1 to 9.
  int memoryLevel = 9;
  std::array<int, 4> tuning = {-1, -1, -1, -1};
  /// Pictures of up to 256 colours become indexed ones.
  bool allowPalette = true;
  /// Palettes go from dark to light.
  bool sortPalette = true;
};

/// Writes the smallest form that holds the picture: indexed, RGB or RGBA; with `sixteenBit` always RGB of 16
/// bits. Colours under fully transparent pixels don't count and may be changed in `bitmap` too.
///
/// With `optimise` the smallest file of many settings is chosen, which takes seconds for a large picture;
/// `callback` (may be null) is told of the progress. Whatever fails or is cancelled leaves an old file as it
/// was.
Result writeFile(const String& path, Bitmap& bitmap, bool sixteenBit, bool optimise,
                 ProgressCallback callback, void* context, const WriteOptions& options);

/// The same as bytes; empty when it fails.
std::vector<uint8_t> writeMemory(Bitmap& bitmap, const WriteOptions& options);

/// The colours of `bits`, without their alpha. Null gives a picture without pixels.
Bitmap copyColors(const DIBits* bits);

/// Writes the colours of `bits`, without their alpha.
Result saveDIBits(const std::shared_ptr<DIBits>& bits, const String& path, ProgressCallback callback,
                  void* context, bool optimise);

/// With `tolerant` a damaged file gives the rows before the damage; the others are black.
Result readFile(const char* path, Bitmap& bitmap, bool tolerant);

/// Reads the colours alone, without alpha.
Result readMemory(const void* bytes, uint32_t count, Bitmap& bitmap);

}  // namespace PNG
}  // namespace UI
