#include "Canvas/UI/Drawing/ImageStrip.h"

#include <algorithm>

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI {

namespace {

int lengthOf(const std::shared_ptr<Image>& image, bool vertical) {
  if (!image || !image->hasPixels()) return 0;
  return vertical ? image->getSize().height : image->getSize().width;
}

}  // namespace

void ImageStrip::draw(DrawContext& context, const Point& origin, int length, bool vertical,
                      uint32_t alpha) const {
  const auto at = [&](int along) {
    return vertical ? Point{origin.x, origin.y + along} : Point{origin.x + along, origin.y};
  };
  context.drawImage(start, origin, alpha);
  const int endStart = length - lengthOf(end, vertical);
  const int step = lengthOf(middle, vertical);
  for (int along = lengthOf(start, vertical); step > 0 && along < endStart; along += step) {
    Rect piece = middle->getRect();
    int& last = vertical ? piece.bottom : piece.right;
    last = std::min(last, endStart - along - 1);
    context.drawImage(middle, piece, at(along), alpha);
  }
  context.drawImage(end, at(endStart), alpha);
}

int ImageStrip::getMinimumLength(bool vertical) const {
  return lengthOf(start, vertical) + lengthOf(end, vertical);
}

}  // namespace UI
