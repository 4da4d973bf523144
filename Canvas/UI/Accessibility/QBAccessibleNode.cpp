#include "Canvas/UI/Accessibility/QBAccessibleNode.h"

#include <cmath>
#include <cstdio>

#include "Canvas/UI/Accessibility/Accessibility.h"
#include "Canvas/UI/Accessibility/DotGraph.h"
#include "Canvas/UI/Accessibility/QBAccessibleFrameView.h"
#include "Canvas/UI/Accessibility/QBAccessibleRoles.h"
#include "Canvas/UI/Basics/CanvasUICodeToken.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/ParamView.h"
#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Canvas/UI/Widgets/Buttons/OnOffButton.h"
#include "Canvas/UI/Widgets/Buttons/RadioButton.h"
#include "Canvas/UI/Widgets/Buttons/Tab.h"
#include "Canvas/UI/Widgets/Containers/WindowStack.h"
#include "Canvas/UI/Widgets/Files/FileExplorerView.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"
#include "Canvas/UI/Widgets/Lists/ComboBoxPopup.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Lists/ListBoxItem.h"
#include "Canvas/UI/Widgets/Text/Edit.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "Canvas/UI/Widgets/Values/Knob.h"
#include "Canvas/UI/Widgets/Values/Slider.h"
#include "Canvas/UI/Widgets/Values/SliderGroupBase.h"
#include "Platform/Desktop/Screen.h"

