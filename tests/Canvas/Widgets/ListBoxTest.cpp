#include "Canvas/UI/Widgets/Lists/ListBox.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Widgets/Containers/SimpleScrollBar.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// A list of 100 by 90 pixels at (10, 20), with five rows in view.
class ListBoxTest : public testing::Test {
 protected:
  ListBoxTest() {
    ui.canvas.getWidgetCreators().setScrollBarCreator(
        [](UI::Frame* frame, UI::Window* parent, const String& name, UI::Orientation orientation) {
          return new UI::SimpleScrollBar(frame, parent, name, orientation, UI::SimpleScrollBar::kFlat);
        });
    list = new UI::ListBox(&ui.frame, nullptr, "List");
    list->setRect(10, 20, 100, 90);
    list->selectionChanged.connect([this](const checked_value<unsigned>& selection) {
      events.push_back(selection ? std::to_string(*selection) : "none");
    });
    list->keyStep.connect([this](unsigned step) { events.push_back("step " + std::to_string(int(step))); });
    list->itemDoubleClicked.connect(
        [this](unsigned row) { events.push_back("double " + std::to_string(row)); });
    list->iconClicked.connect([this](unsigned row) { events.push_back("icon " + std::to_string(row)); });
    list->itemRenamed.connect([this](unsigned row, const String& before) {
      events.push_back("renamed " + std::to_string(row) + " " + before.CStr());
    });
    list->rowWheel.connect([this](unsigned row, float notches) {
      events.push_back("wheel " + std::to_string(row) + " " + std::to_string(int(notches)));
    });
  }

  void fill(unsigned count) {
    for (unsigned i = 0; i < count; ++i) list->addItem(String("Row %1").Arg(i));
  }
  /// In the middle of a row that is in view, counted from the top one.
  UI::Point at(int row) const { return {40, 20 + row * 18 + 9}; }
  void clickWith(unsigned modifiers, int row) {
    ui.desktop.modifiers = modifiers;
    ui.click(at(row), modifiers);
    ui.desktop.modifiers = 0;
  }
  std::vector<std::string> taken() { return std::exchange(events, {}); }
  int offset() const { return dynamic_cast<const UI::ScrollView&>(*list->getChild(0)).getOffset().y; }

  TestCanvas ui{{200, 150}};
  UI::ListBox* list;
  std::vector<std::string> events;
};

TEST_F(ListBoxTest, RowsComeAndGoAroundTheSelection) {
  fill(5);
  list->selectItem(2, false);
  list->addItem("first", 0u);
  EXPECT_EQ(*list->getSelection(), 3u);
  EXPECT_EQ(list->getItem(0)->GetName(), "ListBoxItem 5");
  list->addItem("far", 99u);
  EXPECT_EQ(*list->findItem("far"), 6u);
  list->removeItem(0);
  EXPECT_EQ(*list->getSelection(), 2u);
  list->removeItem(4);
  EXPECT_EQ(*list->getSelection(), 2u);
  list->removeItem(2);
  EXPECT_FALSE(list->getSelection());
  list->removeItem(99);
  EXPECT_THAT(list->getItemTexts(), ElementsAre("Row 0", "Row 1", "Row 3", "far"));
  for (unsigned i = 0; i < 4; ++i) EXPECT_EQ(list->getItem(i)->getRect().top, int(18 * i));
  list->clear();
  EXPECT_EQ(list->getItemCount(), 0u);
  EXPECT_FALSE(ui.click(at(0)));
  EXPECT_FALSE(ui.key(UI::kKeyDown));
  EXPECT_THAT(taken(), IsEmpty());
}

TEST_F(ListBoxTest, AClickSelects) {
  fill(3);
  EXPECT_TRUE(ui.click(at(1)));
  EXPECT_TRUE(list->hasFocus());
  EXPECT_TRUE(list->isItemSelected(1));
  ui.click(at(1));
  ui.click(at(2));
  // Below the last row.
  EXPECT_TRUE(ui.click(at(4)));
  EXPECT_THAT(list->getSelectedIndices(), ElementsAre(2u));
  EXPECT_THAT(taken(), ElementsAre("1", "2"));
  ui.mouse(UI::kLeftMouseDoubleClick, at(0));
  EXPECT_THAT(taken(), ElementsAre("double 0"));

  list->clickItem(0);
  list->clickItem(3);
  EXPECT_THAT(taken(), ElementsAre("0"));

  // All rows look like the list, whenever they came.
  list->setEnabled(false);
  list->addItem("late");
  EXPECT_EQ(list->getItem(0)->getEffectiveAlpha(), 125);
  EXPECT_EQ(list->getItem(3)->getEffectiveAlpha(), 125);
}

