#include "Canvas/UI/Brackle/BrackleTiledImage.h"

#include <algorithm>

#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI::Brackle {

TiledImage::TiledImage(Frame* frame, Window* parent, const String& name, const String& imageName,
                       GammaHandler::GammaMode gammaMode)
    : Window(frame, parent, name),
      m_imageName(imageName),
      m_gammaHandler(std::make_shared<GammaHandler>(gammaMode, frame)) {
  setRect(0, 0, 100, 100);
  m_gammaHandler->getGammaChangedSignal().connect([this] { reloadImage(); }, this);
  reloadImage();
}

void TiledImage::reloadImage() {
  m_image = Image::create(m_imageName, m_gammaHandler->getGamma());
  invalidate();
}

void TiledImage::draw(DrawContext& context) {
  const Size tile = m_image->getSize();
  const Rect rect = getRect();
  if (m_image->hasPixels() && tile.width > 0 && tile.height > 0) {
    // Only those that can be seen: a scrolled ground may be large.
    const Rect area = getDrawClipRect(context).movedBy(-getFramePosition().x, -getFramePosition().y);
    for (int x = area.left / tile.width * tile.width; x <= std::min(area.right, rect.width() - 1);
         x += tile.width)
      for (int y = area.top / tile.height * tile.height; y <= std::min(area.bottom, rect.height() - 1);
           y += tile.height)
        context.drawImage(m_image, {x, y}, getEffectiveAlpha());
  }
  Window::draw(context);
}

}  // namespace UI::Brackle
