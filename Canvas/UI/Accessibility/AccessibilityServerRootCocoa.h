#pragma once

#include <memory>
#include <vector>

#include "Canvas/UI/Core/AccessibilityServerRoot.h"
#include "Platform/Desktop/AccessibleElement.h"
#include "qBBase/Util/String.h"

namespace UI::Native {

class QBAccessibleNode;

/// The nodes of one Frame: one for each of its top-level windows, in their order. They are made when somebody
/// asks for them, and dropped whenever a window comes or goes. Roles and attributes are named as in Cocoa;
/// `Platform/Accessibility/` translates them for the readers of other systems.
class AccessibilityServerRootCocoa : public AccessibilityServerRoot {
 public:
  using Nodes = std::vector<std::shared_ptr<QBAccessibleNode>>;

  /// `view` is what contains the top-level nodes.
  AccessibilityServerRootCocoa(Frame* frame, std::weak_ptr<Platform::AccessibleElement> view);
  ~AccessibilityServerRootCocoa() override;

  const Nodes& getChildren();
  /// The node that stands for the window; null when none does.
  std::shared_ptr<QBAccessibleNode> findNode(Window* window);

  void windowCreated(Window*) override { dropNodes(); }
  void windowDestroyed(Window*) override { dropNodes(); }
  void focusChanged(Window* window) override;
  void invalidate() override { dropNodes(); }
  void viewDetached() override { dropNodes(); }

  /// The present nodes in Graphviz's language; red are those that screen readers see.
  String dumpDotGraph();

 private:
  void dropNodes();

  Nodes m_children;
  bool m_built = false;
  Frame* const m_frame;
  const std::weak_ptr<Platform::AccessibleElement> m_view;
};

}  // namespace UI::Native