TEST_F(ListBoxTest, SeveralRowsCanBeSelected) {
  fill(5);
  list->multipleSelection = true;
  const auto rows = [&] { return list->getSelectedIndices(); };
  clickWith(UI::kCommandFlag, 1);
  clickWith(UI::kCommandFlag, 3);
  EXPECT_THAT(rows(), ElementsAre(1u, 3u));
  clickWith(UI::kCommandFlag, 3);
  EXPECT_THAT(rows(), ElementsAre(1u));
  EXPECT_EQ(*list->getSelection(), 3u);
  clickWith(UI::kShiftFlag, 0);
  EXPECT_THAT(rows(), ElementsAre(0u, 1u, 2u, 3u));
  clickWith(UI::kShiftFlag, 4);
  EXPECT_THAT(rows(), ElementsAre(3u, 4u));
  clickWith(0, 4);
  EXPECT_THAT(rows(), ElementsAre(4u));
  EXPECT_THAT(taken(), ElementsAre("1", "3", "3", "0", "4", "4"));

  // The range starts at the same row when rows before it go, and inside the list when that row itself goes.
  list->removeItem(0);
  clickWith(UI::kShiftFlag, 2);
  EXPECT_THAT(rows(), ElementsAre(2u, 3u));
  list->removeItem(3);
  clickWith(UI::kShiftFlag, 1);
  EXPECT_THAT(rows(), ElementsAre(1u, 2u));

  ui.key(UI::kKeyDown);
  ui.key(UI::kKeyUp, UI::kShiftFlag);
  EXPECT_THAT(rows(), ElementsAre(1u, 2u));
}

TEST_F(ListBoxTest, TheKeysMoveTheSelection) {
  fill(20);
  list->takeFocus();
  const struct {
    unsigned key;
    std::vector<std::string> events;
  } cases[] = {
      // Whatever the key, it starts with the first row. End counts all that lies below the upper edge.
      {UI::kKeyEnd, {"0", "step 20"}},
      {UI::kKeyDown, {"1", "step 1"}},
      {UI::kKeyRight, {"2", "step 1"}},
      {UI::kKeyUp, {"1", "step -1"}},
      {UI::kKeyLeft, {"0", "step -1"}},
      {UI::kKeyUp, {}},
      {UI::kKeyPageDown, {"5", "step 5"}},
      {UI::kKeyEnd, {"19", "step 14"}},
      {UI::kKeyPageDown, {}},
      {UI::kKeyPageUp, {"14", "step -5"}},
      {UI::kKeyHome, {"0", "step -14"}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.key);
    EXPECT_TRUE(ui.key(test.key));
    EXPECT_EQ(taken(), test.events);
    const int top = 18 * int(*list->getSelection());
    EXPECT_LE(offset(), top);
    EXPECT_GE(offset() + 90, top + 18);
  }
  EXPECT_FALSE(ui.key(UI::kKeyReturn));

  // Rows without a height have no pages.
  list->SetPropertyValue<int>("Cell Height", 0);
  ui.key(UI::kKeyPageDown);
  EXPECT_THAT(taken(), ElementsAre("19", "step 90"));
}

