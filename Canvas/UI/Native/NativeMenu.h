#pragma once

#include <map>
#include <memory>
#include <vector>

#include "Canvas/UI/Core/Menu.h"

namespace UI::Native {

/// A menu bar. This desktop shows none above the windows, so its items are found by their numbers, as the
/// application's own menu and test drivers do.
class MenuCocoa : public Menu {
 public:
  ~MenuCocoa() override;

  void addPopup(const String& title, const std::shared_ptr<PopupMenu>& popup, bool addToMainMenu) override;
  bool invokeItem(unsigned id) override;
  std::shared_ptr<PopupMenu> getItem(unsigned index) override;
  void numberItems(PopupMenu& popup, unsigned& counter) override;
  void renumberItems() override;
  Signal<>& addItemSignal(unsigned id) override;

 private:
  std::shared_ptr<Signal<>> findSignal(const PopupMenu& popup, unsigned id) const;
  void setMenuOf(PopupMenu& popup, Menu* menu);

  struct Popup {
    String title;
    std::shared_ptr<PopupMenu> menu;
  };
  std::vector<Popup> m_popups;
  std::map<unsigned, std::shared_ptr<Signal<>>> m_itemSignals;
};

}  // namespace UI::Native
