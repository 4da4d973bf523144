#include "Canvas/UI/Widgets/Containers/SimpleSplitter.h"

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI {

void SimpleSplitter::draw(DrawContext& context) {
  context.fillRect({0, static_cast<int>(getWidth()) - 1, 0, static_cast<int>(getHeight()) - 1}, 1, 0xFFA0A0A0,
                   getEffectiveAlpha());
}

}  // namespace UI
