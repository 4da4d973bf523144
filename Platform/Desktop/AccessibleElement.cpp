#include "Platform/Desktop/AccessibleElement.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Platform {
namespace {

using Names = std::pair<std::string_view, const char*>;

constexpr Names kRoleDescriptions[] = {
    {Accessible::kApplicationRole, "application"},
    {Accessible::kWindowRole, "window"},
    {Accessible::kGroupRole, "group"},
    {Accessible::kButtonRole, "button"},
    {Accessible::kCheckBoxRole, "check box"},
    {Accessible::kRadioButtonRole, "radio button"},
    {Accessible::kSliderRole, "slider"},
    {Accessible::kPopUpButtonRole, "pop-up button"},
    {Accessible::kListRole, "list"},
    {Accessible::kStaticTextRole, "text"},
    {Accessible::kTextFieldRole, "text field"},
    {Accessible::kUnknownRole, "unknown"},
};

constexpr Names kActionDescriptions[] = {
    {Accessible::kPress, "press"},
    {Accessible::kShowMenu, "show menu"},
    {Accessible::kIncrement, "increment"},
    {Accessible::kDecrement, "decrement"},
};

template <size_t count>
std::string lookUp(const Names (&table)[count], std::string_view name) {
  for (const auto& [known, description] : table)
    if (known == name) return description;
  return {};
}

constexpr std::string_view kStandardAttributes[] = {
    Accessible::kRole,
    Accessible::kRoleDescription,
    Accessible::kDescription,
    Accessible::kTitle,
    Accessible::kHelp,
    Accessible::kPosition,
    Accessible::kSize,
    Accessible::kParent,
    Accessible::kChildren,
    Accessible::kVisibleChildren,
    Accessible::kSelectedChildren,
    Accessible::kWindow,
    Accessible::kTopLevelUIElement,
    Accessible::kFocused,
    Accessible::kEnabled,
    Accessible::kSelected,
    Accessible::kValue,
    Accessible::kValueDescription,
    Accessible::kMinValue,
    Accessible::kMaxValue,
    Accessible::kOrientation,
};

AccessibilityListener s_listener = nullptr;

}  // namespace

bool Accessible::isStandardAttribute(std::string_view attribute) {
  return std::find(std::begin(kStandardAttributes), std::end(kStandardAttributes), attribute) !=
         std::end(kStandardAttributes);
}

std::string Accessible::roleDescription(std::string_view role) {
  return lookUp(kRoleDescriptions, role);
}

std::string Accessible::actionDescription(std::string_view action) {
  return lookUp(kActionDescriptions, action);
}

AccessibleElements unignoredElements(const AccessibleElements& elements) {
  AccessibleElements result;
  for (const auto& element : elements) {
    if (!element->accessibilityIsIgnored()) {
      result.push_back(element);
      continue;
    }
    const AccessibleValue inner = element->accessibilityAttributeValue(Accessible::kChildren);
    if (const auto* children = std::get_if<AccessibleElements>(&inner))
      result.insert(result.end(), children->begin(), children->end());
  }
  return result;
}

std::shared_ptr<AccessibleElement> unignoredAncestor(const std::shared_ptr<AccessibleElement>& element) {
  if (!element || !element->accessibilityIsIgnored()) return element;
  const AccessibleValue parent = element->accessibilityAttributeValue(Accessible::kParent);
  const auto* const found = std::get_if<std::shared_ptr<AccessibleElement>>(&parent);
  return found ? *found : nullptr;
}

void postAccessibilityNotification(const std::shared_ptr<AccessibleElement>& element,
                                   AccessibilityNotification notification) {
  if (s_listener) s_listener(element, notification);
}

AccessibilityListener setAccessibilityListener(AccessibilityListener listener) {
  return std::exchange(s_listener, listener);
}

}  // namespace Platform
