#include "Canvas/UI/Brackle/BrackleComboBoxSpinButton.h"

#include "Canvas/UI/Drawing/Image.h"

namespace UI::Brackle {

ComboBoxSpinButton::ComboBoxSpinButton(Frame* frame, Window* parent, const String& name, unsigned direction)
    : PixmapButton(frame, parent, name) {
  using namespace Util::PropertyType;
  const char* const pictureProperty = direction == kUp ? "Up Image" : "Down Image";
  const auto load = [this, pictureProperty] {
    const auto tinted = [&](const char* color) {
      std::shared_ptr<Image> image = Image::create(GetProperty<String>(pictureProperty).value_or(String()));
      image->setColor(GetProperty<uint32_t>(color).value_or(0));
      return image;
    };
    setImages(tinted("Normal Color"), tinted("Highlighted Color"), {0, 0}, {0, 0});
  };
  AddStyledProperty<uint32_t>("Normal Color", kColor, 0xFF909090, load);
  AddStyledProperty<uint32_t>("Highlighted Color", kColor, 0xFFFFFFFF, load);
  AddStyledProperty<String>("Up Image", kImage, "png/ComboBox_SpinButton_Up.png", load);
  AddStyledProperty<String>("Down Image", kImage, "png/ComboBox_SpinButton_Down.png", load);
  load();
  shiftsWhenPressed = false;
  setSize(15, 10);
}

}  // namespace UI::Brackle
