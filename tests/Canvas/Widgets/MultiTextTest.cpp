#include "Canvas/UI/Widgets/Text/MultiText.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

using testing::ElementsAre;
using UI::Justification;

constexpr unsigned kMonospace = UI::DEFAULTFONT_MONOSPACE;

/// Every character is equally wide, so widths and places can be counted in characters.
class MultiTextTest : public testing::Test {
 protected:
  MultiTextTest() {
    UI::FontDescription description{.family = "Liberation Mono", .size = 10};
    ui.canvas.setFont(kMonospace, description);
    UI::Font& font = *ui.canvas.getFont(unsigned{kMonospace}, true);
    // Ten characters end where the ink of the last one does, twenty are ten cells wider.
    cell = (font.measureText("MMMMMMMMMMMMMMMMMMMM") - font.measureText("MMMMMMMMMM")) / 10;
    lineHeight = font.getLineHeight();
  }

  UI::MultiText* make(const char* content, int columns, Justification justification = Justification::kLeft) {
    auto* const text = new UI::MultiText(&ui.frame, nullptr, "MultiText", content, unsigned{kMonospace},
                                         columns == 0, justification);
    if (columns > 0) text->setRect(0, 0, unsigned(columns * cell), 100);
    return text;
  }
  static const UI::Text& line(const UI::MultiText* text, unsigned index) {
    return dynamic_cast<const UI::Text&>(*text->getChild(index));
  }
  /// The lines, behind as many dots as they are indented.
  std::vector<std::string> lines(const UI::MultiText* text) const {
    std::vector<std::string> result;
    for (unsigned i = 0; i < text->getChildren().size(); ++i) {
      const int columns = (line(text, i).getRect().left + cell / 2) / cell;
      result.push_back(std::string(size_t(std::max(columns, 0)), '.') + line(text, i).getText().CStr());
    }
    return result;
  }

  TestCanvas ui{{300, 200}};
  int cell;
  int lineHeight;
};

TEST_F(MultiTextTest, BreaksLines) {
  const struct {
    const char* text;
    int columns;
    std::vector<std::string> lines;
  } cases[] = {
      {"", 10, {""}},
      {"one two", 10, {"one two"}},
      {"one two three", 10, {"one two", "three"}},
      {"one\ntwo", 10, {"one", "two"}},
      {"one\n\ntwo\n", 10, {"one", "", "two", ""}},
      {"one  two   three", 8, {"one  two", "three"}},
      // Blanks need no room at the end of a line, and none are left for the next one.
      {"one two", 3, {"one", "two"}},
      {"one  \ntwo ", 3, {"one", "two"}},
      {"  three", 5, {"thr", "ee"}},
      // The word before a line feed has to fit, too.
      {"one two\nthree", 6, {"one", "two", "three"}},
      // Words that are too long for any line.
      {"abcdefghijkl", 5, {"abcde", "fghij", "kl"}},
      {"ab cdefghijkl m", 5, {"ab", "cdefg", "hijkl", "m"}},
      {"abcdef\nabcdefg", 6, {"abcdef", "abcdef", "g"}},
      {"abc", 1, {"a", "b", "c"}},
      // Characters of several bytes stay whole, wherever the line ends.
      {"\u00e4\u00f6\u00fc\u00df\u00e4\u00f6\u00fc",
       3,
       {"\u00e4\u00f6\u00fc", "\u00df\u00e4\u00f6", "\u00fc"}},
      {"\u0416\u0416 \u0416\u0416\u0416", 4, {"\u0416\u0416", "\u0416\u0416\u0416"}},
      // A tab takes no room, and the paragraph goes on where the text after it began.
      {"Key:\tone two three", 9, {"Key:one", "....two", "....three"}},
      {"Key:\tone two\nnext line here", 9, {"Key:one", "....two", "next line", "here"}},
      {"Key:\tabcdefghijk", 9, {"Key:abcde", "....fghij", "....k"}},
      {"\tabc def", 4, {"abc", "def"}},
      // An indent that leaves no room is none.
      {"Key:\tone two", 4, {"Key:", "one", "two"}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.text);
    EXPECT_EQ(lines(make(test.text, test.columns)), test.lines);
  }
}

TEST_F(MultiTextTest, PlacesLines) {
  UI::MultiText* text = make("abc\nabcdefg", 10);
  text->setLineSpacing(3);
  EXPECT_EQ(line(text, 0).getRect().top, 0);
  EXPECT_EQ(line(text, 1).getRect().top, lineHeight + 3);

  text->setJustification(Justification::kCenter);
  const int width = int(text->getWidth());
  for (unsigned i = 0; i < 2; ++i) {
    const UI::Rect& rect = line(text, i).getRect();
    EXPECT_NEAR(rect.left + rect.right, width - 1, 1);
  }
  text->setJustification(Justification::kRight);
  EXPECT_EQ(line(text, 0).getRect().right, width - 1);
  EXPECT_EQ(line(text, 1).getRect().right, width - 1);

  // Centred lines ignore a hanging indent, right-justified ones are moved by it.
  text = make("Key:\tone two three", 9, Justification::kCenter);
  EXPECT_NEAR(line(text, 1).getRect().left + line(text, 1).getRect().right, int(text->getWidth()) - 1, 1);
  text->setJustification(Justification::kRight);
  const int right = int(text->getWidth()) - 1;
  EXPECT_EQ(line(text, 0).getRect().right, right);
  EXPECT_NEAR(line(text, 1).getRect().right, right + 4 * cell, cell);
}

