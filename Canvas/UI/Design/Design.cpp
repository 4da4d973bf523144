#include "Canvas/UI/Design/Design.h"

namespace UI {

// Design mode can't be switched on yet: so far its operations change nothing.

Design::Design(Frame* frame) : m_frame(frame) {}
Design::~Design() = default;
void Design::readSettings() {}
void Design::update() {}
bool Design::handleMouse(unsigned, const Point&, unsigned, int) {
  return false;
}
bool Design::keyEvent(unsigned, unsigned, char, unsigned, bool) {
  return false;
}
void Design::drawOverlay(DrawContext&) {}
void Design::windowRemoved(Window*, bool) {}
Rect Design::getScreenshotRect() const {
  return *m_screenshotRect;
}
void Design::setStatusText(const String&) {}
void Design::updateStatus() {}
void Design::toggleDesignAid() {}
void Design::addToSelection(Window*) {}
void Design::clearSelection() {}
void Design::selectWindow(Window*) {}
void Design::setSelectedWindows(const Windows&) {}
void Design::selectParent() {}
void Design::selectSibling(bool) {}
void Design::selectFirstChild() {}
void Design::deselectAll() {}
void Design::toggleNoSelect() {}
void Design::invalidateSelection() {}
void Design::invalidateWindowMarks(const Window*) {}
void Design::toggleSelectionFrames() {}
void Design::toggleCenterLines() {}
void Design::toggleEdgeLines() {}
void Design::toggleCursorLines() {}
std::vector<uint32_t> Design::getSelectedGuides(Axis) const {
  return {};
}
void Design::moveSelectedGuides(uint32_t, Axis) {}
void Design::deleteSelectedGuides() {}
void Design::applyRect(Window*, Point, Point, uint32_t) {}
void Design::geometryChanged(bool) {}
void Design::beginAlign(bool) {}
void Design::beginSpace() {}
void Design::pushUndo() {}
void Design::undo() {}
void Design::redo() {}
void Design::toggleGeometry(bool) {}
void Design::beginWindowPlacement(const String&, Window*, const String&) {}
void Design::beginReparent(const Windows&) {}
void Design::deleteSelectedWindows() {}
void Design::findWindowByName() {}
void Design::dumpWindowTree() {}
void Design::saveLayout() {}
void Design::reloadLayout() {}

}  // namespace UI
