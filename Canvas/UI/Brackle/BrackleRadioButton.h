#pragma once

#include <memory>

#include "Canvas/UI/Widgets/Buttons/RadioButton.h"

namespace UI {
class Image;
}

namespace UI::Brackle {

/// The skinned radio button. Its properties "Radio Button On Bits" and "Radio Button Off Bits" name other
/// pictures for its states.
class RadioButton : public UI::RadioButton {
 public:
  enum class Style : uint32_t { kStandard = 0, kPopover = 1 };

  /// Without a parameter the button has one of its own.
  RadioButton(Frame* frame, Window* parent, const String& name, const String& label,
              Controller::EnumParam* param, unsigned buttonNumber, Style style);

  void draw(DrawContext& context) override;
  void paletteChanged() override;
  /// As high as the picture of the state off.
  void autoSize() override;

 private:
  void addImageProperty(const char* name, const char* defaultImage, std::shared_ptr<Image>& image);

  std::shared_ptr<Image> m_offImage;
  std::shared_ptr<Image> m_onImage;
};

}  // namespace UI::Brackle
