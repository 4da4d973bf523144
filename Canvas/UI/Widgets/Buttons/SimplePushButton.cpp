#include "Canvas/UI/Widgets/Buttons/SimplePushButton.h"

#include <algorithm>

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Fonts/Font.h"

namespace UI {

namespace {

constexpr uint32_t kFaceRadius = 2;
/// By which the face is stronger while the button is pressed, and weaker while it isn't.
constexpr int kFaceAlphaStep = 64;

}  // namespace

SimplePushButton::SimplePushButton(Frame* frame, Window* parent, const String& name,
                                   const checked_value<String>& caption, const checked_value<String>& label)
    : PushButton(frame, parent, name, caption, label),
      m_border(this, BorderStyle::kRoundedRectShadowBottomRight, kBlack) {
  using namespace Util::PropertyType;
  const BorderStyle released = BorderStyle::kRoundedRectShadowBottomRight;
  AddStyledProperty<BorderStyle>("Border Type", "Border Style", released, [this] {
    m_border.setStyle(GetProperty<BorderStyle>("Border Type").value_or(BorderStyle::kNone));
    invalidate();
  });
  // The face takes these colours when they change, not before.
  AddStyledProperty<uint32_t>("Color Fill On", kColor, kGrey, [this] {
    m_pressedFill = GetProperty<uint32_t>("Color Fill On");
    invalidate();
  });
  AddStyledProperty<uint32_t>("Color Fill Off", kColor, kGrey, [this] {
    m_releasedFill = GetProperty<uint32_t>("Color Fill Off");
    invalidate();
  });
  SetPropertyAnyByName("Fill Color", kGrey);
  SetPropertyAnyByName("Caption Color", kBlack);
  SetPropertyAnyByName("Border Color", kBlack);
}

void SimplePushButton::setColorFillOn(uint32_t color) {
  SetPropertyValue<uint32_t>("Color Fill On", color);
}
void SimplePushButton::setColorFillOff(uint32_t color) {
  SetPropertyValue<uint32_t>("Color Fill Off", color);
}
void SimplePushButton::setBorderColor(uint32_t color) {
  SetPropertyValue<uint32_t>("Border Color", color);
}
void SimplePushButton::setCaptionColor(uint32_t color) {
  SetPropertyValue<uint32_t>("Caption Color", color);
}

bool SimplePushButton::looksPressed() const {
  return isPressed() || (getFrame()->getCapture() == this && getMode() != Mode::MODE_TOGGLEONMOUSEPRESS);
}

void SimplePushButton::draw(DrawContext& context) {
  const bool pressed = looksPressed();
  drawFace(context, pressed);
  drawBorder(context, pressed);
  drawCaptionText(context);
}

void SimplePushButton::drawFace(DrawContext& context, bool pressed) {
  const checked_value<uint32_t>& fill = pressed ? m_pressedFill : m_releasedFill;
  int alpha = getEffectiveAlpha();
  if (!fill) alpha = std::clamp(alpha + (pressed ? kFaceAlphaStep : -kFaceAlphaStep), 0, 255);
  context.drawRoundRect({1, getRect().width() - 4, 1, getRect().height() - 4}, kFaceRadius,
                        DrawContext::kFill, fill.value_or(getFillColor()), static_cast<uint32_t>(alpha));
}

/// The line stays where it is; the shadow to the right and below goes while the button is pressed.
void SimplePushButton::drawBorder(DrawContext& context, bool pressed) {
  const int shadow = pressed ? 2 : 0;
  m_border.setRect({0, getRect().width() - 1 - shadow, 0, getRect().height() - 1 - shadow});
  m_border.setStyle(pressed ? BorderStyle::kRoundedRect : BorderStyle::kRoundedRectShadowBottomRight);
  m_border.draw(context);
}

void SimplePushButton::drawCaptionText(DrawContext& context) {
  const String caption = getCaptionText();
  Font* const font = getCanvas()->getFont(unsigned{DEFAULTFONT_NORMAL});
  if (caption.IsEmpty() || !font) return;
  const int textWidth = font->measureText(caption, context.getBackingScale());
  context.drawText(
      *font, {(getRect().width() - 2 - textWidth) / 2, (getRect().height() - 2 - font->getLineHeight()) / 2},
      caption, getCaptionColor(), getEffectiveAlpha());
}

}  // namespace UI
