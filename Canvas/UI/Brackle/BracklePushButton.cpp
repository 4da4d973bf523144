#include "Canvas/UI/Brackle/BracklePushButton.h"

#include "Canvas/UI/Brackle/BrackleButtonBackground.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/PixelBlending.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"

namespace UI::Brackle {

namespace {

constexpr const char* kPushButtonStyleNames[] = {"Dark", "Light", "Popover"};

constexpr unsigned kPushButtonWidth = 62;
constexpr unsigned kPushButtonHeight = 25;
constexpr unsigned kPopoverButtonHeight = 18;

/// How strong caption and pictures are.
constexpr uint32_t kPushButtonAlpha = 255;
constexpr uint32_t kPressedPushButtonAlpha = 153;
constexpr uint32_t kDisabledPushButtonAlpha = 102;

}  // namespace

array_ref<const char* const> ValueNames(PushButton::Style) {
  return kPushButtonStyleNames;
}

PushButton::PushButton(Frame* frame, Window* parent, const String& name, const String& caption, Style style,
                       unsigned squareCorners)
    : UI::PushButton(frame, parent, name, caption),
      m_background(new ButtonBackground(frame, this, name + " Background", 0, squareCorners)),
      m_style(style) {
  setRect(getRect().left, getRect().top, kPushButtonWidth, kPushButtonHeight);
  getCanvas()->getPropertyTypes().AddNamedEnumProperty<Style>(*this, "Style", "PushButtonStyle", style,
                                                              [this] { onStyleChanged(); });
  PushButton::paletteChanged();
}

void PushButton::onStyleChanged() {
  m_style = GetProperty<Style>("Style").value_or(m_style);
  setHeight(m_style == Style::kPopover ? kPopoverButtonHeight : kPushButtonHeight);
  onPressedChanged();
}

void PushButton::onPressedChanged() {
  const unsigned look = m_style == Style::kPopover ? ButtonBackground::kPopover : ButtonBackground::kNormal;
  m_background->setImageRow(look + (isPressed() || isHighlighted() ? 1 : 0));
  m_background->invalidate();
  invalidate();
}

void PushButton::layout() {
  UI::PushButton::layout();
  m_background->setRect(0, 0, getWidth(), getHeight());
}

void PushButton::paletteChanged() {
  dropRenderedCaption();
  invalidate();
  if (UI::MultiText* const label = getLabel())
    label->SetPropertyValue<uint32_t>("Color", getPaletteColor("LabelTextColor").value_or(0));
}

unsigned PushButton::getDisabledAlpha() {
  return kDisabledPushButtonAlpha;
}

String PushButton::getAccessibilityValue() {
  return getLabel() ? getLabelText() : String();
}

// Drawing -------------------------------------------------------------------------------------------------

void PushButton::draw(DrawContext& context) {
  renderCaption();
  Window::draw(context);
  drawImage(context);
  drawCaption(context);
}

void PushButton::drawImage(DrawContext& context) {
  const bool showsPressed = getPressedImage() && (isPressed() || !getNormalImage());
  const std::shared_ptr<DIBits>& image = showsPressed ? getPressedImage() : getNormalImage();
  if (!image) return;
  const uint32_t alpha = isPressed()   ? kPressedPushButtonAlpha
                         : isEnabled() ? kPushButtonAlpha
                                       : kDisabledPushButtonAlpha;
  context.drawDIBits(image, image->getLogicalRect(),
                     showsPressed ? getPressedImageOffset() : getNormalImageOffset(),
                     Blending::scaleAlpha(alpha, getEffectiveAlpha()));
}

void PushButton::drawCaption(DrawContext& context) {
  // A disabled button is dimmed as a whole.
  const uint32_t alpha = Blending::scaleAlpha(
      isEnabled() && isPressed() ? kPressedPushButtonAlpha : kPushButtonAlpha, getEffectiveAlpha());
  if (const std::shared_ptr<DIBits>& rendered = getRenderedCaption()) {
    const Rect size = rendered->getLogicalRect();
    const Point place{(getRect().width() - size.width()) / 2, (getRect().height() - size.height()) / 2};
    context.drawDIBits(rendered, size, place, alpha);
    return;
  }
  const String caption = getCaptionText();
  Font* const font = getCanvas()->getFont(getCaptionFont());
  if (caption.IsEmpty() || !font) return;
  constexpr int kCentered = 1;
  context.drawTextInRect(*font, Rect::fromSize(0, 0, getRect().width(), getRect().height()), Point{0, -1},
                         caption, getCaptionColor(), alpha, kCentered, kCentered);
}

}  // namespace UI::Brackle
