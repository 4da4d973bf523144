#include "Canvas/UI/Widgets/Lists/ComboBoxPopup.h"

#include <algorithm>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/HostWindow.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Drawing/DrawContext.h"
#include "Canvas/UI/Fonts/Font.h"
#include "Canvas/UI/Widgets/Containers/ScrollView.h"
#include "Canvas/UI/Widgets/Lists/ComboBox.h"

namespace UI {

namespace {

/// Rows lie so far apart for screen readers, whatever their height.
constexpr int kAccessibleRowStep = 17;
constexpr uint32_t kItemTextColor = 0xFFFFFFFF;
constexpr uint32_t kSwatchFrameColor = 0xFF000000;

}  // namespace

ComboBoxPopup::ComboBoxPopup(Native::HostWindow* hostWindow, ComboBox* comboBox)
    : Window(hostWindow->getFrame(), nullptr, String("%1 Popup").Arg(comboBox->GetName())),
      m_hostWindow(hostWindow),
      m_comboBox(comboBox) {
  setWantsMouseMoves(true);
}

void ComboBoxPopup::setFont(const checked_value<unsigned>& font) {
  m_font = font;
  invalidate();
}

// Geometry ------------------------------------------------------------------------------------------------

Size ComboBoxPopup::getContentSize() {
  const unsigned count = m_comboBox->getItemCount();
  if (count == 0) return {-1, -1};
  const int inset = static_cast<int>(m_comboBox->getTextInset());
  int width = 0;
  if (Font* const font = getCanvas()->getFont(m_font)) {
    const float scale = getFrame()->getScaleFactor();
    for (unsigned index = 0; index < count; ++index)
      width = std::max(width, font->measureText(m_comboBox->getItemText(index), scale));
  }
  width += 2 * inset;
  if (const checked_value<unsigned> bar = m_comboBox->getPopupScrollBarWidth())
    width += static_cast<int>(*bar) + inset;
  if (m_comboBox->hasItemColors()) width += getRowHeight();
  return {std::max(static_cast<int>(m_comboBox->getWidth()), width),
          static_cast<int>(count) * getRowHeight()};
}

Point ComboBoxPopup::getPopupOffset() {
  return {0, static_cast<int>(m_comboBox->getHeight()) + 1};
}

int ComboBoxPopup::getRowHeight() {
  return static_cast<int>(m_comboBox->getHeight());
}

Rect ComboBoxPopup::getRowRect(unsigned index) {
  const int width = static_cast<int>(getWidth());
  const checked_value<unsigned> bar = m_comboBox->getPopupScrollBarWidth();
  const int top = kAccessibleRowStep * static_cast<int>(index) + 1;
  return {1, bar ? width - 1 - static_cast<int>(*bar) : width - 2, top, top + kAccessibleRowStep - 1};
}

/// The first row of pixels is the outline.
checked_value<unsigned> ComboBoxPopup::getRowAt(const Point& point) {
  const int height = getRowHeight();
  if (height <= 0 || point.y <= 0) return {};
  const unsigned row = static_cast<unsigned>(point.y / height);
  return row < m_comboBox->getItemCount() ? checked_value<unsigned>(row) : checked_value<unsigned>();
}

// Drawing -------------------------------------------------------------------------------------------------

void ComboBoxPopup::draw(DrawContext& context) {
  const int width = static_cast<int>(getWidth());
  const int height = static_cast<int>(getHeight());
  const int rowHeight = getRowHeight();
  const uint8_t alpha = getEffectiveAlpha();
  context.fillRect({0, width - 1, 0, height - 1}, 0, m_borderColor, alpha);
  context.fillRect({1, width - 2, 1, height - 2}, 1, m_backgroundColor, alpha);
  if (rowHeight <= 0) return;
  if (const checked_value<unsigned> row = getHighlightedIndex()) {
    const int bar = static_cast<int>(m_comboBox->getPopupScrollBarWidth().value_or(0));
    const int top = static_cast<int>(*row) * rowHeight + m_highlightInset.y;
    context.fillRect({m_highlightInset.x, width - 1 - m_highlightInset.x - bar, top,
                      top + rowHeight - 1 - 2 * m_highlightInset.y},
                     1, m_highlightColor, std::min(alpha + 100, 255));
  }

  // A long list draws no more than what can be seen of it.
  const Rect visible = getDrawClipRect(context);
  const int first = std::max(visible.top - getFramePosition().y, 0) / rowHeight;
  const int last = std::min((visible.bottom - getFramePosition().y) / rowHeight,
                            static_cast<int>(m_comboBox->getItemCount()) - 1);
  for (int row = first; row <= last; ++row) drawRow(context, static_cast<unsigned>(row));
}

void ComboBoxPopup::drawRow(DrawContext& context, unsigned index) {
  const int rowHeight = getRowHeight();
  const int top = static_cast<int>(index) * rowHeight;
  const uint8_t alpha = getEffectiveAlpha();
  int left = static_cast<int>(m_comboBox->getTextInset());
  if (m_comboBox->hasItemColors()) {
    context.fillRect({3, rowHeight - 4, top + 3, top + rowHeight - 4}, 1, m_comboBox->getItemColors()[index],
                     alpha);
    context.fillRect({2, rowHeight - 3, top + 2, top + rowHeight - 3}, 0, kSwatchFrameColor, alpha);
    left += rowHeight;
  }
  if (Font* const font = getCanvas()->getFont(m_font))
    context.drawText(*font, Point{left, top + (rowHeight - font->getLineHeight()) / 2},
                     m_comboBox->getItemText(index), kItemTextColor, alpha);
}

// Highlight -----------------------------------------------------------------------------------------------

void ComboBoxPopup::setHighlightedIndex(const checked_value<unsigned>& index) {
  m_highlighted = index;
  invalidate();
}

void ComboBoxPopup::scrollToHighlight() {
  const checked_value<unsigned> row = getHighlightedIndex();
  if (!row) return;
  const int top = static_cast<int>(*row) * getRowHeight();
  const int left = m_comboBox->getPopupScrollView()->getOffset().x;
  m_comboBox->getPopupScrollView()->scrollRectIntoView({left, left}, {top, top + getRowHeight() - 1});
}

void ComboBoxPopup::moveHighlight(int step) {
  const unsigned count = m_comboBox->getItemCount();
  if (count == 0) return;
  const checked_value<unsigned> old = getHighlightedIndex();
  const unsigned row = old ? (*old + count + static_cast<unsigned>(step)) % count : 0;
  if (old == checked_value<unsigned>(row)) return;
  const WindowGuard self(this);
  setHighlightedIndex(row);
  scrollToHighlight();
  onHighlightKeyed(row);
  if (self.isAlive()) highlightMoved();
}

// Choosing and closing ------------------------------------------------------------------------------------

void ComboBoxPopup::chooseAt(const Point& point) {
  const WindowGuard self(this);
  if (const checked_value<unsigned> row = getRowAt(point)) itemChosen(*row);
  if (self.isAlive() && m_open) close(true);
}

void ComboBoxPopup::dismiss() {
  if (m_open) close(!m_comboBox->isChoosing());
}

/// The native window goes at the next turn of the run loop, as an event of its own may be on the way.
void ComboBoxPopup::close(bool returnsFocus) {
  const WindowGuard self(this);
  m_open = false;
  // The list may close under a held scroll bar, whose release then comes nowhere.
  getFrame()->setCapture(nullptr);
  if (self.isAlive()) m_comboBox->onPopupClosed();
  if (self.isAlive()) onDismiss();
  if (!self.isAlive()) return;
  m_hostWindow->closeLater();
  if (!returnsFocus || !m_comboBox->takesFocusOnClick()) return;
  Frame* const frame = m_comboBox->getFrame();
  frame->setFocus(m_comboBox);
  if (self.isAlive()) frame->activateHostWindow();
}

// Input ---------------------------------------------------------------------------------------------------

bool ComboBoxPopup::leftMouseDown(const Point& point, unsigned) {
  chooseAt(point);
  return true;
}

/// The selected row stays highlighted until the mouse has really moved.
bool ComboBoxPopup::mouseMove(const Point& point, unsigned) {
  if (!m_comboBox->hasDraggedSincePress()) return true;
  const checked_value<unsigned> row = getRowAt(point);
  if (row && row != getHighlightedIndex()) setHighlightedIndex(row);
  return true;
}

bool ComboBoxPopup::keyDown(unsigned key, unsigned, bool) {
  switch (key) {
    case kKeyLeft:
    case kKeyUp:
      moveHighlight(-1);
      return true;
    case kKeyRight:
    case kKeyDown:
      moveHighlight(1);
      return true;
    case kKeyReturn:
    case kKeyEnter: {
      const WindowGuard self(this);
      if (const checked_value<unsigned> row = getHighlightedIndex()) itemChosen(*row);
      if (self.isAlive()) close(true);
      return true;
    }
    case kKeyEscape:
      close(true);
      return true;
    default:
      return false;
  }
}

}  // namespace UI
