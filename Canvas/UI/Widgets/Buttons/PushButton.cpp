#include "Canvas/UI/Widgets/Buttons/PushButton.h"

#include "Canvas/UI/Basics/Colors.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/PixelBlending.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Widgets/Text/MultiText.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

namespace {

constexpr unsigned kButtonWidth = 100;
constexpr unsigned kButtonHeight = 20;
constexpr uint8_t kDisabledLabelAlpha = 150;
/// From the button's top row to the label's bottom row.
constexpr int kLabelDistance = 4;

}  // namespace

PushButton::PushButton(Frame* frame, Window* parent, const String& name, const checked_value<String>& caption,
                       const checked_value<String>& label, const checked_value<uint32_t>& borderColor,
                       const checked_value<uint32_t>& fillColor)
    : Button(frame, parent, name, Mode::MODE_DEFAULT),
      m_borderColor(borderColor.value_or(kWhite)),
      m_fillColor(fillColor.value_or(kBlack)) {
  setLayoutSaveMode(kSave);
  const String labelText = label.value_or(String());
  if (!labelText.IsEmpty()) createLabel(labelText);
  addProperties(caption.value_or(String()), labelText);
  emitsPressAndRelease = true;
  releasedSignal.connect([this] { sendReleaseMessage(); }, this);
  setRect(getRect().left, getRect().top, kButtonWidth, kButtonHeight);
}

PushButton::~PushButton() = default;

void PushButton::addProperties(const String& caption, const String& label) {
  using namespace Util::PropertyType;
  AddStyledProperty<String>("Caption Text", kString, caption, [this] { captionChanged(); });
  AddStyledProperty<String>("Label Text", kString, label, [this] { labelTextChanged(); });
  AddStyledProperty<Point>("Caption Offset", kPoint, {}, [this] { invalidate(); });
  AddStyledProperty<Point>("Label Offset", kPoint, {}, [this] { layout(); });
  AddStyledProperty<bool>("Enable Pre-rendered Caption Text", kBool, false, [this] { captionChanged(); });
  AddStyledProperty<uint32_t>("Fill Color", kColor, m_fillColor, [this] { fillColorChanged(); });
  AddStyledProperty<uint32_t>("Caption Color", kColor, m_captionColor, [this] { captionColorChanged(); });
  AddStyledProperty<uint32_t>("Label Color", kColor, m_labelColor, [this] { labelColorChanged(); });
  AddStyledProperty<uint32_t>("Border Color", kColor, m_borderColor, [this] { borderColorChanged(); });
}

// Properties ----------------------------------------------------------------------------------------------

String PushButton::getCaptionText() const {
  return GetProperty<String>("Caption Text").value_or(String());
}
void PushButton::setCaptionText(const String& text) {
  SetPropertyValue<String>("Caption Text", text);
}
String PushButton::getLabelText() const {
  return GetProperty<String>("Label Text").value_or(String());
}
Point PushButton::getCaptionOffset() const {
  return GetProperty<Point>("Caption Offset").value_or(Point());
}
Point PushButton::getLabelOffset() const {
  return GetProperty<Point>("Label Offset").value_or(Point());
}
bool PushButton::isPreRenderedCaptionEnabled() const {
  return GetProperty<bool>("Enable Pre-rendered Caption Text").value_or(false);
}

bool PushButton::updateColor(const char* property, uint32_t& color) {
  const uint32_t newColor = GetProperty<uint32_t>(property).value_or(0);
  if (newColor == color) return false;
  color = newColor;
  invalidate();
  return true;
}

void PushButton::fillColorChanged() {
  updateColor("Fill Color", m_fillColor);
}
void PushButton::captionColorChanged() {
  // The rendered caption has the old colour.
  if (updateColor("Caption Color", m_captionColor)) dropRenderedCaption();
}
void PushButton::borderColorChanged() {
  updateColor("Border Color", m_borderColor);
}
void PushButton::labelColorChanged() {
  if (updateColor("Label Color", m_labelColor) && m_label)
    m_label->SetPropertyValue<uint32_t>("Color", m_labelColor);
}

void PushButton::captionChanged() {
  dropRenderedCaption();
  invalidate();
}

void PushButton::paletteChanged() {
  captionChanged();
  if (m_label) m_label->SetPropertyValue<uint32_t>("Color", m_labelColor);
}

void PushButton::scaleFactorChanged() {
  captionChanged();
}

// The label, which is a window beside this one ------------------------------------------------------------

void PushButton::createLabel(const String& text) {
  m_label.reset(new MultiText(getFrame(), getParent(), String("%1 Label Text").Arg(GetName()), text, {}, true,
                              m_labelJustification, kNoSave, m_labelColor));
  if (!isVisible()) m_label->hide();
  if (!isEnabled()) m_label->setStateAlpha(kDisabledLabelAlpha);
  PushButton::alphaChanged();
}

void PushButton::labelTextChanged() {
  const String text = getLabelText();
  if (m_label) {
    m_label->setText(text);
  } else if (!text.IsEmpty()) {
    createLabel(text);
    paletteChanged();
  }
  fitLabel();
}

