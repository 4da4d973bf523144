#include "Canvas/UI/Brackle/BrackleFocusIndicator.h"

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI::Brackle {

void FocusIndicator::adjustRect(Rect& rect) {
  constexpr int kDistance = 2;
  rect = {rect.left - kDistance, rect.right + kDistance, rect.top - kDistance, rect.bottom + kDistance};
}

void FocusIndicator::draw(DrawContext& context) {
  if (getStyle() != 0) return;
  constexpr int kSerif = 5;
  const uint32_t color = getPaletteColor("FocusIndicatorColor").value_or(0xFFFFFFFF);
  const int right = getRect().width() - 1, bottom = getRect().height() - 1;
  const auto line = [&](const Point& from, const Point& to) {
    context.drawLine(from, to, color, false, color >> 24);
  };
  line({0, 0}, {0, bottom});
  line({right, 0}, {right, bottom});
  for (const int y : {0, bottom}) {
    line({0, y}, {kSerif, y});
    line({right - kSerif, y}, {right, y});
  }
}

}  // namespace UI::Brackle
