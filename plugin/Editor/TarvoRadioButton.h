#pragma once

#include <memory>

#include "Canvas/UI/Widgets/Buttons/RadioButton.h"

namespace UI {

class Image;

/// A radio button that shows one of two pictures, and may hand the keyboard focus to another window.
class TarvoRadioButton : public RadioButton {
 public:
  struct Traits {
    unsigned buttonNumber = 0;
    /// Embedded images.
    String normalImage;
    String selectedImage;
    Window* focusTarget = nullptr;
  };

  TarvoRadioButton(Frame* frame, Window* parent, const String& name, Controller::EnumParam* param,
                   const Traits& traits);
  TarvoRadioButton(Frame* frame, Window* parent, const String& name, const String& keyPath,
                   const Traits& traits);

  void draw(DrawContext& context) override;
  void takeFocus() override;

 private:
  void sizeToImage();

  std::shared_ptr<Image> m_normalImage;
  std::shared_ptr<Image> m_selectedImage;
  Window* m_focusTarget;
};

}  // namespace UI
