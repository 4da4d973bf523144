#include "Canvas/UI/Brackle/BrackleControlBackgroundDivider.h"

namespace UI::Brackle {

ControlBackgroundDivider::ControlBackgroundDivider(Frame* frame, Window* parent, const String& name)
    : Line(frame, parent, name) {
  // Fixed: it stays an upright line whatever rectangle the combo box gives it.
  setWidth(1);
  setRect(getRect().left, getRect().top, 1, 16);
  ControlBackgroundDivider::paletteChanged();
  setLayoutSaveMode(kSave);
}

void ControlBackgroundDivider::paletteChanged() {
  SetPropertyValue<uint32_t>("Color", getPaletteColor("ComboBoxPopupFrameColor").value_or(0));
}

}  // namespace UI::Brackle
