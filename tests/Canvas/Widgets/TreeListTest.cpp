#include "Canvas/UI/Widgets/Lists/TreeList.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Widgets/Containers/ScrollView.h"
#include "Canvas/UI/Widgets/Containers/SimpleScrollBar.h"
#include "Canvas/UI/Widgets/Lists/TreeListItem.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "tests/Canvas/Core/TestCanvas.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Ids = std::vector<unsigned>;

constexpr int kRow = 18;

uint64_t keyOf(const UI::Window* window) {
  return reinterpret_cast<uint64_t>(window);
}

/// A tree of 300 by 180 pixels: ten rows.
class TreeListTest : public testing::Test {
 protected:
  TreeListTest() {
    ui.canvas.getWidgetCreators().setScrollBarCreator(
        [](UI::Frame* frame, UI::Window* parent, const String& name, UI::Orientation orientation) {
          return new UI::SimpleScrollBar(frame, parent, name, orientation, UI::SimpleScrollBar::kFlat);
        });
    tree = new UI::TreeList(&ui.frame, nullptr, "Tree");
    tree->setRect(0, 0, 300, 180);
    tree->selectionChanged.connect([this](const Ids& ids) { announced.push_back(ids); });
  }

  /// Nodes need windows to hang others below them. These stand in no tree of their own.
  UI::Window* makeWindow(const char* text = nullptr) {
    UI::Window* window =
        text ? new UI::Text(&ui.frame, nullptr, "Text", text) : new UI::Window(&ui.frame, nullptr, "Window");
    window->hide();
    return window;
  }
  unsigned add(const char* name, const UI::Window* parent = nullptr, const UI::Window* window = nullptr) {
    return *tree->addNode(name, true, keyOf(parent), keyOf(window));
  }
  /// A with B and C, C with D, and E.
  void plant() {
    UI::Window* const windows[] = {makeWindow(), makeWindow()};
    add("Arm", nullptr, windows[0]);
    add("Bearing", windows[0]);
    add("Crank", windows[0], windows[1]);
    add("Diaphragm", windows[1]);
    add("Engine");
  }
  void openAll() {
    tree->setSelectedNodes({1, 2, 3, 4, 5});
    tree->setSelectedExpanded(true);
    tree->setSelectedNodes({});
  }
  const UI::ScrollView& view() const { return dynamic_cast<const UI::ScrollView&>(*tree->getChild(0)); }
  /// What stands in the list from the top down.
  std::vector<std::string> rows() const {
    std::vector<std::pair<int, std::string>> found;
    for (const auto& node : tree->getAllNodes())
      if (node->row->isVisible()) found.emplace_back(node->row->getRect().top, node->name.CStr());
    std::sort(found.begin(), found.end());
    std::vector<std::string> names;
    for (const auto& [top, name] : found) {
      EXPECT_EQ(top, int(names.size()) * kRow);
      names.push_back(name);
    }
    return names;
  }
  Ids selected() const {
    Ids ids;
    for (const auto& node : tree->getAllNodes())
      if (node->selected) ids.push_back(node->id);
    return ids;
  }
  void clickRow(int row, unsigned modifiers = 0) {
    ui.desktop.modifiers = modifiers;
    ui.click({150, row * kRow + 9}, modifiers);
    ui.desktop.modifiers = 0;
  }
  void clickExpander(int row, int depth) { ui.click({16 * depth + 4, row * kRow + 13}); }
  std::vector<Ids> taken() { return std::exchange(announced, {}); }

  TestCanvas ui{{300, 200}};
  UI::TreeList* tree;
  std::vector<Ids> announced;
};

