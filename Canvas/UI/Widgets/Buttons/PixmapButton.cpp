#include "Canvas/UI/Widgets/Buttons/PixmapButton.h"

#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI {

PixmapButton::PixmapButton(Frame* frame, Window* parent, const String& name)
    : Button(frame, parent, name, Mode::MODE_DEFAULT) {
  setLayoutSaveMode(kSave);
  AddStyledProperty<String>("NormalImage", Util::PropertyType::kImage, "",
                            [this] { loadStateImage("NormalImage", m_normalState); });
  AddStyledProperty<String>("PressedImage", Util::PropertyType::kImage, "",
                            [this] { loadStateImage("PressedImage", m_pressedState); });
}

void PixmapButton::loadStateImage(const char* property, std::shared_ptr<Image>& image) {
  image = Image::create(GetProperty<String>(property).value_or(String()));
  sizeTo(image.get());
  invalidate();
}

void PixmapButton::sizeTo(const Image* image) {
  if (autoSize && image && image->hasPixels()) setSize(image->getWidth(), image->getHeight());
}

void PixmapButton::setImagePrefix(const String& prefix) {
  SetPropertyValue<String>("NormalImage", prefix + "Normal.png");
  SetPropertyValue<String>("PressedImage", prefix + "Pressed.png");
}

void PixmapButton::setStateImages(std::shared_ptr<Image> normal, std::shared_ptr<Image> pressed) {
  m_normalState = std::move(normal);
  m_pressedState = std::move(pressed);
  sizeTo(m_normalState.get());
  invalidate();
}

void PixmapButton::setStateBitmaps(std::shared_ptr<DIBits> normal, std::shared_ptr<DIBits> pressed) {
  setStateImages(Image::wrap(normal), Image::wrap(pressed));
}

void PixmapButton::setImages(std::shared_ptr<Image> normal, std::shared_ptr<Image> pressed,
                             const Point& normalPlacement, const Point& pressedPlacement) {
  m_normalCentered = std::move(normal);
  m_pressedCentered = std::move(pressed);
  m_normalPlacement = normalPlacement;
  m_pressedPlacement = pressedPlacement;
  invalidate();
}

void PixmapButton::loadImages(const std::shared_ptr<DIBits>& normal, const std::shared_ptr<DIBits>& pressed,
                              const Point& normalPlacement, const Point& pressedPlacement) {
  setImages(Image::wrap(normal), Image::wrap(pressed), normalPlacement, pressedPlacement);
}

std::shared_ptr<Image> PixmapButton::getCurrentImage() {
  return isPressed() ? m_pressedState : m_normalState;
}

std::shared_ptr<Image> PixmapButton::getCenteredImage(Point& position) {
  const std::shared_ptr<Image>& image = isPressed() ? m_pressedCentered : m_normalCentered;
  if (image && image->hasPixels())
    position = centeredPosition(static_cast<int>(image->getWidth()), static_cast<int>(image->getHeight()),
                                isPressed() ? m_pressedPlacement : m_normalPlacement);
  return image;
}

Point PixmapButton::centeredPosition(int width, int height, const Point& placement) const {
  const int shift = isPressed() && shiftsWhenPressed ? 1 : 0;
  return {static_cast<int>(getWidth()) / 2 - width / 2 + placement.x,
          static_cast<int>(getHeight()) / 2 - height / 2 + placement.y + shift};
}

void PixmapButton::draw(DrawContext& context) {
  context.drawImage(getCurrentImage(), Point{0, 0}, getCurrentImageAlpha());
  Point position{0, 0};
  const std::shared_ptr<Image> centered = getCenteredImage(position);
  context.drawImage(centered, position, getCenteredImageAlpha());
  Button::Window::draw(context);
}

}  // namespace UI
