#include "Canvas/UI/Brackle/BrackleSimpleOverlay.h"

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI::Brackle {

SimpleOverlay::SimpleOverlay(Frame* frame, Window* parent, const String& name) : Window(frame, parent, name) {
  AddStyledProperty<uint32_t>("Color Overlay", Util::PropertyType::kColor, 0xFFFFFFFF,
                              [this] { invalidate(); });
  AddStyledProperty<uint32_t>("Color Alpha", Util::PropertyType::kUInt, 68, [this] { invalidate(); });
}

void SimpleOverlay::draw(DrawContext& context) {
  context.fillRect(Rect::fromSize(0, 0, getRect().width(), getRect().height()), DrawContext::kFill,
                   GetProperty<uint32_t>("Color Overlay").value_or(0),
                   GetProperty<uint32_t>("Color Alpha").value_or(0) & 0xFF);
}

}  // namespace UI::Brackle