TEST_F(TreeListTest, BranchesOpenAndClose) {
  plant();
  EXPECT_THAT(rows(), ElementsAre("Arm", "Engine"));
  clickExpander(0, 1);
  EXPECT_THAT(rows(), ElementsAre("Arm", "Bearing", "Crank", "Engine"));
  clickExpander(2, 2);
  EXPECT_THAT(rows(), ElementsAre("Arm", "Bearing", "Crank", "Diaphragm", "Engine"));
  clickExpander(0, 1);
  EXPECT_THAT(rows(), ElementsAre("Arm", "Engine"));
  EXPECT_THAT(taken(), IsEmpty());
  // Without anything to open, the box is part of the row.
  clickExpander(1, 1);
  EXPECT_THAT(taken(), ElementsAre(Ids{5}));
}

TEST_F(TreeListTest, NodesComeAndGo) {
  EXPECT_FALSE(tree->addNode("Lost", true, keyOf(tree), 0));
  plant();
  openAll();
  EXPECT_EQ(tree->findNodeByName("Diaphragm")->id, 4u);
  EXPECT_EQ(tree->findRowById(9), nullptr);
  tree->removeNode(3);
  tree->removeNode(3);
  EXPECT_THAT(rows(), ElementsAre("Arm", "Bearing", "Engine"));
  EXPECT_EQ(tree->findRowById(4), nullptr);
  EXPECT_EQ(tree->findNodeByName("Diaphragm"), nullptr);
  tree->clear();
  EXPECT_THAT(tree->getAllNodes(), IsEmpty());
  // Ids are never used again.
  EXPECT_EQ(add("Felt"), 6u);
  EXPECT_THAT(rows(), ElementsAre("Felt"));
}

TEST_F(TreeListTest, TwoNodesOfOneWindowKeepTheirOwnBranches) {
  UI::Window* const window = makeWindow();
  add("First", nullptr, window);
  add("Below first", window);
  add("Second", nullptr, window);
  add("Below second", window);
  tree->removeNode(1);
  EXPECT_THAT(tree->getAllNodeNames(), ElementsAre("Second", "Below second"));
}

TEST_F(TreeListTest, Searches) {
  plant();
  openAll();
  tree->setSearchText("  CRANK ");
  EXPECT_THAT(rows(), ElementsAre("Arm", "Crank", "Diaphragm"));
  tree->setSearchText("diaph");
  EXPECT_THAT(rows(), ElementsAre("Arm", "Crank", "Diaphragm"));
  tree->removeNode(4);
  EXPECT_THAT(rows(), IsEmpty());
  tree->setSearchText("");
  EXPECT_THAT(rows(), ElementsAre("Arm", "Bearing", "Crank", "Engine"));
}

TEST_F(TreeListTest, FiltersByProperty) {
  UI::Window* const group = makeWindow();
  add("Group", nullptr, group);
  add("One", group, makeWindow("alpha"));
  add("Two", group, makeWindow("beta"));
  add("Three", group, makeWindow());
  EXPECT_THAT(rows(), ElementsAre("Group"));
  tree->setFilterPropertyName("Text");
  EXPECT_THAT(rows(), ElementsAre("Group", "One", "Two"));
  tree->setPropertyFilter(true, "beta");
  EXPECT_THAT(rows(), ElementsAre("Group", "Two"));
  tree->setFilterPropertyName("");
  // What was found stays open.
  EXPECT_THAT(rows(), ElementsAre("Group", "One", "Two", "Three"));
}

TEST_F(TreeListTest, ClicksSelect) {
  plant();
  openAll();
  clickRow(1);
  clickRow(1);
  clickRow(4, UI::kShiftFlag);
  clickRow(3, UI::kCommandFlag);
  clickRow(1, UI::kCommandFlag);
  clickRow(0);
  EXPECT_THAT(taken(), ElementsAre(Ids{2}, Ids{2}, Ids{2, 5}, Ids{2, 4, 5}, Ids{4, 5}, Ids{1}));
}

