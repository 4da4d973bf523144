#include "Canvas/UI/Brackle/BrackleCheckBox.h"

#include <algorithm>

#include "Canvas/UI/Brackle/BrackleControlBackground.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"

namespace UI::Brackle {

namespace {

constexpr char kWhiteStyle[] = "White Style";
constexpr uint8_t kDisabledCheckBoxAlpha = 119;

}  // namespace

CheckBox::CheckBox(Frame* frame, Window* parent, const String& name, const String& label,
                   Controller::BoolParam* param, const Options& options)
    : UI::CheckBox(frame, parent, name, label, param),
      m_graphics(new CheckBoxGraphics(frame, this, name + " Graphics", this)),
      m_inverted(options.inverted),
      m_pulsingLabel(options.pulsingLabel) {
  if (m_pulsingLabel) setHighlightColor(getColorProperty());
  const auto applyStyle = [this] {
    m_graphics->setWhiteStyle(GetProperty<bool>(kWhiteStyle).value_or(false));
  };
  AddStyledProperty<bool>(kWhiteStyle, Util::PropertyType::kBool, options.whiteStyle, applyStyle);
  applyStyle();
  setRect(getRect().left, getRect().top, 100, options.whiteStyle ? 12 : 16);
  autoSize();
  setColorsLabel(false);
  colorLabel();
}

// The value -----------------------------------------------------------------------------------------------

CheckBoxGraphics::CheckState CheckBox::getCheckState() {
  return isChecked() != m_inverted ? CheckBoxGraphics::CheckState::kChecked
                                   : CheckBoxGraphics::CheckState::kUnchecked;
}

void CheckBox::valueChanged() {
  const WindowGuard self(this);
  userToggledSignal();
  if (self.isAlive()) sendValueMessage();
}

void CheckBox::paramValueChanged(bool value) {
  UI::CheckBox::paramValueChanged(value);
  colorLabel();
}

// The label -----------------------------------------------------------------------------------------------

void CheckBox::colorLabel() {
  const uint32_t color =
      m_pulsingLabel && isChecked() ? getPulseColor() : getPaletteColor("LabelTextColor").value_or(0);
  getLabel()->SetPropertyValue<uint32_t>("Color", color);
}

uint32_t CheckBox::getPulseColor() const {
  const uint32_t dark = getPaletteColor("LabelTextColor").value_or(0);
  const uint32_t bright = getPaletteColor("TealColor").value_or(0);
  const uint32_t level = m_pulseLevel.value_or(255);
  if (level == 0) return dark;
  if (level == 255) return bright;
  const auto channel = [&](int shift) {
    return ((bright >> shift & 0xFF) * level + (dark >> shift & 0xFF) * (255 - level) + 128) >> 8 << shift;
  };
  return 0xFF000000 | channel(16) | channel(8) | channel(0);
}

/// Only the brighter half of the pulse shows.
void CheckBox::pulseUpdate(unsigned, uint8_t alpha) {
  m_pulseLevel = static_cast<uint8_t>(alpha < 127 ? 0 : std::min(2 * alpha - 254, 255));
  colorLabel();
}

// Look ----------------------------------------------------------------------------------------------------

void CheckBox::enabledChanged() {
  const uint8_t alpha = isEnabled() ? 255 : kDisabledCheckBoxAlpha;
  m_graphics->setAlpha(alpha);
  m_graphics->getBackground()->setAlpha(alpha);
  setAlpha(alpha);
  getLabel()->setAlpha(alpha);
}

void CheckBox::layout() {
  UI::CheckBox::layout();
  UI::MultiText* const label = getLabel();
  const int top = getRect().top + (getRect().height() + 1 - label->getRect().height()) / 2;
  label->setRect(label->getRect().left, top, label->getWidth(), label->getHeight());
  m_graphics->setRect(0, 0, m_graphics->getWidth(), m_graphics->getHeight());
}

void CheckBox::draw(DrawContext& context) {
  Window::draw(context);
}

}  // namespace UI::Brackle
