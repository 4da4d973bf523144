#include "Platform/Desktop/AccessibleTextField.h"

#include <utility>

#include "Platform/Desktop/DesktopView.h"
#include "Platform/Desktop/LineEditor.h"

namespace Platform {

using namespace Accessible;

AccessibleTextField::AccessibleTextField(LineEditor& editor, DesktopView& view,
                                         std::weak_ptr<AccessibleElement> parent)
    : m_editor(&editor), m_view(&view), m_parent(std::move(parent)), m_text(editor.text()) {}

void AccessibleTextField::opened() {
  const std::shared_ptr<AccessibleElement> parent = m_parent.lock();
  if (!parent) return;
  postAccessibilityNotification(parent, AccessibilityNotification::kLayoutChanged);
  postAccessibilityNotification(shared_from_this(), AccessibilityNotification::kFocusedUIElementChanged);
}

void AccessibleTextField::edited() {
  std::string text = m_editor->text();
  if (m_parent.expired() || text == m_text) return;
  m_text = std::move(text);
  postAccessibilityNotification(shared_from_this(), AccessibilityNotification::kValueChanged);
}

void AccessibleTextField::close() {
  m_editor = nullptr;
  m_view = nullptr;
  const std::shared_ptr<AccessibleElement> parent = m_parent.lock();
  const std::shared_ptr<const void> hold = parent ? parent->accessibilityHold() : nullptr;
  if (!hold) return;
  postAccessibilityNotification(parent, AccessibilityNotification::kLayoutChanged);
  postAccessibilityNotification(parent, AccessibilityNotification::kFocusedUIElementChanged);
}

std::shared_ptr<const void> AccessibleTextField::accessibilityHold() {
  const std::shared_ptr<AccessibleElement> parent = m_editor ? m_parent.lock() : nullptr;
  return parent ? parent->accessibilityHold() : nullptr;
}

std::vector<std::string_view> AccessibleTextField::accessibilityAttributeNames() {
  return {kRole, kRoleDescription, kDescription, kParent, kPosition, kSize, kFocused, kEnabled, kValue};
}

AccessibleValue AccessibleTextField::accessibilityAttributeValue(std::string_view attribute) {
  if (attribute == kRole) return std::string(kTextFieldRole);
  if (attribute == kRoleDescription) return roleDescription(kTextFieldRole);
  if (attribute == kDescription) return std::string();
  if (attribute == kParent) return m_parent.lock();
  if (attribute == kFocused || attribute == kEnabled) return m_editor != nullptr;
  if (attribute == kValue) return m_editor ? m_editor->text() : std::string();
  const Rect place = m_view ? m_view->screenRect() : Rect();
  if (attribute == kPosition) return Point{place.x, place.y};
  if (attribute == kSize) return place.size();
  return {};
}

bool AccessibleTextField::accessibilityIsAttributeSettable(std::string_view attribute) {
  return attribute == kFocused || attribute == kValue;
}

void AccessibleTextField::accessibilitySetValue(const AccessibleValue& value, std::string_view attribute) {
  const auto* const text = std::get_if<std::string>(&value);
  if (!m_editor || attribute != kValue || !text) return;
  m_editor->setText(*text);
  m_view->setNeedsDisplay();
  edited();
}

}  // namespace Platform
