#include "plugin/Editor/TarvoSwitch.h"

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Drawing/Image.h"
#include "qBBase/Util/ScopedValue.h"

namespace UI {

TarvoSwitch::TarvoSwitch(Frame* frame, Window* parent, const String& name, Controller::BoolParam* param)
    : PixmapButton(frame, parent, name), ParamView<bool>(this, param), TarvoKeyControls<bool>(this, false) {
  init();
}

TarvoSwitch::TarvoSwitch(Frame* frame, Window* parent, const String& name, const String& keyPath)
    : PixmapButton(frame, parent, name), ParamView<bool>(this, keyPath), TarvoKeyControls<bool>(this, false) {
  init();
}

void TarvoSwitch::init() {
  setStateImages(Image::create("UI/png/TarvoSwitch_Normal.png"),
                 Image::create("UI/png/TarvoSwitch_Pressed.png"));
  setMode(Mode::MODE_TOGGLEONMOUSEPRESS);
  updateFromParam();
}

void TarvoSwitch::onPressedChanged() {
  if (!m_following) editParam(isPressed());
}

void TarvoSwitch::paramValueChanged(bool value) {
  const Util::ScopedValue following(m_following, true);
  setOn(value);
}

void TarvoSwitch::setOn(bool on) {
  setPressed(on);
  invalidate();
}

bool TarvoSwitch::leftMouseDown(const Point& point, unsigned flags) {
  return takePress(false) || PixmapButton::leftMouseDown(point, flags);
}

bool TarvoSwitch::leftMouseDoubleClick(const Point&, unsigned) {
  return takePress(true);
}

bool TarvoSwitch::keyDown(unsigned key, unsigned, bool) {
  switch (key) {
    case kKeyPageUp:
    case kKeyHome:
    case kKeyUp:
    case kKeyRight:
      setPressed(true);
      return true;
    case kKeyPageDown:
    case kKeyEnd:
    case kKeyLeft:
    case kKeyDown:
      setPressed(false);
      return true;
    default:
      return false;
  }
}

}  // namespace UI
