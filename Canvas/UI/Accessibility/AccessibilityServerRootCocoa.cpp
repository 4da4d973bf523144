#include "Canvas/UI/Accessibility/AccessibilityServerRootCocoa.h"

#include <utility>

#include "Canvas/UI/Accessibility/Accessibility.h"
#include "Canvas/UI/Accessibility/DotGraph.h"
#include "Canvas/UI/Accessibility/QBAccessibleNode.h"
#include "Canvas/UI/Core/Frame.h"

namespace UI::Native {

AccessibilityServerRootCocoa::AccessibilityServerRootCocoa(Frame* frame,
                                                           std::weak_ptr<Platform::AccessibleElement> view)
    : m_frame(frame), m_view(std::move(view)) {}

/// Readers may keep nodes for longer than their windows live.
AccessibilityServerRootCocoa::~AccessibilityServerRootCocoa() {
  dropNodes();
}

const AccessibilityServerRootCocoa::Nodes& AccessibilityServerRootCocoa::getChildren() {
  if (!m_built) {
    m_built = true;
    for (unsigned index = 0; index < m_frame->getWindowCount(); ++index) {
      if (Window* const window = m_frame->getWindow(index))
        m_children.push_back(QBAccessibleNode::accessibleNodeForUIWindow(window, m_view.lock()));
    }
  }
  return m_children;
}

std::shared_ptr<QBAccessibleNode> AccessibilityServerRootCocoa::findNode(Window* window) {
  if (!window) return nullptr;
  for (const auto& node : getChildren())
    if (auto found = node->findNodeForUIWindow(window)) return found;
  return nullptr;
}

void AccessibilityServerRootCocoa::focusChanged(Window* window) {
  if (const auto node = findNode(getAccessibilityWindow(window))) {
    postAccessibilityNotification(node, Platform::AccessibilityNotification::kFocusedUIElementChanged);
  }
}

void AccessibilityServerRootCocoa::dropNodes() {
  if (!std::exchange(m_built, false)) return;
  for (const auto& node : std::exchange(m_children, {})) node->detach();
  if (const auto view = m_view.lock())
    postAccessibilityNotification(view, Platform::AccessibilityNotification::kLayoutChanged);
}

String AccessibilityServerRootCocoa::dumpDotGraph() {
  const std::shared_ptr<Platform::AccessibleElement> view = m_view.lock();
  String text = "digraph accessibility {\n" + dotElement(view.get(), m_frame->GetName());
  for (const auto& node : m_children) {
    node->appendDotDataToString(text);
    text += dotArrow(view.get(), node.get());
  }
  return text + "}";
}

}  // namespace UI::Native
