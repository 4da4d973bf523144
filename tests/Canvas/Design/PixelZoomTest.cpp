#include "Canvas/UI/Design/PixelZoom.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Widgets/Values/SimpleSliderGroup.h"
#include "qBBase/Util/Clipboard.h"
#include "tests/Canvas/Design/TestOptionsMenu.h"
#include "tests/Canvas/Design/ToolDriver.h"
#include "tests/Support/PrintString.h"

namespace UI {

/// Every logical pixel has a colour of its own, which tells its place.
class Chart : public Window {
 public:
  using Window::Window;
  static constexpr uint32_t colorAt(int x, int y) {
    return 0xFF000080u | static_cast<uint32_t>(x) << 16 | static_cast<uint32_t>(y) << 8;
  }
  void draw(DrawContext& context) override {
    for (int y = 0; y < getRect().height(); ++y)
      for (int x = 0; x < getRect().width(); ++x) context.setPixel({x, y}, colorAt(x, y), 255);
  }
};

class PixelZoomTest : public testing::TestWithParam<float> {
 protected:
  /// The panel is 250 wide; the magnifier is made 244 pixels high, so that it shows 30 by 15 pixels.
  PixelZoomTest() {
    for (const char* key : kKeys) DesignedCanvas::preferences().Remove(key);
    ui = std::make_unique<DesignedCanvas>(Size{100, 80}, GetParam());
    (new Chart(&ui->frame, nullptr, "Chart"))->setRect(0, 0, 100, 80);
    zoom = ui->canvas.getDesignAid()->getPixelZoom();
    tool = std::make_unique<ToolDriver>(*ui, zoom);
    tool->host().scale = 1.0f;
    zoom->setRect(0, 0, 250, 244);
    ui->frame.mouseEntered();
    point({50, 40});
  }
  ~PixelZoomTest() override {
    tool.reset();
    ui.reset();
    TestHostWindow::initialScale = 1.0f;
    for (const char* key : kKeys) DesignedCanvas::preferences().Remove(key);
  }

  /// The mouse is there in the editor.
  void point(const Point& place) {
    ui->placeMouse(place);
    ui->paint();
  }
  /// Clicks and drags happen in the magnifier.
  void drag(const Point& from, const Point& to) {
    tool->mouse(kLeftMouseDown, from);
    tool->mouse(kMouseMove, to, kButtonFlag);
    tool->mouse(kLeftMouseUp, to);
  }
  std::string texts(const Point& place) {
    ui->desktop.nextPopupMenu = new TestOptionsMenu("");
    tool->mouse(kRightMouseDown, place);
    return TestOptionsMenu::lastTexts();
  }
  /// "32 28" for the pixel whose colour is read out.
  std::string readout() {
    const uint32_t color = tool->pixel({12, 244 - 98});
    return std::to_string(color >> 16 & 0xFF) + " " + std::to_string(color >> 8 & 0xFF);
  }

