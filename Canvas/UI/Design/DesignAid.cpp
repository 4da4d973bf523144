#include "Canvas/UI/Design/DesignAid.h"

#include "Canvas/UI/Basics/SimpleTimer.h"
#include "Canvas/UI/Core/DesignTools.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Design/PropertyEditor.h"
#include "Canvas/UI/Design/WindowMaker.h"
#include "Canvas/UI/Design/WindowTree.h"

namespace UI {

// The panel is still empty: so far it only keeps what it is told.

DesignAid::DesignAid(Frame* frame) : Window(frame, nullptr, "DesignAid") {
  setOwnedByParent(false);
}
DesignAid::~DesignAid() = default;
void DesignAid::setDesignFrame(Frame* frame) {
  m_designFrame = frame;
}
Design* DesignAid::getDesign() const {
  return nullptr;
}
void DesignAid::setSelection(const Windows& selection) {
  m_selection = selection;
  selectionChanged();
}
void DesignAid::forgetWindow(Window* window) {
  std::erase(m_selection, window);
}
void DesignAid::forgetFrame(Frame* frame) {
  if (frame == m_designFrame) m_designFrame = nullptr;
}
void DesignAid::setStatusText(const String&) {}
void DesignAid::refresh() {}
bool DesignAid::isSnapToGuides() const {
  return true;
}
void DesignAid::toggleSnapToGuides() {}
bool DesignAid::isForceDesign() const {
  return false;
}
void DesignAid::toggleForceDesign() {}
bool DesignAid::handleKey(unsigned, unsigned, char, unsigned, bool) {
  return false;
}
void DesignAid::notifyChanged() {
  layoutChanged();
}
void DesignAid::showMoreOptionsMenu() {}
void DesignAid::showHostWindow() {}
void DesignAid::hideHostWindow() {}
bool DesignAid::isHostWindowShown() const {
  return false;
}
void DesignAid::hideToolWindows() {}
void DesignAid::syncPropertyEditor() {}
void DesignAid::togglePropertyEditor() {}
void DesignAid::showPropertyEditor() {}
void DesignAid::showWindowMaker() {}
void DesignAid::showWindowTree() {}
void DesignAid::layout() {}

void installDesignAid(DesignTools& tools) {
  tools.createDesignAid = [](Frame* frame) { return new DesignAid(frame); };
  tools.destroyDesignAid = [](DesignAid* aid) { delete aid; };
  tools.handleDesignAidKey = [](DesignAid* aid, unsigned kind, unsigned key, char character, unsigned flags,
                                bool repeat) { return aid->handleKey(kind, key, character, flags, repeat); };
  tools.forgetFrame = [](DesignAid* aid, Frame* frame) { aid->forgetFrame(frame); };
  tools.notifyDesignAidChanged = [](DesignAid* aid) { aid->notifyChanged(); };
}

}  // namespace UI
