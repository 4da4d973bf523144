#include "Canvas/UI/Design/WindowTree.h"

#include <algorithm>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Design/Design.h"
#include "Canvas/UI/Design/DesignAid.h"
#include "Canvas/UI/Design/ToolWindows.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Canvas/UI/Widgets/Lists/TreeList.h"
#include "Canvas/UI/Widgets/Lists/TreeListItem.h"
#include "Canvas/UI/Widgets/Text/Legend.h"
#include "Canvas/UI/Widgets/Text/SimpleEdit.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

namespace {

constexpr uint32_t kLegendTextColor = 0xFF000000;
constexpr int kEditWidth = 166;
/// From here on both kinds of filters stand side by side.
constexpr int kTreeWideWidth = 620;

/// What a row's colour tells. The first that applies to a window wins; the legend has them in its own order.
struct WindowKind {
  uint32_t color;
  const char* name;
  bool (*applies)(const Window& window);
};
constexpr WindowKind kHasLayout{0xFF00BB00, "Has Layout",
                                [](const Window& window) { return !window.getLayoutKey().IsEmpty(); }};
constexpr WindowKind kHidden{0xFF777777, "Hidden", [](const Window& window) { return !window.isVisible(); }};
constexpr WindowKind kDisabled{0xFFBB0000, "Disabled",
                               [](const Window& window) { return !window.isEnabled(); }};
constexpr WindowKind kDynamic{0xFF0000BB, "Created dynamically",
                              [](const Window& window) { return window.isCreatedDynamically(); }};
constexpr const WindowKind* kByRank[] = {&kHasLayout, &kHidden, &kDisabled, &kDynamic};
constexpr const WindowKind* kInLegend[] = {&kHidden, &kDisabled, &kDynamic, &kHasLayout};

uint64_t keyOf(const Window* window) {
  return reinterpret_cast<uint64_t>(window);
}

}  // namespace

WindowTree::WindowTree(Frame* frame, DesignAid* aid)
    : Window(frame, nullptr, "WindowTree"),
      m_aid(aid),
      m_selectionOnlyParam(false, getCanvas()->getConfigFile(), "WindowTreeShowSelectionOnly", false) {
  setOwnedByParent(false);
  m_tree = new TreeList(frame, this, "TreeList");
  m_tree->selectionChanged.connectMember(this, &WindowTree::treeSelectionChanged);
  m_legend = new Legend(frame, this, "Legend");
  for (const WindowKind* kind : kInLegend) m_legend->addItem(kind->color, kind->name, kLegendTextColor);
  addSearch();
  addPropertyFilter();
  openToolWindow(this, {.title = "Window Tree",
                        .contentRect = Rect::fromSize(75, 200, 650, 400),
                        .minimumSize = {390, 220},
                        .backgroundColor = 0xFFFFFEFF});
  followDesignAid();
}

/// The check box goes before the parameter that it shows.
WindowTree::~WindowTree() {
  deleteChildren();
}

/// A field reports what was typed apart from what was set.
SimpleEdit* WindowTree::addEdit(const String& name, void (WindowTree::*onChange)()) {
  auto* const edit = new SimpleEdit(getFrame(), this, name, String());
  edit->textChanged.connectMember(this, onChange);
  edit->edited.connectMember(this, onChange);
  return edit;
}

void WindowTree::addSearch() {
  m_searchLabel = addToolText(this, "Search Label", "Show items containing:");
  m_searchEdit = addEdit("Search Edit", &WindowTree::searchTextChanged);
  m_selectionOnlyBox = addToolCheckBox(this, "Show Selection Only CheckBox",
                                       "Show lineage of selected windows only", &m_selectionOnlyParam);
  m_selectionOnlyParam.ValueChangedSignal.connectMember(this, &WindowTree::selectionOnlyChanged);
  m_tree->lineageOnly = m_selectionOnlyParam.GetValue();
  m_searchEdit->setEnabled(!m_selectionOnlyParam.GetValue());
}

void WindowTree::addPropertyFilter() {
  m_propertyLabel = addToolText(this, "Property Label", "Show Only With Property Named:");
  m_propertyEdit = addEdit("Property Edit", &WindowTree::propertyNameChanged);
  m_valueFilterBox =
      addToolCheckBox(this, "Filter Property Value CheckBox", "Filter on this property value:", nullptr);
  m_valueFilterBox->toggledSignal.connectMember(this, &WindowTree::valueFilterChanged);
  m_valueFilterEdit = addEdit("Property Value Filter Edit", &WindowTree::valueFilterChanged);
}

void WindowTree::followDesignAid() {
  m_aid->selectionChanged.connectMember(this, &WindowTree::syncSelection);
  for (Signal<>* signal :
       {&m_aid->placementEnded, &m_aid->treeChanged, &m_aid->designFrameChanged, &m_aid->layoutChanged})
    signal->connectMember(this, &WindowTree::rebuild);
  m_aid->windowRemoved.connectMember(this, &WindowTree::windowRemoved);
  m_aid->propertyEdited.connectMember(this, &WindowTree::propertyEdited);
  rebuild();
}

