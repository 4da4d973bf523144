#include "Canvas/UI/Core/FontRegistry.h"

#include <gtest/gtest.h>

#include <map>

#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Fonts/FreeTypeFont.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "tests/Canvas/Core/TestCanvas.h"
#include "tests/Support/PrintString.h"

namespace {

using UI::FontDescription;

const FontDescription& descriptionOf(TestCanvas& ui, unsigned id) {
  return ui.canvas.getFont(id, true)->getFreeTypeFont()->getDescription();
}

TEST(FontRegistryTest, SetUpMakesThirteenFontsAndTheirNames) {
  TestCanvas ui;
  const std::map<unsigned, float> sizes = {{0, 13}, {1, 12},  {3, 10},  {4, 14},  {5, 16},  {6, 20}, {7, 22},
                                           {8, 35}, {11, 16}, {13, 13}, {17, 20}, {18, 15}, {19, 24}};
  std::map<unsigned, UI::Font*> before;
  for (unsigned id = 0; id < 21; ++id) before[id] = ui.canvas.getFont(id, true);
  for (int run = 0; run < 2; ++run) {
    UI::setUpDunvaleFonts(ui.canvas);
    for (unsigned id = 0; id < 21; ++id) {
      SCOPED_TRACE(id);
      const auto size = sizes.find(id);
      if (size == sizes.end()) {
        EXPECT_EQ(ui.canvas.getFont(id, true), before[id]);
        continue;
      }
      const FontDescription& font = descriptionOf(ui, id);
      const bool isPlain = id == 11 || id == 17;
      EXPECT_EQ(font.size, size->second);
      EXPECT_EQ(font.autoHinting, id == 0 || id == 4);
      EXPECT_EQ(font.weight, isPlain ? 0 : -0.3f);
      EXPECT_EQ(font.letterSpacing, isPlain ? 0 : 0.1f);
      EXPECT_EQ(font.fallbackFamily, id == 13 ? "Tahoma" : "Arial Unicode");
    }
  }
  const std::vector<String>* names = ui.canvas.getPropertyTypes().GetValueNames("Dunvale Font");
  ASSERT_TRUE(names);
  ASSERT_EQ(names->size(), 20u);
  EXPECT_EQ((*names)[11], "FONT_EVEN_LARGER_BOLD");
  EXPECT_EQ((*names)[12], "");
}

TEST(FontRegistryTest, GlobalSettingsMakeAllFontsAnewAndStay) {
  TestCanvas ui;
  checked_value<String> family, mode;
  checked_value<bool> useFreeType, autoHinting;
  checked_value<float> offset;
  UI::applyGlobalFontSettings(&ui.canvas, family, mode, useFreeType, autoHinting, offset);
  EXPECT_EQ(*family, "Arial");
  EXPECT_EQ(*mode, "agg");
  EXPECT_FALSE(autoHinting);
  EXPECT_EQ(descriptionOf(ui, 8).size, 35);
  EXPECT_EQ(descriptionOf(ui, 19).size, 12);
  EXPECT_EQ(descriptionOf(ui, 0).aaMode, 0u);
  EXPECT_EQ(descriptionOf(ui, 0).antialias, 1u);
  EXPECT_EQ(UI::getGlobalFontSettingsKey(), String("Arial:agg:1:1:0:") + String::Number(0.0f));

  mode = String("simple");
  offset = -2.0f;
  autoHinting = true;
  UI::applyGlobalFontSettings(&ui.canvas, family, mode, useFreeType, autoHinting, offset);
  EXPECT_EQ(descriptionOf(ui, 0).size, 11);
  EXPECT_EQ(descriptionOf(ui, 3).size, 8);
  EXPECT_EQ(descriptionOf(ui, 3).aaMode, 1u);
  EXPECT_TRUE(descriptionOf(ui, 3).autoHinting);

  mode = String("none");
  useFreeType = false;
  autoHinting = {};
  UI::applyGlobalFontSettings(&ui.canvas, family, mode, useFreeType, autoHinting, offset);
  EXPECT_TRUE(ui.canvas.getFont(0u)->isSystemRendered());
  EXPECT_EQ(UI::describeGlobalFontSettings(),
            String("Family: Arial\nAAMode: none\nFreetype: 0\nAutoHinting: 1 - Valid\nSize Offset: ") +
                String::Number(-2.0f) + "\n");
  UI::applyGlobalFontSettings(nullptr, family, mode, useFreeType, autoHinting, offset);
}

}  // namespace
