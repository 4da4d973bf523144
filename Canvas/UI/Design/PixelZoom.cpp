#include "Canvas/UI/Design/PixelZoom.h"

namespace UI {

void PixelZoom::toggleFreeze() {}

}  // namespace UI