void WindowTree::layout() {
  const int width = getRect().width();
  const int height = getRect().height();
  const bool wide = width >= kTreeWideWidth;
  const int rows = height - (wide ? 44 : 84);
  m_tree->setRect(10, 10, width - 20, static_cast<unsigned>(std::max(rows - 36, 1)));
  m_legend->setRect(10, rows - 20, width - 20, 14);

  placeField(m_searchLabel, 10, m_searchEdit, 144, rows);
  placeField(m_selectionOnlyBox, 10, nullptr, 0, rows + 20);
  const int column = wide ? m_searchEdit->getRect().right + 40 : 10;
  const int below = wide ? rows : rows + 40;
  const int edits = std::max(column + m_propertyLabel->getRect().width() + 5, column + 174);
  placeField(m_propertyLabel, column, m_propertyEdit, edits, below);
  placeField(m_valueFilterBox, column, m_valueFilterEdit, edits, below + 20);
}

/// A label or a check box with the field that belongs to it.
void WindowTree::placeField(Window* label, int x, SimpleEdit* edit, int editX, int y) {
  label->setRect(x, y + 2, label->getWidth(), label->getHeight());
  if (!edit) return;
  const int room = getRect().width() - 10 - editX;
  edit->setRect(editX, y, static_cast<unsigned>(std::clamp(room, 1, kEditWidth)), 18);
}

// The tree ------------------------------------------------------------------------------------------------

void WindowTree::rebuild() {
  m_tree->clear();
  m_rowWindows.clear();
  m_rowIds.clear();
  const Frame* const frame = m_aid->getDesignFrame();
  if (!frame) return;
  for (Window* window : frame->getWindows()) addBranch(window);
  m_tree->rebuildRows();
  syncSelection();
}

void WindowTree::addBranch(Window* window) {
  // A Frame that is being destroyed leaves gaps.
  if (!window) return;
  const checked_value<unsigned> id =
      m_tree->addNode(window->GetName(), false, keyOf(window->getParent()), keyOf(window));
  if (!id) return;
  m_rowWindows[*id] = window;
  m_rowIds[window] = *id;
  for (const WindowKind* kind : kByRank) {
    if (!kind->applies(*window)) continue;
    m_tree->findRowById(*id)->SetPropertyValue<uint32_t>("Color", kind->color);
    break;
  }
  for (Window* child : window->getChildren()) addBranch(child);
}

void WindowTree::windowRemoved(Window* window) {
  const auto found = m_rowIds.find(window);
  if (found == m_rowIds.end()) return;
  const unsigned id = found->second;
  m_rowWindows.erase(id);
  m_rowIds.erase(found);
  m_tree->removeNode(id);
}

void WindowTree::propertyEdited() {
  m_tree->invalidateSelectedRows();
}

// Selection -----------------------------------------------------------------------------------------------

void WindowTree::syncSelection() {
  std::vector<unsigned> ids;
  for (Window* window : m_aid->getSelection()) {
    const auto found = m_rowIds.find(window);
    if (found != m_rowIds.end()) ids.push_back(found->second);
  }
  m_tree->setSelectedNodes(ids);
  m_tree->revealSelection();
}

void WindowTree::treeSelectionChanged(const std::vector<unsigned>& ids) {
  Design* const design = m_aid->getDesign();
  if (!design) return;
  std::vector<Window*> windows;
  for (unsigned id : ids) {
    const auto found = m_rowWindows.find(id);
    if (found != m_rowWindows.end()) windows.push_back(found->second);
  }
  design->setSelectedWindows(windows);
}

void WindowTree::setSelectedExpanded(bool expanded) {
  m_tree->setSelectedExpanded(expanded);
}

void WindowTree::selectNext() {
  m_tree->selectNext();
  m_tree->revealSelection();
}

void WindowTree::selectPrevious() {
  m_tree->selectPrevious();
  m_tree->revealSelection();
}

// Filters -------------------------------------------------------------------------------------------------

void WindowTree::selectionOnlyChanged(bool selectionOnly) {
  m_searchEdit->setEnabled(!selectionOnly);
  if (selectionOnly) {
    m_searchEdit->setText(String());
    m_tree->setSearchText(String());
  }
  m_tree->lineageOnly = selectionOnly;
  m_tree->rebuildRows();
  m_tree->revealSelection();
}

void WindowTree::searchTextChanged() {
  m_tree->setSearchText(m_searchEdit->getText());
}

void WindowTree::propertyNameChanged() {
  const String& name = m_propertyEdit->getText();
  if (name == m_propertyName) return;
  m_propertyName = name;
  m_tree->setFilterPropertyName(name);
}

void WindowTree::valueFilterChanged() {
  m_tree->setPropertyFilter(m_valueFilterBox->isChecked(), m_valueFilterEdit->getText());
}

}  // namespace UI
