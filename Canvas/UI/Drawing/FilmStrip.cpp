#include "Canvas/UI/Drawing/FilmStrip.h"

#include "Canvas/UI/Drawing/DrawContext.h"

namespace UI {

FilmStrip::FilmStrip(const String& imageName, const FrameFunction& frameFunction)
    : m_frameFunction(frameFunction), m_image(Image::create(imageName)) {}

void FilmStrip::drawFrame(DrawContext& context, unsigned frame, Point position, uint8_t alpha) const {
  context.drawImage(m_image, m_frameFunction(frame), position, alpha);
}

}  // namespace UI
