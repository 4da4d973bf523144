#include "Canvas/UI/Widgets/Buttons/ButtonGroup.h"

#include <algorithm>

#include "Canvas/UI/Basics/DiagnosticHooks.h"
#include "Canvas/UI/Widgets/Buttons/MouseOverPixmapButton.h"
#include "Canvas/UI/Widgets/Buttons/OnOffButton.h"
#include "Canvas/UI/Widgets/Buttons/PushButton.h"
#include "Canvas/UI/Widgets/Buttons/RadioButton.h"

namespace UI {

namespace {

bool isSelected(Button* button) {
  if (const auto* const radio = dynamic_cast<RadioButton*>(button)) return radio->isSelected();
  if (const auto* const onOff = dynamic_cast<OnOffButton*>(button)) return onOff->isOn();
  if (const auto* const mouseOver = dynamic_cast<MouseOverPixmapButton*>(button)) return mouseOver->isOn();
  return button->isPressed();
}

/// A radio button with an outside parameter is deselected by that alone.
void setSelected(Button* button, bool selected) {
  if (auto* const radio = dynamic_cast<RadioButton*>(button))
    radio->setSelected(selected);
  else if (auto* const onOff = dynamic_cast<OnOffButton*>(button))
    onOff->setOn(selected);
  else if (auto* const mouseOver = dynamic_cast<MouseOverPixmapButton*>(button))
    mouseOver->setOn(selected);
  else
    button->setPressed(selected);
}

/// Radio buttons and plain ones select themselves when they are clicked.
bool isSelectedByGroup(Button* button) {
  return dynamic_cast<OnOffButton*>(button) || dynamic_cast<MouseOverPixmapButton*>(button) ||
         dynamic_cast<PushButton*>(button);
}

}  // namespace

ButtonGroup::ButtonGroup(Frame* /*frame*/, Object* parent, const String& name, bool exclusive)
    : ButtonGroup(parent, name, exclusive) {}

ButtonGroup::ButtonGroup(Object* parent, const String& name, bool exclusive)
    : Object(name), m_exclusive(exclusive) {
  if (parent) parent->AddChild(this);
}

/// Listeners may take buttons out of the group, or destroy it: the answer is then false.
template <typename Function>
bool ButtonGroup::forEach(const Function& function) const {
  const std::weak_ptr<const bool> lifetime = m_lifetime;
  std::vector<std::pair<unsigned, Button*>> members;
  for (const auto& [id, entry] : m_entries) members.emplace_back(id, entry.button);
  for (const auto& [id, button] : members) {
    if (getButton(id) == button) function(id, button);
    if (lifetime.expired()) return false;
  }
  return true;
}

// Members -------------------------------------------------------------------------------------------------

void ButtonGroup::addButton(Button* button, const checked_value<unsigned>& wantedId) {
  const unsigned id = wantedId ? *wantedId : m_entries.empty() ? 0 : m_entries.rbegin()->first + 1;
  if (m_entries.count(id)) {
    ReportDiagnostic(String("ID %1 is not unique").Arg(id));
    return;
  }
  connectTo(m_entries.emplace(id, Entry{button, {}}).first->second, id);
  buttonAdded(button, id);
}

void ButtonGroup::connectTo(Entry& entry, unsigned id) {
  const auto add = [&entry](const Connection& connection) {
    entry.connections.push_back(std::make_unique<ScopedConnection>(connection));
  };
  Button* const button = entry.button;
  add(button->DestroyedSignal.connect([this, id] { m_entries.erase(id); }));
  if (auto* const radio = dynamic_cast<RadioButton*>(button)) {
    add(radio->selectionRefreshed.connect([this, id] { selectIfRadioSelected(id, false); }));
    add(radio->selectedByClick.connect([this, id] { selectIfRadioSelected(id, true); }));
    return;
  }
  add(button->clickedSignal.connect([this, id] { select(id, true); }));
  if (dynamic_cast<MouseOverPixmapButton*>(button)) {
    button->setMode(Button::Mode::MODE_TOGGLEONMOUSEPRESS);
    return;
  }
  button->setMode(dynamic_cast<OnOffButton*>(button) ? Button::Mode::MODE_DEFAULT
                                                     : Button::Mode::MODE_STICKY);
  add(button->rightClickedSignal.connect([this, id] { rightClickSignal(id); }));
}

void ButtonGroup::removeButton(Button* button) {
  const checked_value<unsigned> id = getId(button);
  if (!id) return;
  buttonRemoved(button);
  m_entries.erase(*id);
}

void ButtonGroup::removeAll() {
  m_entries.clear();
}

// Selection -----------------------------------------------------------------------------------------------

void ButtonGroup::select(unsigned id, bool notify) {
  if (m_exclusive) {
    const bool alive = forEach([id](unsigned otherId, Button* button) {
      if (otherId != id) setSelected(button, false);
    });
    if (!alive) return;
    const std::weak_ptr<const bool> lifetime = m_lifetime;
    Button* const button = getButton(id);
    if (button && isSelectedByGroup(button)) setSelected(button, true);
    if (lifetime.expired()) return;
  }
  if (notify) selectionSignal(id);
}

void ButtonGroup::selectIfRadioSelected(unsigned id, bool notify) {
  const auto* const radio = dynamic_cast<RadioButton*>(getButton(id));
  if (radio && radio->isSelected()) select(id, notify);
}

void ButtonGroup::setSelectedId(unsigned id) {
  setSelectedButton(getButton(id));
}

void ButtonGroup::setSelectedButton(Button* selected) {
  forEach([this, selected](unsigned, Button* button) {
    if (m_exclusive || button == selected) setSelected(button, button == selected);
  });
}

Button* ButtonGroup::getButton(unsigned id) const {
  const auto found = m_entries.find(id);
  return found == m_entries.end() ? nullptr : found->second.button;
}

checked_value<unsigned> ButtonGroup::getId(const Button* button) const {
  for (const auto& [id, entry] : m_entries)
    if (entry.button == button) return id;
  return {};
}

bool ButtonGroup::isButtonSelected(Button* button) const {
  return isSelected(button);
}

checked_value<unsigned> ButtonGroup::getSelectedId() const {
  for (const auto& [id, entry] : m_entries)
    if (isSelected(entry.button)) return id;
  return {};
}

Button* ButtonGroup::getSelectedButton() const {
  const checked_value<unsigned> id = getSelectedId();
  return id ? getButton(*id) : nullptr;
}

void ButtonGroup::getButtons(std::vector<Button*>& buttons) const {
  for (const auto& [id, entry] : m_entries) buttons.push_back(entry.button);
}

// All together --------------------------------------------------------------------------------------------

void ButtonGroup::setVisible(bool visible) {
  forEach([visible](unsigned, Button* button) { visible ? button->show() : button->hide(); });
}

void ButtonGroup::setEnabled(bool enabled) {
  forEach([enabled](unsigned, Button* button) { button->setEnabled(enabled); });
}

void ButtonGroup::setAlpha(uint8_t alpha) {
  forEach([alpha](unsigned, Button* button) { button->setAlpha(alpha); });
}

bool ButtonGroup::isAnyEnabled() const {
  return std::any_of(m_entries.begin(), m_entries.end(),
                     [](const auto& member) { return member.second.button->isEnabled(); });
}

void ButtonGroup::setToolTips(const std::vector<String>& texts) {
  if (texts.size() != m_entries.size()) return;
  forEach([&texts](unsigned id, Button* button) {
    if (id < texts.size()) button->setToolTip(texts[id]);
  });
}

}  // namespace UI
