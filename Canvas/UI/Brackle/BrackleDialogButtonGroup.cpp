#include "Canvas/UI/Brackle/BrackleDialogButtonGroup.h"

namespace UI::Brackle {

DialogButtonGroup::DialogButtonGroup(Frame* frame, Window* parent, const String& name, Window* firstButton,
                                     Window* secondButton)
    : Window(frame, parent, name), m_firstButton(firstButton), m_secondButton(secondButton) {
  adopt(firstButton);
  adopt(secondButton);
  setLayoutSaveMode(kSaveChildrenSeparately);
  setRect(0, 0, 100, 100);
}

void DialogButtonGroup::setFirstButton(Window* button) {
  adopt(button);
  m_firstButton = button;
  layout();
}

void DialogButtonGroup::setSecondButton(Window* button) {
  adopt(button);
  m_secondButton = button;
  layout();
}

void DialogButtonGroup::adopt(Window* button) {
  if (button) button->setParent(this, getFrame());
}

void DialogButtonGroup::childRemoved(Window* child) {
  if (child == m_firstButton) m_firstButton = nullptr;
  if (child == m_secondButton) m_secondButton = nullptr;
}

void DialogButtonGroup::layout() {
  if (!m_firstButton || !m_secondButton) return;
  m_secondButton->setRect(0, 0, m_secondButton->getWidth(), m_secondButton->getHeight());
  m_firstButton->setRect(getRect().width() - m_firstButton->getRect().width(), 0, m_firstButton->getWidth(),
                         m_firstButton->getHeight());
}

}  // namespace UI::Brackle
