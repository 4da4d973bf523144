#include "Canvas/UI/Widgets/Text/LineBreaker.h"

#include <algorithm>
#include <utility>

#include "Canvas/UI/Basics/UTF8.h"
#include "Canvas/UI/Fonts/Font.h"

namespace UI {

namespace {

constexpr char kWhiteSpace[] = "\t\n\v\f\r ";

}  // namespace

std::vector<LineBreaker::Line> LineBreaker::breakText() {
  // Where the last word of the line begins, and from where on its end is looked for.
  size_t word = 0;
  size_t place = 0;
  for (;;) {
    const size_t end = std::min(m_text.find_first_of(kWhiteSpace, place), m_text.size());
    if (word < end && !fits(end) && wrap(word, end)) {
      word = place = m_start;
    } else if (end == m_text.size()) {
      finishLine(end, end);
      return std::move(m_lines);
    } else if (m_text[end] == '\n') {
      finishLine(end, end + 1);
      m_indent = m_hangingIndent = 0;
      word = place = m_start;
    } else if (m_text[end] == '\t') {
      m_text.erase(end, 1);
      m_hangingIndent = m_indent + measure(end);
      place = end;
    } else {
      word = place = end + 1;
    }
  }
}

int LineBreaker::measure(size_t end) const {
  return m_font.measureOnce(String(m_text.substr(m_start, end - m_start)), m_scale);
}

bool LineBreaker::fits(size_t end) const {
  if (!m_limits.width) return true;
  return measure(end) <= *m_limits.width - (m_limits.indentsNarrow ? m_indent : 0);
}

/// Ends a line that gets too wide with its last word: before that word, or else inside it. False when a
/// single character is too wide: it stays.
bool LineBreaker::wrap(size_t word, size_t end) {
  const size_t before = word > m_start ? m_text.find_last_not_of(kWhiteSpace, word - 1) : std::string::npos;
  if (before != std::string::npos && before >= m_start) {
    finishLine(before + 1, word);
  } else {
    const size_t cut = findCut(word, end);
    if (cut >= end) return false;
    finishLine(cut, cut);
  }
  m_indent = m_hangingIndent;
  // Where not even a letter has room beside the indent, the line begins at the edge.
  if (!fits(UTF8::endOfCharacter(m_text, m_start))) m_indent = 0;
  return true;
}

/// Behind the last character of the word that fits, but not before its second one.
size_t LineBreaker::findCut(size_t word, size_t end) const {
  size_t fitting = UTF8::endOfCharacter(m_text, word);
  size_t tooWide = end;
  while (UTF8::endOfCharacter(m_text, fitting) < tooWide) {
    size_t middle = fitting + (tooWide - fitting) / 2;
    while (!UTF8::startsCharacter(m_text[middle])) --middle;
    if (middle == fitting) middle = UTF8::endOfCharacter(m_text, fitting);
    (fits(middle) ? fitting : tooWide) = middle;
  }
  return fitting;
}

/// What is left of the text begins at `next`.
void LineBreaker::finishLine(size_t end, size_t next) {
  m_lines.push_back({String(m_text.substr(m_start, end - m_start)).Trimmed(), m_indent});
  m_start = next;
}

}  // namespace UI
