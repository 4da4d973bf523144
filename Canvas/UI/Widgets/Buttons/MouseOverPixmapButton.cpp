#include "Canvas/UI/Widgets/Buttons/MouseOverPixmapButton.h"

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Properties/PropertySerializer.h"

namespace UI {

namespace {

enum Look : unsigned { kOn, kOnMouseOver, kOff, kOffMouseOver };

/// The properties that make up each look.
constexpr struct {
  const char* image;
  const char* color;
} kLooks[] = {
    {"Image Button Pressed Without Mouse Over", "Color Overlay For Button Pressed Without Mouse Over"},
    {"Image Button Pressed With Mouse Over", "Color Overlay For Button Pressed With Mouse Over"},
    {"Image Button Not Pressed Without Mouse Over",
     "Color Overlay For Button Not Pressed Without Mouse Over"},
    {"Image Button Not Pressed With Mouse Over", "Color Overlay For Button Not Pressed With Mouse Over"},
};

constexpr char kMode[] = "Button Mode";
constexpr char kUseColors[] = "Use Color Overlays For Button States";
constexpr char kDisabledAlphaProperty[] = "Disabled Alpha Value (0->255)";
constexpr char kInvert[] = "Invert UI State (off when controller is on, on when controller is off)";
constexpr char kAutoResize[] = "Auto-resize when \"Not Pressed Without Mouse Over\" image is changed.";

constexpr uint32_t kDefaultDisabledAlpha = 135;

}  // namespace

// The picture ---------------------------------------------------------------------------------------------

void MouseOverPixmapButton::InternalPixmap::setImage(std::shared_ptr<Image> image) {
  m_image = std::move(image);
  invalidate();
}

void MouseOverPixmapButton::InternalPixmap::draw(DrawContext& context) {
  context.drawImage(m_image, Point{0, 0}, getEffectiveAlpha());
  Window::draw(context);
}

// The button ----------------------------------------------------------------------------------------------

MouseOverPixmapButton::MouseOverPixmapButton(Frame* frame, Window* parent, const String& name)
    : Button(frame, parent, name, Mode::MODE_DEFAULT),
      ParamView<bool>(this, true),
      m_pixmap(new InternalPixmap(frame, this, name + " Internal Pixmap")) {
  AddStyleClass("MouseOverPixmapButton");
  setWantsMouseMoves(true);
  emitsPressAndRelease = true;
  updateFromParam();
  addProperties();
  updateImages();
  resizeToImage();
  clickedSignal.connect([this] { onClicked(); }, static_cast<Window*>(this));
  stateSignal.connect([this](State) { refreshPixmap(); }, static_cast<Window*>(this));
}

void MouseOverPixmapButton::addProperties() {
  const auto update = [this] { updateImages(); };
  for (const auto& look : kLooks)
    AddStyledProperty<String>(look.image, Util::PropertyType::kImage, "", update);
  GetPropertySignal(kLooks[kOff].image).connect([this] { resizeToImage(); });
  getCanvas()->getPropertyTypes().EnsureNamedEnumType<Mode>(kMode);
  AddStyledProperty<Mode>(kMode, kMode, Mode::MODE_DEFAULT, [this] { modeChanged(); });
  AddStyledProperty<bool>(kUseColors, Util::PropertyType::kBool, false, update);
  for (const auto& look : kLooks)
    AddStyledProperty<checked_value<uint32_t>>(look.color, Util::PropertyType::kCheckedColor, {}, update);
  AddStyledProperty<uint32_t>(kDisabledAlphaProperty, Util::PropertyType::kUInt, kDefaultDisabledAlpha,
                              [this] { applyDisabledAlpha(); });
  AddStyledProperty<bool>(kInvert, Util::PropertyType::kBool, false, [this] { invertChanged(); });
  AddStyledProperty<bool>(kAutoResize, Util::PropertyType::kBool, true);
}

// State ---------------------------------------------------------------------------------------------------

bool MouseOverPixmapButton::applyInvert(bool value) const {
  return value != GetProperty<bool>(kInvert).value_or(false);
}

bool MouseOverPixmapButton::isStatefulMode() const {
  return getMode() != Mode::MODE_DEFAULT && getMode() != Mode::MODE_EMITONMOUSEPRESS;
}

MouseOverPixmapButton::State MouseOverPixmapButton::getState() const {
  return {isEnabled(), isPressed(), m_mouseOver, isOn()};
}

void MouseOverPixmapButton::setOn(bool on) {
  const WindowGuard self(this);
  if (isStatefulMode()) setPressed(on);
  if (!self.isAlive() || on == isOn()) return;
  getParam()->SetValueAsEdit(applyInvert(on));
  if (self.isAlive()) emitState();
}

void MouseOverPixmapButton::onClicked() {
  if (isStatefulMode()) getParam()->SetValueAsEdit(applyInvert(isPressed()));
}

/// Only shows the value: one that has changed again since this notice was sent must not be written back.
void MouseOverPixmapButton::paramChanged(bool) {
  const WindowGuard self(this);
  if (isStatefulMode()) setPressed(isOn());
  if (self.isAlive()) emitState();
}

/// A release beside the button is no click, and leaves the state with the parameter.
bool MouseOverPixmapButton::leftMouseUp(const Point& point, unsigned flags) {
  const WindowGuard self(this);
  const bool handled = Button::leftMouseUp(point, flags);
  if (self.isAlive() && isStatefulMode()) setPressed(isOn());
  return handled;
}

void MouseOverPixmapButton::modeChanged() {
  setMode(GetProperty<Mode>(kMode).value_or(Mode::MODE_DEFAULT));
  if (isStatefulMode()) setPressed(isOn());
}

void MouseOverPixmapButton::invertChanged() {
  paramChanged(getParam()->GetValue());
}

void MouseOverPixmapButton::enabledChanged() {
  m_pixmap->setEnabled(isEnabled());
  applyDisabledAlpha();
  emitState();
}

void MouseOverPixmapButton::applyDisabledAlpha() {
  const uint32_t disabled = GetProperty<uint32_t>(kDisabledAlphaProperty).value_or(kDefaultDisabledAlpha);
  setStateAlpha(isEnabled() ? 255 : static_cast<uint8_t>(disabled));
}

void MouseOverPixmapButton::mouseEnter() {
  m_mouseOver = true;
  emitState();
}

void MouseOverPixmapButton::mouseLeave() {
  m_mouseOver = false;
  emitState();
}

// Pictures ------------------------------------------------------------------------------------------------

std::shared_ptr<Image> MouseOverPixmapButton::getCurrentImage() const {
  const bool hover = m_mouseOver && isEnabled();
  const std::shared_ptr<Image>& image = m_images[(isOn() ? kOn : kOff) + (hover ? 1 : 0)];
  return image ? image : m_images[kOff];
}

void MouseOverPixmapButton::updateImages() {
  const bool useColors = GetProperty<bool>(kUseColors).value_or(false);
  const String fallback = GetProperty<String>(kLooks[kOff].image).value_or(String());
  for (size_t look = 0; look < m_images.size(); ++look) {
    String name = GetProperty<String>(kLooks[look].image).value_or(String());
    if (name.IsEmpty()) name = fallback;
    if (name.IsEmpty()) continue;
    m_images[look] = Image::create(name);
    const auto color = GetProperty<checked_value<uint32_t>>(kLooks[look].color).value_or({});
    if (useColors && color) m_images[look]->setColor(*color);
  }
  refreshPixmap();
  invalidate();
}

void MouseOverPixmapButton::refreshPixmap() {
  m_pixmap->setImage(getCurrentImage());
}

void MouseOverPixmapButton::resizeToImage() {
  const std::shared_ptr<Image>& image = m_images[kOff];
  if (!image || !image->hasPixels()) return;
  const auto resize = [&](Window& window) {
    window.setRect(window.getRect().left, window.getRect().top, image->getWidth(), image->getHeight());
  };
  resize(*m_pixmap);
  if (GetProperty<bool>(kAutoResize).value_or(false)) resize(*this);
}

void MouseOverPixmapButton::draw(DrawContext& context) {
  Window::draw(context);
}

}  // namespace UI
