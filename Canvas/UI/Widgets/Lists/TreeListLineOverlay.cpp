#include "Canvas/UI/Widgets/Lists/TreeListLineOverlay.h"

#include <algorithm>
#include <utility>

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Widgets/Lists/TreeList.h"
#include "Canvas/UI/Widgets/Lists/TreeListItem.h"

namespace UI {

namespace {

int centreOfRow(size_t row) {
  return TreeListItem::kHeight * static_cast<int>(row) + TreeListItem::kHeight / 2;
}
int indentOf(const TreeNode& node) {
  return TreeListItem::kIndent * static_cast<int>(node.depth);
}

}  // namespace

void TreeListLineOverlay::setNodes(std::vector<std::shared_ptr<TreeNode>> nodes) {
  m_nodes = std::move(nodes);
  invalidate();
}

void TreeListLineOverlay::draw(DrawContext& context) {
  const Rect clip = getDrawClipRect(context).movedBy(-getFramePosition().x, -getFramePosition().y);
  for (size_t row = 0; row + 1 < m_nodes.size(); ++row) {
    if (m_nodes[row + 1]->depth > m_nodes[row]->depth) drawBranch(context, row, clip);
  }
}

/// From one node to each of its children. A line keeps its dots when only a part of it is drawn.
void TreeListLineOverlay::drawBranch(DrawContext& context, size_t row, const Rect& clip) const {
  const int x = indentOf(*m_nodes[row]);
  const unsigned depth = m_nodes[row]->depth;
  int end = centreOfRow(row);
  for (size_t below = row + 1; below < m_nodes.size() && m_nodes[below]->depth > depth; ++below) {
    if (m_nodes[below]->depth != depth + 1) continue;
    end = centreOfRow(below);
    if (end >= clip.top && end <= clip.bottom)
      context.drawDottedLine(false, end, x, x + TreeListItem::kIndent, kBlack, 255);
  }
  int start = centreOfRow(row);
  start += std::max(clip.top - start, 0) / 2 * 2;
  end = std::min(end, clip.bottom);
  if (start <= end) context.drawDottedLine(true, x, start, end, kBlack, 255);
}

}  // namespace UI
