#include "Canvas/UI/Drawing/PNGCodec.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "Canvas/UI/Drawing/DIBits.h"
#include "tests/Support/Noise.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

using testing::ElementsAre;
using UI::PNG::Bitmap;
using UI::PNG::Result;
using UI::PNG::WriteOptions;

using Pixel = std::array<float, 4>;
using Paint = std::function<Pixel(unsigned x, unsigned y)>;

Bitmap makeBitmap(unsigned width, unsigned height, bool withAlpha, const Paint& paint) {
  Bitmap bitmap(width, height);
  bitmap.resize(width, height, withAlpha);
  for (unsigned y = 0; y < height; ++y) {
    for (unsigned x = 0; x < width; ++x) {
      const Pixel pixel = paint(x, y);
      for (const UI::PNG::Channel channel : {UI::PNG::kRed, UI::PNG::kGreen, UI::PNG::kBlue}) {
        bitmap.row(channel, y)[x] = pixel[channel];
      }
      if (withAlpha) bitmap.row(UI::PNG::kAlpha, y)[x] = pixel[3];
    }
  }
  return bitmap;
}

Pixel at(const Bitmap& bitmap, unsigned x, unsigned y) {
  return {bitmap.row(UI::PNG::kRed, y)[x], bitmap.row(UI::PNG::kGreen, y)[x],
          bitmap.row(UI::PNG::kBlue, y)[x], bitmap.hasAlpha() ? bitmap.row(UI::PNG::kAlpha, y)[x] : 255.0f};
}

/// The data of a chunk of a PNG file; "none" when it has no such chunk.
std::string findChunk(const std::string& file, std::string_view type) {
  for (size_t at = 8; at + 12 <= file.size();) {
    size_t length = 0;
    for (size_t i = 0; i < 4; ++i) length = length << 8 | static_cast<uint8_t>(file[at + i]);
    if (file.compare(at + 4, 4, type) == 0) return file.substr(at + 8, length);
    at += length + 12;
  }
  return "none";
}

class PNGCodecTest : public testing::Test {
 protected:
  std::string write(Bitmap& bitmap, const WriteOptions& options = {}, bool sixteenBit = false) {
    EXPECT_EQ(UI::PNG::writeFile(m_path.c_str(), bitmap, sixteenBit, false, nullptr, nullptr, options),
              Result::kDone);
    return m_folder.read("a.png");
  }
  Bitmap readBack() {
    Bitmap bitmap(0, 0);
    EXPECT_EQ(UI::PNG::readFile(m_path.c_str(), bitmap, false), Result::kDone);
    return bitmap;
  }

  const TemporaryFolder m_folder;
  const std::string m_path = m_folder / "a.png";
};

/// `count` colours, one pixel each.
Paint countedColors(unsigned count) {
  return [=](unsigned x, unsigned) -> Pixel {
    const unsigned i = x % count;
    return {static_cast<float>(i % 256), static_cast<float>(i / 256), 7, 255};
  };
}