TEST_F(TreeListTest, StepsTheSelection) {
  tree->selectNext();
  EXPECT_THAT(taken(), IsEmpty());
  plant();
  openAll();
  const struct {
    Ids before;
    bool next;
    Ids after;
    unsigned announced;
  } cases[] = {
      {{}, true, {1}, 1},     {{}, false, {5}, 5},        {{2}, true, {3}, 3},       {{2}, false, {1}, 1},
      {{2, 4}, true, {5}, 5}, {{2, 4}, false, {1}, 1},    {{2, 3}, true, {4}, 4},    {{1}, false, {1}, 1},
      {{5}, true, {5}, 5},    {{1, 3}, false, {1, 3}, 1}, {{2, 5}, true, {2, 5}, 2},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::PrintToString(test.before));
    tree->setSelectedNodes(test.before);
    EXPECT_THAT(taken(), IsEmpty());
    test.next ? tree->selectNext() : tree->selectPrevious();
    EXPECT_EQ(selected(), test.after);
    EXPECT_THAT(taken(), ElementsAre(Ids{test.announced}));
  }
}

TEST_F(TreeListTest, ScrollsOnlyUpAndDown) {
  const auto bars = [this] {
    return std::string(view().getHorizontalScrollBar()->isVisible() ? "h" : "") +
           (view().getVerticalScrollBar()->isVisible() ? "v" : "");
  };
  EXPECT_EQ(bars(), "");
  for (int row = 0; row < 10; ++row) add("Row");
  EXPECT_EQ(bars(), "");
  add("Row");
  EXPECT_EQ(bars(), "v");
  tree->setRect(0, 0, 200, 180);
  EXPECT_EQ(bars(), "v");
  tree->setRect(0, 0, 200, 11 * kRow);
  EXPECT_EQ(bars(), "");
  tree->setRect(0, 0, 150, 60);
  EXPECT_EQ(bars(), "v");
}

TEST_F(TreeListTest, RevealsTheSelection) {
  UI::Window* const group = makeWindow();
  for (int i = 0; i < 20; ++i) add("Row");
  add("Group", nullptr, group);
  const unsigned hidden = add("Hidden", group);
  tree->setSelectedNodes({hidden});
  tree->revealSelection();
  EXPECT_TRUE(tree->findRowById(hidden)->isVisible());
  EXPECT_GT(view().getOffset().y, 0);

  tree->lineageOnly = true;
  tree->rebuildRows();
  EXPECT_THAT(rows(), ElementsAre("Group", "Hidden"));
  tree->deselectNodes({hidden});
  EXPECT_THAT(rows(), IsEmpty());
}

TEST_F(TreeListTest, HandlersMayDestroyAnything) {
  plant();
  tree->selectionChanged.connect([&](const Ids&) { tree->clear(); });
  clickRow(0);
  EXPECT_THAT(tree->getAllNodes(), IsEmpty());
  add("Felt");
  tree->selectionChanged.connect([&](const Ids&) { delete tree; });
  clickRow(0);
  EXPECT_EQ(ui.frame.findWindow("Tree"), nullptr);
}

// Against a naive model -----------------------------------------------------------------------------------

/// The same tree by the letter: asks every question anew for every node.
struct ModelNode {
  std::string name;
  unsigned id = 0;
  UI::Window* window = nullptr;
  bool selected = false;
  bool collapsed = true;
  std::vector<std::unique_ptr<ModelNode>> children;
};

struct ModelFilter {
  bool lineageOnly = false;
  std::string search;
  bool byText = false;
  bool matchValue = false;
  std::string value;
};

bool containsText(const std::string& name, const std::string& search) {
  std::string lower = name;
  for (char& c : lower) c = char(std::tolower(c));
  return lower.find(search) != std::string::npos;
}

bool modelPasses(const ModelNode& node, const ModelFilter& filter) {
  if (filter.lineageOnly) return node.selected;
  if (!containsText(node.name, filter.search)) return false;
  if (!filter.byText) return true;
  const auto* const text = dynamic_cast<const UI::Text*>(node.window);
  return text && (!filter.matchValue || text->getText() == filter.value.c_str());
}

bool modelMatches(const ModelNode& node, const ModelFilter& filter) {
  return modelPasses(node, filter) ||
         std::any_of(node.children.begin(), node.children.end(),
                     [&](const auto& child) { return modelMatches(*child, filter); });
}

