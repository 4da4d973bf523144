#include "Canvas/UI/Brackle/BrackleExportFormatOnOffButton.h"

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"

namespace UI::Brackle {

ExportFormatOnOffButton::ExportFormatOnOffButton(Frame* frame, Window* parent, const String& name,
                                                 const String& off, const String& offHover, const String& on,
                                                 const String& onHover, const String& offPressed,
                                                 const String& onPressed, Controller::BoolParam* param)
    : OnOffButton(frame, parent, name, param) {
  AddStyledProperty<String>("Image Base Name", Util::PropertyType::kString, "",
                            [this] { imageBaseNameChanged(); });
  const auto load = [](const String& picture) {
    return picture.IsEmpty() ? nullptr : Image::create(picture);
  };
  const bool hasPictures = !off.IsEmpty();
  m_off = load(off);
  m_on = hasPictures ? load(on) : nullptr;
  m_offPressed = load(offPressed.IsEmpty() && hasPictures ? offHover : offPressed);
  m_onPressed = load(onPressed.IsEmpty() && hasPictures ? onHover : onPressed);
}

void ExportFormatOnOffButton::imageBaseNameChanged() {
  const String base = GetProperty<String>("Image Base Name").value_or(String());
  if (base.IsEmpty()) return;
  m_off = Image::create(base + "_Off.png");
  m_on = Image::create(base + "_On.png");
  m_offPressed = Image::create(base + "_Off_Pressed.png");
  m_onPressed = Image::create(base + "_On_Pressed.png");
  invalidate();
}

void ExportFormatOnOffButton::draw(DrawContext& context) {
  const std::shared_ptr<Image>& image =
      isOn() ? (isPressed() ? m_onPressed : m_on) : (isPressed() ? m_offPressed : m_off);
  if (!image) return;
  const Size size = image->getSize();
  context.drawImage(image,
                    Point{(getRect().width() - size.width) / 2, (getRect().height() - size.height) / 2},
                    getEffectiveAlpha());
  Window::draw(context);
}

bool ExportFormatOnOffButton::leftMouseDown(const Point& point, unsigned flags) {
  return IsOptionKeyDown() || OnOffButton::leftMouseDown(point, flags);
}

}  // namespace UI::Brackle
