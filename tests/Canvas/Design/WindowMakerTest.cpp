#include "Canvas/UI/Design/WindowMaker.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Brackle/BrackleWindowTypes.h"
#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "tests/Canvas/Design/ToolDriver.h"
#include "tests/Support/PrintString.h"

namespace UI {

class WindowMakerTest : public testing::Test {
 protected:
  WindowMakerTest() {
    // Pictures are missing here, which no type may mind.
    ui.canvas.getWindowFactory().registerBuiltInTypes();
    Brackle::registerWindowTypes(ui.canvas.getWindowFactory());
    ui.keys("M");
    tool = std::make_unique<ToolDriver>(ui, ui.canvas.getDesignAid()->getWindowMaker());
    tool->host().setFrameRect(0, 0, 300, 4000);
  }

  void choose(const std::string& type) {
    const Rect item = tool->find("Example Item " + type)->getFrameRect();
    tool->clickAt({item.left + 8, item.top + 8});
  }
  std::string controls() const {
    std::string enabled;
    for (const char* name : {"Windows ComboBox", "Window Name Edit", "Create Button"})
      enabled += tool->isEnabled(name) ? '+' : '-';
    return enabled;
  }

  DesignedCanvas ui;
  Window* panel = ui.add("Panel", {20, 30, 150, 150});
  std::unique_ptr<ToolDriver> tool;
};

TEST_F(WindowMakerTest, PlacesANewButtonInTheSelectedWindow) {
  ui.click({25, 35});
  EXPECT_EQ(tool->text("Parent Text"), "Parent: Panel");
  choose("SimplePushButton");
  EXPECT_EQ(controls(), "++-");
  tool->type("Window Name Edit", "Play");
  EXPECT_EQ(controls(), "+++");
  tool->click("Create Button");
  EXPECT_EQ(tool->text("Parent Text"), "Click to place the new SimplePushButton 'Play'");
  EXPECT_EQ(controls(), "---");
  ui.click({40, 60});

  auto* const button = dynamic_cast<SimplePushButton*>(panel->findChild("Play"));
  ASSERT_NE(button, nullptr);
  EXPECT_EQ(ui.place(button), "20,30 100x20");
  EXPECT_EQ(ui.selection(), "Play");
  EXPECT_EQ(controls(), "++-");
  EXPECT_EQ(tool->text("Window Name Edit"), "");
  EXPECT_EQ(tool->text("Parent Text"), "Parent: Play");
}

TEST_F(WindowMakerTest, PlacesNothingWhenItIsCalledOffOrDesignModeEnds) {
  const size_t count = ui.frame.getWindows().size();
  const auto begin = [&] {
    tool->type("Window Name Edit", "New");
    tool->click("Create Button");
  };
  begin();
  ui.mouse(kRightMouseDown, {10, 10});
  EXPECT_EQ(controls(), "++-");
  EXPECT_EQ(tool->text("Parent Text"), "No parent (select a window to use it as a parent)");
  begin();
  ui.setDesign(false);
  EXPECT_EQ(controls(), "++-");
  // Nobody would see the click.
  begin();
  EXPECT_EQ(tool->text("Parent Text"), "No live design frame is active");
  EXPECT_EQ(controls(), "+++");
  ui.setDesign(true);
  // The parent goes while its child waits to be placed.
  ui.design().selectWindow(panel);
  begin();
  delete panel;
  ui.click({30, 40});
  EXPECT_EQ(controls(), "++-");
  EXPECT_EQ(ui.frame.getWindows().size(), count - 1);
}

}  // namespace UI
