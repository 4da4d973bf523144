#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "Platform/Desktop/DesktopGeometry.h"

namespace Platform {

class DesktopView;

/// A menu that pops up at a point. The user moves through it with the mouse or the arrow keys, chooses with
/// Return, and leaves it with Escape or a press elsewhere. Main thread only.
class DesktopMenu {
 public:
  struct Item {
    std::string title = {};
    /// Whatever its owner wants to find again.
    uint32_t tag = 0;
    bool isSeparator = false;
    bool isEnabled = true;
    bool isChecked = false;
    /// The shortcut shown beside the title; pressed while the menu is open it chooses the item. A character
    /// or a KeyCharacter, 0 for none, and Modifier bits.
    char32_t key = 0;
    unsigned keyModifiers = 0;
    std::shared_ptr<DesktopMenu> submenu = nullptr;
  };

  std::vector<Item> items;

  /// Shows the menu with its upper left corner at a point of the screen, or where there is room, and pumps
  /// the main run loop until it is gone. Answers the chosen item, which may lie in a submenu; null when
  /// nothing was chosen, when the view was destroyed meanwhile and when there is nobody to choose. Don't
  /// change the items meanwhile.
  const Item* popUp(DesktopView& owner, Point screenPoint);
};

}  // namespace Platform
