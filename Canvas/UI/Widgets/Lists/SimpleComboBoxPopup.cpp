#include "Canvas/UI/Widgets/Lists/SimpleComboBoxPopup.h"

namespace UI {

SimpleComboBoxPopup::SimpleComboBoxPopup(Native::HostWindow* hostWindow, ComboBox* comboBox)
    : ComboBoxPopup(hostWindow, comboBox) {}

}  // namespace UI
