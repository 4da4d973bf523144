#include "Canvas/UI/Widgets/Lists/TreeList.h"

#include <algorithm>
#include <set>
#include <utility>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Widgets/Containers/ScrollView.h"
#include "Canvas/UI/Widgets/Lists/TreeFilter.h"
#include "Canvas/UI/Widgets/Lists/TreeListItem.h"
#include "Canvas/UI/Widgets/Lists/TreeListLineOverlay.h"

namespace UI {

namespace {

constexpr char kRootName[] = "----TreeList Root Node----";
constexpr uint32_t kBorderColor = 0xFF000000;

void appendBelow(const TreeNode& node, TreeList::Nodes& nodes) {
  for (const auto& child : node.children) {
    nodes.push_back(child);
    appendBelow(*child, nodes);
  }
}

std::vector<String> namesOf(const TreeList::Nodes& nodes) {
  std::vector<String> names;
  for (const auto& node : nodes) names.push_back(node->name);
  return names;
}

}  // namespace

// Nodes ---------------------------------------------------------------------------------------------------

TreeNode::TreeNode(TreeList* owner, TreeNode* parentNode, const String& text, uint64_t windowKey,
                   unsigned number)
    : name(text),
      key(windowKey),
      depth(parentNode ? parentNode->depth + 1 : 0),
      id(number),
      tree(owner),
      parent(parentNode) {}

checked_value<String> TreeNode::getPropertyText() const {
  const String& property = tree->getFilterPropertyName();
  if (!getWindow() || property.IsEmpty()) return {};
  const Util::PropertyHolder::PropertyEntry* const entry = getWindow()->FindPropertyEntry(property);
  if (!entry) return {};
  String name, typeName;
  String value = "--";
  tree->getCanvas()->getPropertyTypes().SerializeProperty(*entry, name, typeName, value);
  return value;
}

TreeList::TreeList(Frame* frame, Window* parent, const String& name)
    : Window(frame, parent, name), m_root(std::make_shared<TreeNode>(this, nullptr, kRootName, 0, 0)) {
  m_root->collapsed = false;
  m_scrollView = new ScrollView(frame, this, "Scroll View", ScrollView::kFree, ScrollView::kAutomatic,
                                ScrollView::kAutomatic, nullptr, nullptr, kBorderColor);
  m_scrollView->setContentSize({0, 0});
  m_lineOverlay = new TreeListLineOverlay(frame, m_scrollView, "Line Overlay");
}

/// While the windows that the nodes stand for can still reach them.
TreeList::~TreeList() {
  clear();
}

checked_value<unsigned> TreeList::addNode(const String& name, bool rebuild, uint64_t parentKey,
                                          uint64_t key) {
  TreeNode* parent = m_root.get();
  if (parentKey != 0) {
    const auto found = m_nodesByKey.find(parentKey);
    if (found == m_nodesByKey.end()) return {};
    parent = found->second;
  }
  const auto node = std::make_shared<TreeNode>(this, parent, name, key, ++m_lastId);
  parent->children.push_back(node);
  if (Window* const window = node->getWindow()) {
    m_nodesByKey[key] = node.get();
    window->DestroyedSignal.connect([this, node = node.get()] { forgetWindow(*node); }, node.get());
  }
  node->row = new TreeListItem(getFrame(), m_scrollView,
                               String("Tree List Item '%2' (ID %1)").Arg(node->id).Arg(name), node);
  m_rowsById[node->id] = node->row;
  const std::weak_ptr<TreeNode> weakNode = node;
  node->row->clicked.connect([this, weakNode] { onItemClicked(weakNode.lock()); });
  node->row->expanderClicked.connect([this, weakNode] { onExpanderClicked(weakNode.lock()); });
  if (rebuild) rebuildRows();
  return node->id;
}

void TreeList::forgetWindow(TreeNode& node) {
  const auto found = m_nodesByKey.find(node.key);
  if (found != m_nodesByKey.end() && found->second == &node) m_nodesByKey.erase(found);
  node.key = 0;
  if (node.row) node.row->invalidate();
}

void TreeList::removeNode(unsigned id) {
  const TreeListItem* const row = findRowById(id);
  if (!row) return;
  {
    const ScrollView::LayoutSuspension suspension(*m_scrollView);
    removeBranch(row->getNode());
  }
  // Filtered rows may have been there for the sake of what is gone now.
  if (isFiltered())
    rebuildRows();
  else
    m_lineOverlay->setNodes(collectVisibleNodes());
}

void TreeList::removeBranch(std::shared_ptr<TreeNode> node) {
  while (!node->children.empty()) removeBranch(node->children.back());
  Nodes& siblings = node->parent->children;
  const auto place = std::find(siblings.rbegin(), siblings.rend(), node);
  node->selected = false;
  forgetWindow(*node);
  m_rowsById.erase(node->id);
  TreeListItem* const row = std::exchange(node->row, nullptr);
  if (const checked_value<unsigned> index = m_scrollView->findWindow(row))
    m_scrollView->removeWindowClosingGap(*index);
  siblings.erase(std::next(place).base());
  delete row;
}

void TreeList::clear() {
  const ScrollView::LayoutSuspension suspension(*m_scrollView);
  m_scrollView->removeAllWindows();
  m_scrollView->setContentSize({0, 0});
  m_lineOverlay->setNodes({});
  // The latest rows first: they are the last children.
  const auto rows = std::exchange(m_rowsById, {});
  for (auto row = rows.rbegin(); row != rows.rend(); ++row) delete row->second;
  m_nodesByKey.clear();
  m_root->children.clear();
}

void TreeList::rebuildRows() {
  const Point offset = m_scrollView->getOffset();
  placeRows(collectVisibleNodes());
  m_scrollView->setOffsetClamped(offset);
}

void TreeList::placeRows(const Nodes& nodes) {
  const ScrollView::LayoutSuspension suspension(*m_scrollView);
  m_scrollView->removeAllWindows();
  for (const auto& node : getAllNodes()) node->row->hide();

  m_lineOverlay->setNodes(nodes);
  m_scrollView->insertWindowAt(0, m_lineOverlay, {0, 0}, true);
  int top = 0;
  for (const auto& node : nodes) {
    m_scrollView->insertWindowAt(m_scrollView->getWindowCount(), node->row, {0, top}, true);
    top += TreeListItem::kHeight;
  }
  setContentHeight(top);
}

/// The content is as wide as the view has room for.
void TreeList::setContentHeight(int height) {
  const int width = std::max(m_scrollView->getWidthForContentHeight(height), 0);
  m_lineOverlay->setRect(0, 0, static_cast<unsigned>(width), static_cast<unsigned>(height));
  m_scrollView->setContentSize({width, height});
}

TreeListItem* TreeList::findRowById(unsigned id) const {
  const auto found = m_rowsById.find(id);
  return found == m_rowsById.end() ? nullptr : found->second;
}

std::shared_ptr<TreeNode> TreeList::findNodeByName(const String& name) const {
  const Nodes nodes = getAllNodes();
  const auto found =
      std::find_if(nodes.begin(), nodes.end(), [&](const auto& node) { return node->name == name; });
  return found == nodes.end() ? nullptr : *found;
}

TreeList::Nodes TreeList::getAllNodes() const {
  Nodes nodes;
  nodes.reserve(m_rowsById.size());
  appendBelow(*m_root, nodes);
  return nodes;
}

TreeList::Nodes TreeList::collectVisibleNodes() const {
  return TreeFilter({lineageOnly, m_searchText, !m_filterPropertyName.IsEmpty(), m_matchValue, m_filterValue})
      .collectRows(*m_root);
}

std::vector<String> TreeList::getAllNodeNames() const {
  return namesOf(getAllNodes());
}
std::vector<String> TreeList::getVisibleNodeNames() const {
  return namesOf(collectVisibleNodes());
}

// Filters -------------------------------------------------------------------------------------------------

bool TreeList::isFiltered() const {
  return lineageOnly || !m_searchText.IsEmpty() || !m_filterPropertyName.IsEmpty();
}

void TreeList::setSearchText(const String& text) {
  m_searchText = text.ToLower().Trimmed();
  rebuildRows();
}

void TreeList::setFilterPropertyName(const String& name) {
  if (name == m_filterPropertyName) return;
  m_filterPropertyName = name;
  rebuildRows();
  for (const auto& node : getAllNodes())
    if (node->selected) m_scrollView->scrollToShowWindow(node->row);
}

void TreeList::setPropertyFilter(bool matchValue, const String& value) {
  if (matchValue == m_matchValue && value == m_filterValue) return;
  m_matchValue = matchValue;
  m_filterValue = value;
  rebuildRows();
}

// Selection -----------------------------------------------------------------------------------------------

void TreeList::setNodeSelected(TreeNode& node, bool selected) {
  if (selected == node.selected) return;
  node.selected = selected;
  if (node.row) node.row->invalidate();
}

void TreeList::setSelectedNodes(const std::vector<unsigned>& ids) {
  const std::set<unsigned> wanted(ids.begin(), ids.end());
  for (const auto& node : getAllNodes()) setNodeSelected(*node, wanted.count(node->id) != 0);
  if (lineageOnly) rebuildRows();
}

void TreeList::deselectNodes(const std::vector<unsigned>& ids) {
  bool found = false;
  for (const unsigned id : ids) {
    const TreeListItem* const row = findRowById(id);
    if (!row) continue;
    setNodeSelected(*row->getNode(), false);
    found = true;
  }
  if (found && lineageOnly) rebuildRows();
}

std::vector<unsigned> TreeList::getSelectedIds() const {
  std::vector<unsigned> ids;
  for (const auto& node : getAllNodes())
    if (node->selected) ids.push_back(node->id);
  return ids;
}

void TreeList::onItemClicked(const std::shared_ptr<TreeNode>& node) {
  const bool toggles = IsCommandKeyDown();
  if (!toggles && !IsShiftKeyDown())
    for (const auto& other : getAllNodes())
      if (other != node) setNodeSelected(*other, false);
  setNodeSelected(*node, !toggles || !node->selected);
  selectionChanged(getSelectedIds());
}

void TreeList::onExpanderClicked(const std::shared_ptr<TreeNode>& node) {
  node->collapsed = !node->collapsed;
  rebuildRows();
}

void TreeList::selectAdjacent(bool next) {
  Nodes rows = collectVisibleNodes();
  if (rows.empty()) return;
  if (next) std::reverse(rows.begin(), rows.end());
  const auto isSelected = [](const auto& node) { return node->selected; };
  const auto selected = std::find_if(rows.begin(), rows.end(), isSelected);
  if (selected == rows.end()) {
    setNodeSelected(*rows.back(), true);
  } else if (selected != rows.begin()) {
    for (auto row = selected; row != rows.end(); ++row) setNodeSelected(**row, false);
    setNodeSelected(**std::prev(selected), true);
  }
  if (lineageOnly) rebuildRows();
  if (next) std::reverse(rows.begin(), rows.end());
  selectionChanged({(*std::find_if(rows.begin(), rows.end(), isSelected))->id});
}

void TreeList::revealSelection() {
  TreeNode* first = nullptr;
  for (const auto& node : getAllNodes()) {
    if (!node->selected) continue;
    if (!first) first = node.get();
    for (TreeNode* above = node->parent; above; above = above->parent) above->collapsed = false;
  }
  if (!first) return;
  rebuildRows();
  m_scrollView->scrollToShowWindow(first->row);
}

void TreeList::invalidateSelectedRows() {
  for (const auto& node : getAllNodes())
    if (node->selected) node->row->invalidate();
}

void TreeList::setSelectedExpanded(bool expanded) {
  for (const auto& node : getAllNodes())
    if (node->selected) node->collapsed = !expanded;
  rebuildRows();
}

void TreeList::layout() {
  const ScrollView::LayoutSuspension suspension(*m_scrollView);
  m_scrollView->setRect(0, 0, getWidth(), getHeight());
  setContentHeight(m_scrollView->getContentSize().height);
}

}  // namespace UI