TEST_F(ListBoxTest, TheKeysPassHiddenRowsBy) {
  fill(8);
  for (const unsigned hidden : {0u, 2u, 3u, 7u}) list->setItemVisible(hidden, false);
  list->takeFocus();
  const struct {
    unsigned key, row;
  } cases[] = {
      {UI::kKeyDown, 1}, {UI::kKeyDown, 4}, {UI::kKeyUp, 1},   {UI::kKeyUp, 1},
      {UI::kKeyEnd, 6},  {UI::kKeyDown, 6}, {UI::kKeyHome, 1}, {UI::kKeyPageDown, 6},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.key);
    ui.key(test.key);
    EXPECT_EQ(*list->getSelection(), test.row);
  }
  list->multipleSelection = true;
  list->selectItem(1, true);
  ui.key(UI::kKeyHome);
  ui.key(UI::kKeyDown, UI::kShiftFlag);
  EXPECT_THAT(list->getSelectedIndices(), ElementsAre(1u, 4u));

  for (unsigned row = 0; row < 8; ++row) list->setItemVisible(row, false);
  list->clearSelection();
  ui.key(UI::kKeyDown);
  EXPECT_FALSE(list->getSelection());
}

TEST_F(ListBoxTest, ADisplayedListOnlyScrolls) {
  fill(20);
  list->displayOnly = true;
  ui.click(at(1));
  ui.mouse(UI::kLeftMouseDoubleClick, at(1));
  ui.key(UI::kKeyDown);
  EXPECT_EQ(offset(), 18);
  ui.key(UI::kKeyPageDown);
  EXPECT_EQ(offset(), 18 * 6);
  ui.key(UI::kKeyHome);
  EXPECT_EQ(offset(), 0);
  ui.wheel(at(1), -1);
  EXPECT_EQ(offset(), 40);
  ui.key(UI::kKeyHome);
  EXPECT_EQ(offset(), 0);
  EXPECT_FALSE(list->getSelection());
  EXPECT_THAT(taken(), IsEmpty());
}

TEST_F(ListBoxTest, ReportsTheWheelOverRows) {
  fill(20);
  constexpr unsigned kFlags = UI::kControlFlag | UI::kShiftFlag;
  list->setMultiSelect(true);
  EXPECT_TRUE(ui.wheel(at(2), 3, kFlags));
  EXPECT_TRUE(ui.wheel(at(0), 3, kFlags));
  EXPECT_THAT(taken(), ElementsAre("wheel 2 3"));
  EXPECT_EQ(offset(), 0);
  list->setMultiSelect(false);
  ui.wheel(at(2), -1, kFlags);
  EXPECT_GT(offset(), 0);
  EXPECT_THAT(taken(), IsEmpty());
}

TEST_F(ListBoxTest, HiddenRowsTakeNoRoom) {
  fill(4);
  list->setItemVisible(1, false);
  list->SetPropertyValue<int>("Cell Height", 20);
  EXPECT_EQ(list->getItem(2)->getRect().top, 20);
  EXPECT_EQ(*list->hitTestItem({40, 25}), 2u);
  list->setItemVisible(1, true);
  EXPECT_EQ(*list->hitTestItem({40, 25}), 1u);
}

TEST_F(ListBoxTest, LongTextsBecomeToolTips) {
  const char* const kLong = "A text that is much wider than this narrow list can ever be";
  list->addItem(kLong);
  EXPECT_EQ(list->getItem(0)->getToolTipText(), kLong);
  list->setItemText(0, "short");
  EXPECT_EQ(list->getItem(0)->getToolTipText(), "");
  list->getItem(0)->setToolTipOverride(String("own"));
  list->setItemText(0, kLong);
  EXPECT_EQ(list->getItem(0)->getToolTipText(), "own");
}

TEST_F(ListBoxTest, RowsAreRenamedInPlace) {
  fill(3);
  list->editItem();
  list->selectItem(1, false);
  ui.desktop.typedText = String("new");
  list->editItem();
  EXPECT_EQ(list->getItemText(1), "new");
  EXPECT_TRUE(list->hasFocus());
  list->editItem(1u);
  ui.desktop.typedText = String("new");
  list->editItem(1u);
  EXPECT_THAT(taken(), ElementsAre("renamed 1 Row 1"));
}

