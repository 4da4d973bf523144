#include "Canvas/UI/Widgets/Buttons/SimpleCheckBox.h"

#include <algorithm>

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI {

namespace {

/// What a disabled box gets back of the opacity that it lost, and by how much the mark is stronger than the
/// frame.
constexpr uint32_t kDisabledBoost = 80;
constexpr uint32_t kMarkBoost = 100;

}  // namespace

SimpleCheckBox::SimpleCheckBox(Frame* frame, Window* parent, const String& name, const String& label)
    : CheckBox(frame, parent, name, label, static_cast<Controller::BoolParam*>(nullptr)) {}

void SimpleCheckBox::draw(DrawContext& context) {
  const int end = getRect().height() - 1;
  const uint32_t color = getColorProperty();
  const uint32_t alpha = std::min(getEffectiveAlpha() + (isEnabled() ? 0 : kDisabledBoost), 255u);
  context.fillRect({0, end, 0, end}, DrawContext::kOutline, color, alpha);
  if (isChecked() && end > 1)
    context.fillRect({1, end - 1, 1, end - 1}, DrawContext::kFill, color, std::min(alpha + kMarkBoost, 255u));
  Window::draw(context);
}

}  // namespace UI
