#include "Canvas/UI/Widgets/Lists/TreeFilter.h"

#include <utility>

#include "Canvas/UI/Widgets/Lists/TreeList.h"

namespace UI {

std::vector<std::shared_ptr<TreeNode>> TreeFilter::collectRows(const TreeNode& root) {
  findMatches(root);
  appendChildren(root, m_settings.lineageOnly ? kSelection : kSearch);
  return std::move(m_rows);
}

bool TreeFilter::isFound(const TreeNode& node) const {
  return m_settings.searchText.IsEmpty() ||
         node.name.ToLower().Find(m_settings.searchText.CStr()).has_value();
}

bool TreeFilter::hasProperty(const TreeNode& node) const {
  if (!m_settings.byProperty) return true;
  const checked_value<String> text = node.getPropertyText();
  return text && (!m_settings.matchValue || *text == m_settings.value);
}

uint8_t TreeFilter::findMatches(const TreeNode& node) {
  uint8_t matches = node.selected ? 1 << kSelection : 0;
  if (hasProperty(node)) matches |= isFound(node) ? 1 << kSearch | 1 << kProperty : 1 << kProperty;
  for (const auto& child : node.children) matches |= findMatches(*child);
  m_matches[&node] = matches;
  return matches;
}

void TreeFilter::appendChildren(const TreeNode& parent, Rule rule) {
  if (parent.collapsed && !m_settings.byProperty) return;
  for (const auto& child : parent.children) {
    if (!(m_matches[child.get()] & 1 << rule)) continue;
    m_rows.push_back(child);
    if (m_settings.byProperty) child->collapsed = false;
    const bool found = rule == kSelection ? child->selected : rule == kSearch && isFound(*child);
    appendChildren(*child, found ? kProperty : rule);
  }
}

}  // namespace UI