TEST_F(ListBoxTest, HandlersMayDestroyTheList) {
  const auto destroyed = [&](auto connect, auto act) {
    list = new UI::ListBox(&ui.frame, nullptr, "List");
    list->setRect(10, 20, 100, 90);
    fill(3);
    bool alive = true;
    list->DestroyedSignal.connect([&] { alive = false; });
    connect();
    act();
    return !alive;
  };
  delete list;
  const auto kill = [&](auto&&...) { delete list; };
  EXPECT_TRUE(destroyed([&] { list->selectionChanged.connect(kill); }, [&] { ui.click(at(1)); }));
  EXPECT_TRUE(destroyed([&] { list->selectionChanged.connect(kill); }, [&] { list->clickItem(1); }));
  EXPECT_TRUE(destroyed([&] { list->itemDoubleClicked.connect(kill); },
                        [&] { ui.mouse(UI::kLeftMouseDoubleClick, at(1)); }));
  EXPECT_TRUE(destroyed(
      [&] {
        list->takeFocus();
        list->selectionChanged.connect(kill);
      },
      [&] { ui.key(UI::kKeyDown); }));
  EXPECT_TRUE(destroyed([&] { list->itemRenamed.connect(kill); },
                        [&] {
                          ui.desktop.typedText = String("new");
                          list->editItem(0u);
                        }));
}

TEST(ListBoxLifetime, OutlivesItsFrame) {
  std::unique_ptr<UI::ListBox> list;
  {
    TestCanvas ui;
    list = std::make_unique<UI::ListBox>(&ui.frame, new UI::Window(&ui.frame, nullptr, "Parent"), "List");
    list->setOwnedByParent(false);
    for (int i = 0; i < 30; ++i) list->addItem("Row");
  }
  EXPECT_EQ(list->getFrame(), nullptr);
  list.reset();
}

TEST_F(ListBoxTest, RowsCarryControls) {
  fill(2);
  const auto volume =
      std::make_shared<Controller::FloatParamMemory>("", 50.0f, value_range<float>{0.0f, 100.0f});
  const auto power = std::make_shared<Controller::BoolParamMemory>(false);
  list->getItem(0)->addScrubText(volume);
  list->getItem(1)->addCheckBox(power);
  list->getItem(1)->addCheckBox(std::make_shared<Controller::BoolParamMemory>(false));
  ui.click({10 + 4 + 7, 20 + 18 + 9});
  EXPECT_TRUE(power->GetValue());
  EXPECT_THAT(taken(), IsEmpty());
  ui.click({10 + 60, 20 + 18 + 9});
  EXPECT_THAT(taken(), ElementsAre("1"));
  list->removeItem(0);
  volume->SetValue(1);
}

// Drawing -------------------------------------------------------------------------------------------------

TEST_F(ListBoxTest, DrawsRows) {
  list->SetPropertyValue<uint32_t>("Color", 0xFF000010);
  list->setCellColors(0xFF0000FFu, {}, {}, 0xFF00FF00u, 0xFF000020u, {});
  list->setBorderColor(0xFFFF0000u);
  list->SetPropertyValue<uint32_t>("Divider Color", 0xFFFFFF00);
  const auto icon = std::make_shared<UI::DIBits>(UI::Size{6, 6}, 0xFFFFFFFFu);
  list->insertItem("", icon);
  list->insertItem("", icon);
  list->addItem("");
  list->selectItem(1, false);
  list->setItemColor(2, 0xFF808080u);
  list->SetPropertyValue<bool>("Icon On Left", true);
  list->SetPropertyValue<bool>("Highlight Icon", false);
  // Down the list, through the icons and the swatch, and beside them.
  const auto column = [&](int x) {
    std::string text;
    for (int y = 20; y < 80; ++y) {
      const uint32_t colour = ui.pixel({x, y});
      text += colour == 0xFF000010   ? '.'
              : colour == 0xFF000020 ? 'n'
              : colour == 0xFF00FF00 ? 's'
              : colour == 0xFFFF0000 ? 'b'
              : colour == 0xFFFFFF00 ? 'd'
              : colour == 0xFFFFFFFF ? 'i'
              : colour == 0xFF808080 ? 'c'
              : colour == 0xFF000000 ? 'k'
                                     : '?';
    }
    return text;
  };
  EXPECT_EQ(column(16),
            "b.....iiiiii.....d"
            "......iiiiii.....d"
            "nnkcccccccccccckn"
            "d......");
  EXPECT_EQ(column(108),
            "bnnnnnnnnnnnnnnnnd"
            "sssssssssssssssssd"
            "nnnnnnnnnnnnnnnnnd......");
}

}  // namespace
