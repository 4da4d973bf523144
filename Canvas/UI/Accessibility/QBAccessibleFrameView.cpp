#include "Canvas/UI/Accessibility/QBAccessibleFrameView.h"

#include <algorithm>

#include "Canvas/UI/Accessibility/Accessibility.h"
#include "Canvas/UI/Accessibility/QBAccessibleNode.h"
#include "Canvas/UI/Basics/CanvasUICodeToken.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Core/Window.h"
#include "Platform/Desktop/AccessibilityAdaptor.h"
#include "Platform/Desktop/DesktopView.h"

namespace UI::Native {

using namespace Platform::Accessible;
using Platform::AccessibilityNotification;
using Platform::AccessibleElement;
using Platform::AccessibleElements;
using Platform::AccessibleValue;
using Platform::DesktopView;

namespace {

/// Never destroyed: a host may close its editors when the process is on its way out.
std::vector<std::pair<const Frame*, std::shared_ptr<QBAccessibleFrameView>>>& views() {
  static auto& all = *new std::vector<std::pair<const Frame*, std::shared_ptr<QBAccessibleFrameView>>>;
  return all;
}

}  // namespace

void QBAccessibleFrameView::viewChanged(Frame* frame, bool hasView) {
  std::shared_ptr<QBAccessibleFrameView> view = find(frame);
  if (hasView && !view) {
    view = std::make_shared<QBAccessibleFrameView>(frame);
    views().emplace_back(frame, view);
    view->followHostWindow();
    Platform::AccessibilityAdaptor::addWindow(view);
  } else if (!hasView && view) {
    std::erase_if(views(), [&](const auto& entry) { return entry.first == frame; });
    view->m_frame = nullptr;
    Platform::AccessibilityAdaptor::removeWindow(view);
  }
  if (DesktopView* const native = hasView ? DesktopView::find(frame->getNativeView()) : nullptr)
    native->setAccessibleElement(view);
}

std::shared_ptr<QBAccessibleFrameView> QBAccessibleFrameView::find(const Frame* frame) {
  const auto found =
      std::find_if(views().begin(), views().end(), [&](const auto& view) { return view.first == frame; });
  return found == views().end() ? nullptr : found->second;
}

void QBAccessibleFrameView::followHostWindow() {
  HostWindow* const hostWindow = m_frame->getHostWindow();
  if (!hostWindow) return;
  const auto post = [this](AccessibilityNotification notification) {
    return [this, notification] { postAccessibilityNotification(shared_from_this(), notification); };
  };
  hostWindow->becameKey.connect(post(AccessibilityNotification::kWindowActivated), this);
  hostWindow->resignedKey.connect(post(AccessibilityNotification::kWindowDeactivated), this);
}

AccessibilityServerRootCocoa* QBAccessibleFrameView::root() const {
  return m_frame ? static_cast<AccessibilityServerRootCocoa*>(m_frame->getAccessibilityRoot()) : nullptr;
}

std::shared_ptr<AccessibleElement> QBAccessibleFrameView::textField() const {
  const DesktopView* const native = m_frame ? DesktopView::find(m_frame->getNativeView()) : nullptr;
  return native ? native->accessibleTextField() : nullptr;
}

std::shared_ptr<const void> QBAccessibleFrameView::accessibilityHold() {
  return m_frame ? holdCodeToken(*m_frame->getCanvas()) : nullptr;
}

std::vector<std::string_view> QBAccessibleFrameView::accessibilityAttributeNames() {
  return {kRole, kRoleDescription, kDescription, kPosition, kSize, kChildren};
}

AccessibleValue QBAccessibleFrameView::accessibilityAttributeValue(std::string_view attribute) {
  if (attribute == kRole) return std::string(kWindowRole);
  if (attribute == kRoleDescription) return roleDescription(kWindowRole);
  if (!m_frame) {
    if (attribute == kChildren) return AccessibleElements();
    return attribute == kDescription ? AccessibleValue(std::string()) : AccessibleValue();
  }
  if (attribute == kDescription) {
    HostWindow* const hostWindow = m_frame->getHostWindow();
    const bool hasTitle = hostWindow && !hostWindow->isEmbedded();
    return std::string((hasTitle ? hostWindow->getTitle() : m_frame->getCanvas()->getName()).CStr());
  }
  const Rect rect = getFrameScreenRect(m_frame);
  if (attribute == kPosition)
    return Platform::Point{static_cast<double>(rect.left),
                           static_cast<double>(QBAccessibleNode::screenHeight()) - (rect.bottom + 1)};
  if (attribute == kSize)
    return Platform::Size{static_cast<double>(rect.width()), static_cast<double>(rect.height())};
  if (attribute == kChildren) {
    const auto& nodes = root()->getChildren();
    AccessibleElements children = unignoredElements(AccessibleElements(nodes.begin(), nodes.end()));
    if (const std::shared_ptr<AccessibleElement> field = textField()) children.push_back(field);
    return children;
  }
  return {};
}

bool QBAccessibleFrameView::accessibilityIsIgnored() {
  HostWindow* const hostWindow = m_frame ? m_frame->getHostWindow() : nullptr;
  if (!hostWindow || !hostWindow->isAccessible() || hostWindow->isClosing()) return true;
  return !hostWindow->isVisible() && !hostWindow->isEmbedded();
}

std::shared_ptr<AccessibleElement> QBAccessibleFrameView::accessibilityHitTest(Platform::Point point) {
  std::shared_ptr<AccessibleElement> result = shared_from_this();
  if (!m_frame) return result;
  // The last one lies on top. What isn't seen, such as the frame around the focus, hides nothing.
  const AccessibilityServerRootCocoa::Nodes nodes = root()->getChildren();
  for (const auto& node : nodes) {
    if (!node->uiwindow()->isVisible() || !node->screenRect().contains(fromScreenPoint(point))) continue;
    const std::shared_ptr<AccessibleElement> hit = node->accessibilityHitTest(point);
    if (!hit->accessibilityIsIgnored()) result = hit;
  }
  return result;
}

std::shared_ptr<AccessibleElement> QBAccessibleFrameView::accessibilityFocusedUIElement() {
  if (const std::shared_ptr<AccessibleElement> field = textField()) return field;
  const auto node = m_frame ? root()->findNode(getAccessibilityFocusWindow(m_frame)) : nullptr;
  return node ? node->accessibilityFocusedUIElement() : nullptr;
}

}  // namespace UI::Native
