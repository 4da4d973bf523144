#include "plugin/Editor/TarvoFocusIndicator.h"

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI {

void TarvoFocusIndicator::adjustRect(Rect& rect) {
  rect = {rect.left - 2, rect.right + 2, rect.top - 2, rect.bottom + 2};
}

void TarvoFocusIndicator::draw(DrawContext& context) {
  constexpr uint32_t kColor = 0xFFFFFFFF;
  const int w = static_cast<int>(getWidth());
  const int h = static_cast<int>(getHeight());
  const auto line = [&](int x1, int y1, int x2, int y2) {
    context.drawLine(Point{x1, y1}, Point{x2, y2}, kColor, false, 255);
  };
  if (getStyle() == 0) {
    line(0, 0, 0, h - 1);
    line(w - 1, 0, w - 1, h - 1);
    line(0, 0, 5, 0);
    line(0, h - 1, 5, h - 1);
    line(w - 6, 0, w - 1, 0);
    line(w - 6, h - 1, w - 1, h - 1);
  } else if (getStyle() == 1) {
    const int middle = h / 2;
    line(-13, middle, -3, middle);
    line(-8, middle - 5, -3, middle);
    line(-8, middle + 5, -3, middle);
    line(w + 2, middle, w + 12, middle);
    line(w + 7, middle - 5, w + 2, middle);
    line(w + 7, middle + 5, w + 2, middle);
  }
}

}  // namespace UI
