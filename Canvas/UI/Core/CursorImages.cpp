#include "Canvas/UI/Core/CursorImages.h"

#include <algorithm>

#include "Canvas/UI/Basics/Colors.h"

namespace UI {
namespace {

using Rows = array_ref<const char* const>;

/// '#' is black, 'o' white; everything else is transparent.
constexpr const char* kZoomIn[] = {
    "...#####.......", "..#ooooo#......", ".#ooooooo#.....", "#oooo#oooo#....", "#oooo#oooo#....",
    "#oo#####oo#....", "#oooo#oooo#....", "#oooo#oooo#....", ".#ooooooo#.....", "..#ooooo###....",
    "...#####.###...", "..........###..", "...........###.", "............###", ".............#.",
};
constexpr const char* kZoomOut[] = {
    "...#####.......", "..#ooooo#......", ".#ooooooo#.....", "#ooooooooo#....", "#ooooooooo#....",
    "#oo#####oo#....", "#ooooooooo#....", "#ooooooooo#....", ".#ooooooo#.....", "..#ooooo###....",
    "...#####.###...", "..........###..", "...........###.", "............###", ".............#.",
};
constexpr const char* kVerticalBeam[] = {
    ".ooo.ooo.", "o###o###o", ".ooo#ooo.", "...o#o...", "...o#o...", "...o#o...", "...o#o...", "...o#o...",
    "...o#o...", "...o#o...", "...o#o...", "...o#o...", ".ooo#ooo.", "o###o###o", ".ooo.ooo.",
};
constexpr const char* kHorizontalBeam[] = {
    "o#o.........o#o", "o#o.........o#o", "o#ooooooooooo#o", ".o###########o.",
    "o#ooooooooooo#o", "o#o.........o#o", "o#o.........o#o",
};
constexpr const char* kThinCrosshair[] = {
    "......#o......", "......#o......", "......#o......", "......#o......", "......#o......",
    "......#o......", "......#o......", "##############", "oooooo#ooooooo", "......#o......",
    "......#o......", "......#o......", "......#o......", "......#o......",
};
constexpr const char* kOpenHand[] = {
    ".......##.......", "....###oo###....", "...#oo#oo#oo#...", "...#oo#oo#oo###.",
    "...#oo#oo#oo#oo#", "...#oo#oo#oo#oo#", "...#oo#oo#oo#oo#", ".###ooooooooooo#",
    "#oo#ooooooooooo#", "#oo#ooooooooooo#", ".#ooooooooooooo#", "..#ooooooooooo#.",
    "...#oooooooooo#.", "....#oooooooo#..", "....#oooooooo#..", "....##########..",
};
constexpr const char* kLasso[] = {
    "#..................", "##.................", "#o#................", "#oo#...............",
    "#ooo#..............", "#oooo#.............", "#ooooo#............", "#oooooo#...........",
    "#ooooooo#..........", "#ooooo####.........", "#oo#oo#............", "#o#.#oo#o##oo##....",
    "##..#oo#......oo#..", "#....#oo#.......##.", "....o#oo#........oo", "...o..##..........#",
    "...#..............#", "...#..............o", "...o..............o", "...oo............#.",
    "....##.........##..", ".....#oo.....oo#...", ".......##oo##......",
};
constexpr const char* kWand[] = {
    ".......#...........", ".......#o..........", "..#....#o...#......", "...#.......#o......",
    "....#.....#o.......", "...................", "###...###....###...", ".ooo..#o##....ooo..",
    "......##o##........", ".......##o##.......", "........##o##......", ".........##o##.....",
    "..........##o##....", "...........##o##...", "............##o##..", ".............##o##.",
    "..............##o#.", "...............###.",
};

struct Drawing {
  CursorKind kind;
  Size size;
  Point hotSpot;
  Rows rows;
  /// The upper left corner of the plus or minus sign.
  checked_value<Point> mark;
};

constexpr Size kStandardSize{32, 32};

const Drawing* findDrawing(CursorKind kind) {
  static const Drawing kDrawings[] = {
      {CursorKind::Hidden, kStandardSize, {0, 0}, {}, {}},
      {CursorKind::IBeamVertical, kStandardSize, {8, 3}, {}, {}},
      {CursorKind::ZoomIn, kStandardSize, {5, 5}, kZoomIn, {}},
      {CursorKind::ZoomOut, kStandardSize, {5, 5}, kZoomOut, {}},
      {CursorKind::VerticalBeam, kStandardSize, {4, 7}, kVerticalBeam, Point{8, 8}},
      {CursorKind::HorizontalBeam, kStandardSize, {7, 3}, kHorizontalBeam, Point{10, 10}},
      {CursorKind::ThinCrosshair, kStandardSize, {6, 7}, kThinCrosshair, Point{10, 10}},
      {CursorKind::OpenHand, kStandardSize, {8, 3}, kOpenHand, {}},
      {CursorKind::Lasso, {19, 23}, {0, 0}, kLasso, Point{13, 19}},
      {CursorKind::Wand, {19, 18}, {7, 6}, kWand, Point{0, 12}},
  };
  const auto* drawing = std::find_if(std::begin(kDrawings), std::end(kDrawings),
                                     [kind](const Drawing& candidate) { return candidate.kind == kind; });
  return drawing == std::end(kDrawings) ? nullptr : drawing;
}

CursorImage makeTransparent(const Size& size, const Point& hotSpot) {
  return {size, hotSpot, std::vector<uint32_t>(static_cast<size_t>(size.width) * size.height)};
}

uint32_t& pixelAt(CursorImage& image, int x, int y) {
  return image.pixels[static_cast<size_t>(y) * image.size.width + x];
}

void drawRows(CursorImage& image, Rows rows) {
  for (size_t y = 0; y < rows.size(); ++y) {
    for (int x = 0; rows[y][x]; ++x) {
      if (rows[y][x] == '#') pixelAt(image, x, static_cast<int>(y)) = kBlack;
      if (rows[y][x] == 'o') pixelAt(image, x, static_cast<int>(y)) = kWhite;
    }
  }
}

/// A white sign of 5 x 5 pixels over its black shadow, one pixel to the right and below.
void drawMark(CursorImage& image, const Point& corner, bool plus) {
  const auto drawSign = [&](int left, int top, uint32_t color) {
    for (int i = 0; i < 5; ++i) {
      pixelAt(image, left + i, top + 2) = color;
      if (plus) pixelAt(image, left + 2, top + i) = color;
    }
  };
  drawSign(corner.x + 1, corner.y + 1, kBlack);
  drawSign(corner.x, corner.y, kWhite);
}

}  // namespace

checked_value<CursorImage> getCursorImage(CursorKind kind, uint32_t variant) {
  const Drawing* drawing = findDrawing(kind);
  if (!drawing) return {};
  const bool isMarked = drawing->mark && (variant == 1 || variant == 2);
  Size size = drawing->size;
  // Small pictures grow with their sign.
  if (isMarked) size.height = std::max(size.height, drawing->mark->y + 6);
  CursorImage image = makeTransparent(size, drawing->hotSpot);
  drawRows(image, drawing->rows);
  if (isMarked) drawMark(image, *drawing->mark, variant == 1);
  return image;
}

checked_value<CursorImage> makeCursorImage(const Size& size, const Point& hotSpot,
                                           array_ref<const uint8_t> transparentPlane,
                                           array_ref<const uint8_t> whitePlane) {
  if (size.width <= 0 || size.height <= 0 || size.width % 8 != 0) return {};
  const size_t byteCount = static_cast<size_t>(size.width / 8) * size.height;
  if (transparentPlane.size() < byteCount || whitePlane.size() < byteCount) return {};
  CursorImage image = makeTransparent(size, hotSpot);
  for (size_t i = 0; i < image.pixels.size(); ++i) {
    const unsigned bit = 0x80u >> i % 8;
    if (!(transparentPlane[i / 8] & bit)) image.pixels[i] = whitePlane[i / 8] & bit ? kWhite : kBlack;
  }
  return image;
}

}  // namespace UI
