#include "Canvas/UI/Drawing/GIFCodec.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdint>
#include <sstream>
#include <string>
#include <vector>

#include "Canvas/UI/Drawing/DIBits.h"
#include "tests/Support/Noise.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

using testing::ElementsAre;

/// Made by another program: four colours, the rows in the order of an interlaced image.
constexpr uint8_t kInterlacedFile[] = {0x47, 0x49, 0x46, 0x38, 0x39, 0x61, 0x06, 0x00, 0x05, 0x00, 0xf1, 0x03,
                                       0x00, 0xff, 0x00, 0x00, 0x00, 0xff, 0x00, 0x00, 0x00, 0xff, 0xff, 0xff,
                                       0xff, 0x21, 0xf9, 0x04, 0x00, 0x00, 0x00, 0x00, 0x00, 0x2c, 0x00, 0x00,
                                       0x00, 0x00, 0x06, 0x00, 0x05, 0x00, 0x40, 0x02, 0x0c, 0x04, 0x12, 0x22,
                                       0xc6, 0x30, 0x0f, 0x0d, 0x52, 0x47, 0x8c, 0x53, 0x00, 0x00, 0x3b};

/// Red, green and blue are 'r', 'g' and 'b', everything else is '.'.
std::vector<std::string> draw(const GifImage& image, const GifColorTable& table) {
  std::vector<std::string> rows;
  for (int y = 0; y < image.height; ++y) {
    rows.emplace_back();
    for (const uint8_t index : image.row(y)) {
      const auto [red, green, blue] = table.at(index);
      rows.back() += red && green ? '.' : red ? 'r' : green ? 'g' : blue ? 'b' : '.';
    }
  }
  return rows;
}

class GIFCodecTest : public testing::Test {
 protected:
  std::unique_ptr<GifDocument> read(std::string_view bytes) {
    m_folder.write("a.gif", bytes);
    return gifReadDocument(m_path.c_str());
  }
  std::unique_ptr<GifDocument> readBack() { return gifReadDocument(m_path.c_str()); }

  /// Frames of 4 by 2 pixels.
  int animate(const std::vector<uint8_t>& indices, int colorCount, bool globalTable = true,
              int middleDelay = 20, int curve = 0) {
    const int frameCount = static_cast<int>(indices.size() / 8);
    const std::vector<uint8_t> palette(768 * static_cast<size_t>(frameCount), 9);
    return gifWriteAnimation(m_path.c_str(), indices.data(), 4, 2, frameCount, globalTable, palette.data(),
                             colorCount, 10, middleDelay, 30, curve);
  }

  const TemporaryFolder m_folder;
  const std::string m_path = m_folder / "a.gif";
};

TEST_F(GIFCodecTest, ReadsWhatOthersWrite) {
  const std::string file(std::begin(kInterlacedFile), std::end(kInterlacedFile));
  const std::vector<std::string> kPicture = {"rrggbb", "rrggbb", "......", "rgb.rg", "rrrrrr"};
  std::unique_ptr<GifDocument> document = read(file);
  ASSERT_TRUE(document);
  const auto first = gifFirstImage(*document);
  ASSERT_TRUE(first);
  EXPECT_EQ(draw(*first->image, *first->table), kPicture);
  EXPECT_FALSE(first->transparency.isTransparent);

  // The image has no depth of its own, yet it must be written so that it can be read.
  ASSERT_TRUE(gifWriteDocument(m_path.c_str(), document.get()));
  document = readBack();
  EXPECT_EQ(draw(*document->records[1].image, document->screen.table), kPicture);
  EXPECT_FALSE(read("JIF89a"));
  EXPECT_FALSE(gifReadDocument((m_folder / "missing.gif").c_str()));
}

TEST_F(GIFCodecTest, FindsTransparency) {
  GifDocument document;
  document.records.resize(2);
  GifExtension& control = document.records[0].extension.emplace();
  control = {0xF9, {{1, 0, 0, 7}}};
  EXPECT_FALSE(gifFirstImage(document));
  GifImage& image = document.records[1].image.emplace();
  EXPECT_FALSE(gifFirstImage(document));  // there are no colours
  image.hasTable = true;
  ASSERT_TRUE(gifFirstImage(document));
  EXPECT_EQ(gifFirstImage(document)->transparency.index, 7);
  EXPECT_TRUE(gifImageTransparency(document, 1).isTransparent);
  EXPECT_FALSE(gifImageTransparency(document, 0).isTransparent);
  control.subBlocks[0][0] = 0xFE;
  EXPECT_FALSE(gifImageTransparency(document, 1).isTransparent);
}

