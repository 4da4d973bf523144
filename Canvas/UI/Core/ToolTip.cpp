#include "Canvas/UI/Core/ToolTip.h"

#include <algorithm>
#include <utility>

#include "Canvas/UI/Basics/UTF8.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Drawing/PixelBlending.h"
#include "Canvas/UI/Fonts/Font.h"

namespace UI {

namespace {

constexpr int kSideMargin = 4;
/// Above the first line, and below every line.
constexpr int kLineGap = 2;

/// The index behind the character that starts at `index`.
unsigned nextCharacter(const String& text, unsigned index) {
  return static_cast<unsigned>(UTF8::endOfCharacter(text.CStr(), index));
}

}  // namespace

ToolTip::ToolTip(Frame* frame, Window* parent) : Window(frame, parent, "ToolTip") {}

void ToolTip::setText(const String& text) {
  if (text == m_text) return;
  m_text = text;
  if (m_wrap) wrapText();
  m_lines.clear();
  m_text.Split('\n', m_lines);
  resizeToFit();
  invalidate();
}

void ToolTip::setWrap(bool wrap, int maximumWidth) {
  m_wrap = wrap;
  m_maximumWidth = maximumWidth;
}

/// Breaks lines that are too wide behind their last blank or hyphen. A word that is too wide by itself is cut
/// one character before the last that fits; every line keeps at least one.
void ToolTip::wrapText() {
  Font* const font = getCanvas()->getFont(m_font);
  if (!font) return;
  const float scale = getFrame()->getScaleFactor();
  const auto fits = [&](const String& text) { return font->measureOnce(text, scale) <= m_maximumWidth; };

  std::vector<String> paragraphs;
  m_text.Split('\n', paragraphs);
  std::vector<String> lines;
  for (String rest : paragraphs) {
    while (!fits(rest)) {
      unsigned fitting = 0;
      unsigned cut = 0;
      unsigned lastBreak = 0;
      for (unsigned end = nextCharacter(rest, 0); end <= rest.Length() && fits(rest.Left(end));
           end = nextCharacter(rest, end)) {
        cut = std::exchange(fitting, end);
        const char last = rest.CStr()[end - 1];
        if (last == ' ' || last == '-') lastBreak = end;
      }
      if (lastBreak > 0) cut = lastBreak;
      if (cut == 0) cut = nextCharacter(rest, 0);
      if (cut >= rest.Length()) break;
      lines.push_back(rest.Left(cut));
      rest = rest.Mid(cut);
    }
    lines.push_back(rest);
  }
  m_text = String::Join("\n", lines);
}

String ToolTip::getLine(unsigned index) const {
  return index < m_lines.size() ? m_lines[index] : String();
}

int ToolTip::getTextWidth() const {
  Font* const font = getCanvas()->getFont(m_font);
  if (!font) return 0;
  int width = 0;
  for (const String& line : m_lines)
    width = std::max(width, font->measureText(line, getFrame()->getScaleFactor()));
  return width;
}

int ToolTip::getLinePitch() const {
  const Font* const font = getCanvas()->getFont(m_font);
  return (font ? font->getLineHeight() : 0) + kLineGap;
}

void ToolTip::resizeToFit() {
  setSize(static_cast<unsigned>(getTextWidth() + 2 * kSideMargin),
          getLineCount() * static_cast<unsigned>(getLinePitch()) + kLineGap);
}

void ToolTip::drawBox(DrawContext& context, uint32_t border, uint32_t fill, uint32_t text) {
  const int right = getRect().width() - 1;
  const int bottom = getRect().height() - 1;
  const auto strengthOf = [this](uint32_t color) {
    return Blending::scaleAlpha(color >> 24, getEffectiveAlpha());
  };
  context.fillRect({0, right, 0, bottom}, DrawContext::kOutline, border, strengthOf(border));
  context.fillRect({1, right - 1, 1, bottom - 1}, DrawContext::kFill, fill, strengthOf(fill));
  Font* const font = getCanvas()->getFont(m_font);
  if (!font) return;
  for (unsigned line = 0; line < getLineCount(); ++line)
    context.drawText(*font, Point{kSideMargin, kLineGap + static_cast<int>(line) * getLinePitch()},
                     getLine(line), text, strengthOf(text));
}

}  // namespace UI
