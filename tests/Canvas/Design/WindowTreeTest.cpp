#include "Canvas/UI/Design/WindowTree.h"

#include <gtest/gtest.h>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Design/PropertyEditor.h"
#include "Canvas/UI/Widgets/Lists/TreeList.h"
#include "Canvas/UI/Widgets/Lists/TreeListItem.h"
#include "tests/Canvas/Design/ToolDriver.h"
#include "tests/Support/PrintString.h"

namespace UI {

class WindowTreeTest : public testing::Test {
 protected:
  WindowTreeTest() {
    DesignedCanvas::preferences().Remove("WindowTreeShowSelectionOnly");
    ui.keys("T");
    tool = std::make_unique<ToolDriver>(ui, ui.canvas.getDesignAid()->getWindowTree());
    tree = dynamic_cast<TreeList*>(tool->find("TreeList"));
  }
  ~WindowTreeTest() override {
    for (const char* key : {"WindowTreeShowSelectionOnly", "DesignAidPropertyEditorVisible"})
      DesignedCanvas::preferences().Remove(key);
  }

  TreeListItem* row(const char* name) const {
    const auto node = tree->findNodeByName(name);
    return node ? node->row : nullptr;
  }
  void clickRow(const char* name, unsigned flags = 0) const {
    const Rect rect = row(name)->getFrameRect();
    ui.desktop.modifiers = flags;
    tool->mouse(kLeftMouseDown, {rect.left + 100, rect.top + 5}, flags);
    tool->mouse(kLeftMouseUp, {rect.left + 100, rect.top + 5}, flags);
    ui.desktop.modifiers = 0;
  }
  /// Those of our windows that have a row in sight.
  std::string rows() const {
    std::string names;
    for (const String& name : tree->getVisibleNodeNames())
      if (name.Length() < 8) names += (names.empty() ? "" : " ") + std::string(name.CStr());
    return names;
  }
  std::string selectedRows() const {
    std::string names;
    for (const auto& node : tree->getAllNodes())
      if (node->selected) names += (names.empty() ? "" : " ") + std::string(node->name.CStr());
    return names;
  }

  mutable DesignedCanvas ui;
  Window* panel = ui.add("Panel", {0, 0, 150, 150}, nullptr, false);
  Window* fader = ui.add("Fader", {10, 10, 20, 20}, panel);
  Window* knob = ui.add("Knob", {50, 50, 20, 20}, panel, false);
  Window* lamp = ui.add("Lamp", {160, 160, 20, 20});
  std::unique_ptr<ToolDriver> tool;
  TreeList* tree;
};

TEST_F(WindowTreeTest, SelectsTheSameWindowsAsDesignMode) {
  EXPECT_EQ(rows(), "Panel Lamp");
  clickRow("Lamp");
  EXPECT_EQ(ui.selection(), "Lamp");
  ui.click({55, 55});
  EXPECT_EQ(ui.selection(), "Knob");
  EXPECT_EQ(selectedRows(), "Knob");
  EXPECT_EQ(rows(), "Panel Fader Knob Lamp");
  ui.keys("9");
  EXPECT_EQ(ui.selection(), "Fader");
  ui.keys("00");
  EXPECT_EQ(ui.selection(), "Lamp");

  delete knob;
  EXPECT_EQ(rows(), "Panel Fader Lamp");
  fader->setParent(lamp, &ui.frame);
  ui.canvas.getDesignAid()->treeChanged();
  ui.design().selectWindow(fader);
  EXPECT_EQ(rows(), "Panel Lamp Fader");
}

TEST_F(WindowTreeTest, ColoursRowsByWhatWindowsAre) {
  knob->setEnabled(false);
  lamp->hide();
  panel->setLayoutKey("Panel");
  panel->hide();
  ui.canvas.notifyDesignAidChanged();
  EXPECT_EQ(row("Panel")->getColorProperty(), 0xFF00BB00);
  EXPECT_EQ(row("Lamp")->getColorProperty(), 0xFF777777);
  EXPECT_EQ(row("Knob")->getColorProperty(), 0xFFBB0000);
  EXPECT_EQ(row("Fader")->getColorProperty(), 0xFF0000BB);

  ui.design().selectWindow(knob);
  DesignAid& aid = *ui.canvas.getDesignAid();
  aid.showPropertyEditor();
  ToolDriver(ui, aid.getPropertyEditor()).type("Layout Key Edit", "Knob");
  EXPECT_EQ(row("Knob")->getColorProperty(), 0xFF00BB00);
}

TEST_F(WindowTreeTest, FindsWhatIsTyped) {
  fader->AddStyledProperty<String>("Caption", Util::PropertyType::kString, "Wear");
  lamp->AddStyledProperty<String>("Caption", Util::PropertyType::kString, "Power");
  // A search leaves closed branches closed.
  ui.design().selectWindow(panel);
  ui.key(kKeyEquals);
  tool->type("Search Edit", "KNO");
  EXPECT_EQ(rows(), "Panel Knob");
  tool->type("Search Edit", "");
  tool->type("Property Edit", "Caption");
  EXPECT_EQ(rows(), "Panel Fader Lamp");
  tool->type("Property Value Filter Edit", "Power");
  tool->click("Filter Property Value CheckBox");
  EXPECT_EQ(rows(), "Lamp");
  tool->type("Property Edit", "");

  ui.design().selectWindow(fader);
  tool->click("Show Selection Only CheckBox");
  EXPECT_EQ(rows(), "Panel Fader");
  EXPECT_FALSE(tool->isEnabled("Search Edit"));
  tool->click("Show Selection Only CheckBox");
  EXPECT_TRUE(tool->isEnabled("Search Edit"));
}

}  // namespace UI
