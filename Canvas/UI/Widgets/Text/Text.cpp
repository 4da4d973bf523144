#include "Canvas/UI/Widgets/Text/Text.h"

#include <algorithm>
#include <cstdlib>

#include "Canvas/UI/Basics/UTF8.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DIBits.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/MemoryDrawContext.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Properties/PropertySerializer.h"

namespace UI {

namespace {

/// How far the text itself moves to make room for a shadow on its left or above it.
int roomForShadow(int shadowOffset) {
  return std::max(0, -shadowOffset);
}

uint32_t withAlpha(uint32_t color, uint32_t alpha) {
  return (color & 0x00FFFFFF) | alpha << 24;
}

}  // namespace

Text::Text(Frame* frame, Window* parent, const String& name, const String& text,
           const checked_value<unsigned>& font, DynamicLayout saveMode, const checked_value<Point>& position,
           const checked_value<uint32_t>& color, const checked_value<String>& colorKey, bool autoSize)
    : Window(frame, parent, name), m_colorKey(colorKey), m_text(text), m_font(font), m_autoSize(autoSize) {
  setLayoutSaveMode(saveMode);
  setEnabled(false);
  // As the base value, so that layout files and the property editor may choose another one.
  SetPropertyAnyByName("Color", color.value_or(frame->standardColors()[Frame::kTextColor]));
  if (color) setAlpha(static_cast<uint8_t>(*color >> 24));
  Text::paletteChanged();

  AddStyledProperty<String>("Text", Util::PropertyType::kString, text, [this] { textPropertyChanged(); });
  AddStyledProperty<uint32_t>("Background Color", Util::PropertyType::kColor, 0, [this] {
    m_backgroundColor = GetProperty<uint32_t>("Background Color");
    invalidate();
  });
  AddStyledProperty<uint32_t>("Drop Shadow Color", Util::PropertyType::kColor, 0, [this] {
    m_shadowColor = GetProperty<uint32_t>("Drop Shadow Color");
    invalidate();
  });
  AddStyledProperty<uint32_t>("Font", Util::PropertyType::kUInt, 0,
                              [this] { setFont(GetProperty<uint32_t>("Font")); });
  getCanvas()->getPropertyTypes().AddNamedEnumProperty<HAlignment>(
      *this, "HAlignment", "TextHAlignment", kLeft, [this] { alignmentPropertyChanged(); });
  if (position) setRect(position->x, position->y, getWidth(), getHeight());
  updateSize(m_text.IsEmpty());
}

Font* Text::canvasFont() const {
  return getCanvas()->getFont(m_font);
}

// Settings ------------------------------------------------------------------------------------------------

void Text::textPropertyChanged() {
  const String text = getTextProperty();
  if (text == m_text) return;
  m_text = text;
  updateSize(false);
  dropBitmap();
}

void Text::alignmentPropertyChanged() {
  m_alignment = GetProperty<HAlignment>("HAlignment").value_or(kLeft);
  invalidate();
}

void Text::setAlignment(HAlignment alignment) {
  SetPropertyValue<HAlignment>("HAlignment", alignment);
}

void Text::setFont(const checked_value<unsigned>& font) {
  if (font == m_font) return;
  m_font = font;
  updateSize(false);
  dropBitmap();
}

void Text::setAutoSize(bool autoSize) {
  if (autoSize == m_autoSize) return;
  m_autoSize = autoSize;
  updateSize(false);
}

void Text::setPreRendered(bool preRendered) {
  if (preRendered == m_preRendered) return;
  m_preRendered = preRendered;
  m_bitmap.reset();
}

void Text::setDropShadow(const checked_value<uint32_t>& color, const Point& offset) {
  if (color)
    SetPropertyValue<uint32_t>("Drop Shadow Color", *color);
  else
    m_shadowColor.reset();
  m_shadowOffset = offset;
  updateSize(false);
  dropBitmap();
}

void Text::setBackground(const checked_value<uint32_t>& color, unsigned ringCount) {
  m_ringCount = ringCount;
  if (color)
    SetPropertyValue<uint32_t>("Background Color", *color);
  else
    m_backgroundColor.reset();
  invalidate();
}

void Text::paletteChanged() {
  if (!m_colorKey) return;
  const uint32_t color = getPaletteColor(*m_colorKey).value_or(0);
  SetPropertyValue<uint32_t>("Color", color);
  setAlpha(static_cast<uint8_t>(color >> 24));
}

void Text::dropBitmap() {
  m_bitmap.reset();
  invalidate();
}

// Measuring -----------------------------------------------------------------------------------------------

int Text::measureTextWidth(const String& text) const {
  Font* const font = canvasFont();
  return font ? font->measureText(text, getFrame()->getScaleFactor()) : 0;
}

Size Text::measureString(Frame* frame, const String& text, const checked_value<unsigned>& fontId) {
  Font* const font = frame->getCanvas()->getFont(fontId);
  if (!font) return {0, 0};
  return {font->measureText(text, frame->getScaleFactor()), font->getLineHeight()};
}

/// A centred text keeps its middle when it grows, a right-aligned one its right edge.
void Text::updateSize(bool heightOnly) {
  Font* const font = canvasFont();
  if (!m_autoSize || !font) return;
  const int oldWidth = static_cast<int>(getWidth());
  int width = m_text.IsEmpty() ? 0 : measureTextWidth(m_text);
  int height = font->getLineHeight() + font->getOvershoot(m_text, getFrame()->getScaleFactor());
  if (m_shadowColor) {
    if (!m_text.IsEmpty()) width += std::abs(m_shadowOffset.x);
    height += std::abs(m_shadowOffset.y);
  }
  if (heightOnly) {
    setHeight(static_cast<unsigned>(height));
    return;
  }
  setSize(static_cast<unsigned>(width), static_cast<unsigned>(height));
  if (width == oldWidth) return;
  const Rect& rect = getRect();
  if (m_alignment == kCenter)
    setRect(rect.left - (width - oldWidth) / 2, rect.top, getWidth(), getHeight());
  else if (m_alignment == kRight)
    setRect(rect.left + oldWidth - width, rect.top, getWidth(), getHeight());
}

checked_value<unsigned> Text::getCharIndexAt(const Point& point) const {
  const unsigned length = m_text.Length();
  if (length == 0) return {};
  int before = 0;
  for (unsigned index = 0; index < length;) {
    const auto next = static_cast<unsigned>(UTF8::endOfCharacter(m_text.CStr(), index));
    const int after = measureTextWidth(m_text.Left(next));
    if ((before + after) / 2 > point.x) return index;
    before = after;
    index = next;
  }
  return length;
}

String Text::elideText(const String& text, int maxWidth, unsigned mode) const {
  if (measureTextWidth(text) < maxWidth) return text;
  if (measureTextWidth(kEllipsis) > maxWidth) return String();
  const bool keepsStart = mode != 2;
  const bool keepsEnd = mode == 1 || mode == 2;

  // Takes one character more at a time, from the front and from the back, until the text is too wide.
  unsigned headEnd = 0;
  unsigned tailStart = text.Length();
  const auto shortened = [&] { return text.Left(headEnd) + kEllipsis + text.Mid(tailStart); };
  const auto fits = [&] { return measureTextWidth(shortened()) <= maxWidth; };
  while (headEnd < text.Length() || tailStart > 0) {
    const unsigned oldHead = headEnd;
    const unsigned oldTail = tailStart;
    if (keepsStart && headEnd < text.Length()) {
      headEnd = static_cast<unsigned>(UTF8::endOfCharacter(text.CStr(), headEnd));
      if (!fits()) {
        headEnd = oldHead;
        break;
      }
    }
    if (keepsEnd && tailStart > 0) {
      tailStart = static_cast<unsigned>(UTF8::startOfCharacterBefore(text.CStr(), tailStart));
      if (!fits()) {
        tailStart = oldTail;
        break;
      }
    }
    if (headEnd == oldHead && tailStart == oldTail) break;
  }
  return shortened();
}

// Drawing -------------------------------------------------------------------------------------------------

int Text::alignedLeft(int contentWidth) const {
  const int room = static_cast<int>(getWidth()) - contentWidth;
  return m_alignment == kRight ? room : m_alignment == kCenter ? room / 2 : 0;
}

void Text::drawBackground(DrawContext& context) {
  const uint32_t color = *m_backgroundColor;
  const uint8_t alpha = static_cast<uint8_t>(color >> 24);
  const int right = static_cast<int>(getWidth()) - 1;
  const int bottom = static_cast<int>(getHeight()) - 1;
  const int rings = static_cast<int>(m_ringCount);
  const int mode = getFrame()->getScaleFactor() > 1.0f ? 1 : 0;
  for (int ring = 0; ring < rings; ++ring) {
    const float part = (static_cast<float>(ring) + 0.5f) / static_cast<float>(rings);
    context.fillRect({ring, right - ring, ring, bottom - ring}, mode, color,
                     static_cast<uint8_t>(static_cast<float>(alpha) * part + 0.5f));
  }
  context.fillRect({rings, right - rings, rings, bottom - rings}, 1, color, alpha);
}

void Text::draw(DrawContext& context) {
  const float scale = context.getBackingScale();
  if (m_preRendered && (!m_bitmap || m_bitmap->getScale() != scale)) preRender(scale);
  if (m_backgroundColor) drawBackground(context);
  if (m_bitmap) {
    const int width = static_cast<int>(static_cast<float>(m_bitmap->getWidth()) / m_bitmap->getScale());
    context.drawDIBits(*m_bitmap, m_bitmap->getRect(), Point{alignedLeft(width), 0}, getEffectiveAlpha());
    return;
  }
  Font* const font = canvasFont();
  if (m_text.IsEmpty() || !font) return;
  Point point{alignedLeft(measureTextWidth(m_text)), m_verticalOffset + font->getOvershoot(m_text, scale)};
  if (m_shadowColor) {
    point.x += roomForShadow(m_shadowOffset.x);
    point.y += roomForShadow(m_shadowOffset.y);
    context.drawText(*font, Point{point.x + m_shadowOffset.x, point.y + m_shadowOffset.y}, m_text,
                     *m_shadowColor, static_cast<uint8_t>(3 * getEffectiveAlpha() >> 2));
  }
  context.drawText(*font, point, m_text, getColorProperty(), getEffectiveAlpha());
}

void Text::preRender(float scale) {
  m_bitmap.reset();
  if (m_text.IsEmpty()) return;
  m_bitmap =
      renderToBitmap(m_text, canvasFont(), Size{static_cast<int>(getWidth()), static_cast<int>(getHeight())},
                     getColorProperty(), m_shadowOffset, m_shadowColor, scale);
}

std::shared_ptr<DIBits> Text::renderToBitmap(const String& text, Font* font, const Size& size, uint32_t color,
                                             const checked_value<Point>& shadowOffset,
                                             const checked_value<uint32_t>& shadowColor, float scale) {
  // White on black leaves the coverage of each pixel in its channels.
  const auto coverage = [&](const Point& point) {
    MemoryDrawContext context("Pre-rendered Text");
    context.resize(size, scale);
    context.fillRect({0, static_cast<int>(size.width) - 1, 0, static_cast<int>(size.height) - 1}, 1,
                     0xFF000000, 255);
    if (font) context.drawText(*font, point, text, 0xFFFFFFFF, 255);
    return context.copyToDIBits();
  };
  const Point shadow = shadowColor ? shadowOffset.value_or(Point{0, 0}) : Point{0, 0};
  const int overshoot = font ? font->getOvershoot(text, scale) : 0;
  const Point place{roomForShadow(shadow.x), roomForShadow(shadow.y) + overshoot};
  std::shared_ptr<DIBits> letters = coverage(place);
  letters->setTransparent(true);
  const size_t count = static_cast<size_t>(letters->getWidth()) * static_cast<size_t>(letters->getHeight());
  uint32_t* const pixels = letters->getPixels();
  if (!shadowColor) {
    std::transform(pixels, pixels + count, pixels,
                   [&](uint32_t pixel) { return withAlpha(color, pixel >> 16 & 0xFF); });
    return letters;
  }

  const std::shared_ptr<DIBits> below = coverage(Point{place.x + shadow.x, place.y + shadow.y});
  const uint32_t* const shadowPixels = below->getPixels();
  for (size_t index = 0; index < count; ++index) {
    const uint32_t top = pixels[index] >> 16 & 0xFF;
    const uint32_t bottom = (3 * (shadowPixels[index] >> 16 & 0xFF) >> 2) * (255 - top) / 255;
    const uint32_t alpha = top + bottom;
    uint32_t result = 0;
    for (unsigned shift = 0; alpha > 0 && shift < 24; shift += 8)
      result |= ((color >> shift & 0xFF) * top + (*shadowColor >> shift & 0xFF) * bottom + alpha / 2) / alpha
                << shift;
    pixels[index] = withAlpha(result, alpha);
  }
  return letters;
}

// Input ---------------------------------------------------------------------------------------------------

bool Text::leftMouseDown(const Point&, unsigned) {
  clickedSignal();
  return true;
}

bool Text::leftMouseDoubleClick(const Point&, unsigned) {
  doubleClickedSignal();
  return true;
}

bool Text::rightMouseDown(const Point& point, unsigned flags) {
  m_rightClickedSignal(Point{point.x + getFramePosition().x, point.y + getFramePosition().y}, flags);
  return true;
}

}  // namespace UI
