#include "Canvas/UI/Native/PopupMenu.h"

#include <cctype>
#include <utility>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/InputEvents.h"
#include "Canvas/UI/Core/Menu.h"
#include "Canvas/UI/Native/DesktopCoordinates.h"
#include "Platform/Desktop/DesktopEvent.h"
#include "Platform/Desktop/DesktopView.h"
#include "Platform/Desktop/DesktopWindow.h"

namespace UI::Native {

namespace {

constexpr unsigned kOptionFlag = 0x40;

/// What a menu shows and listens to for a key; 0 for keys that menus don't know.
char32_t keyEquivalent(unsigned keyCode) {
  if (keyCode == kKeyDelete) return Platform::kKeyDelete;
  if (keyCode == kKeyBackspace) return Platform::kKeyBackspace;
  const uint16_t character = MacKeyEquivalentForKeyCode(keyCode);
  return character < 0x80 ? static_cast<char32_t>(std::tolower(character)) : character;
}

unsigned modifierMask(bool control, bool shift, bool option, bool command) {
  return (control ? Platform::kControl : 0u) | (shift ? Platform::kShift : 0u) |
         (option ? Platform::kOption : 0u) | (command ? Platform::kCommand : 0u);
}

/// A doubled '&' stands for itself; a text with one has no marks.
String withoutMarks(const String& text) {
  return text.Find("&&") ? text.Replace("&&", "&") : text.Replace("&", "");
}

}  // namespace

// What all have in common -----------------------------------------------------------------------------------

std::shared_ptr<PopupMenu> PopupMenu::getSubmenu(unsigned index) const {
  return index < m_items.size() ? m_items[index].submenu : nullptr;
}

unsigned PopupMenu::getItemId(unsigned index) const {
  return index < m_items.size() ? m_items[index].id : 0;
}

checked_value<unsigned> PopupMenu::getItemValue(unsigned index) const {
  return index < m_items.size() ? m_items[index].value : checked_value<unsigned>();
}

void PopupMenu::setItemValue(unsigned index, const checked_value<unsigned>& value) {
  if (index < m_items.size()) m_items[index].value = value;
}

void PopupMenu::setChosenItem(unsigned id) {
  for (PopupMenu* menu = this; menu; menu = menu->m_parent) menu->m_chosen = id - 1;
}

bool PopupMenu::invokeInMenu(unsigned id) {
  return m_menu && m_menu->invokeItem(id);
}

// Items -----------------------------------------------------------------------------------------------------

PopupMenuCocoa::~PopupMenuCocoa() {
  clear();
}

Signal<>* PopupMenuCocoa::addItem(bool separator, const String& text, bool checked, unsigned modifiers,
                                  unsigned key, const std::shared_ptr<PopupMenu>& submenu,
                                  const checked_value<unsigned>& value, const checked_value<unsigned>& id) {
  ItemInfo item;
  item.separator = separator;
  if (!separator) {
    item.id = id.value_or(getItemCount()) + 1;
    item.text = withoutMarks(text);
    item.signal = std::make_shared<Signal<>>();
    item.modifiers = modifiers;
    item.key = key;
    item.submenu = submenu;
    item.checked = checked;
    item.value = value;
  }
  if (auto* const inner = static_cast<PopupMenuCocoa*>(item.submenu.get())) {
    inner->m_parent = this;
    inner->m_menu = m_menu;
  }
  Signal<>* const signal = item.signal.get();
  m_items.push_back(std::move(item));
  if (m_menu) m_menu->renumberItems();
  return signal;
}

void PopupMenuCocoa::setItemText(unsigned index, const String& text) {
  if (index < m_items.size()) m_items[index].text = text.Replace("&", "");
}

void PopupMenuCocoa::setItemEnabled(unsigned index, bool enabled) {
  if (index < m_items.size()) m_items[index].enabled = enabled;
}

void PopupMenuCocoa::setItemChecked(unsigned index, bool checked) {
  if (index < m_items.size()) m_items[index].checked = checked;
}

void PopupMenuCocoa::setItemShortcut(unsigned index, bool control, bool shift, bool option, bool command,
                                     uint16_t key, std::shared_ptr<void> object) {
  if (index < m_items.size())
    m_items[index].shortcut = Shortcut{control, shift, option, command, key, std::move(object)};
}

/// The one that the item was made with is gone as well.
void PopupMenuCocoa::clearItemShortcut(unsigned index) {
  if (index >= m_items.size()) return;
  m_items[index].shortcut.reset();
  m_items[index].key = 0;
}

/// Submenus may live on with others.
void PopupMenuCocoa::clear() {
  for (const ItemInfo& item : m_items) {
    auto* const inner = static_cast<PopupMenuCocoa*>(item.submenu.get());
    if (inner && inner->m_parent == this) inner->m_parent = nullptr;
  }
  m_items.clear();
  if (m_menu) m_menu->renumberItems();
}

// The open menu ---------------------------------------------------------------------------------------------

/// The menu bar waits while a panel has the user's attention.
bool PopupMenuCocoa::canChoose(const ItemInfo& item) const {
  const Platform::DesktopWindow* const main =
      isContextMenu() ? nullptr : Platform::DesktopWindow::mainWindow();
  return item.enabled && !(main && main->isModalPanel());
}

std::shared_ptr<Platform::DesktopMenu> PopupMenuCocoa::makeDesktopMenu(std::vector<Choice>& choices) {
  const auto menu = std::make_shared<Platform::DesktopMenu>();
  for (const ItemInfo& item : m_items) {
    Platform::DesktopMenu::Item entry;
    entry.title = item.text.CStr();
    entry.tag = static_cast<uint32_t>(choices.size());
    entry.isSeparator = item.separator;
    entry.isEnabled = canChoose(item);
    entry.isChecked = item.checked;
    if (item.shortcut) {
      const Shortcut& shortcut = *item.shortcut;
      entry.key = keyEquivalent(shortcut.key);
      entry.keyModifiers = modifierMask(shortcut.control, shortcut.shift, shortcut.option, shortcut.command);
    } else {
      entry.key = keyEquivalent(item.key);
      entry.keyModifiers = modifierMask(item.modifiers & kControlFlag, item.modifiers & kShiftFlag,
                                        item.modifiers & kOptionFlag, item.modifiers & kCommandFlag);
    }
    choices.push_back({m_lifetime, this, item.id, item.signal});
    if (item.submenu) entry.submenu = static_cast<PopupMenuCocoa&>(*item.submenu).makeDesktopMenu(choices);
    menu->items.push_back(std::move(entry));
  }
  return menu;
}

checked_value<unsigned> PopupMenuCocoa::popUp(void* nativeView, const Point& screenPoint) {
  m_chosen.reset();
  Platform::DesktopView* const view = Platform::DesktopView::find(nativeView);
  if (!view) return {};
  std::vector<Choice> choices;
  const auto menu = makeDesktopMenu(choices);
  const std::weak_ptr<const void> alive = m_lifetime;
  const Platform::DesktopMenu::Item* const item = menu->popUp(*view, toScreen(screenPoint));
  if (!item || alive.expired()) return {};
  const Choice& choice = choices[item->tag];
  if (choice.menuLifetime.expired()) return {};
  if (!choice.menu->isContextMenu()) {
    choice.menu->invokeInMenu(choice.id);
    return {};
  }
  choice.menu->setChosenItem(choice.id);
  const checked_value<unsigned> chosen = m_chosen;
  (*choice.signal)();
  return chosen;
}

}  // namespace UI::Native
