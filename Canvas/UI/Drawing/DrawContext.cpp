#include "Canvas/UI/Drawing/DrawContext.h"

#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI {

void DrawContext::drawDottedLine(bool vertical, int position, int from, int to, uint32_t color,
                                 uint32_t alpha) {
  for (int place = from; place <= to; place += 2)
    setPixel(vertical ? Point{position, place} : Point{place, position}, color, alpha);
}

void DrawContext::drawImage(const std::shared_ptr<Image>& image, const Point& point, uint32_t alpha) {
  if (image) drawImageAt(*image, point, alpha);
}

void DrawContext::drawImage(const std::shared_ptr<Image>& image, const Rect& source, const Point& destination,
                            uint32_t alpha) {
  if (image) drawDIBits(image->getBestBitmap(getBackingScale()), source, destination, alpha);
}

void DrawContext::drawImageRect(const std::shared_ptr<Image>& image, const Rect& source,
                                const Rect& destination, uint32_t alpha) {
  const std::shared_ptr<DIBits> bits = image ? image->getBestBitmap(getBackingScale()) : nullptr;
  if (bits) drawImageRect(*bits, Rect::scale(source, bits->getScale()), destination, alpha);
}

void DrawContext::drawDIBits(const std::shared_ptr<DIBits>& bits, const Rect& source,
                             const Point& destination, uint32_t alpha) {
  if (bits) drawDIBits(*bits, source, destination, alpha);
}

void DrawContext::drawImageRect(const std::shared_ptr<DIBits>& bits, const Rect& source,
                                const Rect& destination, uint32_t alpha) {
  if (bits) drawImageRect(*bits, source, destination, alpha);
}

void DrawContext::drawImageRectMode(const std::shared_ptr<DIBits>& bits, const Rect& source,
                                    const Rect& destination, uint32_t alpha, uint32_t filter) {
  if (bits) drawImageRectMode(*bits, source, destination, alpha, filter);
}

}  // namespace UI
