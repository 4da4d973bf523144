#include "Canvas/UI/Basics/KeyCodes.h"
#include "plugin/Editor/FaceplateControls.h"
#include "tests/plugin/Editor/TestEditor.h"

namespace {

int brightness(uint32_t pixel) {
  return int((pixel >> 16 & 0xFF) + (pixel >> 8 & 0xFF) + (pixel & 0xFF)) / 3;
}

}  // namespace

/// Whoever walks the faceplate with the Tab key sees at a glance where he is.
TEST(Focus, ShowsClearlyOnEveryControl) {
  for (const int scale : {1, 2}) {
    const TestClock clock;
    TestEditor editor{float(scale)};
    ASSERT_TRUE(editor.open());
    const auto before = editor.picture();
    for (const char* name : UI::kFaceplateTabOrder) {
      SCOPED_TRACE(name);
      editor.key(UI::kKeyTab);
      ASSERT_EQ(editor.frame().getFocus(), editor.find(name));
      const auto after = editor.picture();
      const UI::Rect control = UI::Rect::scale(editor.find(name)->getFrameRect(), float(scale));
      const UI::Rect mark = TestEditor::difference(*before, *after);
      EXPECT_LT(mark.left, control.left);
      EXPECT_GT(mark.right, control.right);
      EXPECT_LT(mark.top, control.top);
      EXPECT_GT(mark.bottom, control.bottom);
      // The left bracket, against what lay there.
      int contrast = 0;
      for (int y = mark.top; y <= mark.bottom; ++y) {
        const size_t place = size_t(y) * before->getStride() + size_t(mark.left);
        contrast += brightness(after->getPixels()[place]) - brightness(before->getPixels()[place]);
      }
      EXPECT_GT(contrast / mark.height(), 120);
    }
  }
}
