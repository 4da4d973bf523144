#include "Canvas/UI/Accessibility/Accessibility.h"

#include <charconv>
#include <cmath>

#include "Canvas/UI/Accessibility/QBAccessibleFrameView.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Widgets/Buttons/CheckBox.h"
#include "Canvas/UI/Widgets/Buttons/PushButton.h"
#include "Canvas/UI/Widgets/Buttons/RadioButton.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"
#include "Canvas/UI/Widgets/Lists/ListBox.h"
#include "Canvas/UI/Widgets/Text/Edit.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "Canvas/UI/Widgets/Values/Knob.h"
#include "Canvas/UI/Widgets/Values/Slider.h"
#include "Canvas/UI/Widgets/Values/SliderGroupBase.h"

namespace UI {

void installAccessibility() {
  Native::createAccessibilityServerRoot = [](Frame* frame) -> Native::AccessibilityServerRoot* {
    return new Native::AccessibilityServerRootCocoa(frame, Native::QBAccessibleFrameView::find(frame));
  };
  Native::frameViewChanged = Native::QBAccessibleFrameView::viewChanged;
}

namespace Native {
namespace {

String without(const String& text, const char* suffix) {
  const String end(suffix);
  return text.EndsWith(end, false) ? text.Left(text.Length() - end.Length()) : text;
}

String numberText(double value) {
  char text[32];
  const auto end = std::to_chars(text, text + sizeof text, static_cast<float>(value));
  return String(text, static_cast<unsigned>(end.ptr - text));
}

}  // namespace

bool isAccessibilityLeaf(Window* window) {
  return window && !window->hasAccessibleChildren();
}

String getAccessibilityClassName(Window* window) {
  return window ? window->getClassName() : String();
}

String getAccessibilityTitle(Window* window) {
  if (!window) return String();
  const String& name = window->GetName();
  if (dynamic_cast<PushButton*>(window)) return without(without(name, " PushButton"), " Button");
  if (auto* const radioButton = dynamic_cast<RadioButton*>(window)) return radioButton->getLabelText();
  if (dynamic_cast<Button*>(window)) return without(name, " Button");
  auto* const group = dynamic_cast<SliderGroupBase*>(window);
  if (group && !group->getLabelText().IsEmpty()) return group->getLabelText();
  if (group || dynamic_cast<Slider*>(window)) return without(without(name, " Slider"), " SliderGroup");
  if (dynamic_cast<Edit*>(window)) return without(without(name, " Edit"), " Text");
  if (dynamic_cast<ListBox*>(window)) return without(name, " ListBox");
  if (dynamic_cast<Text*>(window)) return without(name, " Label");
  if (dynamic_cast<ComboBox*>(window)) return without(name, " ComboBox");
  if (dynamic_cast<Knob*>(window)) return without(name, " Knob");
  return name;
}

String getAccessibilityBoundParameter(Window* window) {
  return window ? window->getAccessibilityValue() : String();
}

String getToolTipText(Window* window) {
  return window ? window->getToolTipText() : String();
}

/// A slider that stands on a panel, and not in a group of its own, is an element itself.
Window* getAccessibilityWindow(Window* window) {
  return dynamic_cast<Slider*>(window) && isAccessibilityLeaf(window->getParent()) ? window->getParent()
                                                                                   : window;
}

Window* getAccessibilityFocusWindow(Frame* frame) {
  return frame ? getAccessibilityWindow(frame->getFocus()) : nullptr;
}

Rect getAccessibilityScreenRect(Window* window) {
  if (!window) return Rect();
  Rect rect = window->getRect().movedBy(-window->getRect().left, -window->getRect().top);
  if (auto* const button = dynamic_cast<Button*>(window); button && button->hasCustomHitRect())
    rect = button->getHitRect();
  const Point position = window->getFramePosition();
  const Point origin = window->getFrame()->getScreenOrigin();
  return rect.movedBy(position.x + origin.x, position.y + origin.y);
}

Rect getFrameScreenRect(Frame* frame) {
  if (!frame) return Rect{0, -1, 0, -1};
  const Point origin = frame->getScreenOrigin();
  return Rect::fromSize(origin.x, origin.y, static_cast<int>(frame->getWidth()),
                        static_cast<int>(frame->getHeight()));
}

void setAccessibilityValue(Window* window, const String& value) {
  if (auto* const edit = dynamic_cast<Edit*>(window)) {
    const WindowGuard guard(edit);
    edit->setText(value);
    if (guard.isAlive()) edit->edited();
  } else if (auto* const group = dynamic_cast<SliderGroupBase*>(window)) {
    const checked_value<float> number = value.ToFloat();
    if (number && std::isfinite(*number)) group->setValue(*number);
  } else if (auto* const slider = dynamic_cast<Slider*>(window)) {
    const checked_value<float> number = value.ToFloat();
    if (number && std::isfinite(*number)) slider->setSpokenValue(*number);
  } else if (auto* const comboBox = dynamic_cast<ComboBox*>(window)) {
    comboBox->selectItemByText(value);
  } else if (auto* const checkBox = dynamic_cast<CheckBox*>(window)) {
    const String state = value.ToLower();
    if (state == "true" || state == "false") checkBox->setChecked(state == "true");
  }
}

void setAccessibilityValue(Window* window, double value) {
  if (!std::isfinite(value)) return;
  if (auto* const slider = dynamic_cast<Slider*>(window))
    slider->setSpokenValue(static_cast<float>(value));
  else
    setAccessibilityValue(window, numberText(value));
}

}  // namespace Native
}  // namespace UI
