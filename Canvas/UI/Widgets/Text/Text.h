#pragma once

#include <memory>

#include "Canvas/UI/Core/Window.h"
#include "Canvas/UI/Properties/NamedEnums.h"

namespace UI {

class DIBits;
class Font;

/// One line of text: the label and readout of nearly every widget. Unless told otherwise it is as large as
/// its text.
///
/// Its properties are "Text", "Background Color", "Drop Shadow Color", "Font" and "HAlignment"; the colour of
/// the letters is the window's "Color". It starts disabled, so that clicks pass it by.
class Text : public Window {
 public:
  enum HAlignment : uint32_t { kLeft = 0, kCenter = 1, kRight = 2 };

  /// `font` is an id of the Canvas, the normal font without a value. A colour key takes the colour from the
  /// palette.
  Text(Frame* frame, Window* parent, const String& name, const String& text,
       const checked_value<unsigned>& font = {}, DynamicLayout saveMode = kNoSave,
       const checked_value<Point>& position = {}, const checked_value<uint32_t>& color = {},
       const checked_value<String>& colorKey = {}, bool autoSize = true);

  String getText() const { return getTextProperty(); }
  void setText(const String& text) { setTextProperty(text); }
  void setFont(const checked_value<unsigned>& font);
  const checked_value<unsigned>& getFont() const { return m_font; }
  void setAlignment(HAlignment alignment);
  HAlignment getAlignment() const { return m_alignment; }
  void setAutoSize(bool autoSize);
  /// Draws from a picture that is made once for each text.
  void setPreRendered(bool preRendered);
  void setDropShadow(const checked_value<uint32_t>& color, const Point& offset);
  /// The outermost `ringCount` rings of pixels fade the background in.
  void setBackground(const checked_value<uint32_t>& color, unsigned ringCount);
  /// Moves the text down, except when it is pre-rendered.
  void setVerticalOffset(int offset) { m_verticalOffset = offset; }

  int measureTextWidth(const String& text) const;
  /// Shortens a text that is as wide as `maxWidth` or wider: 0 keeps its start, 1 start and end, 2 its end.
  String elideText(const String& text, int maxWidth, unsigned mode) const;
  /// The index of the byte before which a caret at this point stands; none for an empty text.
  checked_value<unsigned> getCharIndexAt(const Point& point) const;

  static Size measureString(Frame* frame, const String& text, const checked_value<unsigned>& font);
  /// The letters on a transparent ground.
  static std::shared_ptr<DIBits> renderToBitmap(const String& text, Font* font, const Size& size,
                                                uint32_t color, const checked_value<Point>& shadowOffset,
                                                const checked_value<uint32_t>& shadowColor, float scale);

  Signal<> clickedSignal;
  Signal<> doubleClickedSignal;
  /// The point in the Frame's coordinates, and the flags.
  Signal<Point, unsigned>& getRightClickSignal() { return m_rightClickedSignal; }

  void draw(DrawContext& context) override;
  bool hasAccessibleChildren() override { return false; }
  void colorChanged() override { dropBitmap(); }
  void alphaChanged() override { dropBitmap(); }
  void paletteChanged() override;
  void scaleFactorChanged() override { updateSize(false); }
  bool leftMouseDown(const Point& point, unsigned flags) override;
  bool leftMouseDoubleClick(const Point& point, unsigned flags) override;
  bool rightMouseDown(const Point& point, unsigned flags) override;

 protected:
  /// Takes effect with the next change of the palette.
  void setColorKey(const String& key) { m_colorKey = key; }

 private:
  Font* canvasFont() const;
  void textPropertyChanged();
  void alignmentPropertyChanged();
  void updateSize(bool heightOnly);
  void dropBitmap();
  void preRender(float scale);
  void drawBackground(DrawContext& context);
  int alignedLeft(int contentWidth) const;

  Signal<Point, unsigned> m_rightClickedSignal;
  checked_value<String> m_colorKey;
  String m_text;
  checked_value<unsigned> m_font;
  bool m_preRendered = false;
  bool m_autoSize;
  HAlignment m_alignment = kLeft;
  checked_value<uint32_t> m_shadowColor;
  checked_value<uint32_t> m_backgroundColor;
  Point m_shadowOffset{0, 0};
  unsigned m_ringCount = 0;
  int m_verticalOffset = 0;
  std::shared_ptr<DIBits> m_bitmap;
};

inline array_ref<const char* const> ValueNames(Text::HAlignment) {
  static constexpr const char* kNames[] = {"Left", "Center", "Right"};
  return kNames;
}

}  // namespace UI
