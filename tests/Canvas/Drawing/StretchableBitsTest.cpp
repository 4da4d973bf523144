#include "Canvas/UI/Drawing/StretchableBits.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Drawing/EmbeddedImages.h"
#include "Canvas/UI/Drawing/FilmStrip.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"
#include "Canvas/UI/Drawing/PNGCodec.h"
#include "qBBase/Util/ResourceManager.h"
#include "tests/Support/Pixels.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

using UI::DIBits;
using UI::FilmStrip;
using UI::Rect;
using UI::Size;
using UI::StretchableBits;

const std::map<uint32_t, char> kLegend = [] {
  std::map<uint32_t, char> legend{{0, ' '}, {0xFF000000, '.'}};
  for (const char letter : std::string("abcdefghi")) legend[0xFF000000 + uint32_t(letter)] = letter;
  return legend;
}();

std::string textOf(const DIBits& bits) {
  const struct {
    const DIBits& bits;
    int width, height;
    uint32_t at(int x, int y) const { return bits.getPixels()[uint32_t(y) * bits.getStride() + uint32_t(x)]; }
  } picture{bits, bits.getWidth(), bits.getHeight()};
  return letters(picture, kLegend);
}

/// Pictures in the resources, written as letters.
class LetterPictures : public testing::Test {
 protected:
  LetterPictures() { ResourceManager::Instance().SetOverrideFolder(String(folder.path().c_str())); }
  ~LetterPictures() override { ResourceManager::Instance().SetOverrideFolder({}); }

  void write(const char* name, int width, const std::string& text) {
    const auto bits = std::make_shared<DIBits>(Size{width, int(text.size()) / width});
    for (size_t i = 0; i < text.size(); ++i) bits->getPixels()[i] = 0xFF000000 + uint32_t(text[i]);
    ASSERT_EQ(UI::PNG::saveDIBits(bits, String((folder / name).c_str()), nullptr, nullptr, false),
              UI::PNG::Result::kDone);
  }

  TemporaryFolder folder;
};

TEST_F(LetterPictures, StretchButKeepTheirCorners) {
  write("Button.png", 4, "abbcdeefdeefghhi");
  StretchableBits button("Button.png", 1, 1, 1, 1);
  EXPECT_EQ(textOf(*button.getBits()), "\nabbc\ndeef\ndeef\nghhi\n");
  EXPECT_NE(button.getBits(), UI::getEmbeddedImage("Button.png"));
  EXPECT_EQ(button.getMinimumSize(), (Size{2, 2}));

  button.setSize(7, 3);
  EXPECT_EQ(textOf(*button.getBits()), "\nabbbbbc\ndeeeeef\nghhhhhi\n");
  button.setSize(2, 5);
  EXPECT_EQ(textOf(*button.getBits()), "\nac\ndf\ndf\ndf\ngi\n");

  // Neither the same size nor one without room for the borders changes anything.
  const std::shared_ptr<DIBits> before = button.getBits();
  button.setSize(2, 5);
  button.setSize(1, 9);
  button.setSize(9, 1);
  EXPECT_EQ(button.getBits(), before);

  button.colorize(0xFF000000 + 'b', false);
  EXPECT_EQ(textOf(*button.getBits()), "\nbb\nbb\nbb\nbb\nbb\n");
}

TEST_F(LetterPictures, ThatAreAllBorderLetTheGroundThrough) {
  write("Border.png", 2, "abcd");
  StretchableBits border("Border.png", 1, 1, 1, 1);
  border.setSize(4, 3);
  UI::MemoryDrawContext context("Test");
  context.resize({4, 3}, 1);
  context.fillRect({0, 3, 0, 2}, UI::DrawContext::kFill, 'i', 255);
  context.drawImage(border.getImage(), UI::Point{0, 0}, 255);
  EXPECT_EQ(textOf(*context.copyToDIBits()), "\naiib\niiii\nciid\n");
}

TEST_F(LetterPictures, ThatAreMissingHaveNoSize) {
  StretchableBits missing("Missing.png", 1, 1, 1, 1);
  missing.setSize(10, 10);
  missing.setWidth(5);
  missing.setGamma(50);
  missing.colorize(1, true);
  EXPECT_FALSE(missing.getBits());
  EXPECT_EQ(missing.getSize(), Size());
  EXPECT_TRUE(missing.getRect().isEmpty());
}

TEST_F(LetterPictures, StretchFromTheVariantThatFits) {
  write("Edge.png", 2, "ab");
  write("Edge@2x.png", 4, "cdefcdef");
  const auto image = UI::Image::create(String("Edge.png"));
  for (const auto& [scale, expected] :
       {std::pair(1.0f, "\nbb\nbb\n"), {2.0f, "\neeff\neeff\neeff\neeff\n"}}) {
    UI::MemoryDrawContext context("Test");
    context.resize({2, 2}, scale);
    context.drawImageRect(image, {1, 1, 0, 0}, {0, 1, 0, 1}, 255);
    EXPECT_EQ(textOf(*context.copyToDIBits()), expected);
  }
}

/// The letters a frame drew.
std::string drawFrame(const FilmStrip& strip, unsigned frame, float scale) {
  UI::MemoryDrawContext context("Test");
  context.resize({3, 2}, scale);
  strip.drawFrame(context, frame, {1, 0}, 255);
  return textOf(*context.copyToDIBits());
}

TEST_F(LetterPictures, AreFramesOfAStrip) {
  write("Strip.png", 6, "aabbccaabbcc");
  write("Strip@2x.png", 12, "adadbebecfcfadadbebecfcfadadbebecfcfadadbebecfcf");
  const FilmStrip strip("Strip.png", [](unsigned frame) { return Rect::fromSize(int(frame) * 2, 0, 2, 2); });
  EXPECT_EQ(drawFrame(strip, 1, 1), "\n.bb\n.bb\n");
  EXPECT_EQ(drawFrame(strip, 2, 2), "\n..cfcf\n..cfcf\n..cfcf\n..cfcf\n");
  EXPECT_EQ(drawFrame(strip, 3, 1), "\n...\n...\n");

  const FilmStrip missing("Missing.png", [](unsigned) { return Rect{0, 9, 0, 9}; });
  EXPECT_EQ(drawFrame(missing, 0, 1), "\n...\n...\n");
  EXPECT_THROW(drawFrame(FilmStrip("Strip.png", {}), 0, 1), boost::bad_function_call);
}

}  // namespace
