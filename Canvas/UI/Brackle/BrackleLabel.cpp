#include "Canvas/UI/Brackle/BrackleLabel.h"

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Properties/PropertySerializer.h"

namespace UI::Brackle {

namespace {

constexpr char kUseColorStyles[] = "Use Color Styles";
constexpr const char* kLabelStyleNames[] = {"Normal", "Bright", "Blue"};
constexpr const char* kLabelColorKeys[] = {"LabelTextColor", "LabelBrightTextColor", "LabelBlueTextColor"};
constexpr uint8_t kDisabledLabelAlpha = 102;

}  // namespace

array_ref<const char* const> ValueNames(LabelStyle) {
  return kLabelStyleNames;
}

String getLabelColorKey(const Util::PropertyHolder& window) {
  const auto style =
      static_cast<size_t>(window.GetProperty<LabelStyle>("Style").value_or(LabelStyle::kNormal));
  return kLabelColorKeys[style < std::size(kLabelColorKeys) ? style : 0];
}

Label::Label(Frame* frame, Window* parent, const String& name, const String& text, Style style, bool autoSize)
    : Text(frame, parent, name, text, {}, kSave, {}, {}, {}, autoSize) {
  AddStyleClass("BrackleLabel");
  setRect(0, 0, 100, 14);
  const auto readSwitch = [this] { m_useColorStyles = GetProperty<bool>(kUseColorStyles).value_or(false); };
  AddStyledProperty<bool>(kUseColorStyles, Util::PropertyType::kBool, true, [this, readSwitch] {
    readSwitch();
    applyColorStyle();
  });
  readSwitch();
  getCanvas()->getPropertyTypes().AddNamedEnumProperty<Style>(*this, "Style", "LabelStyle", style,
                                                              [this] { applyColorStyle(); });
  setEnabled(true);
}

void Label::applyColorStyle() {
  if (!m_useColorStyles) return;
  setColorKey(getLabelColorKey(*this));
  paletteChanged();
}

void Label::enabledChanged() {
  setAlpha(isEnabled() ? 255 : kDisabledLabelAlpha);
}

void Label::paletteChanged() {
  Text::paletteChanged();
  // The palette's opacity must not light up a disabled label; a colour that it lacks still hides the text.
  if (!isEnabled() && getAlpha() != 0) setAlpha(kDisabledLabelAlpha);
}

Label* makeLabel(Frame* frame, Window* parent, const String& name) {
  return new Label(frame, parent, name, String(), Label::Style::kNormal, false);
}

}  // namespace UI::Brackle
