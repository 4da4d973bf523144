#include "Canvas/UI/Brackle/BrackleIndentedBackground.h"

namespace UI::Brackle {

IndentedBackground::IndentedBackground(Frame* frame, Window* parent, const String& name)
    : NinePartImage(frame, parent, name, "png/IndentedBackground", 1) {
  setRect(0, 0, 100, 100);
  setLayoutSaveMode(kSave);
}

}  // namespace UI::Brackle
