#include "Canvas/UI/Core/Cursor.h"

#include <gtest/gtest.h>

#include <memory>

#include "Platform/Desktop/DesktopCursor.h"
#include "Platform/Headless/HeadlessBackend.h"

namespace {

using Platform::DesktopCursor;
using Shape = DesktopCursor::Shape;
using UI::Cursor;
using UI::CursorKind;

/// A desktop whose theme has the arrow alone.
class BareDesktop : public Platform::HeadlessBackend {
 public:
  BareDesktop() : HeadlessBackend(Options()) {}
  bool hasCursor(Shape shape) const override { return shape == Shape::Arrow; }
};

class CursorTest : public testing::Test {
 protected:
  CursorTest() { Platform::HeadlessBackend::install(); }
  ~CursorTest() override { DesktopCursor::setCurrent(nullptr); }
};

bool isArrow(const Cursor& cursor) {
  return cursor.getNativeCursor() == DesktopCursor::standard(Shape::Arrow);
}

TEST_F(CursorTest, TakesAnArrowForWhatItDoesNotKnow) {
  for (const Cursor& cursor : {Cursor(), Cursor(CursorKind::Custom), Cursor(static_cast<CursorKind>(22)),
                               Cursor(CursorKind::Lasso, 3)}) {
    EXPECT_EQ(cursor.getKind(), CursorKind::Default);
    EXPECT_TRUE(isArrow(cursor));
  }
  EXPECT_EQ(Cursor(CursorKind::Arrow).getKind(), CursorKind::Arrow);
}

TEST_F(CursorTest, ComparesKindVariantAndName) {
  EXPECT_EQ(Cursor(CursorKind::ResizeNS), Cursor(CursorKind::ResizeNS));
  EXPECT_FALSE(Cursor(CursorKind::ResizeNS, 1) == Cursor(CursorKind::ResizeNS));
  EXPECT_EQ(Cursor(CursorKind::ResizeNS, 1).getNativeCursor(),
            Cursor(CursorKind::ResizeNS).getNativeCursor());

  // A beam has no third sign: it shows the hand and stays a beam.
  const Cursor beam(CursorKind::VerticalBeam, 3);
  EXPECT_EQ(beam.getKind(), CursorKind::VerticalBeam);
  EXPECT_FALSE(beam == Cursor(CursorKind::VerticalBeam));
  EXPECT_EQ(beam.getNativeCursor()->picture().hotX, 8);
}

TEST_F(CursorTest, KeepsTheFirstPictureOfAName) {
  const uint8_t clear[] = {0xFF}, opaque[] = {0x00};
  const Cursor first("dot", {8, 1}, {0, 0}, opaque, clear, 0);
  const Cursor second("dot", {8, 1}, {0, 0}, clear, clear, 0);
  EXPECT_EQ(first.getKind(), CursorKind::Custom);
  EXPECT_EQ(first, second);
  EXPECT_EQ(first.getNativeCursor(), second.getNativeCursor());
  EXPECT_FALSE(first == Cursor("other", {8, 1}, {0, 0}, opaque, clear, 0));
  EXPECT_EQ(Cursor("too short", {8, 9}, {0, 0}, opaque, clear, 0), Cursor());
}

TEST_F(CursorTest, FallsBackWhereTheThemeHasNone) {
  Platform::DisplayBackend::install(std::make_unique<BareDesktop>());
  for (const CursorKind kind : {CursorKind::PointingHand, CursorKind::ResizeNESW, CursorKind::IBeam}) {
    EXPECT_EQ(Cursor(kind), Cursor());
    EXPECT_TRUE(isArrow(Cursor(kind)));
  }
  for (const CursorKind kind : {CursorKind::IBeamVertical, CursorKind::OpenHand}) {
    EXPECT_EQ(Cursor(kind).getKind(), kind);
    EXPECT_FALSE(isArrow(Cursor(kind)));
  }
}

TEST_F(CursorTest, ShowsAShapeForAWhile) {
  const Cursor hand(CursorKind::PointingHand);
  hand.apply();
  {
    UI::ScopedCursor busy(CursorKind::Arrow);
    EXPECT_EQ(DesktopCursor::current(), DesktopCursor::standard(Shape::Arrow));
  }
  EXPECT_EQ(DesktopCursor::current(), hand.getNativeCursor());
  UI::SetArrowCursor();
  EXPECT_EQ(DesktopCursor::current(), DesktopCursor::standard(Shape::Arrow));
}

TEST_F(CursorTest, CountsRowsFromTheTop) {
  EXPECT_EQ(UI::ToScreenLocation(10.9, 900, 900), (UI::Point{10, 1}));
  EXPECT_EQ(UI::ToScreenLocation(0, 1, 900), (UI::Point{0, 900}));
  EXPECT_EQ(UI::ToScreenLocation(-3.5, 0, 900), (UI::Point{-3, 901}));

  Platform::HeadlessBackend& desktop = Platform::HeadlessBackend::install();
  desktop.moveMouse(300, 200);
  desktop.settle();
  EXPECT_EQ(UI::GetMouseScreenLocation(), (UI::Point{300, 200}));
}

}  // namespace
