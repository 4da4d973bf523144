#pragma once

#include "Canvas/UI/Widgets/Buttons/CheckBox.h"

namespace UI {

/// The check box in its default look: a square outline that is filled while checked. It leaves all keys to
/// its ancestors and shows no focus.
class SimpleCheckBox : public CheckBox {
 public:
  SimpleCheckBox(Frame* frame, Window* parent, const String& name, const String& label = {});

  void draw(DrawContext& context) override;
  Rect getFocusRect() override { return {0, -1, 0, -1}; }
  bool keyDown(unsigned, unsigned, bool) override { return false; }
  bool keyUp(unsigned, unsigned) override { return false; }
  bool character(char, unsigned, bool) override { return false; }
};

}  // namespace UI
