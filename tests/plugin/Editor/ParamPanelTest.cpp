#include "plugin/Editor/ParamPanel.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "DSP/Elements/ParamSet.h"
#include "TestEditor.h"
#include "tests/Support/PrintString.h"
#include "tests/Support/TemporaryFolder.h"

namespace {

UI::Window* findBelow(const UI::Window* window, const String& name) {
  for (UI::Window* child : window->getChildren()) {
    if (child->GetName() == name) return child;
    if (UI::Window* const found = findBelow(child, name)) return found;
  }
  return nullptr;
}

class ParamPanelTest : public testing::Test {
 protected:
  ParamPanelTest() {
    m_editor.open();
    m_panel = new UI::ParamPanel(&m_editor.frame(), nullptr, &m_editor.instance.plugin().GetDSPSet(),
                                 &m_editor.instance.plugin().GetAutomatableParamSet(), nullptr);
  }

  template <typename Widget>
  Widget& find(const String& name) {
    return *static_cast<Widget*>(findBelow(m_panel, name));
  }
  template <typename Widget>
  Widget& ofRow(unsigned row, const char* name) {
    return find<Widget>(String("Param %1 %2").Arg(row).Arg(name));
  }
  UI::MultiText& order(unsigned row) { return ofRow<UI::MultiText>(row, "Automation Order Text"); }
  UI::MultiText& name(unsigned row) { return ofRow<UI::MultiText>(row, "Automation Name Text"); }
  UI::SimplePushButton& serialization(unsigned row) {
    return ofRow<UI::SimplePushButton>(row, "Serialization Type Button");
  }
  String differences() { return find<UI::Text>("Difference Count Text").getText(); }
  UI::ListBox& list() { return find<UI::ListBox>("Automatable Params ListBox"); }

  /// The row that has this place in the host's list.
  unsigned rowAt(unsigned place) {
    for (unsigned row = 0;; ++row)
      if (findBelow(m_panel, String("Param %1 Automation Order Text").Arg(row)) &&
          order(row).getText() == String::Number(place))
        return row;
  }

  TestEditor m_editor;
  UI::ParamPanel* m_panel;
};

}  // namespace

TEST_F(ParamPanelTest, MovesParametersInTheHostsList) {
  const unsigned count = list().getItemCount();
  ASSERT_EQ(count, 18u);
  EXPECT_EQ(differences(), "");
  std::vector<unsigned> rows;
  for (unsigned place = 1; place <= 6; ++place) rows.push_back(rowAt(place));

  m_editor.desktop.typedText = String("5");
  order(rows[1]).doubleClicked();
  const char* const expected[] = {"1", "5", "2", "3", "4", "6"};
  for (unsigned index = 0; index < 6; ++index) EXPECT_EQ(order(rows[index]).getText(), expected[index]);
  EXPECT_EQ(differences(), "4 differences");
  EXPECT_EQ(list().getItemText(4), String("5  %1").Arg(name(rows[1]).getText()));

  m_editor.desktop.typedText = String("-1");
  order(rows[0]).doubleClicked();
  EXPECT_EQ(order(rows[0]).getText(), String::Number(count));
  for (const char* nonsense : {"x", "", "2.5"}) {
    m_editor.desktop.typedText = String(nonsense);
    order(rows[0]).doubleClicked();
    EXPECT_EQ(order(rows[0]).getText(), String::Number(count));
  }

  find<UI::Button>("Reset PushButton").clickedSignal();
  EXPECT_EQ(differences(), "");
  EXPECT_EQ(order(rows[1]).getText(), "2");
}

TEST_F(ParamPanelTest, OnlyWhatIsSavedWithTheProjectCanBeAutomated) {
  const unsigned last = rowAt(18);
  serialization(last).clickedSignal();
  EXPECT_EQ(serialization(last).getCaptionText(), "Config File");
  EXPECT_EQ(list().getItemCount(), 17u);
  EXPECT_FALSE(name(last).isVisible());
  EXPECT_EQ(differences(), "1 difference");
  EXPECT_EQ(serialization(last).GetProperty<uint32_t>("Color Fill Off"), 0xFF40FF40);

  serialization(last).rightClickedSignal();
  EXPECT_EQ(list().getItemCount(), 18u);
  EXPECT_EQ(differences(), "");

  m_editor.desktop.typedText = String("Other");
  name(last).doubleClicked();
  EXPECT_EQ(name(last).GetProperty<uint32_t>("Color"), 0xFF40FF40);
  m_editor.desktop.typedText = String("");
  name(last).doubleClicked();
  EXPECT_TRUE(ofRow<UI::Window>(last, "No Automation Text").isVisible());
  EXPECT_EQ(order(last).getText(), "");
  EXPECT_EQ(differences(), "2 differences");
}

TEST_F(ParamPanelTest, ExportsWhatTheNextBuildReads) {
  const TemporaryFolder folder;
  const auto exportAs = [&](const std::string& file) {
    m_editor.screen.type(folder / file);
    m_editor.screen.press(Platform::kKeyReturn);
    m_panel->exportToFile();
  };
  exportAs("table");
  const std::string text = folder.read("table.paramsettings");

  DSP::DSPSetBase& elements = m_editor.instance.plugin().GetDSPSet();
  const auto& entries = m_editor.instance.plugin().GetAutomatableParamSet().GetEntries();
  std::map<std::string, int> names;
  for (const DSP::ParamSetEntry& entry : entries) ++names[entry.hostName.CStr()];
  for (const DSP::AutomatableParamRow& row :
       DSP::ParseAutomatableParamList(elements, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}))
    --names[row.hostName.CStr()];
  for (const auto& [name, difference] : names) EXPECT_EQ(difference, 0) << name;
  EXPECT_EQ(std::count(text.begin(), text.end(), '\t') % 6, 0);

  // Neither calling it off nor refusing to replace the file writes anything.
  serialization(0).clickedSignal();
  m_editor.screen.press(Platform::kKeyEscape);
  m_panel->exportToFile();
  EXPECT_FALSE(std::filesystem::exists("/.paramsettings"));
  m_editor.screen.type(folder / "table");
  for (const char32_t key : {Platform::kKeyReturn, Platform::kKeyReturn, Platform::kKeyEscape})
    m_editor.screen.press(key);
  m_panel->exportToFile();
  EXPECT_EQ(folder.read("table.paramsettings"), text);
}
