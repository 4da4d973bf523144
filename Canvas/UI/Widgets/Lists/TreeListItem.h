#pragma once

#include <memory>

#include "Canvas/UI/Core/Window.h"

namespace UI {

class DIBits;
class Font;
class TreeNode;

/// The row of one node in a `TreeList`: the box that opens and closes it, its name with the part that was
/// searched for, the layout file of its window and the property that is filtered by.
class TreeListItem : public Window {
 public:
  static constexpr int kHeight = 18;
  /// By which each generation is indented.
  static constexpr int kIndent = 16;

  TreeListItem(Frame* frame, Window* parent, const String& name, const std::shared_ptr<TreeNode>& node);

  std::shared_ptr<TreeNode> getNode() const { return m_node.lock(); }
  /// In window coordinates.
  Rect getExpanderRect() const;

  Signal<> clicked;
  /// Only nodes with children have something to open.
  Signal<> expanderClicked;

  void draw(DrawContext& context) override;
  bool leftMouseDown(const Point& point, unsigned flags) override;

 private:
  /// The name as a picture, with what it was made from.
  struct NamePicture {
    const Font* font = nullptr;
    uint32_t color = 0;
    float scale = 0;
    std::shared_ptr<DIBits> bits;
  };

  void drawExpander(DrawContext& context, const TreeNode& node);
  void drawMatch(DrawContext& context, const TreeNode& node, Font& font);
  void drawName(DrawContext& context, const TreeNode& node, Font& font);
  void drawDetails(DrawContext& context, const TreeNode& node, Font& font);

  const std::weak_ptr<TreeNode> m_node;
  NamePicture m_name;
};

}  // namespace UI