TEST_F(GIFCodecTest, WritesOnlyWhatChanges) {
  ASSERT_EQ(animate({1, 1, 1, 1, 1, 1, 1, 1,   //
                     1, 1, 1, 1, 1, 1, 0, 1,   // one pixel
                     1, 1, 1, 1, 1, 1, 0, 1,   // nothing
                     1, 1, 0, 1, 1, 0, 0, 1},  // two pixels at the corners of a square
                    2),
            0);
  const std::unique_ptr<GifDocument> document = readBack();
  ASSERT_EQ(document->records.size(), 9u);
  const auto describe = [&](size_t frame) {
    const GifImage& image = *document->records[frame * 2 + 2].image;
    return std::vector<int>{image.left, image.top, image.width, image.height};
  };
  EXPECT_THAT(describe(0), ElementsAre(0, 0, 4, 2));
  EXPECT_THAT(describe(1), ElementsAre(2, 1, 1, 1));
  EXPECT_THAT(describe(2), ElementsAre(0, 0, 4, 2));
  EXPECT_THAT(describe(3), ElementsAre(1, 0, 2, 2));
  EXPECT_THAT(document->records[8].image->pixels, ElementsAre(1, 0, 0, 0));
}

TEST_F(GIFCodecTest, TablesFitTheColors) {
  const std::vector<uint8_t> frame(8);
  const struct {
    int colorCount;
    size_t tableSize;
    int screenFlags;
    char codeSize;
  } kCases[] = {{1, 2, 0x80, 2},  {2, 2, 0x80, 2},   {3, 4, 0x91, 2},    {4, 4, 0x91, 2},
                {5, 16, 0xB3, 4}, {16, 16, 0xB3, 4}, {17, 256, 0xF7, 8}, {256, 256, 0xF7, 8}};
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.colorCount);
    ASSERT_EQ(animate(frame, test.colorCount), 0);
    const std::string file = m_folder.read("a.gif");
    EXPECT_EQ(static_cast<uint8_t>(file[10]), test.screenFlags);
    const size_t records = 13 + test.tableSize * 3;
    EXPECT_EQ(file.substr(records, 27),
              std::string("\x21\xFF\x0BNETSCAPE2.0\x03\x01\0\0\0\x21\xF9\x04\0\x0A\0\0\0", 27));
    EXPECT_EQ(file.substr(records + 27, 11), std::string("\x2C\0\0\0\0\x04\0\x02\0\0", 10) + test.codeSize);
  }
  ASSERT_EQ(animate(frame, 256, false), 0);
  const std::string file = m_folder.read("a.gif");
  EXPECT_EQ(file[10], 0x77);
  EXPECT_EQ(static_cast<uint8_t>(file[13 + 27 + 9]), 0x87);
  EXPECT_EQ(readBack()->records[2].image->table.size(), 256u);
}

TEST_F(GIFCodecTest, DelaysFollowACurve) {
  const auto readDelays = [&](size_t frameCount, int middleDelay, int curve) {
    EXPECT_EQ(animate(std::vector<uint8_t>(8 * frameCount), 2, true, middleDelay, curve), 0);
    std::vector<int> delays;
    const std::unique_ptr<GifDocument> document = readBack();
    for (size_t i = 1; i < document->records.size(); i += 2) {
      const GifSubBlock& block = document->records[i].extension->subBlocks.at(0);
      delays.push_back(block[1] | block[2] << 8);
    }
    return delays;
  };
  EXPECT_THAT(readDelays(1, 20, 0), ElementsAre(10));
  EXPECT_THAT(readDelays(2, 20, 0), ElementsAre(10, 30));
  EXPECT_THAT(readDelays(5, 300, 0), ElementsAre(10, 300, 300, 300, 30));
  // 20 e^(0.1 * 25 / 5) = 32.97 and 20 e^1 = 54.4
  EXPECT_THAT(readDelays(5, 20, 25), ElementsAre(10, 20, 33, 54, 30));
  EXPECT_THAT(readDelays(4, 1, -100), ElementsAre(10, 1, 1, 30));
  EXPECT_THAT(readDelays(4, 20, 100000), ElementsAre(10, 20, 65535, 30));
}

/// One frame of 500 by 500 pixels.
size_t writeLarge(const std::string& path, const std::vector<uint8_t>& pixels) {
  const std::vector<uint8_t> palette(768);
  EXPECT_EQ(
      gifWriteAnimation(path.c_str(), pixels.data(), 500, 500, 1, true, palette.data(), 256, 0, 0, 0, 0), 0);
  return std::filesystem::file_size(path);
}

TEST_F(GIFCodecTest, PacksPixels) {
  std::vector<uint8_t> pixels;
  for (const float value : noise(500 * 500)) pixels.push_back(static_cast<uint8_t>((value + 1) * 127));
  // 12 bits for nearly every pixel, and the table starts anew again and again.
  EXPECT_LT(writeLarge(m_path, pixels), 500 * 500 * 12 / 8 * 1.01);
  EXPECT_EQ(readBack()->records[2].image->pixels, pixels);

  pixels.assign(500 * 500, 3);
  EXPECT_LT(writeLarge(m_path, pixels), 2500u);
  EXPECT_EQ(readBack()->records[2].image->pixels, pixels);
}

