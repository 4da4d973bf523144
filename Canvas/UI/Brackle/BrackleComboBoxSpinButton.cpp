#include "Canvas/UI/Brackle/BrackleComboBoxSpinButton.h"

#include "Canvas/UI/Drawing/Image.h"

namespace UI::Brackle {

ComboBoxSpinButton::ComboBoxSpinButton(Frame* frame, Window* parent, const String& name, unsigned direction)
    : PixmapButton(frame, parent, name) {
  using namespace Util::PropertyType;
  AddStyledProperty<uint32_t>("Normal Color", kColor, 0xFF909090);
  AddStyledProperty<uint32_t>("Highlighted Color", kColor, 0xFFFFFFFF);
  AddStyledProperty<String>("Up Image", kImage, "png/ComboBox_SpinButton_Up.png");
  AddStyledProperty<String>("Down Image", kImage, "png/ComboBox_SpinButton_Down.png");
  shiftsWhenPressed = false;

  const String picture = GetProperty<String>(direction == kUp ? "Up Image" : "Down Image").value_or(String());
  const auto tinted = [&](const char* color) {
    std::shared_ptr<Image> image = Image::create(picture);
    image->setColor(GetProperty<uint32_t>(color).value_or(0));
    return image;
  };
  setImages(tinted("Normal Color"), tinted("Highlighted Color"), {0, 0}, {0, 0});
  setSize(15, 10);
}

}  // namespace UI::Brackle