TEST_F(PNGCodecTest, ChoosesTheSmallestForm) {
  constexpr char kPalette = 3, kRGB = 2, kRGBA = 6;
  const Paint partlyClear = [](unsigned x, unsigned) -> Pixel { return {9, 9, 9, x == 1 ? 128.0f : 255.0f}; };
  const Paint clearBeside256 = [](unsigned x, unsigned) -> Pixel {
    return x == 256 ? Pixel{0, 0, 7, 0} : countedColors(256)(x, 0);
  };
  const struct {
    const char* name;
    unsigned width;
    bool withAlpha;
    Paint paint;
    int bitDepth;
    char colorType;
    size_t paletteSize;
  } kCases[] = {
      {"two colours", 300, false, countedColors(2), 1, kPalette, 2},
      {"three colours", 300, false, countedColors(3), 2, kPalette, 3},
      {"four colours", 300, false, countedColors(4), 2, kPalette, 4},
      {"five colours", 300, false, countedColors(5), 4, kPalette, 5},
      {"16 colours", 300, false, countedColors(16), 4, kPalette, 16},
      {"17 colours", 300, false, countedColors(17), 8, kPalette, 17},
      {"256 colours", 300, false, countedColors(256), 8, kPalette, 256},
      {"257 colours", 300, false, countedColors(257), 8, kRGB, 0},
      {"opaque alpha plane", 300, true, countedColors(2), 1, kPalette, 2},
      {"half-transparent pixel", 3, true, partlyClear, 8, kRGBA, 0},
      {"256 colours and clear pixels", 257, true, clearBeside256, 8, kRGBA, 0},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.name);
    Bitmap bitmap = makeBitmap(test.width, 2, test.withAlpha, test.paint);
    const std::string file = write(bitmap);
    const std::string header = findChunk(file, "IHDR");
    EXPECT_EQ(header[8], test.bitDepth);
    EXPECT_EQ(header[9], test.colorType);
    const std::string palette = findChunk(file, "PLTE");
    EXPECT_EQ(palette == "none" ? 0 : palette.size() / 3, test.paletteSize);
    EXPECT_EQ(findChunk(file, "tRNS"), "none");
    const Bitmap result = readBack();
    for (unsigned x = 0; x < test.width; ++x) ASSERT_EQ(at(result, x, 1), test.paint(x, 1)) << x;
  }
}

TEST_F(PNGCodecTest, ClearPixelsShareOnePaletteEntry) {
  // White, black and, in colours that must not count, clear.
  const Paint paint = [](unsigned x, unsigned) -> Pixel {
    if (x == 0) return {255, 255, 255, 255};
    return x == 1 ? Pixel{0, 0, 0, 255} : Pixel{static_cast<float>(x), 3, 4, 0};
  };
  Bitmap bitmap = makeBitmap(9, 1, true, paint);
  const std::string sorted = write(bitmap);
  EXPECT_EQ(findChunk(sorted, "PLTE"), std::string("\1\0\0\0\0\0\xff\xff\xff", 9));
  EXPECT_EQ(findChunk(sorted, "tRNS"), std::string("\0", 1));
  EXPECT_EQ(at(bitmap, 5, 0), (Pixel{255, 255, 255, 0}));
  const Bitmap result = readBack();
  EXPECT_EQ(at(result, 0, 0), (Pixel{255, 255, 255, 255}));
  EXPECT_EQ(at(result, 1, 0), (Pixel{0, 0, 0, 255}));
  EXPECT_EQ(at(result, 5, 0), (Pixel{1, 0, 0, 0}));

  EXPECT_EQ(findChunk(write(bitmap, {.sortPalette = false}), "PLTE"),
            std::string("\1\0\0\xff\xff\xff\0\0\0", 9));

  Bitmap clear = makeBitmap(3, 3, true, [](unsigned, unsigned) { return Pixel{50, 60, 70, 0}; });
  const std::string file = write(clear);
  EXPECT_EQ(findChunk(file, "IHDR")[8], 1);
  EXPECT_EQ(findChunk(file, "PLTE"), std::string("\0\0\0\xff\xff\xff", 6));
}

TEST_F(PNGCodecTest, RoundsAndClampsValues) {
  Bitmap bitmap = makeBitmap(3, 1, false, [](unsigned x, unsigned) -> Pixel {
    if (x == 0) return {2.5f, 3.5f, 0.4f, 0};
    return x == 1 ? Pixel{-7, 300, NAN, 0} : Pixel{255, 254.6f, 1, 0};
  });
  write(bitmap);
  const Bitmap bytes = readBack();
  EXPECT_EQ(at(bytes, 0, 0), (Pixel{2, 4, 0, 255}));
  EXPECT_EQ(at(bytes, 1, 0), (Pixel{0, 255, 0, 255}));
  EXPECT_EQ(at(bytes, 2, 0), (Pixel{255, 255, 1, 255}));

  const std::string file = write(bitmap, {.filter = 0, .memoryLevel = 1}, true);
  EXPECT_EQ(findChunk(file, "IHDR").substr(8, 2), "\x10\x02");
  // The high byte alone comes back: 255 is 65280, not 65535, and 254.6 is 65178.
  EXPECT_EQ(at(readBack(), 2, 0), (Pixel{255, 254, 1, 255}));
}

