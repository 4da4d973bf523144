#include "Canvas/UI/Widgets/Buttons/PixmapButton.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Properties/StyleSheet.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Canvas/Widgets/TestPictures.h"
#include "tests/Support/PrintString.h"

namespace {

constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF, kBlack = 0xFF000000;

class PixmapButtonTest : public testing::Test {
 protected:
  std::string picture() { return letters(ui, {{kRed, 'r'}, {kGreen, 'g'}, {kBlue, 'b'}, {kBlack, '.'}}); }
  std::string pressedPicture() {
    button->setPressed(true);
    const std::string text = picture();
    button->setPressed(false);
    return text;
  }

  const TestPictures pictures;
  TestCanvas ui{{8, 5}};
  UI::PixmapButton* const button = new UI::PixmapButton(&ui.frame, nullptr, "Button");
};

TEST_F(PixmapButtonTest, ShowsThePicturesOfItsPrefix) {
  pictures.add("UI/TestNormal.png", {3, 2}, 0xFF0000);
  pictures.add("UI/TestPressed.png", {4, 3}, 0x0000FF);
  button->setImagePrefix("UI/Test");
  // The last one that was loaded sizes the button, and for good.
  EXPECT_EQ(button->getWidth(), 4u);
  button->setRect(1, 1, 8, 8);
  EXPECT_EQ(button->getHeight(), 3u);
  EXPECT_EQ(picture(), R"(
........
.rrr....
.rrr....
........
........
)");
  EXPECT_EQ(pressedPicture(), R"(
........
.bbbb...
.bbbb...
.bbbb...
........
)");
  button->SetPropertyValue<String>("PressedImage", "UI/Missing.png");
  EXPECT_EQ(button->getWidth(), 4u);
  EXPECT_EQ(pressedPicture().find_first_not_of(".\n"), std::string::npos);
}

TEST_F(PixmapButtonTest, CentresAPictureThatMovesWhenPressed) {
  button->setRect(0, 0, 7, 4);
  button->loadImages(plainBits({2, 2}, kGreen), plainBits({2, 2}, kBlue), {0, 0}, {1, -1});
  EXPECT_EQ(button->getWidth(), 7u);
  EXPECT_EQ(picture(), R"(
........
..gg....
..gg....
........
........
)");
  EXPECT_EQ(pressedPicture(), R"(
........
...bb...
...bb...
........
........
)");
  button->shiftsWhenPressed = false;
  EXPECT_EQ(pressedPicture(), R"(
...bb...
...bb...
........
........
........
)");
}

/// What the style sheet names is loaded when the property changes, not before.
TEST_F(PixmapButtonTest, LoadsAtTheFirstChange) {
  pictures.add("UI/Styled.png", {3, 2}, 0xFF0000);
  ui.canvas.getStyleSheet()->SetProperty("Window", "NormalImage", "Image", String("UI/Styled.png"));
  auto* const styled = new UI::PixmapButton(&ui.frame, nullptr, "Styled");
  EXPECT_EQ(styled->GetProperty<String>("NormalImage"), checked_value<String>("UI/Styled.png"));
  EXPECT_FALSE(styled->getCurrentImage());
  styled->SetPropertyValue<String>("NormalImage", "UI/Styled.png");
  EXPECT_TRUE(styled->getCurrentImage()->hasPixels());
}

}  // namespace