void PushButton::fitLabel() {
  if (m_label) {
    m_label->fitWidthToLines();
    m_label->fitHeightToLines();
  }
  layout();
}

void PushButton::layout() {
  if (!m_label) return;
  const Point offset = getLabelOffset();
  const int height = static_cast<int>(m_label->getHeight());
  m_label->setRect(getRect().left + offset.x + 1, getRect().top - kLabelDistance - (height - 1) + offset.y,
                   m_label->getWidth(), m_label->getHeight());
}

void PushButton::setLabelJustification(Justification justification) {
  m_labelJustification = justification;
  if (m_label) m_label->setJustification(justification);
}
void PushButton::setLabelFont(unsigned fontId) {
  if (!m_label) return;
  m_label->setFont(fontId);
  fitLabel();
}
unsigned PushButton::getLabelWidth() const {
  return m_label ? m_label->getWidth() : 0;
}

void PushButton::shown() {
  if (m_label) m_label->show();
}
void PushButton::hidden() {
  if (m_label) m_label->hide();
}

void PushButton::enabledChanged() {
  if (m_label) m_label->setStateAlpha(isEnabled() ? 255 : kDisabledLabelAlpha);
  Button::enabledChanged();
}

void PushButton::alphaChanged() {
  if (m_label) m_label->setAlpha(getAlpha());
}

// Caption and pictures ------------------------------------------------------------------------------------

void PushButton::setFont(unsigned fontId) {
  if (fontId == m_captionFont || !getCanvas()->getFont(fontId, true)) return;
  m_captionFont = fontId;
  captionChanged();
}

int PushButton::getCaptionWidth() const {
  Font* const font = getCanvas()->getFont(m_captionFont);
  return font ? font->measureText(getCaptionText(), getFrame()->getScaleFactor()) : 0;
}

void PushButton::setImage(std::shared_ptr<DIBits> image) {
  m_normalImage = std::move(image);
  invalidate();
}

void PushButton::setImages(std::shared_ptr<DIBits> normal, std::shared_ptr<DIBits> pressed,
                           const Point& normalOffset, const Point& pressedOffset) {
  m_normalImage = std::move(normal);
  m_pressedImage = std::move(pressed);
  m_normalImageOffset = normalOffset;
  m_pressedImageOffset = pressedOffset;
}

void PushButton::setImageOffset(const Point& offset) {
  m_normalImageOffset = offset;
  m_pressedImageOffset = offset;
  invalidate();
}

void PushButton::renderCaption() {
  if (m_renderedCaption || !isPreRenderedCaptionEnabled()) return;
  const String caption = getCaptionText();
  Font* const font = getCanvas()->getFont(m_captionFont);
  if (caption.IsEmpty() || !font) return;

  m_renderedCaption = Text::renderToBitmap(caption, font, Size{getCaptionWidth(), font->getLineHeight()},
                                           m_captionColor, {}, {}, getFrame()->getScaleFactor());
}

// Drawing -------------------------------------------------------------------------------------------------

void PushButton::draw(DrawContext& context) {
  renderCaption();
  const Rect rect = Rect::fromSize(0, 0, getRect().width(), getRect().height());
  context.fillRect(rect, DrawContext::kFill, m_fillColor, m_fillColor >> 24);
  context.fillRect(rect, DrawContext::kOutline, m_borderColor, m_borderColor >> 24);
  drawCaption(context);
  drawImage(context);
  Window::draw(context);
}

void PushButton::drawCaption(DrawContext& context) {
  const String caption = getCaptionText();
  Font* const font = getCanvas()->getFont(m_captionFont);
  if (caption.IsEmpty() || !font) return;
  const int textWidth = font->measureText(caption, context.getBackingScale());
  const Point offset = getCaptionOffset();
  const Point point{(getRect().width() - textWidth) / 2 + offset.x,
                    (getRect().height() - font->getLineHeight()) / 2 + offset.y};
  const uint32_t color = getCaptionColor();
  context.drawText(*font, point, caption, color, Blending::scaleAlpha(color >> 24, getEffectiveAlpha()));
}

void PushButton::drawImage(DrawContext& context) {
  const bool normal = !isPressed() && !isHighlighted() && m_normalImage;
  const std::shared_ptr<DIBits>& image = normal ? m_normalImage : m_pressedImage;
  if (!image) return;
  const Point offset = normal ? m_normalImageOffset : m_pressedImageOffset;
  const Rect source = image->getRect();
  context.drawDIBits(image, source,
                     Point{(getRect().width() - source.width()) / 2 + offset.x,
                           (getRect().height() - source.height()) / 2 + offset.y},
                     getDrawAlpha());
}

void PushButton::sendReleaseMessage() {
  const String prefix = getUndoPrefix();
  if (!prefix.IsEmpty())
    KeyboardMessage(String("%1: %2%3").Arg(prefix).Arg(getUndoValueText()).Arg(getUndoUnits()));
}

}  // namespace UI
