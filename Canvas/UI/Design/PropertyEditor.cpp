#include "Canvas/UI/Design/PropertyEditor.h"

#include "Canvas/UI/Design/ToolWindows.h"

namespace UI {

PropertyEditor::PropertyEditor(Frame* frame, DesignAid*) : Window(frame, nullptr, "PropertyEditor") {
  setOwnedByParent(false);
  openToolWindow(this, {.title = "Property Editor",
                        .contentRect = Rect::fromSize(300, 300, 200, 200),
                        .minimumSize = {200, 200},
                        .backgroundColor = 0xFFDDDDDD});
}

void PropertyEditor::forgetWindow(Window*) {}

}  // namespace UI
