#pragma once

#include <memory>

#include "qBBase/Util/Signal.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

namespace UI::Native {

class HostWindow;
class PopupMenu;

/// The menu bar of a host window: popup menus whose items are numbered through the whole bar, from 1.
/// `UI::Native::PlatformSupport::createMenu` makes one.
class Menu : public noncopyable {
 public:
  virtual ~Menu() = default;

  /// A popup that isn't part of the main menu gets no numbers.
  virtual void addPopup(const String& title, const std::shared_ptr<PopupMenu>& popup, bool addToMainMenu) = 0;
  /// Does what the item stands for; false when nobody has this number.
  virtual bool invokeItem(unsigned id) = 0;
  /// Empty when out of range.
  virtual std::shared_ptr<PopupMenu> getItem(unsigned index) = 0;
  virtual void numberItems(PopupMenu& popup, unsigned& counter) = 0;
  virtual void renumberItems() = 0;
  /// A new signal for an item that is in no popup; it replaces an earlier one.
  virtual Signal<>& addItemSignal(unsigned id) = 0;

  HostWindow* getHostWindow() const { return m_hostWindow; }
  void setHostWindow(HostWindow* hostWindow) { m_hostWindow = hostWindow; }

 private:
  HostWindow* m_hostWindow = nullptr;
};

}  // namespace UI::Native
