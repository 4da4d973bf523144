#include <gtest/gtest.h>

#include <filesystem>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/Window.h"
#include "TestEditor.h"
#include "qBBase/Util/ConfigFile.h"
#include "qBBase/Util/MakerDomain.h"
#include "qBBase/Util/ResourceManager.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

/// The maker's preferences allow design mode while one exists, and layouts are saved to a folder of their
/// own.
class DesignWorkshop {
 public:
  DesignWorkshop() {
    m_preferences.SetBool("RuntimeDesignEnable", true);
    std::filesystem::create_directories(m_folder / "UI/Layout");
    std::filesystem::copy(TARVO_SOURCE_DIR "/resources/UI/Layout", m_folder / "UI/Layout");
    ResourceManager::Instance().SetOverrideFolder(String((m_folder / "").c_str()));
  }
  ~DesignWorkshop() {
    ResourceManager::Instance().SetOverrideFolder({});
    m_preferences.Remove("RuntimeDesignEnable");
  }

 private:
  TemporaryFolder m_folder;
  Util::ConfigFile m_preferences{Util::kMakerDomain};
};

int leftOf(TestEditor& editor, const char* name) {
  return editor.find(name)->getRect().left;
}

}  // namespace

// A fader is moved in the running editor and stands there after the next start.
TEST(DesignMode, MovesAFaderForGood) {
  TestEditor editor;
  {
    const DesignWorkshop workshop;
    ASSERT_TRUE(editor.open());
    const int left = leftOf(editor, "Wear Slider");
    const UI::Rect rect = editor.find("Wear Slider")->getFrameRect();
    const UI::Point middle{(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    const float wear = editor.get("Wear");

    editor.desktop.capsLock = true;
    editor.advance(33);
    editor.press(middle);
    editor.drag({middle.x - 9, middle.y});
    editor.drag({middle.x - 20, middle.y});
    editor.release({middle.x - 20, middle.y});
    EXPECT_EQ(leftOf(editor, "Wear Slider"), left - 20);
    EXPECT_EQ(editor.get("Wear"), wear);

    editor.desktop.modifiers = UI::kShiftFlag;
    editor.key('S');
    editor.desktop.modifiers = 0;
    editor.desktop.capsLock = false;
    editor.close();
    ASSERT_TRUE(editor.open());
    EXPECT_EQ(leftOf(editor, "Wear Slider"), left - 20);
    editor.close();
  }
  ASSERT_TRUE(editor.open());
  EXPECT_EQ(leftOf(editor, "Wear Slider"), 180);
}
