/*
 * Keeps one line of text as UTF-32 with a caret and an anchor, whose span is the selection, and
 * changes it by keys, clipboard and mouse. Edits go through replaceSelection and caret moves
 * through moveTo, which keep the caret within the text. draw works out the scroll and stores where
 * each character begins; the mouse methods look positions up there, so they go by the text as
 * drawn last.
 */
#include "Platform/Desktop/LineEditor.h"

#include <algorithm>
#include <cmath>

#include "Platform/Desktop/Pasteboard.h"
#include "Platform/Text/TextEncoding.h"

namespace Platform {
namespace {

constexpr size_t kLongest = 100000;  // characters; a field isn't for books

std::u32string asOneLine(std::u32string text) {
  for (char32_t& character : text) {
    // One blank for each control character, so a line break of two characters gives two blanks.
    if (character < ' ' || character == 127) character = ' ';
  }
  if (text.size() > kLongest) text.resize(kLongest);
  return text;
}

bool isWordPart(char32_t character) {
  // Setting bit 0x20 makes capitals small, and the unsigned difference wraps to a huge number
  // below 'a', so one comparison does: 'Q' gives 16, '[' gives 26 and is no letter. Everything
  // beyond ASCII counts as part of a word.
  return character >= 0x80 || (character >= '0' && character <= '9') || (character | 0x20) - 'a' < 26 ||
         character == '_';
}

}  // namespace

void LineEditor::setText(const std::string& text) {
  // Text that can't be converted leaves the line empty.
  m_text = asOneLine(utf8ToUtf32(text).value_or(U""));
  m_scroll = 0;
  selectAll();
}

std::string LineEditor::text() const {
  return utf32ToUtf8(m_text).value_or("");
}

void LineEditor::selectAll() {
  select(0, m_text.size());
}

void LineEditor::select(size_t begin, size_t end) {
  // The caret goes to end, so a begin behind it gives a selection with the caret on its left.
  m_anchor = std::min(begin, m_text.size());
  m_caret = std::min(end, m_text.size());
}

bool LineEditor::isRefused(const DesktopEvent& event) const {
  const auto typed = utf8ToUtf32(event.text);
  return std::any_of(m_refused.begin(), m_refused.end(), [&](uint8_t refused) {
    return event.character == refused || (typed && *typed == std::u32string(1, refused));
  });
}

bool LineEditor::keyDown(const DesktopEvent& event) {
  if (event.modifiers & kCommand) return handleShortcut(event);
  // Taken as handled, so the key has no effect. Shortcuts come before this and work even with a
  // refused letter.
  if (isRefused(event)) return true;
  const bool isShifted = event.modifiers & kShift;
  const bool hasSelection = m_caret != m_anchor;
  switch (event.character) {
    case kKeyLeft:
      // A selection collapses to its left end. At 0 nothing is subtracted, as the unsigned
      // position would wrap.
      moveTo(hasSelection && !isShifted ? begin() : m_caret - (m_caret > 0), isShifted);
      return true;
    case kKeyRight:
      moveTo(hasSelection && !isShifted ? end() : m_caret + 1, isShifted);
      return true;
    case kKeyHome:
    case kKeyUp:
      moveTo(0, isShifted);
      return true;
    case kKeyEnd:
    case kKeyDown:
      moveTo(m_text.size(), isShifted);
      return true;
    case kKeyBackspace:
      // Selects the character before the caret, to be removed like any selection: in "abc" with
      // the caret at 2 the span 1 to 2 goes, and the caret ends at 1.
      if (!hasSelection && m_caret > 0) --m_anchor;
      replaceSelection({});
      return true;
    case kKeyDelete:
      if (!hasSelection && m_caret < m_text.size()) ++m_anchor;
      replaceSelection({});
      return true;
  }
  if (event.text.empty()) return false;
  replaceSelection(utf8ToUtf32(event.text).value_or(U""));
  return true;
}

bool LineEditor::handleShortcut(const DesktopEvent& event) {
  if (event.modifiers & (kShift | kControl | kOption)) return false;
  const std::u32string selected = m_text.substr(begin(), end() - begin());
  const auto copy = [&] {
    // With nothing selected the clipboard keeps what it has.
    if (!selected.empty()) Pasteboard::general().setText(utf32ToUtf8(selected).value_or(""));
  };
  switch (event.character) {
    case 'a':
      selectAll();
      return true;
    case 'c':
      copy();
      return true;
    case 'x':
      copy();
      replaceSelection({});
      return true;
    case 'v':
      // An empty or unreadable clipboard leaves the selection in place.
      if (const auto text = utf8ToUtf32(Pasteboard::general().text()); text && !text->empty()) {
        replaceSelection(asOneLine(*text));
      }
      return true;
    default:
      return false;
  }
}

void LineEditor::replaceSelection(const std::u32string& text) {
  const size_t position = begin();
  m_text.replace(position, end() - position, text);
  // What is too long is cut from the end of the whole line, not from the inserted text, so the
  // caret has to be limited as well.
  if (m_text.size() > kLongest) m_text.resize(kLongest);
  m_caret = m_anchor = std::min(position + text.size(), m_text.size());
}

void LineEditor::moveTo(size_t position, bool extendsSelection) {
  m_caret = std::min(position, m_text.size());
  if (!extendsSelection) m_anchor = m_caret;
}

size_t LineEditor::positionAt(double x) const {
  size_t nearest = 0;
  for (size_t i = 0; i < m_edges.size(); ++i) {
    // The nearer edge wins, the left one on a tie: with edges 0, 8 and 16, x = 11 gives position
    // 1.
    if (std::abs(m_edges[i] - x) < std::abs(m_edges[nearest] - x)) nearest = i;
  }
  return std::min(nearest, m_text.size());
}

void LineEditor::selectWordAt(size_t position) {
  if (m_text.empty()) return;
  // Behind the last character the last one counts. A run of blanks and punctuation is selected
  // just as a word is.
  const size_t inside = std::min(position, m_text.size() - 1);
  const bool isWord = isWordPart(m_text[inside]);
  size_t first = inside;
  size_t last = inside + 1;
  while (first > 0 && isWordPart(m_text[first - 1]) == isWord) --first;
  while (last < m_text.size() && isWordPart(m_text[last]) == isWord) ++last;
  select(first, last);
}

void LineEditor::mouseDown(double x, int clickCount, bool extendsSelection) {
  const size_t position = positionAt(x);
  if (clickCount >= 3) {
    selectAll();
  } else if (clickCount == 2) {
    selectWordAt(position);
  } else {
    moveTo(position, extendsSelection);
  }
}

void LineEditor::mouseDragged(double x) {
  // The anchor stays where the press put it.
  moveTo(positionAt(x), true);
}

void LineEditor::draw(Painter& painter, const PixelRect& area, TextFace& face, bool isActive,
                      bool showsCaret) {
  std::vector<double> edges{0};
  // One edge more than there are characters, so the caret has one at the end of the text too.
  for (const char32_t character : m_text) edges.push_back(edges.back() + face.widthOf({&character, 1}));
  const double width = edges.back();
  constexpr double kCaret = 1;
  // Keeps room for the caret behind the last character: an area 100 wide leaves 99 for text.
  const double room = std::max(kCaret, area.width - kCaret);
  // As little as needed to show the caret, and no empty space behind the text.
  m_scroll = std::clamp(m_scroll, edges[m_caret] - room, edges[m_caret]);
  // The caret stays in view, since its edge is never beyond the width. With width 120 and room 99,
  // a scroll of 51 goes back to 21.
  m_scroll = std::clamp(m_scroll, 0.0, std::max(0.0, width - room));
  // Above 0 only when the text fits, and then m_scroll is 0, so alignment and scrolling never mix.
  const double spare = std::max(0.0, room - width);
  const double shift = m_alignment == Alignment::Left    ? 0
                       : m_alignment == Alignment::Right ? spare
                                                         : std::floor(spare / 2);
  for (double& edge : edges) edge += shift - m_scroll;
  // Now counted from the area's left end, as the mouse methods expect.
  m_edges = edges;

  painter.clip(area);
  const double top = area.y + std::floor((area.height - face.lineHeight()) / 2);
  if (isActive && begin() != end()) {
    const int left = int(std::lround(area.x + edges[begin()]));
    const int right = int(std::lround(area.x + edges[end()]));
    painter.fill({left, int(top), right - left, int(face.lineHeight())}, Painter::kSelectedText);
  }
  painter.text(m_text, area.x + edges[0], top, face, Painter::kText);
  if (isActive && showsCaret && begin() == end()) {
    painter.fill({int(std::lround(area.x + edges[m_caret])), int(top), int(kCaret), int(face.lineHeight())},
                 Painter::kText);
  }
  painter.release();
}

}  // namespace Platform
