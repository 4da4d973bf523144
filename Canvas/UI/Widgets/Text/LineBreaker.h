#pragma once

#include <string>
#include <vector>

#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

class Font;

/// Breaks a text into lines: at line feeds, at white space where a line gets too wide, and between the
/// characters of a word that is too wide for a line of its own. White space at the end of a line takes no
/// room.
///
/// A tab takes no room. It marks where the lines begin that its paragraph goes on in.
///
/// It goes from word to word and measures the line up to the end of each.
class LineBreaker {
 public:
  struct Line {
    /// Without white space at its ends.
    String text;
    int indent;
  };
  struct Limits {
    /// Without a value lines end at line feeds alone.
    checked_value<int> width;
    /// Indented lines have less room.
    bool indentsNarrow;
  };

  LineBreaker(const String& text, const Limits& limits, Font& font, float scale)
      : m_text(text.CStr()), m_limits(limits), m_font(font), m_scale(scale) {}

  /// At least one line. To be called once.
  std::vector<Line> breakText();

 private:
  int measure(size_t end) const;
  bool fits(size_t end) const;
  bool wrap(size_t word, size_t end);
  size_t findCut(size_t word, size_t end) const;
  void finishLine(size_t end, size_t next);

  std::string m_text;
  const Limits m_limits;
  Font& m_font;
  const float m_scale;
  /// Where the line begins.
  size_t m_start = 0;
  /// Of this line, and of those that the paragraph goes on in.
  int m_indent = 0;
  int m_hangingIndent = 0;
  std::vector<Line> m_lines;
};

}  // namespace UI
