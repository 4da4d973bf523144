#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Platform/Desktop/DesktopGeometry.h"

namespace Platform {

class AccessibleElement;
using AccessibleElements = std::vector<std::shared_ptr<AccessibleElement>>;

/// Nothing, a flag, a number, a text, a place or size on the screen, or other elements.
using AccessibleValue = std::variant<std::monostate, bool, int, float, std::string, Point, Size,
                                     std::shared_ptr<AccessibleElement>, AccessibleElements>;

/// The names that elements and their readers share. An element may have attributes of its own besides.
namespace Accessible {

// Attributes.
inline constexpr std::string_view kRole = "Role";
inline constexpr std::string_view kRoleDescription = "RoleDescription";
/// What the element is called.
inline constexpr std::string_view kDescription = "Description";
inline constexpr std::string_view kTitle = "Title";
/// The program's own name for it, for want of a better one.
inline constexpr std::string_view kIdentifier = "Identifier";
inline constexpr std::string_view kHelp = "Help";
/// The lower left corner on the screen.
inline constexpr std::string_view kPosition = "Position";
inline constexpr std::string_view kSize = "Size";
inline constexpr std::string_view kParent = "Parent";
inline constexpr std::string_view kChildren = "Children";
inline constexpr std::string_view kVisibleChildren = "VisibleChildren";
inline constexpr std::string_view kSelectedChildren = "SelectedChildren";
inline constexpr std::string_view kWindow = "Window";
inline constexpr std::string_view kTopLevelUIElement = "TopLevelUIElement";
inline constexpr std::string_view kFocused = "Focused";
inline constexpr std::string_view kEnabled = "Enabled";
inline constexpr std::string_view kSelected = "Selected";
inline constexpr std::string_view kValue = "Value";
inline constexpr std::string_view kValueDescription = "ValueDescription";
inline constexpr std::string_view kMinValue = "MinValue";
inline constexpr std::string_view kMaxValue = "MaxValue";
inline constexpr std::string_view kOrientation = "Orientation";

/// False for those that an element has of its own.
bool isStandardAttribute(std::string_view attribute);

// Roles.
inline constexpr std::string_view kApplicationRole = "Application";
inline constexpr std::string_view kWindowRole = "Window";
inline constexpr std::string_view kGroupRole = "Group";
inline constexpr std::string_view kButtonRole = "Button";
inline constexpr std::string_view kCheckBoxRole = "CheckBox";
inline constexpr std::string_view kRadioButtonRole = "RadioButton";
inline constexpr std::string_view kSliderRole = "Slider";
inline constexpr std::string_view kPopUpButtonRole = "PopUpButton";
inline constexpr std::string_view kListRole = "List";
inline constexpr std::string_view kStaticTextRole = "StaticText";
inline constexpr std::string_view kTextFieldRole = "TextField";
inline constexpr std::string_view kUnknownRole = "Unknown";

// Orientations.
inline constexpr std::string_view kHorizontalOrientation = "Horizontal";
inline constexpr std::string_view kVerticalOrientation = "Vertical";

// Actions.
inline constexpr std::string_view kPress = "Press";
inline constexpr std::string_view kShowMenu = "ShowMenu";
inline constexpr std::string_view kIncrement = "Increment";
inline constexpr std::string_view kDecrement = "Decrement";

/// What the system calls elements of this role, and this action.
std::string roleDescription(std::string_view role);
std::string actionDescription(std::string_view action);

}  // namespace Accessible

/// Something that screen readers see, such as a control: attributes that are read live, and actions. Main
/// thread only.
///
/// An element can be ignored. Its children then appear in its place.
class AccessibleElement {
 public:
  virtual ~AccessibleElement() = default;

  /// To be kept by who asks the element or operates it, for as long as that takes: it locks out those who
  /// would change what the element stands for. Null once that is gone.
  virtual std::shared_ptr<const void> accessibilityHold() = 0;

  virtual std::vector<std::string_view> accessibilityAttributeNames() = 0;
  virtual AccessibleValue accessibilityAttributeValue(std::string_view attribute) = 0;
  virtual bool accessibilityIsAttributeSettable(std::string_view attribute) = 0;
  virtual void accessibilitySetValue(const AccessibleValue& value, std::string_view attribute) = 0;

  virtual std::vector<std::string_view> accessibilityActionNames() = 0;
  /// May wait for the user, as when it opens a menu.
  virtual void accessibilityPerformAction(std::string_view action) = 0;

  virtual bool accessibilityIsIgnored() = 0;
  /// The innermost element at this point of the screen.
  virtual std::shared_ptr<AccessibleElement> accessibilityHitTest(Point point) = 0;
  virtual std::shared_ptr<AccessibleElement> accessibilityFocusedUIElement() = 0;
};

/// The elements, with the children of those that are ignored in their places.
AccessibleElements unignoredElements(const AccessibleElements& elements);
/// The element itself, or else the first of those around it that is not ignored.
std::shared_ptr<AccessibleElement> unignoredAncestor(const std::shared_ptr<AccessibleElement>& element);

enum class AccessibilityNotification {
  /// The element has the keyboard, or what `accessibilityFocusedUIElement` finds in it.
  kFocusedUIElementChanged,
  kValueChanged,
  /// What lies in this window has changed; elements may be gone.
  kLayoutChanged,
  kWindowActivated,
  kWindowDeactivated,
};

/// Tells whoever listens: the screen reader's side, or a test. Nobody listens at first.
void postAccessibilityNotification(const std::shared_ptr<AccessibleElement>& element,
                                   AccessibilityNotification notification);
using AccessibilityListener = void (*)(const std::shared_ptr<AccessibleElement>&, AccessibilityNotification);
/// Answers the one before.
AccessibilityListener setAccessibilityListener(AccessibilityListener listener);

}  // namespace Platform
