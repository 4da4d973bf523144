#include "plugin/Editor/TarvoSwitch.h"

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/Image.h"
#include "qBBase/Util/ScopedValue.h"

namespace UI {

TarvoSwitch::TarvoSwitch(Frame* frame, Window* parent, const String& name, Controller::BoolParam* param)
    : PixmapButton(frame, parent, name), ParamView<bool>(this, param), TarvoKeyControls<bool>(this) {
  init();
}

TarvoSwitch::TarvoSwitch(Frame* frame, Window* parent, const String& name, const String& keyPath)
    : PixmapButton(frame, parent, name), ParamView<bool>(this, keyPath), TarvoKeyControls<bool>(this) {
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
  const WindowGuard self(this);
  getFrame()->setFocus(this);
  if (!self.isAlive()) return true;
  if (IsOptionKeyDown() && !IsShiftKeyDown()) {
    resetRequested();
    return true;
  }
  return PixmapButton::leftMouseDown(point, flags);
}

bool TarvoSwitch::leftMouseDoubleClick(const Point&, unsigned) {
  const WindowGuard self(this);
  getFrame()->setFocus(this);
  if (self.isAlive()) resetRequested();
  return true;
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
