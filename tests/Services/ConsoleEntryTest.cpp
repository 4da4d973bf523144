/// Who finds the console: a double click in the corner, with three keys held.

#include <gtest/gtest.h>

#include "tests/plugin/Editor/TestEditor.h"

TEST(ConsoleEntry, OpensByOneGestureAlone) {
  constexpr unsigned kKeys = UI::kCommandFlag | UI::kShiftFlag;
  const struct {
    const char* what;
    unsigned kind;
    UI::Point point;
    unsigned flags;
    bool option;
    bool opens;
  } cases[] = {{"its last pixel", UI::kLeftMouseDoubleClick, {19, 19}, kKeys, true, true},
               {"the right button", UI::kRightMouseDoubleClick, {0, 0}, kKeys, true, true},
               {"beside it", UI::kLeftMouseDoubleClick, {20, 0}, kKeys, true, false},
               {"below it", UI::kLeftMouseDoubleClick, {0, 20}, kKeys, true, false},
               {"outside", UI::kLeftMouseDoubleClick, {-1, 5}, kKeys, true, false},
               {"no Option", UI::kLeftMouseDoubleClick, {5, 5}, kKeys, false, false},
               {"no Shift", UI::kLeftMouseDoubleClick, {5, 5}, UI::kCommandFlag, true, false},
               {"no Command", UI::kLeftMouseDoubleClick, {5, 5}, UI::kShiftFlag, true, false},
               {"a single click", UI::kLeftMouseDown, {5, 5}, kKeys, true, false}};
  TestEditor editor;
  ASSERT_TRUE(editor.open());
  for (const auto& [what, kind, point, flags, option, opens] : cases) {
    UI::HotDrawMode = UI::kHotDrawOff;
    editor.desktop.typedText = "hotdraw cursor";
    editor.desktop.optionKey = option;
    editor.mouse(kind, point, flags);
    EXPECT_EQ(UI::HotDrawMode, opens ? UI::kHotDrawCursor : UI::kHotDrawOff) << what;
  }
  UI::HotDrawMode = UI::kHotDrawOff;
}
