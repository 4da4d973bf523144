#include "Canvas/UI/Brackle/BrackleTabView.h"

namespace UI::Brackle {

TabView::TabView(Frame* frame, Window* parent, const String& name, unsigned style)
    : NinePartImage(frame, parent, name, style == kPopover ? "png/TabView_Popover" : "png/TabView", 1) {
  setRect(0, 0, 100, 100);
  setLayoutSaveMode(kSave);
}

}  // namespace UI::Brackle