namespace UI::Native {

using namespace Platform::Accessible;
using Platform::AccessibleElement;
using Platform::AccessibleValue;

namespace {

using Parent = std::shared_ptr<AccessibleElement>;
using MakeNode = std::shared_ptr<QBAccessibleNode> (*)(Window* window, const Parent& parent);

template <typename Node>
std::shared_ptr<QBAccessibleNode> make(Window* window, const Parent& parent) {
  return std::make_shared<Node>(window, parent);
}

std::shared_ptr<QBAccessibleNode> makeButton(Window* window, const Parent& parent) {
  const bool toggles = static_cast<Button*>(window)->getMode() == ButtonMode::MODE_TOGGLEONMOUSEPRESS;
  return toggles ? make<QBAccessibleToggleButton>(window, parent) : make<QBAccessibleButton>(window, parent);
}

struct WindowKind {
  bool (*matches)(Window* window);
  MakeNode makeNode;
};

template <typename Widget>
constexpr WindowKind kind(MakeNode makeNode) {
  return {[](Window* window) { return dynamic_cast<Widget*>(window) != nullptr; }, makeNode};
}

/// The first that matches counts.
constexpr WindowKind kKinds[] = {
    kind<Edit>(make<QBAccessibleEdit>),
    kind<CheckBox>(make<QBAccessibleCheckBox>),
    kind<RadioButton>(make<QBAccessibleRadioButton>),
    kind<OnOffButton>(make<QBAccessibleOnOffButton>),
    kind<Button>(makeButton),
    kind<Knob>(make<QBAccessibleKnob>),
    kind<SliderGroupBase>(make<QBAccessibleSliderGroup>),
    kind<Slider>(make<QBAccessibleSlider>),
    kind<ListBox>(make<QBAccessibleListBox>),
    kind<ListBoxItem>(make<QBAccessibleListBoxItem>),
    kind<FileExplorerView>(make<QBAccessibleFileExplorer>),
    kind<ComboBox>(make<QBAccessibleComboBox>),
    kind<ComboBoxPopup>(make<QBAccessibleComboBoxPopup>),
    kind<Text>(make<QBAccessibleStaticText>),
    kind<WindowStack>(make<QBAccessibleWindowStack>),
    kind<Tab>(make<QBAccessibleTab>),
    kind<Window>(make<QBAccessibleGroup>),
};

std::string text(const String& text) {
  return text.CStr();
}

AccessibleValue textUnlessEmpty(const String& value) {
  return value.IsEmpty() ? AccessibleValue() : AccessibleValue(text(value));
}

/// A window that screen readers may operate, even if it is hidden.
bool isOperable(Window* window) {
  return window && window->isEnabledUpTo(nullptr) && window->getFrame()->getInputBlockCount() == 0;
}

template <typename T>
Signal<const T&>* changesOfParam(Window* window) {
  auto* const view = dynamic_cast<ParamView<T>*>(window);
  return view ? &view->getParam()->ValueChangedSignal : nullptr;
}

}  // namespace

// Notifier ------------------------------------------------------------------------------------------------

AccessibilityServerCocoaValueChangedNotifier::AccessibilityServerCocoaValueChangedNotifier(
    QBAccessibleNode& node)
    : Object(node.description()), m_node(node) {}

void AccessibilityServerCocoaValueChangedNotifier::valueChanged() {
  postAccessibilityNotification(m_node.shared_from_this(),
                                Platform::AccessibilityNotification::kValueChanged);
}

void QBAccessibleNode::notifyOfParam() {
  if (auto* const floats = changesOfParam<float>(m_pWindow)) notifyOf(*floats);
  if (auto* const flags = changesOfParam<bool>(m_pWindow)) notifyOf(*flags);
  if (auto* const choices = changesOfParam<unsigned>(m_pWindow)) notifyOf(*choices);
}

// The node ------------------------------------------------------------------------------------------------

std::shared_ptr<QBAccessibleNode> QBAccessibleNode::accessibleNodeForUIWindow(Window* window,
                                                                              const Parent& parent) {
  for (const WindowKind& kind : kKinds)
    if (kind.matches(window)) return kind.makeNode(window, parent);
  return nullptr;
}

float QBAccessibleNode::screenHeight() {
  const std::vector<Platform::Screen> screens = Platform::Screen::all();
  return screens.empty() ? 0.0f : static_cast<float>(screens.front().frame.height);
}

std::shared_ptr<QBAccessibleNode> QBAccessibleNode::findNodeForUIWindow(Window* window) {
  return m_pWindow && m_pWindow == window ? shared_from_this() : nullptr;
}

Rect QBAccessibleNode::screenRect() const {
  return getAccessibilityScreenRect(m_pWindow);
}

void QBAccessibleNode::detach() {
  m_pValueChangedNotifier.reset();
  m_pWindow = nullptr;
  m_pParent.reset();
}

String QBAccessibleNode::description() {
  char address[32];
  std::snprintf(address, sizeof address, "%p", static_cast<const void*>(this));
  return String("<QBAccessibleNode: %1>: %2").Arg(address).Arg(getAccessibilityTitle(m_pWindow));
}

bool QBAccessibleNode::isLeafNode() const {
  return isAccessibilityLeaf(m_pWindow);
}

void QBAccessibleNode::appendDotDataToString(String& text) {
  const bool ignored = accessibilityIsIgnored();
  const Parent parent = m_pParent.lock();
  text += dotElement(this, getAccessibilityTitle(m_pWindow), ignored ? "color=black" : "color=red");
  if (!ignored) text += dotArrow(this, unignoredAncestor(parent).get(), "color=red style=dotted");
  text += dotArrow(this, parent.get(), "style=dotted");
}

std::shared_ptr<const void> QBAccessibleNode::accessibilityHold() {
  return m_pWindow ? holdCodeToken(*m_pWindow->getCanvas()) : nullptr;
}

std::vector<std::string_view> QBAccessibleNode::accessibilityAttributeNames() {
  std::vector<std::string_view> names{kRole,   kDescription,       kParent,          kPosition, kSize, kHelp,
                                      kWindow, kTopLevelUIElement, kRoleDescription, kFocused};
  if (!getAccessibilityBoundParameter(m_pWindow).IsEmpty()) names.push_back(kBoundParameter);
  if (!getAccessibilityClassName(m_pWindow).IsEmpty()) names.push_back(kWindowType);
  return names;
}

AccessibleValue QBAccessibleNode::accessibilityAttributeValue(std::string_view attribute) {
  if (attribute == kDescription) return text(getAccessibilityTitle(m_pWindow));
  if (attribute == kIdentifier) return text(m_pWindow ? m_pWindow->GetName() : String());
  if (attribute == kHelp) return textUnlessEmpty(getToolTipText(m_pWindow));
  if (attribute == kParent) return unignoredAncestor(m_pParent.lock());
  if (attribute == kPosition) {
    const Rect rect = screenRect();
    return Platform::Point{static_cast<double>(rect.left),
                           std::trunc(static_cast<double>(screenHeight()) - (rect.bottom + 1))};
  }
  if (attribute == kSize) {
    const Rect rect = m_pWindow ? m_pWindow->getRect() : Rect();
    return Platform::Size{static_cast<double>(rect.width()), static_cast<double>(rect.height())};
  }
  if (attribute == kFocused)
    return m_pWindow && getAccessibilityFocusWindow(m_pWindow->getFrame()) == m_pWindow;
  if (attribute == kEnabled) return m_pWindow && m_pWindow->isEnabled();
  if (attribute == kWindow || attribute == kTopLevelUIElement) {
    return m_pWindow ? AccessibleValue(Parent(QBAccessibleFrameView::find(m_pWindow->getFrame())))
                     : AccessibleValue();
  }
  if (attribute == kBoundParameter) return textUnlessEmpty(getAccessibilityBoundParameter(m_pWindow));
  if (attribute == kWindowType) return textUnlessEmpty(getAccessibilityClassName(m_pWindow));
  return {};
}

bool QBAccessibleNode::accessibilityIsAttributeSettable(std::string_view attribute) {
  return attribute == kFocused || attribute == kValue;
}

void QBAccessibleNode::accessibilitySetValue(const AccessibleValue& value, std::string_view attribute) {
  if (!isOperable(m_pWindow)) return;
  if (attribute == kFocused) {
    const bool* const focused = std::get_if<bool>(&value);
    if (focused && *focused) m_pWindow->takeFocus();
  } else if (attribute == kValue) {
    if (const float* const number = std::get_if<float>(&value))
      setAccessibilityValue(m_pWindow, *number);
    else if (const int* const whole = std::get_if<int>(&value))
      setAccessibilityValue(m_pWindow, *whole);
    else if (const bool* const flag = std::get_if<bool>(&value))
      setAccessibilityValue(m_pWindow, String(*flag ? "true" : "false"));
    else if (const std::string* const text = std::get_if<std::string>(&value))
      setAccessibilityValue(m_pWindow, String(*text));
    else if (std::holds_alternative<std::monostate>(value))
      setAccessibilityValue(m_pWindow, String());
  }
}

void QBAccessibleNode::accessibilityPerformAction(std::string_view action) {
  const std::shared_ptr<QBAccessibleNode> self = shared_from_this();  // its window may go
  if (isOperable(m_pWindow)) performAction(action);
}

bool QBAccessibleNode::accessibilityIsIgnored() {
  return !m_pWindow || !m_pWindow->isVisible() || !isLeafNode();
}

std::shared_ptr<AccessibleElement> QBAccessibleNode::accessibilityHitTest(Platform::Point) {
  return shared_from_this();
}

std::shared_ptr<AccessibleElement> QBAccessibleNode::accessibilityFocusedUIElement() {
  return shared_from_this();
}

// Helpers -------------------------------------------------------------------------------------------------

Point fromScreenPoint(Platform::Point point) {
  return {static_cast<int>(point.x),
          static_cast<int>(static_cast<double>(QBAccessibleNode::screenHeight()) - point.y)};
}

std::shared_ptr<const void> holdCodeToken(const Canvas& canvas) {
  const std::shared_ptr<CanvasUICodeToken> token = canvas.getUICodeToken();
  if (!token) return std::make_shared<char>();
  token->retain();
  return {token.get(), [token](const void*) { token->release(); }};
}

}  // namespace UI::Native
