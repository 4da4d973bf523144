#include "plugin/Editor/TarvoRadioButton.h"

#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI {

TarvoRadioButton::TarvoRadioButton(Frame* frame, Window* parent, const String& name,
                                   Controller::EnumParam* param, const Traits& traits)
    : RadioButton(frame, parent, name, param, traits.buttonNumber),
      m_normalImage(Image::create(traits.normalImage)),
      m_selectedImage(Image::create(traits.selectedImage)),
      m_focusTarget(traits.focusTarget) {
  sizeToImage();
}

TarvoRadioButton::TarvoRadioButton(Frame* frame, Window* parent, const String& name, const String& keyPath,
                                   const Traits& traits)
    : RadioButton(frame, parent, name, keyPath, traits.buttonNumber),
      m_normalImage(Image::create(traits.normalImage)),
      m_selectedImage(Image::create(traits.selectedImage)),
      m_focusTarget(traits.focusTarget) {
  sizeToImage();
}

void TarvoRadioButton::sizeToImage() {
  if (m_selectedImage->hasPixels()) setSize(m_selectedImage->getWidth(), m_selectedImage->getHeight());
}

void TarvoRadioButton::draw(DrawContext& context) {
  context.drawImage(isSelected() ? m_selectedImage : m_normalImage, Point{0, 0}, getEffectiveAlpha());
  Window::draw(context);
}

void TarvoRadioButton::takeFocus() {
  if (isVisible() && isEnabled()) getFrame()->setFocus(m_focusTarget ? m_focusTarget : this);
}

}  // namespace UI
