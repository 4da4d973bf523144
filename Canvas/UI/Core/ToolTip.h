#pragma once

#include <vector>

#include "Canvas/UI/Core/Window.h"

namespace UI {

/// Holds the text of a tool tip and breaks it into lines; looks derive from it. Whoever owns a tip places,
/// shows and hides it.
class ToolTip : public Window {
 public:
  ToolTip(Frame* frame, Window* parent);

  /// Lines end at line breaks and, with `setWrap`, at the maximum width.
  void setText(const String& text);
  const String& getText() const { return m_text; }
  void setWrap(bool wrap, int maximumWidth);
  /// An id of `UI::DefaultFont`; the normal font without a value.
  void setFontId(const checked_value<unsigned>& font) { m_font = font; }
  const checked_value<unsigned>& getFontId() const { return m_font; }

  unsigned getLineCount() const { return static_cast<unsigned>(m_lines.size()); }
  /// Empty when out of range.
  String getLine(unsigned index) const;
  /// The widest line in logical pixels.
  int getTextWidth() const;

  void draw(DrawContext& context) override = 0;
  /// Sizes the window to the lines, as `drawBox` shows them.
  virtual void resizeToFit();

 protected:
  /// The lines in a frame one pixel wide. The colours may be translucent.
  void drawBox(DrawContext& context, uint32_t border, uint32_t fill, uint32_t text);

 private:
  /// From the top of one line to that of the next.
  int getLinePitch() const;
  void wrapText();

  String m_text;
  std::vector<String> m_lines;
  int m_maximumWidth = 0;
  bool m_wrap = false;
  checked_value<unsigned> m_font;
};

}  // namespace UI