TEST_F(GIFCodecTest, GoesOnWithAFullTable) {
  // An encoder may keep its table when it is full. Codes of single pixels alone fill it, and go on at 12
  // bits.
  std::string file("GIF89a\0\0\0\0\0\0\0\x2C\0\0\0\0\x58\x1B\x01\0\0\x08", 24);  // 7000 by 1 pixels
  uint32_t bits = 0;
  int bitCount = 0, width = 9, next = 257;
  std::string data;
  const auto put = [&](int code) {
    bits |= static_cast<uint32_t>(code) << bitCount;
    for (bitCount += width; bitCount >= 8; bitCount -= 8, bits >>= 8) data += static_cast<char>(bits);
    if (++next > 1 << width && width < 12) ++width;
  };
  put(256);
  for (int i = 0; i < 7000; ++i) put(i % 251);
  data += static_cast<char>(bits);
  for (size_t at = 0; at < data.size(); at += 255) {
    const std::string block = data.substr(at, 255);
    file += static_cast<char>(block.size());
    file += block;
  }
  const std::unique_ptr<GifDocument> document = read(file + std::string("\0;", 2));
  ASSERT_EQ(document->records.size(), 1u);
  const std::vector<uint8_t>& pixels = document->records[0].image->pixels;
  ASSERT_EQ(pixels.size(), 7000u);
  for (size_t i = 0; i < pixels.size(); ++i) ASSERT_EQ(pixels[i], i % 251) << i;
}

TEST_F(GIFCodecTest, DamageCostsPixelsAndNoMore) {
  std::vector<uint8_t> indices(8 * 3);
  for (size_t i = 0; i < indices.size(); ++i) indices[i] = static_cast<uint8_t>(i * i % 5);
  ASSERT_EQ(animate(indices, 5), 0);
  const std::string file = m_folder.read("a.gif");
  const auto readStream = [](const std::string& bytes) {
    std::istringstream in(bytes);
    GifDocument document;
    gifReadFirstImage(in, document);
    return document;
  };
  EXPECT_EQ(readStream(file).records.size(), 3u);
  for (size_t length = 0; length < file.size(); ++length) {
    const std::unique_ptr<GifDocument> document = read(file.substr(0, length));
    ASSERT_EQ(document != nullptr, length >= 3) << length;
  }
  for (size_t i = 0; i < file.size(); ++i) {
    for (const int flip : {0x10, 0xFF}) {
      std::string damaged = file;
      damaged[i] = static_cast<char>(damaged[i] ^ flip);
      readStream(damaged);  // the sanitizers watch
      read(damaged);
    }
  }
}

TEST_F(GIFCodecTest, AFewBytesCanNotAskForGigabytes) {
  const std::string header("GIF89a\0\0\0\0\0\0\0", 13);
  const std::string huge("\x2C\0\0\0\0\xFF\xFF\xFF\xFF\0\x08\0", 12);
  EXPECT_TRUE(read(header + huge)->records.empty());
  // 8192 by 8192 is allowed, but not many times.
  std::string many = header;
  for (int i = 0; i < 50; ++i) many += std::string("\x2C\0\0\0\0\0\x20\0\x20\0\x08\0", 12);
  EXPECT_EQ(read(many)->records.size(), 4u);
}

TEST_F(GIFCodecTest, SavesFramesOfABitmap) {
  // Two frames: a grey gradient that stays, and a corner that turns from red to blue.
  const auto bits = std::make_shared<UI::DIBits>(UI::Size{32, 64}, 0u);
  for (uint32_t y = 0; y < 64; ++y) {
    for (uint32_t x = 0; x < 32; ++x) {
      const uint32_t gray = x * 8 + y % 32 / 4;
      const bool isCorner = x < 4 && y % 32 < 4;
      bits->getPixels()[y * 32 + x] = isCorner ? (y < 32 ? 0xFF0000 : 0x0000FF) : gray * 0x010101;
    }
  }
  const auto save = [&](int frameCount, const std::string& path) {
    return UI::saveQuantizedGIF(bits, frameCount, 12, path.c_str(), nullptr, nullptr);
  };
  ASSERT_EQ(save(2, m_path), 0);
  const std::unique_ptr<GifDocument> document = readBack();
  ASSERT_EQ(document->records.size(), 5u);
  const GifImage& first = *document->records[2].image;
  const GifImage& second = *document->records[4].image;
  EXPECT_EQ(first.height, 32);
  EXPECT_EQ(second.width, 4);
  EXPECT_EQ(second.height, 4);
  const GifColorTable& table = document->screen.table;
  EXPECT_NEAR(table[first.row(20)[16]][1], 133, 6);
  EXPECT_GT(table[first.row(1)[1]][0], 240);
  EXPECT_GT(table[second.row(1)[1]][2], 240);

  const std::string file = m_folder.read("a.gif");
  EXPECT_NE(save(0, m_path), 0);
  EXPECT_NE(save(65, m_path), 0);
  EXPECT_NE(save(2, m_folder / "missing/a.gif"), 0);
  EXPECT_NE(UI::saveQuantizedGIF(nullptr, 1, 1, m_path.c_str(), nullptr, nullptr), 0);
  EXPECT_EQ(m_folder.read("a.gif"), file);
}

}  // namespace
