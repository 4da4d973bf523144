#include "Canvas/UI/Widgets/Text/SimpleToolTip.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Widgets/Containers/SimpleSplitter.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"

TEST(SimpleToolTip, IsAsLargeAsItsLines) {
  TestCanvas ui;
  auto* const toolTip = new UI::SimpleToolTip(&ui.frame);
  const unsigned line = unsigned(ui.canvas.getFont()->getLineHeight());
  toolTip->setText("One\nTwo and more");
  EXPECT_EQ(toolTip->getHeight(), 2 * line + 6);
  EXPECT_EQ(toolTip->getWidth(), unsigned(ui.canvas.getFont()->measureText("Two and more")) + 8);
  EXPECT_EQ(ui.pixel({0, 0}), 0xFF000000);
  EXPECT_EQ(ui.pixel({1, 1}), 0xFFFFFFE0);
  toolTip->setText("");
  EXPECT_EQ(toolTip->getHeight(), line + 4);
  EXPECT_EQ(toolTip->getWidth(), 8u);
}

TEST(SimpleToolTip, BreaksLinesThatAreTooWide) {
  TestCanvas ui;
  const auto widthOf = [&](const char* text) { return ui.canvas.getFont()->measureText(text); };
  const struct {
    const char* text;
    int width;
    const char* broken;
  } cases[] = {{"one two three", widthOf("one two "), "one two |three"},
               {"one-two", widthOf("one-t"), "one-|two"},
               {"a\none two", widthOf("one t"), "a|one |two"},
               {"\u00C4\u00C4\u00C4", widthOf("\u00C4\u00C4"), "\u00C4|\u00C4\u00C4"},
               {"\u00C4\u00C4", 1, "\u00C4|\u00C4"}};
  for (const auto& test : cases) {
    auto* const toolTip = new UI::SimpleToolTip(&ui.frame);
    toolTip->setWrap(true, test.width);
    toolTip->setText(test.text);
    String lines = toolTip->getLine(0);
    for (unsigned line = 1; line < toolTip->getLineCount(); ++line) lines += "|" + toolTip->getLine(line);
    EXPECT_EQ(lines, test.broken);
  }
}

TEST(SimpleSplitter, IsAGreyBar) {
  TestCanvas ui;
  auto* const splitter = new UI::SimpleSplitter(&ui.frame, nullptr, "Splitter", UI::kHorizontal, true);
  splitter->setRect(10, 0, 3, 50);
  EXPECT_EQ(ui.pixel({10, 20}), 0xFFA0A0A0);
  EXPECT_EQ(ui.pixel({13, 20}), 0xFF000000);
}
