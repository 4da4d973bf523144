#pragma once

#include "Canvas/UI/Widgets/Lists/ComboBoxPopup.h"

namespace UI {

/// The list of a combo box in its default look.
class SimpleComboBoxPopup : public ComboBoxPopup {
 public:
  SimpleComboBoxPopup(Native::HostWindow* hostWindow, ComboBox* comboBox);
};

}  // namespace UI
