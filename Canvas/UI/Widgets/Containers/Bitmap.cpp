#include "Canvas/UI/Widgets/Containers/Bitmap.h"

#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI {

Bitmap::Bitmap(Frame* frame, Window* parent, const String& name, const String& imageName,
               const Point& position, DynamicLayout saveMode)
    : Window(frame, parent, name), m_image(Image::create(imageName)) {
  init(position, saveMode);
}

Bitmap::Bitmap(Frame* frame, Window* parent, const String& name, const std::shared_ptr<DIBits>& bits,
               const Point& position, DynamicLayout saveMode)
    : Window(frame, parent, name), m_image(Image::wrap(bits)) {
  init(position, saveMode);
}

Bitmap::Bitmap(Frame* frame, Window* parent, const String& name, DynamicLayout saveMode)
    : Window(frame, parent, name) {
  init({0, 0}, saveMode);
}

void Bitmap::init(const Point& position, DynamicLayout saveMode) {
  AddStyledProperty<String>("Image", Util::PropertyType::kImage, "", [this] {
    m_image = Image::create(GetProperty<String>("Image").value_or(String()));
    invalidate();
  });
  setEnabled(false);
  sizeToImage();
  setRect(position.x, position.y, getWidth(), getHeight());
  setLayoutSaveMode(saveMode);
}

void Bitmap::setImage(const String& imageName) {
  replaceImage(Image::create(imageName));
}

void Bitmap::setBits(const std::shared_ptr<DIBits>& bits) {
  replaceImage(Image::wrap(bits));
}

void Bitmap::replaceImage(std::shared_ptr<Image> image) {
  m_image = std::move(image);
  if (m_autoSize) sizeToImage();
  invalidate();
}

void Bitmap::setAutoSize(bool autoSize) {
  m_autoSize = autoSize;
  if (autoSize)
    sizeToImage();
  else
    setFixedSize(false, false);
}

void Bitmap::sizeToImage() {
  if (m_image && m_image->hasPixels()) setSize(m_image->getWidth(), m_image->getHeight());
}

void Bitmap::setColor(uint32_t color) {
  if (!m_image) return;
  m_image->setColor(color);
  invalidate();
}

void Bitmap::draw(DrawContext& context) {
  if (!m_image || !m_image->hasPixels()) return;
  const Size size = m_image->getSize();
  const Point corner{getRect().width() / 2 - size.width / 2, getRect().height() / 2 - size.height / 2};
  context.drawImage(m_image, corner, getEffectiveAlpha());
}

// The mouse -----------------------------------------------------------------------------------------------

bool Bitmap::leftMouseDown(const Point&, unsigned) {
  clicked();
  return true;
}

bool Bitmap::leftMouseDoubleClick(const Point&, unsigned) {
  const WindowGuard self(this);
  clicked();
  if (self.isAlive()) doubleClicked();
  return true;
}

bool Bitmap::rightMouseDown(const Point&, unsigned) {
  rightClicked();
  return true;
}

}  // namespace UI