/// Smooth colours, which filters help with, and enough of them to need no palette.
Pixel paintGradient(unsigned x, unsigned y) {
  return {static_cast<float>(x * 4), static_cast<float>(y * 4), static_cast<float>((x * y) % 64), 255};
}

struct Progress {
  std::vector<float> reports;
  size_t cancelAt = 1000;
  static bool report(void* context, float percent) {
    auto& self = *static_cast<Progress*>(context);
    self.reports.push_back(percent);
    return self.reports.size() <= self.cancelAt;
  }
};

TEST_F(PNGCodecTest, FindsSettingsForASmallerFile) {
  Bitmap bitmap = makeBitmap(60, 60, false, paintGradient);
  const size_t plainSize = write(bitmap).size();
  Progress progress;
  const auto optimise = [&] {
    return UI::PNG::writeFile(m_path.c_str(), bitmap, false, true, Progress::report, &progress, {});
  };
  ASSERT_EQ(optimise(), Result::kDone);
  const std::string best = m_folder.read("a.png");
  EXPECT_LT(best.size(), plainSize);
  EXPECT_EQ(at(readBack(), 7, 50), paintGradient(7, 50));
  ASSERT_EQ(progress.reports.size(), 38u);
  for (size_t i = 0; i < progress.reports.size(); ++i) {
    EXPECT_FLOAT_EQ(progress.reports[i], std::min<size_t>(i, 35) * 100.0f / 37.0f);
  }

  for (const size_t cancelAt : {0, 20, 37}) {
    progress = {.reports = {}, .cancelAt = cancelAt};
    EXPECT_EQ(optimise(), Result::kCancelled);
    EXPECT_EQ(m_folder.read("a.png"), best);
  }
  progress = {.reports = {}, .cancelAt = 0};
  EXPECT_EQ(
      UI::PNG::writeFile((m_folder / "b.png").c_str(), bitmap, false, true, Progress::report, &progress, {}),
      Result::kCancelled);
  EXPECT_FALSE(std::filesystem::exists(m_folder / "b.png"));
}

TEST_F(PNGCodecTest, SavesTheColorsOfABitmap) {
  const auto bits = std::make_shared<UI::DIBits>(UI::Size{3, 2}, 0x80112233u);
  bits->getPixels()[4] = 0x00FF8001;
  const auto save = [&](const std::shared_ptr<UI::DIBits>& saved) {
    return UI::PNG::saveDIBits(saved, (m_path + "/").c_str(), nullptr, nullptr, false);
  };
  ASSERT_EQ(save(bits), Result::kDone);
  const Bitmap result = readBack();
  EXPECT_EQ(at(result, 0, 0), (Pixel{0x11, 0x22, 0x33, 255}));
  EXPECT_EQ(at(result, 1, 1), (Pixel{0xFF, 0x80, 0x01, 255}));
  const std::string file = m_folder.read("a.png");
  EXPECT_EQ(save(std::make_shared<UI::DIBits>()), Result::kFailed);
  EXPECT_EQ(save(nullptr), Result::kFailed);
  EXPECT_EQ(m_folder.read("a.png"), file);
}

