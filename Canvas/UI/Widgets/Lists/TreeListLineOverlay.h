#pragma once

#include <memory>
#include <vector>

#include "Canvas/UI/Core/Window.h"

namespace UI {

class TreeNode;

/// Lies under the rows of a `TreeList` and draws the dotted lines from each node to its children.
class TreeListLineOverlay : public Window {
 public:
  using Window::Window;

  /// The nodes that have a row, from the top down.
  void setNodes(std::vector<std::shared_ptr<TreeNode>> nodes);

  void draw(DrawContext& context) override;

 private:
  void drawBranch(DrawContext& context, size_t row, const Rect& clip) const;

  std::vector<std::shared_ptr<TreeNode>> m_nodes;
};

}  // namespace UI
