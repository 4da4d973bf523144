#include "Canvas/UI/Design/WindowTree.h"

namespace UI {

WindowTree::~WindowTree() = default;
void WindowTree::setSelectedExpanded(bool) {}
void WindowTree::selectNext() {}
void WindowTree::selectPrevious() {}
void WindowTree::layout() {}

}  // namespace UI
