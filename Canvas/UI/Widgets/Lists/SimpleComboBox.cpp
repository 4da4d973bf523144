#include "Canvas/UI/Widgets/Lists/SimpleComboBox.h"

namespace UI {

SimpleComboBox::SimpleComboBox(Frame* frame, Window* parent, const String& name, const String& label,
                               PopupCreation popupCreation)
    : ComboBox(frame, parent, name, label, static_cast<Controller::EnumParam*>(nullptr), {}, popupCreation) {}

}  // namespace UI
