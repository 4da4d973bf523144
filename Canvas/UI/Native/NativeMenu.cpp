#include "Canvas/UI/Native/NativeMenu.h"

#include "Canvas/UI/Native/PopupMenu.h"
#include "Canvas/UI/Native/ScopedReports.h"

namespace UI::Native {

MenuCocoa::~MenuCocoa() {
  for (const Popup& popup : m_popups) setMenuOf(*popup.menu, nullptr);
}

void MenuCocoa::setMenuOf(PopupMenu& popup, Menu* menu) {
  popup.m_menu = menu;
  for (const PopupMenu::ItemInfo& item : popup.m_items)
    if (item.submenu) setMenuOf(*item.submenu, menu);
}

void MenuCocoa::addPopup(const String& title, const std::shared_ptr<PopupMenu>& popup, bool addToMainMenu) {
  popup->m_included = addToMainMenu;
  setMenuOf(*popup, this);
  m_popups.push_back({title.Replace("&", ""), popup});
  renumberItems();
}

std::shared_ptr<PopupMenu> MenuCocoa::getItem(unsigned index) {
  return index < m_popups.size() ? m_popups[index].menu : nullptr;
}

void MenuCocoa::renumberItems() {
  unsigned counter = 1;
  for (const Popup& popup : m_popups)
    if (popup.menu->m_included) numberItems(*popup.menu, counter);
}

/// Each item comes before those of its submenu.
void MenuCocoa::numberItems(PopupMenu& popup, unsigned& counter) {
  for (PopupMenu::ItemInfo& item : popup.m_items) {
    if (item.separator) continue;
    item.id = counter++;
    if (!item.submenu) continue;
    item.submenu->m_menu = popup.m_menu;
    numberItems(*item.submenu, counter);
  }
}

Signal<>& MenuCocoa::addItemSignal(unsigned id) {
  return *(m_itemSignals[id] = std::make_shared<Signal<>>());
}

std::shared_ptr<Signal<>> MenuCocoa::findSignal(const PopupMenu& popup, unsigned id) const {
  for (const PopupMenu::ItemInfo& item : popup.m_items) {
    if (!item.separator && item.id == id) return item.signal;
    if (!item.submenu) continue;
    if (auto found = findSignal(*item.submenu, id)) return found;
  }
  return nullptr;
}

/// The item may end the window with its menu.
bool MenuCocoa::invokeItem(unsigned id) {
  TestAutomation::ScopedMenuReport report("MenuInvoke", "Invoking", "Handled", id);
  const auto known = m_itemSignals.find(id);
  std::shared_ptr<Signal<>> signal = known == m_itemSignals.end() ? nullptr : known->second;
  for (size_t index = 0; !signal && index < m_popups.size(); ++index)
    signal = findSignal(*m_popups[index].menu, id);
  if (!signal) {
    report.setClosingText("Not Handled");
    return false;
  }
  (*signal)();
  return true;
}

}  // namespace UI::Native