TEST_F(PNGCodecTest, ReportsWhatCanNotBeWritten) {
  Bitmap bitmap(2, 2);
  Bitmap empty(0, 5);
  m_folder.write("a.png", "old");
  const auto writeTo = [](const std::string& path, Bitmap& pixels, bool optimise) {
    return UI::PNG::writeFile(path.c_str(), pixels, false, optimise, nullptr, nullptr, {});
  };
  EXPECT_EQ(writeTo(m_folder / "missing/a.png", bitmap, false), Result::kCannotOpen);
  EXPECT_EQ(writeTo(m_path, empty, false), Result::kFailed);
  EXPECT_EQ(writeTo(m_path, empty, true), Result::kFailed);
  EXPECT_EQ(m_folder.read("a.png"), "old");
}

TEST_F(PNGCodecTest, DamagedFilesAreRefused) {
  Bitmap written = makeBitmap(20, 20, true, [](unsigned x, unsigned y) -> Pixel {
    return {static_cast<float>(x * 9), static_cast<float>(y * 9), 5, static_cast<float>(x + y * 2)};
  });
  const std::string file = write(written);
  Bitmap bitmap(1, 1);
  const auto readBytes = [&](const std::string& bytes) {
    return UI::PNG::readMemory(bytes.data(), static_cast<uint32_t>(bytes.size()), bitmap);
  };
  ASSERT_EQ(readBytes(file), Result::kDone);
  EXPECT_FALSE(bitmap.hasAlpha());
  EXPECT_EQ(at(bitmap, 3, 4), (Pixel{27, 36, 5, 255}));

  for (size_t length = 0; length < file.size(); ++length) {
    ASSERT_EQ(readBytes(file.substr(0, length)), Result::kFailed) << length;
  }
  for (size_t i = 0; i < file.size(); ++i) {
    std::string damaged = file;
    damaged[i] = static_cast<char>(damaged[i] ^ 0x55);
    readBytes(damaged);  // the sanitizers watch; some bytes don't matter
  }
  EXPECT_EQ(UI::PNG::readFile((m_folder / "missing.png").c_str(), bitmap, true), Result::kCannotOpen);

  // The rows before the damage are still there for who asks for them.
  const std::vector<float> values = noise(200 * 200);
  Bitmap large = makeBitmap(200, 200, true, [&](unsigned x, unsigned y) -> Pixel {
    return {1, 2, std::floor(values[y * 200 + x] * 100 + 100), 3};
  });
  const std::string largeFile = write(large);
  m_folder.write("a.png", largeFile.substr(0, largeFile.size() / 2));
  EXPECT_EQ(UI::PNG::readFile(m_path.c_str(), bitmap, false), Result::kFailed);
  EXPECT_EQ(UI::PNG::readFile(m_path.c_str(), bitmap, true), Result::kDone);
  EXPECT_EQ(at(bitmap, 3, 0), at(large, 3, 0));
  EXPECT_EQ(at(bitmap, 3, 199), (Pixel{0, 0, 0, 0}));
  m_folder.write("a.png", file.substr(0, 20));
  EXPECT_EQ(UI::PNG::readFile(m_path.c_str(), bitmap, true), Result::kFailed);
}

TEST_F(PNGCodecTest, RefusesHugePicturesBeforeItMakesRoomForThem) {
  using namespace std::string_view_literals;
  // Grey pixels, 8192 rows, without any data: only the size tells the two apart.
  const auto read = [this](std::string_view width, std::string_view checksum) {
    std::string file("\x89PNG\r\n\x1a\n\0\0\0\rIHDR"sv);
    file.append(width)
        .append("\0\0\x20\0\x08\0\0\0\0"sv)
        .append(checksum)
        .append("\0\0\0\0IDAT\x35\xaf\x06\x1e"sv);
    m_folder.write("a.png", file);
    Bitmap bitmap(1, 1);
    return UI::PNG::readFile(m_path.c_str(), bitmap, true);
  };
  EXPECT_EQ(read("\0\0\0\x64"sv, "\x09\x51\xbe\x58"sv), Result::kDone);
  EXPECT_EQ(read("\0\0\x20\x01"sv, "\xb8\x03\xfe\xbb"sv), Result::kFailed);
}

}  // namespace