void modelRows(ModelNode& node, const ModelFilter& filter, std::vector<std::string>& names) {
  if (node.collapsed && !filter.byText) return;
  for (const auto& child : node.children) {
    if (!modelMatches(*child, filter)) continue;
    names.push_back(child->name);
    if (filter.byText) child->collapsed = false;
    ModelFilter below = filter;
    below.lineageOnly = filter.lineageOnly && !child->selected;
    if (filter.lineageOnly || containsText(child->name, filter.search)) below.search.clear();
    modelRows(*child, below, names);
  }
}

void visitModel(ModelNode& node, const std::function<void(ModelNode&)>& visit) {
  for (const auto& child : node.children) {
    visit(*child);
    visitModel(*child, visit);
  }
}

bool eraseFromModel(ModelNode& node, unsigned id) {
  const auto erased = std::erase_if(node.children, [&](const auto& child) { return child->id == id; });
  return erased > 0 || std::any_of(node.children.begin(), node.children.end(),
                                   [&](const auto& child) { return eraseFromModel(*child, id); });
}

TEST_F(TreeListTest, AgreesWithANaiveModel) {
  tree->setRect(0, 0, 300, 20000);
  std::mt19937 random(78);
  ModelNode root;
  root.collapsed = false;
  ModelFilter filter;
  const auto pick = [&]() -> ModelNode* {
    std::vector<ModelNode*> nodes;
    visitModel(root, [&](ModelNode& node) { nodes.push_back(&node); });
    return nodes.empty() ? nullptr : nodes[random() % nodes.size()];
  };
  const char* const texts[] = {"", "a", "B", "ab", "c "};
  const auto agrees = [&] {
    std::vector<std::string> expected;
    modelRows(root, filter, expected);
    return rows() == expected;
  };
  for (int step = 0; step < 3000; ++step) {
    ModelNode* const node = pick();
    const unsigned action = random() % 16;
    if (action < 6 || !node) {
      ModelNode* const parent = node && random() % 4 ? node : &root;
      auto child = std::make_unique<ModelNode>();
      for (int i = 0; i < 3; ++i) child->name += "abcABC"[random() % 6];
      child->window = random() % 2 ? makeWindow() : makeWindow(texts[random() % 3]);
      child->id = *tree->addNode(child->name.c_str(), true, keyOf(parent->window), keyOf(child->window));
      parent->children.push_back(std::move(child));
    } else if (action < 8) {
      tree->removeNode(node->id);
      eraseFromModel(root, node->id);
    } else if (action < 12) {
      tree->onExpanderClicked(tree->findRowById(node->id)->getNode());
      node->collapsed = !node->collapsed;
    } else if (action == 12) {
      const String text = texts[random() % 5];
      tree->setSearchText(text);
      filter.search = text.ToLower().Trimmed().CStr();
    } else if (action == 13) {
      const ModelNode* const other = pick();
      tree->setSelectedNodes({node->id, other->id});
      visitModel(root, [&](ModelNode& each) { each.selected = &each == node || &each == other; });
    } else if (action == 14) {
      filter.byText = random() % 4 == 0;
      tree->setFilterPropertyName(filter.byText ? "Text" : "");
      ASSERT_TRUE(agrees()) << "step " << step;
      filter.matchValue = random() % 2;
      filter.value = "a";
      tree->setPropertyFilter(filter.matchValue, "a");
    } else {
      filter.lineageOnly = tree->lineageOnly = random() % 3 == 0;
      tree->rebuildRows();
    }
    ASSERT_TRUE(agrees()) << "step " << step << ", action " << action;
  }
}

