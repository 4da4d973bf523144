#include <gtest/gtest.h>

#include "Canvas/UI/Core/DesignTools.h"
#include "Canvas/UI/DefaultWidgets.h"
#include "Canvas/UI/Design/DesignAid.h"
#include "Canvas/UI/Design/InstallDesignTools.h"
#include "Canvas/UI/Design/WindowMaker.h"
#include "Canvas/UI/Design/WindowTree.h"
#include "Platform/Desktop/DesktopView.h"
#include "Platform/Desktop/DesktopWindow.h"
#include "Platform/RunLoop.h"
#include "tests/Canvas/Native/NativeDesktop.h"

namespace UI {

/// The tools in real windows, beside an editor that stands in one of another program.
class ToolWindowsTest : public testing::Test {
 protected:
  struct Installed {
    Installed() {
      installDefaultWidgets();
      InstallDesignTools();
    }
    ~Installed() { designTools() = {}; }
  };

  void openAll() {
    editor->canvas.setMainFrame(editor->frame);
    editor->canvas.showDesignAid();
    aid = editor->canvas.getDesignAid();
    aid->setDesignFrame(editor->frame);
    aid->showHostWindow();
    aid->showWindowMaker();
    aid->showWindowTree();
    turn();
  }
  void turn() {
    Platform::RunLoop::main().runFor(0.1);
    editor->canvas.tick();
  }
  static Platform::DesktopWindow* windowOf(const Window* tool) {
    return static_cast<Platform::DesktopView*>(tool->getFrame()->getNativeView())->window();
  }

  Installed installed;
  std::unique_ptr<EmbeddedEditor> editor = std::make_unique<EmbeddedEditor>();
  DesignAid* aid = nullptr;
};

TEST_F(ToolWindowsTest, LeaveTheKeyboardToTheEditorAndComeBackWhereTheyWere) {
  openAll();
  for (const Window* tool : {static_cast<Window*>(aid), static_cast<Window*>(aid->getWindowMaker()),
                             static_cast<Window*>(aid->getWindowTree())}) {
    EXPECT_TRUE(windowOf(tool)->isVisible()) << tool->GetName().CStr();
    EXPECT_FALSE(windowOf(tool)->isKey()) << tool->GetName().CStr();
  }
  Native::HostWindow* const tree = aid->getWindowTree()->getFrame()->getHostWindow();
  tree->setFrameRect(60, 70, 500, 300);
  const Rect place = tree->getFrameRect();
  windowOf(aid->getWindowTree())->performClose();
  EXPECT_FALSE(windowOf(aid->getWindowTree())->isVisible());
  aid->showWindowTree();
  EXPECT_TRUE(windowOf(aid->getWindowTree())->isVisible());
  EXPECT_EQ(tree->getFrameRect(), place);
}

TEST_F(ToolWindowsTest, GoWithTheEditor) {
  openAll();
  // The host closes the editor while its tools are open.
  editor->hostWindow.reset();
  turn();
  EXPECT_EQ(aid->getDesignFrame(), nullptr);
  editor.reset();
  Platform::RunLoop::main().runFor(0.1);
  editor = std::make_unique<EmbeddedEditor>();
  openAll();
}

}  // namespace UI
