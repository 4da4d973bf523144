#pragma once

#include "Canvas/UI/Widgets/Lists/ComboBox.h"

namespace UI {

/// The combo box in its default look, without a parameter: the owner fills in the items.
class SimpleComboBox : public ComboBox {
 public:
  SimpleComboBox(Frame* frame, Window* parent, const String& name, const String& label,
                 PopupCreation popupCreation = kDefaultPopup);
};

}  // namespace UI