TEST_F(TreeListTest, WindowsMayGoWhileTheTreeShowsThem) {
  std::vector<UI::Window*> windows;
  for (int i = 0; i < 8; ++i) {
    windows.push_back(makeWindow("text"));
    windows.back()->setLayoutKey("Key");
    add("Node", i % 3 ? windows[size_t(i) - 1] : nullptr, windows.back());
  }
  tree->setFilterPropertyName("Text");
  ui.paint();
  for (UI::Window* window : windows) {
    delete window;
    ui.frame.invalidateRect({0, 299, 0, 199}, true);
    ui.paint();
    tree->setPropertyFilter(tree->getAllNodes().size() % 2, "text");
  }
  tree->setFilterPropertyName("");
  EXPECT_EQ(tree->getAllNodes().size(), 8u);
  EXPECT_FALSE(tree->addNode("Late", true, keyOf(windows[0]), 0));
}

// Drawing -------------------------------------------------------------------------------------------------

TEST_F(TreeListTest, DrawsDottedLinesToTheChildren) {
  UI::Window* const group = makeWindow();
  add("", nullptr, group);
  add("", group);
  add("", group);
  add("");
  clickExpander(0, 1);
  ui.frame.setBackgroundColor(0xFFFFFFFFu);
  tree->setRect(-1, -1, 300, 180);
  for (int y = 1; y < 4 * kRow; ++y) {
    for (int x = 1; x < 36; ++x) {
      const int depth = y / kRow % 3 == 0 ? 1 : 2;
      if (std::abs(x - 16 * depth) <= 4 && std::abs(y % kRow - 9) <= 4) continue;  // The boxes lie above.
      const bool down = x == 16 && y >= 9 && y <= 45 && y % 2 == 1;
      const bool across = (y == 27 || y == 45) && x >= 16 && x <= 32 && x % 2 == 0;
      ASSERT_EQ(ui.pixel({x - 1, y - 1}) == 0xFF000000, down || across) << x << ", " << y;
    }
  }
}

TEST_F(TreeListTest, DrawsRows) {
  UI::Window* const window = makeWindow("value");
  add("Needle", nullptr, window);
  tree->findRowById(1)->SetPropertyValue<uint32_t>("Color", 0xFF0000FF);
  ui.frame.setBackgroundColor(0xFFFFFFFFu);
  const auto count = [&](int left, int right, uint32_t colour) {
    int found = 0;
    for (int y = 1; y < kRow; ++y)
      for (int x = left; x <= right; ++x) found += ui.pixel({x, y}) == colour;
    return found;
  };
  UI::Font& font = *ui.canvas.getFont();
  const int nameEnd = 26 + font.measureText("Needle");
  EXPECT_GT(count(26, nameEnd, 0xFF0000FF), 10);
  EXPECT_EQ(count(nameEnd, 298, 0xFFFFFFFF), (299 - nameEnd) * (kRow - 1));

  // The match is marked from one pixel before it to one behind it.
  tree->setSearchText("EED");
  const int start = 26 + font.measureText("Ne") - font.measureText("e");
  const int end = start + font.measureText("eed");
  const uint32_t yellow = ui.pixel({start - 1, 1});
  EXPECT_EQ(yellow >> 8 & 0xFFFF, 0xFFFFu);
  EXPECT_LT(yellow & 0xFF, 0xFFu);
  EXPECT_EQ(ui.pixel({end, 1}), yellow);
  EXPECT_EQ(ui.pixel({start - 2, 1}), 0xFFFFFFFF);
  EXPECT_EQ(ui.pixel({end + 1, 1}), 0xFFFFFFFF);

  tree->setSearchText("");
  window->setLayoutKey("Layout");
  tree->setFilterPropertyName("Text");
  tree->setRect(-300, 0, 600, 180);
  EXPECT_GT(count(200, 299 - 26, 0xFF0000FF), 5);
  EXPECT_EQ(count(299 - 25, 298, 0xFF0000FF), 0);
  tree->setRect(0, 0, 300, 180);
  EXPECT_GT(count(nameEnd + 20, nameEnd + 60, 0xFF0000FF), 5);
  clickRow(0);
  EXPECT_NE(ui.pixel({nameEnd + 100, 9}), 0xFFFFFFFF);
}

}  // namespace