  static constexpr const char* kKeys[] = {"PixelZoomFactor", "PixelZoomRulerSize", "PixelZoomShowGrid",
                                          "PixelZoomShowRuler"};
  std::unique_ptr<DesignedCanvas> ui;
  PixelZoom* zoom;
  std::unique_ptr<ToolDriver> tool;
};

INSTANTIATE_TEST_SUITE_P(Scales, PixelZoomTest, testing::Values(1.0f, 2.0f),
                         [](const auto& info) { return info.param == 1.0f ? "One" : "Two"; });

TEST_P(PixelZoomTest, ShowsThePixelsUnderTheMouse) {
  EXPECT_EQ(readout(), "50 40");
  // 30 by 15 pixels of 8 by 8 in the middle of 250 by 129; the marked one is the 16th of 30 and the 8th
  // of 15.
  const Point marked{5 + 15 * 8 + 4, 4 + 7 * 8 + 4};
  const int scale = static_cast<int>(GetParam());
  EXPECT_EQ(tool->pixel(marked), Chart::colorAt(50, 40));
  EXPECT_EQ(tool->pixel({marked.x + 2 * 8 * scale, marked.y + 8 * scale}), Chart::colorAt(52, 41));
  // At the edge the view stays inside the picture, and the mark moves.
  point({1, 0});
  EXPECT_EQ(readout(), "1 0");
  EXPECT_EQ(tool->pixel({5 + 8 * scale + 4, 4 + 4}), Chart::colorAt(1, 0));
  point({-20, 500});
  EXPECT_EQ(readout(), "0 79");
}

TEST_P(PixelZoomTest, MeasuresWhileItIsFrozen) {
  EXPECT_EQ(readout(), "50 40");
  zoom->toggleFreeze();
  point({3, 3});
  EXPECT_EQ(readout(), "50 40");
  // From the fifth column and ninth row to the seventh and eleventh: a box of 3 by 3 pixels.
  drag({5 + 4 * 8 + 3, 4 + 8 * 8 + 3}, {5 + 6 * 8 + 3, 4 + 10 * 8 + 3});
  const std::string corner = GetParam() == 1.0f ? "39 41" : "44 40";
  EXPECT_EQ(readout(), corner);
  const auto isMarked = [&](const Point& point) { return tool->pixel(point) == 0xFFFFFFFF; };
  EXPECT_TRUE(isMarked({5 + 4 * 8, 4 + 8 * 8}) && isMarked({5 + 7 * 8 - 1, 4 + 11 * 8 - 1}));
  // It stays in view while the wheel zooms in and out.
  tool->mouse(kMouseWheel, {100, 60}, 0, 120);
  EXPECT_EQ(readout(), corner);
  tool->mouse(kMouseWheel, {100, 60}, 0, -120);
  EXPECT_EQ(readout(), corner);
  // Far outside the view the nearest pixel is taken.
  drag({5 + 27 * 8, 4 + 12 * 8}, {400, 300});
  EXPECT_TRUE(isMarked({5 + 27 * 8, 4 + 12 * 8}) && isMarked({5 + 30 * 8 - 1, 4 + 15 * 8 - 1}));
  EXPECT_FALSE(zoom->getFrame()->getCapture());

  // A Frame that the mouse enters meanwhile has to wait, and may go.
  auto other = std::make_unique<TestHostWindow>(&ui->canvas, "Other", nullptr, nullptr);
  other->getFrame()->mouseEntered();
  EXPECT_EQ(zoom->getSourceFrame(), &ui->frame);
  other.reset();
  zoom->toggleFreeze();
  EXPECT_EQ(zoom->getSourceFrame(), &ui->frame);
  other = std::make_unique<TestHostWindow>(&ui->canvas, "Other", nullptr, nullptr);
  other->getFrame()->mouseEntered();
  EXPECT_EQ(zoom->getSourceFrame(), other->getFrame());
  zoom->toggleFreeze();
  other.reset();
  EXPECT_EQ(zoom->getSourceFrame(), nullptr);
  EXPECT_EQ(tool->pixel({12, 244 - 98}), 0xFFEEEEEE);
}

TEST_P(PixelZoomTest, StaysInsideASourceThatShrinksWhileFrozen) {
  point({99, 79});
  tool->pixel({0, 0});
  zoom->toggleFreeze();
  ui->hostWindow.setFrameRect(300, 200, 6, 5);
  ui->paint();
  EXPECT_EQ(readout(), "5 4");
}

TEST_P(PixelZoomTest, CopiesTheColour) {
  point({10, 27});
  tool->pixel({0, 0});
  EXPECT_EQ(texts({30, 244 - 98}),
            "Copy '0A1B80'\nCopy '0x0A, 0x1B, 0x80'\nCopy '10, 27, 128'\n"
            "Copy 'MakePixel(0x0A, 0x1B, 0x80)'\nCopy 'MakePixel(10, 27, 128)'\n");
  ui->desktop.nextPopupMenu = new TestOptionsMenu("Copy '10, 27, 128'");
  tool->mouse(kRightMouseDown, {30, 244 - 98});
  EXPECT_EQ(Util::Clipboard::GetText(nullptr, 100), "10, 27, 128");
  EXPECT_EQ(texts({100, 60}), "Copy zoom area to clipboard\nSave zoom area as a PNG\n");
}

}  // namespace UI
