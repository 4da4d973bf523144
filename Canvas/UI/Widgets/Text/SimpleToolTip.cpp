#include "Canvas/UI/Widgets/Text/SimpleToolTip.h"

namespace UI {

SimpleToolTip::SimpleToolTip(Frame* frame) : ToolTip(frame, nullptr) {}

void SimpleToolTip::draw(DrawContext& context) {
  drawBox(context, 0xFF000000, 0xFFFFFFE0, 0xFF202020);
}

}  // namespace UI
