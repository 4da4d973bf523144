#include "Canvas/UI/Widgets/Buttons/OnOffButton.h"

#include <algorithm>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/Image.h"
#include "Canvas/UI/Drawing/StretchableBits.h"
#include "Canvas/UI/Fonts/Font.h"

namespace UI {

OnOffButton::OnOffButton(Frame* frame, Window* parent, const String& name, Controller::BoolParam* param)
    : PixmapButton(frame, parent, name), ParamView<bool>(this, param) {
  init();
}

OnOffButton::OnOffButton(Frame* frame, Window* parent, const String& name, const String& keyPath)
    : PixmapButton(frame, parent, name), ParamView<bool>(this, keyPath) {
  init();
}

OnOffButton::~OnOffButton() {
  if (PulseOverlayTimer* const timer = m_pulseTimer.get(); timer && m_pulsing) timer->removeClient(this);
}

void OnOffButton::init() {
  updateFromParam();
  AddStyledProperty<String>("Caption", Util::PropertyType::kString, "", [this] { refreshState(); });
  const auto addImage = [this](const char* property, std::shared_ptr<Image>& image, bool resize) {
    AddStyledProperty<String>(property, Util::PropertyType::kImage, "",
                              [this, property, &image, resize] { loadState(property, image, resize); });
  };
  addImage("Disabled Bits", m_disabledImage, false);
  addImage("On Bits", m_stateImages[kOn], true);
  addImage("Off Bits", m_stateImages[kOff], true);
  addImage("On Bits Pressed", m_stateImages[kOnPressed], true);
  addImage("Off Bits Pressed", m_stateImages[kOffPressed], true);
  clickedSignal.connect([this] { toggle(); }, static_cast<Window*>(this));
  optionClickedSignal.connect([this] { onOptionClick(); }, static_cast<Window*>(this));
}

void OnOffButton::loadState(const char* property, std::shared_ptr<Image>& image, bool resize) {
  image = Image::create(GetProperty<String>(property).value_or(String()));
  if (!image->hasPixels())
    image.reset();
  else if (resize)
    setSize(image->getWidth(), image->getHeight());
  invalidate();
}

// The parameter -------------------------------------------------------------------------------------------

void OnOffButton::setOn(bool on) {
  if (on == isOn()) return;
  const WindowGuard self(this);
  getParam()->SetValueAsEdit(on);
  if (self.isAlive()) toggledSignal();
}

void OnOffButton::toggle() {
  const WindowGuard self(this);
  setOn(!isOn());
  if (!self.isAlive()) return;
  invalidate();
  updateValueText();
}

void OnOffButton::onOptionClick() {
  const bool old = isOn();
  const WindowGuard self(this);
  getParam()->SetValueAsEdit(getParam()->GetDefault());
  if (self.isAlive() && isOn() != old) emitValueText();
}

void OnOffButton::emitValueText() {
  const String prefix = getUndoPrefix();
  if (!prefix.IsEmpty()) KeyboardMessage(String("%1: %2").Arg(prefix).Arg(isOn() ? "On" : "Off"));
}

void OnOffButton::paramValueChanged(bool) {
  updatePulse();
}

// Caption -------------------------------------------------------------------------------------------------

String OnOffButton::getCaption() const {
  return GetProperty<String>("Caption").value_or(String());
}
void OnOffButton::setCaption(const String& caption) {
  SetPropertyValue<String>("Caption", caption);
}
void OnOffButton::setCaptionColors(uint32_t on, uint32_t off) {
  setCaptionStateColors(on, on, off, off);
}

void OnOffButton::setCaptionStateColors(uint32_t on, uint32_t onPressed, uint32_t off, uint32_t offPressed) {
  m_captionColors = {on, onPressed, off, offPressed};
  invalidate();
}

void OnOffButton::setCaptionAndColors(const String& caption, uint32_t on, uint32_t onPressed, uint32_t off,
                                      uint32_t offPressed, int xOffset, int yOffset) {
  setCaption(caption);
  m_captionXOffset = xOffset;
  m_captionYOffset = yOffset;
  setCaptionStateColors(on, onPressed, off, offPressed);
}

// Pictures ------------------------------------------------------------------------------------------------

void OnOffButton::setBits(const std::shared_ptr<DIBits>& on, const std::shared_ptr<DIBits>& onPressed,
                          const std::shared_ptr<DIBits>& off, const std::shared_ptr<DIBits>& offPressed) {
  m_stateImages = {Image::wrap(on), Image::wrap(onPressed), Image::wrap(off), Image::wrap(offPressed)};
  if (const std::shared_ptr<Image>& image = m_stateImages[kOff])
    setSize(image->getWidth(), image->getHeight());
  invalidate();
}

void OnOffButton::setStretchableBits(const String& on, const String& onPressed, const String& off,
                                     const String& offPressed, unsigned left, unsigned right, unsigned top,
                                     unsigned bottom) {
  const auto make = [&](const String& name) {
    return name.IsEmpty() ? nullptr : std::make_shared<StretchableBits>(name, left, right, top, bottom);
  };
  m_stretchableBits = {make(on), make(onPressed), make(off), make(offPressed)};
  autoSize = false;
  OnOffButton::layout();
  invalidate();
}

void OnOffButton::layout() {
  for (const std::shared_ptr<StretchableBits>& bits : m_stretchableBits)
    if (bits) bits->setSize(getWidth(), getHeight());
}

void OnOffButton::setCenteredImages(const std::shared_ptr<DIBits>& off, const std::shared_ptr<DIBits>& on,
                                    const Point& offPlacement, const Point& onPlacement) {
  m_offCentered = Image::wrap(off);
  m_onCentered = Image::wrap(on);
  m_offPlacement = offPlacement;
  m_onPlacement = onPlacement;
  m_placementIsCorner = false;
  invalidate();
}

void OnOffButton::setCenteredImagesAt(const std::shared_ptr<DIBits>& off, const std::shared_ptr<DIBits>& on,
                                      const Point& offPlacement, const Point& onPlacement) {
  setCenteredImages(off, on, offPlacement, onPlacement);
  m_placementIsCorner = true;
}

void OnOffButton::setCenteredImage(const std::shared_ptr<DIBits>& image, const Point& placement) {
  setCenteredImages(image, image, placement, placement);
}

std::shared_ptr<Image> OnOffButton::getCurrentImage() {
  if (!isEnabled() && m_disabledImage) return m_disabledImage;
  if (const std::shared_ptr<StretchableBits>& bits = m_stretchableBits[state()]) return bits->getImage();
  return m_stateImages[state()];
}

std::shared_ptr<Image> OnOffButton::getCenteredImage(Point& position) {
  const std::shared_ptr<Image>& image = isOn() ? m_onCentered : m_offCentered;
  if (!image) return image;
  const Point placement = isOn() ? m_onPlacement : m_offPlacement;
  if (m_placementIsCorner)
    position = {placement.x, placement.y + (isPressed() && shiftsWhenPressed ? 1 : 0)};
  else
    position = centeredPosition(static_cast<int>(image->getWidth()), static_cast<int>(image->getHeight()),
                                placement);
  return image;
}

void OnOffButton::onPressedChanged() {
  if (m_overlay) invalidate();
}

// The pulse -----------------------------------------------------------------------------------------------

/// The button is a client of the timer exactly while it is on.
void OnOffButton::refreshPulse() {
  PulseOverlayTimer* const timer = m_pulseTimer.get();
  if (!timer || m_pulsing == isOn()) return;
  m_pulsing = isOn();
  if (m_pulsing)
    timer->addClient(this, false);
  else
    timer->removeClient(this);
}

void OnOffButton::updatePulse() {
  refreshPulse();
  invalidate();
}

void OnOffButton::setPulseOverlay(PulseOverlayTimer* timer, const std::shared_ptr<DIBits>& overlay,
                                  const std::shared_ptr<DIBits>& overlayPressed, const Point& position,
                                  const Point& pressedPosition) {
  if (PulseOverlayTimer* const old = m_pulseTimer.get(); old && m_pulsing) old->removeClient(this);
  m_pulsing = false;
  m_pulseTimer = PulseOverlayTimer::Link(timer);
  m_overlay = overlay;
  m_overlayPressed = overlayPressed;
  m_overlayPosition = position;
  m_overlayPressedPosition = pressedPosition;
  updatePulse();
}

void OnOffButton::pulseUpdate(unsigned, uint8_t) {
  invalidate();
}

// Drawing -------------------------------------------------------------------------------------------------

void OnOffButton::draw(DrawContext& context) {
  PixmapButton::draw(context);
  drawCaption(context);
  drawPulseOverlay(context);
}

void OnOffButton::drawCaption(DrawContext& context) {
  const String caption = getCaption();
  Font* const font = getCanvas()->getFont(DEFAULTFONT_NORMAL);
  if (caption.IsEmpty() || !font) return;
  const int textWidth = font->measureText(caption, context.getBackingScale());
  const Point point{(static_cast<int>(getWidth()) - textWidth) / 2 + m_captionXOffset,
                    (static_cast<int>(getHeight()) - font->getLineHeight()) / 2 + m_captionYOffset};
  context.drawText(*font, point, caption, m_captionColors[state()], getEffectiveAlpha());
}

void OnOffButton::drawPulseOverlay(DrawContext& context) {
  /// Without a picture of its own for the pressed state the overlay never goes out.
  constexpr unsigned kLowestAlpha = 95;
  PulseOverlayTimer* const timer = m_pulseTimer.get();
  if (!isOn() || !m_overlay || !timer || timer->getClientPhase(this) == PulseOverlayTimer::kIdle) return;
  unsigned brightness = timer->getClientAlpha(this);
  if (!m_overlayPressed) brightness = std::max(brightness, kLowestAlpha);
  const int alpha = std::clamp(static_cast<int>(getEffectiveAlpha() + brightness) - 255, 0, 255);
  const DIBits& bits = isPressed() && m_overlayPressed ? *m_overlayPressed : *m_overlay;
  context.drawDIBits(bits, bits.getRect(), isPressed() ? m_overlayPressedPosition : m_overlayPosition,
                     static_cast<uint8_t>(alpha));
}

String OnOffButton::getAccessibilityValue() {
  const String caption = getCaption();
  return caption.IsEmpty() ? GetName() : caption;
}

}  // namespace UI
