#include "Canvas/UI/Core/CursorImages.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

namespace {

using testing::Each;
using testing::ElementsAre;
using UI::CursorImage;
using UI::CursorKind;

/// A part of the picture in letters: '#' black, 'o' white, '.' transparent.
std::vector<std::string> lettersOf(const CursorImage& image, const UI::Rect& area) {
  std::vector<std::string> rows;
  for (int y = area.top; y <= area.bottom; ++y) {
    std::string& row = rows.emplace_back();
    for (int x = area.left; x <= area.right; ++x) {
      const uint32_t pixel = image.pixels[y * image.size.width + x];
      row += pixel == 0xFF000000 ? '#' : pixel == 0xFFFFFFFF ? 'o' : pixel == 0 ? '.' : '?';
    }
  }
  return rows;
}

TEST(CursorImages, DrawsSignsWithAShadow) {
  const UI::Rect area{8, 13, 8, 13};
  EXPECT_THAT(lettersOf(*getCursorImage(CursorKind::VerticalBeam, 1), area),
              ElementsAre("..o...",  //
                          "..o#..",  //
                          "ooooo.",  //
                          ".#o###",  //
                          "..o#..",  //
                          "o..#.."));
  EXPECT_THAT(lettersOf(*getCursorImage(CursorKind::VerticalBeam, 2), area),
              ElementsAre("......",  //
                          "......",  //
                          "ooooo.",  //
                          ".#####",  //
                          "......",  //
                          "o....."));
}

TEST(CursorImages, HaveTheirSizesAndHotSpots) {
  const struct {
    CursorKind kind;
    uint32_t variant;
    UI::Size size;
    UI::Point hotSpot;
  } cases[] = {
      {CursorKind::Hidden, 0, {32, 32}, {0, 0}},        {CursorKind::IBeamVertical, 0, {32, 32}, {8, 3}},
      {CursorKind::ZoomIn, 1, {32, 32}, {5, 5}},        {CursorKind::ZoomOut, 0, {32, 32}, {5, 5}},
      {CursorKind::VerticalBeam, 0, {32, 32}, {4, 7}},  {CursorKind::HorizontalBeam, 2, {32, 32}, {7, 3}},
      {CursorKind::ThinCrosshair, 1, {32, 32}, {6, 7}}, {CursorKind::OpenHand, 0, {32, 32}, {8, 3}},
      {CursorKind::Lasso, 0, {19, 23}, {0, 0}},         {CursorKind::Lasso, 1, {19, 25}, {0, 0}},
      {CursorKind::Wand, 0, {19, 18}, {7, 6}},          {CursorKind::Wand, 2, {19, 18}, {7, 6}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(static_cast<int>(test.kind));
    const checked_value<CursorImage> image = getCursorImage(test.kind, test.variant);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->size, test.size);
    EXPECT_EQ(image->hotSpot, test.hotSpot);
  }
  EXPECT_THAT(getCursorImage(CursorKind::Hidden, 1)->pixels, Each(0u));
  EXPECT_FALSE(getCursorImage(CursorKind::Arrow, 0));
}

TEST(CursorImages, ReadsBitPlanes) {
  const uint8_t transparent[] = {0b11110000, 0b00001111}, white[] = {0b00000011, 0b10100000};
  const checked_value<CursorImage> image = UI::makeCursorImage({8, 2}, {1, 1}, transparent, white);
  ASSERT_TRUE(image);
  EXPECT_THAT(lettersOf(*image, {0, 7, 0, 1}), ElementsAre("....##oo", "o#o#...."));

  EXPECT_FALSE(UI::makeCursorImage({12, 1}, {}, transparent, white));
  EXPECT_FALSE(UI::makeCursorImage({8, 3}, {}, transparent, white));
  EXPECT_FALSE(UI::makeCursorImage({-8, -2}, {}, transparent, white));
}

}  // namespace
