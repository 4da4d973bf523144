#include "Canvas/UI/Widgets/Text/MultiText.h"

#include <algorithm>

#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Properties/PropertySerializer.h"
#include "Canvas/UI/Widgets/Text/Text.h"

namespace UI {

MultiText::MultiText(Frame* frame, Window* parent, const String& name, const String& text,
                     const checked_value<unsigned>& font, bool autoSize, Justification justification,
                     DynamicLayout saveMode, const checked_value<uint32_t>& color, bool releaseWhenHidden)
    : Window(frame, parent, name),
      m_text(text),
      m_font(font),
      m_autoSize(autoSize),
      m_releaseWhenHidden(releaseWhenHidden),
      m_justification(justification) {
  setLayoutSaveMode(saveMode);
  if (color) SetPropertyValue<uint32_t>("Color", *color);
  setEnabled(false);
  setRect(getRect().left, getRect().top, 100, 30);
  if (m_autoSize) {
    fitWidthToLines();
    fitHeightToLines();
  }
  AddStyledProperty<String>("Text", Util::PropertyType::kString, text, [this] { textPropertyChanged(); });
  textPropertyChanged();
  getCanvas()->getPropertyTypes().AddNamedEnumProperty<Justification>(
      *this, "Justification", "MultiTextJustification", justification,
      [this] { justificationPropertyChanged(); });
}

MultiText::~MultiText() = default;

// Settings ------------------------------------------------------------------------------------------------

void MultiText::textPropertyChanged() {
  const String text = getTextProperty();
  if (text == m_text) return;
  m_text = text;
  rebuildLines();
}

void MultiText::justificationPropertyChanged() {
  setJustification(GetProperty<Justification>("Justification").value_or(m_justification));
}

void MultiText::setFont(const checked_value<unsigned>& font) {
  if (font == m_font) return;
  m_font = font;
  rebuildLines();
}

void MultiText::setJustification(Justification justification) {
  if (justification == m_justification) return;
  m_justification = justification;
  rebuildLines();
}

void MultiText::setLineSpacing(unsigned spacing) {
  if (spacing == m_lineSpacing) return;
  m_lineSpacing = spacing;
  rebuildLines();
}

void MultiText::setPreRendered(bool preRendered) {
  if (preRendered == m_preRendered) return;
  m_preRendered = preRendered;
  for (const auto& line : m_lines) line->setPreRendered(preRendered);
}

// Lines ---------------------------------------------------------------------------------------------------

void MultiText::fitWidthToLines(const checked_value<unsigned>& line) {
  if (m_lines.empty()) makeLines();
  if (m_lines.empty() || (line && *line >= m_lines.size())) return;
  unsigned width = 0;
  if (line)
    width = m_lines[*line]->getWidth();
  else
    for (const auto& each : m_lines) width = std::max(width, each->getWidth());
  setRect(getRect().left, getRect().top, width, getHeight());
}

void MultiText::fitHeightToLines(const checked_value<unsigned>& count) {
  if (!count && m_lines.empty()) makeLines();
  const unsigned lines = count.value_or(getLineCount());
  const Font* const font = getCanvas()->getFont(m_font);
  const unsigned lineHeight = font ? static_cast<unsigned>(font->getLineHeight()) : 0;
  setRect(getRect().left, getRect().top, getWidth(),
          lines == 0 ? 0 : lines * lineHeight + (lines - 1) * m_lineSpacing);
}

std::vector<LineBreaker::Line> MultiText::breakLines() const {
  const int width = static_cast<int>(getWidth());
  Font* const font = getCanvas()->getFont(m_font);
  if (!font || (width < 1 && !m_autoSize)) return {{m_text, 0}};
  LineBreaker::Limits limits{{}, m_justification == Justification::kLeft};
  if (!m_autoSize) limits.width = width;
  return LineBreaker(m_text, limits, *font, getFrame()->getScaleFactor()).breakText();
}

void MultiText::rebuildLines() {
  m_lines.clear();
  if (!releasesLinesWhenHidden() || isVisibleUpTo(nullptr)) makeLines();
}

/// Also for a hidden window, whose lines must be there to be measured.
void MultiText::makeLines() {
  m_laidOutSize = Size{static_cast<int>(getWidth()), static_cast<int>(getHeight())};
  for (const LineBreaker::Line& line : breakLines()) addLine(line);
  MultiText::colorChanged();
  MultiText::alphaChanged();
}

/// The line belongs to this object alone, not to the window tree as well.
void MultiText::addLine(const LineBreaker::Line& line) {
  const unsigned index = getLineCount();
  Text& text = *m_lines.emplace_back(
      std::make_unique<Text>(getFrame(), this, String("Text %1").Arg(index), line.text, m_font));
  text.setOwnedByParent(false);
  text.setPreRendered(m_preRendered);

  const int width = static_cast<int>(getWidth());
  const int textWidth = static_cast<int>(text.getWidth());
  int x = line.indent;
  if (m_justification == Justification::kCenter)
    x = width / 2 - textWidth / 2;
  else if (m_justification == Justification::kRight)
    x = width - textWidth + line.indent;
  text.setRect(x, static_cast<int>(index * (m_lineSpacing + text.getHeight())), text.getWidth(),
               text.getHeight());
}

// What the window tells -----------------------------------------------------------------------------------

void MultiText::draw(DrawContext& context) {
  if (releasesLinesWhenHidden() && m_lines.empty()) rebuildLines();
  Window::draw(context);
}

void MultiText::layout() {
  if (m_laidOutSize != Size{static_cast<int>(getWidth()), static_cast<int>(getHeight())}) rebuildLines();
}

void MultiText::colorChanged() {
  for (const auto& line : m_lines) line->SetPropertyValue<uint32_t>("Color", getColorProperty());
}

/// A window's own alpha doesn't reach its children.
void MultiText::alphaChanged() {
  for (const auto& line : m_lines) line->setAlpha(getAlpha());
}

/// Letters have other widths now: the lines are broken anew, and what fitted them fits them again.
void MultiText::scaleFactorChanged() {
  rebuildLines();
  if (!m_autoSize) return;
  fitWidthToLines();
  fitHeightToLines();
}

bool MultiText::leftMouseDown(const Point&, unsigned) {
  clicked();
  return true;
}

bool MultiText::leftMouseDoubleClick(const Point&, unsigned) {
  doubleClicked();
  return true;
}

}  // namespace UI
