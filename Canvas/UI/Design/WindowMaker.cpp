#include "Canvas/UI/Design/WindowMaker.h"

namespace UI {

WindowMaker::~WindowMaker() = default;
void WindowMaker::layout() {}

}  // namespace UI
