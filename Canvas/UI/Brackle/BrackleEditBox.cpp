#include "Canvas/UI/Brackle/BrackleEditBox.h"

#include <algorithm>

#include "Canvas/UI/Brackle/BrackleControlBackground.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/Core/WindowGuard.h"
#include "Canvas/UI/Widgets/Lists/Menu.h"
#include "Canvas/UI/Widgets/Text/Text.h"
#include "Canvas/UI/Widgets/Values/FloatClipboard.h"

namespace UI::Brackle {

EditBox::EditBox(Frame* frame, Window* parent, const String& name, const String& text, bool multiLine,
                 Style style, bool secondaryColor)
    : Edit(frame, parent, name, text, multiLine),
      m_secondaryColor(secondaryColor),
      m_background(new ControlBackground(frame, this, name + " Background",
                                         style == Style::kIndented ? ControlBackground::Look::kIndented
                                                                   : ControlBackground::Look::kHighlight,
                                         style == Style::kHoverOnly ? ControlBackground::DrawMode::kHoverOnly
                                                                    : ControlBackground::DrawMode::kDefault)),
      m_clipboardFormat(registerFloatFormat("Quibron_Audio_SliderValue", "qBAS")) {
  setBorderMargin(4);
  m_background->placeBelow(nullptr);
  setHeight(style == Style::kIndented ? 22 : 17);
  setRect(getRect().left, getRect().top, 150, getHeight());
  setJustification(Justification::kCenter);
  invalidate();
  EditBox::paletteChanged();
}

void EditBox::layout() {
  Edit::layout();
  if (Text* const text = getInnerText()) {
    const int top = getRect().height() / 2 - (text->getRect().height() - 1) / 2;
    text->setRect(text->getRect().left, top, text->getWidth(), text->getHeight());
  }
  m_background->setRect(0, 0, getWidth(), getHeight());
}

void EditBox::paletteChanged() {
  const char* const key = m_secondaryColor ? "SecondaryTextColor" : "EditBoxTextColor";
  getInnerWindow()->SetPropertyValue<uint32_t>("Color", getPaletteColor(key).value_or(0));
}

checked_value<unsigned> EditBox::getCharIndexAt(const Point& point) {
  const Text* const text = getInnerText();
  if (!text) return {};
  const Point own = getFramePosition(), inner = text->getFramePosition();
  return text->getCharIndexAt({point.x + own.x - inner.x, point.y + own.y - inner.y});
}

bool EditBox::leftMouseDown(const Point& point, unsigned flags) {
  const WindowGuard self(this);
  mouseDownSignal();
  return !self.isAlive() || Edit::leftMouseDown(point, flags);
}

// Copy and paste ------------------------------------------------------------------------------------------

bool EditBox::rightMouseDown(const Point& point, unsigned) {
  if (getFrame()->getCapture()) return true;
  auto* const menu = dynamic_cast<Menu*>(getFrame()->getContextMenu());
  if (!menu) return false;
  menu->clear();
  const auto add = [&](const char* text, ClipboardAction action) {
    menu->addTextItem(text).connect([this, action] { onContextMenuItem(action); }, this);
  };
  add("Copy", ClipboardAction::kCopy);
  if (pasteFloat(m_clipboardFormat)) add("Paste", ClipboardAction::kPaste);
  menu->popupAt(this, point);
  return true;
}

void EditBox::onContextMenuItem(ClipboardAction action) {
  if (action == ClipboardAction::kCopy) {
    copyFloat(m_clipboardFormat, getValue().value_or(0.0f));
    return;
  }
  if (action != ClipboardAction::kPaste) return;
  const checked_value<float> pasted = pasteFloat(m_clipboardFormat);
  if (!pasted) return;
  const value_range<float>& range = getNumericRange();
  setValue(isNumeric() ? std::clamp(*pasted, range.min, range.max) : *pasted);
  edited();
}

}  // namespace UI::Brackle