TEST_F(MultiTextTest, FitsItsFirstText) {
  UI::MultiText* const text = make("short\nsomewhat longer", 0);
  const unsigned width = text->getWidth();
  EXPECT_EQ(width, line(text, 1).getWidth());
  EXPECT_EQ(int(text->getHeight()), 2 * lineHeight);

  text->setText("a\nb\nthe longest of all these lines");
  EXPECT_EQ(text->getWidth(), width);
  text->fitWidthToLines();
  text->fitHeightToLines();
  EXPECT_EQ(text->getWidth(), line(text, 2).getWidth());
  EXPECT_EQ(int(text->getHeight()), 3 * lineHeight);
  text->fitWidthToLines(0u);
  EXPECT_EQ(text->getWidth(), line(text, 0).getWidth());
  text->fitWidthToLines(3u);
  EXPECT_EQ(text->getWidth(), line(text, 0).getWidth());
  text->fitHeightToLines(0u);
  EXPECT_EQ(text->getHeight(), 0u);

  // One that was empty has no width to break by.
  UI::MultiText* const filledLater = make("", 0);
  filledLater->setText("one\ntwo");
  EXPECT_THAT(lines(filledLater), ElementsAre("one", "two"));
}

TEST_F(MultiTextTest, BuildsLinesOnlyWhenTheyChange) {
  UI::MultiText* const text = make("one two three", 20);
  const UI::Window* const first = text->getChild(0);
  text->setRect(30, 40, text->getWidth(), text->getHeight());
  text->setText("one two three");
  EXPECT_EQ(text->getChild(0), first);
  text->setRect(30, 40, unsigned(8 * cell), 100);
  EXPECT_THAT(lines(text), ElementsAre("one two", "three"));
}

TEST_F(MultiTextTest, LinesTakeOverColourAndAlpha) {
  UI::MultiText* const text = make("one\ntwo", 20);
  text->SetPropertyValue<uint32_t>("Color", 0xFF123456);
  text->setAlpha(77);
  text->setText("three\nfour");
  for (unsigned i = 0; i < 2; ++i) {
    EXPECT_EQ(line(text, i).getColor(), 0xFF123456);
    EXPECT_EQ(line(text, i).getAlpha(), 77);
  }
}

TEST_F(MultiTextTest, HoldsNoLinesThatNobodySees) {
  auto* const parent = new UI::Window(&ui.frame, nullptr, "Parent");
  parent->setRect(0, 0, 100, 100);
  parent->hide();
  auto* const text = new UI::MultiText(&ui.frame, parent, "MultiText", "one", {}, false, Justification::kLeft,
                                       UI::Window::kNoSave, {}, true);
  EXPECT_TRUE(text->getChildren().empty());
  text->setText("two");
  EXPECT_TRUE(text->getChildren().empty());
  parent->show();
  ui.paint();
  EXPECT_EQ(line(text, 0).getText(), "two");
}

TEST_F(MultiTextTest, KeepsItsPlaceAtAnotherScale) {
  UI::MultiText* const wide = make("one two three", 20, Justification::kCenter);
  UI::MultiText* const fitted = make("one\ntwo three", 0);
  const UI::Rect rect = wide->getRect();
  ui.hostWindow.scale = 2;
  ui.frame.invalidateRect({0, 299, 0, 199}, true);
  ui.paint();
  EXPECT_EQ(wide->getRect(), rect);
  EXPECT_EQ(fitted->getWidth(), line(fitted, 1).getWidth());
}

TEST_F(MultiTextTest, ClicksPassItByUntilItIsEnabled) {
  UI::MultiText* const text = make("one\ntwo", 20);
  int clicks = 0, doubleClicks = 0;
  text->clicked.connect([&] { ++clicks; });
  text->doubleClicked.connect([&] { ++doubleClicks; });
  EXPECT_FALSE(ui.click({3, 3}));
  text->setEnabled(true);
  EXPECT_TRUE(ui.click({3, 3}));
  ui.mouse(UI::kLeftMouseDoubleClick, {3, lineHeight + 3});
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(doubleClicks, 1);

  text->clicked.connect([&] { delete text; });
  ui.click({3, 3});
}

/// The filter sees every text that is laid out.
TEST_F(MultiTextTest, MeasuresEachWordOnce) {
  std::string page;
  for (int word = 0; word < 600; ++word) page += word % 7 ? "groove " : "scratches ";
  UI::MultiText* const text = make("", 60);
  int measured = 0;
  ui.canvas.setTextFilter([&](const String& part) {
    ++measured;
    return part;
  });
  text->setText(page.c_str());
  ui.canvas.setTextFilter({});
  const int lineCount = int(text->getLineCount());
  EXPECT_GT(lineCount, 70);
  // At the end of each line one word doesn't fit and is measured again; then every line finds its size.
  EXPECT_LE(measured, 600 + 6 * lineCount);
}

}  // namespace
