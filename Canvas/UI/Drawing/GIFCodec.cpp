#include "Canvas/UI/Drawing/GIFCodec.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <fstream>
#include <string_view>
#include <utility>

#include "Canvas/UI/Drawing/ColorQuantizer.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/GIFLzw.h"
#include "Canvas/UI/Drawing/PNGCodec.h"
#include "qBBase/Util/AtomicFile.h"
#include "qBBase/Util/Path.h"

namespace {

constexpr int kGraphicsControl = 0xF9;
constexpr int kApplication = 0xFF;
constexpr int kTrailer = 0x3B;
constexpr int kMaxShort = 0xFFFF;
constexpr uint64_t kMaxImagePixels = uint64_t{1} << 26;
/// A file of a few bytes can ask for many large images.
constexpr uint64_t kMaxDocumentPixels = uint64_t{1} << 28;

/// The order in which the rows of an image lie in the file.
std::vector<int> orderRows(int height, bool interlaced) {
  constexpr std::pair<int, int> kPasses[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
  std::vector<int> rows;
  rows.reserve(static_cast<size_t>(height));
  for (const auto& [first, step] : kPasses) {
    if (!interlaced) break;
    for (int y = first; y < height; y += step) rows.push_back(y);
  }
  for (int y = 0; !interlaced && y < height; ++y) rows.push_back(y);
  return rows;
}

// Reading: missing bytes are 0

int readByte(std::istream& in) {
  return std::max(in.get(), 0);
}

int readShort(std::istream& in) {
  const int low = in.get();
  const int high = in.get();
  return high < 0 ? 0 : high << 8 | low;
}

GifColorTable readTable(std::istream& in, int depth) {
  GifColorTable table(size_t{1} << depth);
  for (auto& color : table) {
    for (uint8_t& value : color) value = static_cast<uint8_t>(readByte(in));
  }
  return table;
}

void readScreen(std::istream& in, GifLogicalScreen& screen) {
  screen.width = readShort(in);
  screen.height = readShort(in);
  const int packed = readByte(in);
  screen.hasTable = packed & 0x80;
  screen.colorResolution = (packed >> 4 & 7) + 1;
  screen.sorted = packed & 0x08;
  screen.tableDepth = (packed & 7) + 1;
  screen.backgroundIndex = readByte(in);
  screen.pixelAspect = readByte(in);
  if (screen.hasTable) screen.table = readTable(in, screen.tableDepth);
}

GifExtension readExtension(std::istream& in) {
  GifExtension extension;
  extension.label = readByte(in);
  while (const int length = readByte(in)) {
    GifSubBlock& block = extension.subBlocks.emplace_back(length);
    in.read(reinterpret_cast<char*>(block.data()), length);
  }
  return extension;
}

/// Nothing when the image is larger than `maxPixels`.
std::optional<GifImage> readImage(std::istream& in, uint64_t maxPixels) {
  GifImage image;
  image.left = readShort(in);
  image.top = readShort(in);
  image.width = readShort(in);
  image.height = readShort(in);
  const int packed = readByte(in);
  image.hasTable = packed & 0x80;
  image.interlaced = packed & 0x40;
  image.sorted = packed & 0x20;
  image.reserved = packed >> 3 & 3;
  if (image.hasTable) {
    image.tableDepth = (packed & 7) + 1;
    image.table = readTable(in, image.tableDepth);
  }
  const uint64_t pixels = static_cast<uint64_t>(image.width) * static_cast<uint64_t>(image.height);
  if (pixels > maxPixels) return {};
  image.pixels.resize(pixels);
  GifLzwDecoder decoder(in);
  for (const int y : orderRows(image.height, image.interlaced)) decoder.read(image.row(y));
  decoder.skipRest();
  return image;
}

/// Nothing for what ends the document, be it the trailer, the end of the file or something unknown.
std::optional<GifRecord> readRecord(std::istream& in, uint64_t maxPixels) {
  GifRecord record{.introducer = readByte(in)};
  if (record.introducer == GifRecord::kExtension) {
    record.extension = readExtension(in);
  } else if (record.introducer == GifRecord::kImage) {
    record.image = readImage(in, maxPixels);
  }
  if (!record.extension && !record.image) return {};
  return record;
}

/// False when it is no GIF file.
bool readHeader(std::istream& in, GifDocument& document) {
  for (size_t i = 0; i < 6; ++i) document.header[i] = static_cast<char>(readByte(in));
  if (!std::string_view(document.header.data()).starts_with("GIF")) return false;
  readScreen(in, document.screen);
  return true;
}

// Writing

using Bytes = std::vector<uint8_t>;

void writeByte(Bytes& out, int value) {
  out.push_back(static_cast<uint8_t>(value));
}

void writeShort(Bytes& out, int value) {
  writeByte(out, value);
  writeByte(out, value >> 8);
}

int packTableDepth(const GifTableInfo& info) {
  return info.tableDepth > 0 ? info.tableDepth - 1 : 0;
}

void writeTable(Bytes& out, const GifTableInfo& info) {
  for (const auto& color : info.table) out.insert(out.end(), color.begin(), color.end());
}

void writeScreen(Bytes& out, const GifLogicalScreen& screen) {
  const bool hasTable = screen.hasTable && !screen.table.empty();
  writeShort(out, screen.width);
  writeShort(out, screen.height);
  writeByte(out,
            hasTable << 7 | (screen.colorResolution - 1) << 4 | screen.sorted << 3 | packTableDepth(screen));
  writeByte(out, screen.backgroundIndex);
  writeByte(out, screen.pixelAspect);
  if (hasTable) writeTable(out, screen);
}

void writeSubBlocks(Bytes& out, const std::vector<GifSubBlock>& blocks) {
  for (const GifSubBlock& block : blocks) {
    writeByte(out, static_cast<int>(block.size()));
    out.insert(out.end(), block.begin(), block.end());
  }
  writeByte(out, 0);
}

/// Images without a table of their own may use more colours than their depth tells.
int findCodeSize(const GifImage& image) {
  const unsigned largest = image.pixels.empty() ? 0 : *std::ranges::max_element(image.pixels);
  return std::max({2, image.tableDepth, static_cast<int>(std::bit_width(largest))});
}

void writeImage(Bytes& out, const GifImage& image) {
  writeShort(out, image.left);
  writeShort(out, image.top);
  writeShort(out, image.width);
  writeShort(out, image.height);
  writeByte(out, image.hasTable << 7 | image.interlaced << 6 | image.sorted << 5 | image.reserved << 3 |
                     (image.hasTable ? packTableDepth(image) : 0));
  if (image.hasTable) writeTable(out, image);
  const int codeSize = findCodeSize(image);
  writeByte(out, codeSize);
  GifLzwEncoder encoder(codeSize, out);
  for (const int y : orderRows(image.height, image.interlaced)) encoder.write(image.row(y));
  encoder.finish();
}

void writeRecord(Bytes& out, const GifRecord& record) {
  writeByte(out, record.introducer);
  if (record.image) writeImage(out, *record.image);
  if (record.extension) {
    writeByte(out, record.extension->label);
    writeSubBlocks(out, record.extension->subBlocks);
  }
  if (record.appExtension) {
    const GifSubBlock& identifier = record.appExtension->identifier;
    writeByte(out, record.appExtension->label);
    writeByte(out, static_cast<int>(identifier.size()));
    out.insert(out.end(), identifier.begin(), identifier.end());
    writeSubBlocks(out, record.appExtension->subBlocks);
  }
}

// Animations

GifColorTable makeTable(const uint8_t* palette, int depth, int colorCount) {
  GifColorTable table(size_t{1} << depth);
  for (size_t i = 0; i < std::min(table.size(), static_cast<size_t>(colorCount)); ++i) {
    std::copy_n(palette + i * 3, 3, table[i].begin());
  }
  return table;
}

int findTableDepth(int colorCount) {
  return colorCount > 16 ? 8 : colorCount > 4 ? 4 : colorCount > 2 ? 2 : 1;
}

GifRecord makeLoopRecord() {
  constexpr std::string_view kIdentifier = "NETSCAPE2.0";
  GifRecord record{.introducer = GifRecord::kExtension};
  GifAppExtension& loop = record.appExtension.emplace();
  loop.label = kApplication;
  loop.identifier.assign(kIdentifier.begin(), kIdentifier.end());
  loop.subBlocks = {{1, 0, 0}};
  return record;
}

GifRecord makeDelayRecord(int delay) {
  GifRecord record{.introducer = GifRecord::kExtension};
  const int limited = std::clamp(delay, 0, kMaxShort);
  record.extension = {kGraphicsControl,
                      {{0, static_cast<uint8_t>(limited), static_cast<uint8_t>(limited >> 8), 0}}};
  return record;
}

int bendDelay(int delay, int frame, int frameCount, int curve) {
  if (curve == 0) return delay;
  const float factor = std::exp(0.1f * static_cast<float>(frame - 1) * static_cast<float>(curve) /
                                static_cast<float>(frameCount));
  const float bent = std::nearbyint(static_cast<float>(delay) * factor);
  return std::max(1, static_cast<int>(std::min<float>(bent, kMaxShort)));
}

/// The part of a frame that is not as in `shown`; all of it when nothing is.
UI::Rect findChange(const uint8_t* frame, const uint8_t* shown, int width, int height) {
  UI::Rect change;
  for (int y = 0; y < height; ++y, frame += width, shown += width) {
    const auto first = static_cast<int>(std::mismatch(frame, frame + width, shown).first - frame);
    if (first == width) continue;
    int last = width - 1;
    while (frame[last] == shown[last]) --last;
    change = UI::Rect::unite(change, {first, last, y, y});
  }
  return change.isEmpty() ? UI::Rect::fromSize(0, 0, width, height) : change;
}

GifImage cutImage(const uint8_t* frame, int frameWidth, const UI::Rect& part) {
  GifImage image;
  image.left = part.left;
  image.top = part.top;
  image.width = part.width();
  image.height = part.height();
  for (int y = part.top; y <= part.bottom; ++y) {
    const uint8_t* row = frame + static_cast<size_t>(y) * frameWidth;
    image.pixels.insert(image.pixels.end(), row + part.left, row + part.right + 1);
  }
  return image;
}

}  // namespace

std::unique_ptr<GifDocument> gifReadDocument(const char* path) {
  std::ifstream in(path, std::ios::binary);
  auto document = std::make_unique<GifDocument>();
  if (!in || !readHeader(in, *document)) return nullptr;
  uint64_t pixelsLeft = kMaxDocumentPixels;
  while (std::optional<GifRecord> record = readRecord(in, std::min(pixelsLeft, kMaxImagePixels))) {
    if (record->image) pixelsLeft -= record->image->pixels.size();
    document->records.push_back(std::move(*record));
  }
  return document;
}

void gifReadFirstImage(std::istream& in, GifDocument& document) {
  if (!readHeader(in, document)) return;
  while (std::optional<GifRecord> record = readRecord(in, kMaxImagePixels)) {
    document.records.push_back(std::move(*record));
    if (document.records.back().image) return;
  }
}

bool gifWriteDocument(const String& path, const GifDocument* document) {
  if (!document) return false;
  Bytes bytes(document->header.begin(), document->header.end() - 1);
  writeScreen(bytes, document->screen);
  for (const GifRecord& record : document->records) writeRecord(bytes, record);
  writeByte(bytes, kTrailer);
  Util::AtomicFile file(path);
  return file && file.Write(bytes) && file.Commit();
}

GifTransparency gifImageTransparency(const GifDocument& document, size_t index) {
  if (index == 0 || index > document.records.size()) return {};
  const std::optional<GifExtension>& control = document.records[index - 1].extension;
  if (!control || control->label != kGraphicsControl || control->subBlocks.size() != 1) return {};
  const GifSubBlock& block = control->subBlocks[0];
  if (block.size() != 4 || !(block[0] & 1)) return {};
  return {true, block[3]};
}

std::optional<GifFirstImage> gifFirstImage(const GifDocument& document) {
  const auto find = [&](bool withTable) -> std::optional<GifFirstImage> {
    for (size_t i = 0; i < document.records.size(); ++i) {
      const std::optional<GifImage>& image = document.records[i].image;
      if (!image || (withTable && !image->hasTable)) continue;
      return GifFirstImage{&*image, withTable ? &image->table : &document.screen.table,
                           gifImageTransparency(document, i)};
    }
    return {};
  };
  std::optional<GifFirstImage> found = find(true);
  return found || !document.screen.hasTable ? found : find(false);
}

int gifWriteAnimation(const String& path, const uint8_t* indices, int width, int height, int frameCount,
                      bool globalTable, const uint8_t* palette, int colorCount, int firstDelay,
                      int middleDelay, int lastDelay, int delayCurve) {
  if (frameCount < 1 || width < 1 || height < 1 || width > kMaxShort || height > kMaxShort) return 1;
  GifDocument document;
  const int depth = findTableDepth(colorCount);
  GifLogicalScreen& screen = document.screen;
  screen.width = width;
  screen.height = height;
  screen.colorResolution = screen.tableDepth = depth;
  screen.hasTable = globalTable;
  if (globalTable) screen.table = makeTable(palette, depth, colorCount);
  document.records.push_back(makeLoopRecord());

  const size_t frameSize = static_cast<size_t>(width) * static_cast<size_t>(height);
  for (int frame = 0; frame < frameCount; ++frame) {
    const uint8_t* pixels = indices + static_cast<size_t>(frame) * frameSize;
    const int delay = frame == 0                ? firstDelay
                      : frame == frameCount - 1 ? lastDelay
                                                : bendDelay(middleDelay, frame, frameCount, delayCurve);
    document.records.push_back(makeDelayRecord(delay));

    const bool isWhole = frame == 0 || !globalTable;
    GifImage image = cutImage(pixels, width,
                              isWhole ? UI::Rect::fromSize(0, 0, width, height)
                                      : findChange(pixels, pixels - frameSize, width, height));
    image.tableDepth = depth;
    image.hasTable = !globalTable;
    if (!globalTable) image.table = makeTable(palette + size_t{768} * frame, depth, 256);
    document.records.push_back({.introducer = GifRecord::kImage, .image = std::move(image)});
  }
  return gifWriteDocument(path, &document) ? 0 : 1;
}

namespace UI {
namespace {

/// Gives pixels that never change one index in all frames, so that dithering doesn't make them flicker.
void holdStillPixels(const PNG::Bitmap& original, std::vector<uint8_t>& indices, int frameCount) {
  const size_t frameSize = indices.size() / static_cast<size_t>(frameCount);
  for (size_t i = 0; i < frameSize; ++i) {
    const auto isStillIn = [&](PNG::Channel channel) {
      const std::vector<float>& plane = original.plane(channel);
      for (size_t at = i + frameSize; at < frameSize * frameCount; at += frameSize) {
        if (plane[at] != plane[i]) return false;
      }
      return true;
    };
    if (!isStillIn(PNG::kRed) || !isStillIn(PNG::kGreen) || !isStillIn(PNG::kBlue)) continue;
    for (size_t at = i; at < frameSize * frameCount; at += frameSize) indices[at] = indices[i];
  }
}

}  // namespace

int saveQuantizedGIF(const std::shared_ptr<DIBits>& bits, int frameCount, int delay, const String& path,
                     KMeans::Progress progress, void* context) {
  const bool isSound = bits && frameCount >= 1 && bits->getWidth() > 0 && bits->getHeight() >= frameCount &&
                       int64_t{bits->getWidth()} * bits->getHeight() <= int64_t{PNG::kMaxPixels};
  if (!isSound) return 1;
  constexpr unsigned kMaxColors = 256;
  const PNG::Bitmap original = PNG::copyColors(bits.get());
  PNG::Bitmap quantized = original;
  std::vector<uint8_t> palette(kMaxColors * 3);
  std::vector<uint8_t> indices(original.pixelCount());
  unsigned colorCount = 0;
  quantizeColors(quantized, kMaxColors, palette.data(), indices.data(), &colorCount, 4, progress, context,
                 8.0f);

  const int frameHeight = bits->getHeight() / frameCount;
  indices.resize(static_cast<size_t>(bits->getWidth()) * frameHeight * frameCount);
  holdStillPixels(original, indices, frameCount);
  return gifWriteAnimation(Util::Path::ToNative(path), indices.data(), bits->getWidth(), frameHeight,
                           frameCount, true, palette.data(), static_cast<int>(colorCount), delay, delay,
                           delay, 0);
}

}  // namespace UI
