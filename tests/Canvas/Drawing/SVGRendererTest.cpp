#include "Canvas/UI/Drawing/SVGRenderer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>

#include "Canvas/UI/Drawing/AGGInlineRenderer.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFFFF;

/// A context of 8 by 40 pixels, full of black, with the picture on it.
std::shared_ptr<UI::DIBits> draw(UI::SVGRenderer& picture) {
  UI::MemoryDrawContext context("Test");
  context.resize({8, 40}, 1);
  picture.draw(&context);
  return context.copyToDIBits();
}

TEST(SVGRendererTest, DrawsAFileThirtyPixelsDown) {
  const TemporaryFolder folder;
  const std::string path = folder.write(
      "a.svg",
      "<svg><title>Two</title><g fill='#FF8001'><rect width='3' height='2'/></g><rect x='4' y='1' "
      "width='2' height='2' fill='blue' fill-opacity='0.5'/></svg>");
  UI::SVGRenderer picture(path.c_str());
  const std::shared_ptr<UI::DIBits> bits = draw(picture);
  const auto at = [&](int x, int y) {
    return bits->getPixels()[static_cast<size_t>(y) * bits->getStride() + x];
  };
  EXPECT_EQ(at(0, 0), kWhite);
  EXPECT_EQ(at(0, 29), kWhite);
  EXPECT_EQ(at(0, 30), 0xFFFF8001u);
  EXPECT_EQ(at(2, 31), 0xFFFF8001u);
  EXPECT_EQ(at(3, 31), kWhite);
  EXPECT_EQ(at(0, 32), kWhite);
  EXPECT_NEAR(at(4, 31) >> 16 & 0xFF, 127, 2);
  EXPECT_EQ(at(4, 31) & 0xFF, 0xFFu);
}

TEST(SVGRendererTest, WithoutAPictureTheTargetIsWhite) {
  const TemporaryFolder folder;
  const auto expectWhite = [](UI::SVGRenderer&& picture) {
    const std::shared_ptr<UI::DIBits> bits = draw(picture);
    for (size_t i = 0; i < 8; ++i) ASSERT_EQ(bits->getPixels()[i * bits->getStride() + i], kWhite);
  };
  expectWhite(UI::SVGRenderer());
  expectWhite(UI::SVGRenderer((folder / "missing.svg").c_str()));
  expectWhite(UI::SVGRenderer(folder.write("empty.svg", "").c_str()));
  expectWhite(UI::SVGRenderer(folder.write("text.svg", "no picture").c_str()));
}

TEST(SVGRendererTest, FaultsReachWhoLoadsTheFile) {
  const TemporaryFolder folder;
  const std::string path = folder.write("a.svg", "<svg><rect fill='nocolor'/></svg>");
  EXPECT_THROW(UI::SVGRenderer(path.c_str()), agg::svg::exception);
}

}  // namespace
