#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "Platform/Desktop/DesktopEvent.h"
#include "Platform/Desktop/Painter.h"

namespace Platform {

/// One line of text that is being edited: caret, selection, clipboard. The field around it says when editing
/// ends.
class LineEditor {
 public:
  enum class Alignment { Left, Centre, Right };

  /// All of it is selected. Line breaks become blanks.
  void setText(const std::string& text);
  std::string text() const;
  void selectAll();
  /// By position in characters.
  void select(size_t begin, size_t end);

  void setAlignment(Alignment alignment) { m_alignment = alignment; }
  /// Characters that can't be typed.
  void setRefused(std::vector<uint8_t> refused) { m_refused = std::move(refused); }

  /// False when the key means nothing here.
  bool keyDown(const DesktopEvent& event);
  // `x` in points from the left end of the area that `draw` was given last.
  void mouseDown(double x, int clickCount, bool extendsSelection);
  void mouseDragged(double x);

  void draw(Painter& painter, const PixelRect& area, TextFace& face, bool isActive, bool showsCaret);

 private:
  size_t begin() const { return std::min(m_caret, m_anchor); }
  size_t end() const { return std::max(m_caret, m_anchor); }
  bool isRefused(const DesktopEvent& event) const;
  bool handleShortcut(const DesktopEvent& event);
  void replaceSelection(const std::u32string& text);
  void moveTo(size_t position, bool extendsSelection);
  size_t positionAt(double x) const;
  void selectWordAt(size_t position);

  std::u32string m_text;
  size_t m_caret = 0;
  size_t m_anchor = 0;
  Alignment m_alignment = Alignment::Left;
  std::vector<uint8_t> m_refused;
  /// How far the text is pushed to the left so that the caret shows.
  double m_scroll = 0;
  /// Where each character begins, and the last one ends, as drawn last.
  std::vector<double> m_edges{0};
};

}  // namespace Platform
