#pragma once

#include <map>
#include <set>

#include "qBBase/Util/String.h"

namespace UI {

class Window;

/// Which types of data the windows of a Frame accept from a drag.
class DragTypeRegistry {
 public:
  /// Replaces the window's types. False when neither the old nor the new set holds any: nothing has changed.
  bool set(Window* window, const std::set<String>& types);
  /// False when the window had none.
  bool remove(Window* window) { return set(window, {}); }
  /// The types of all windows.
  std::set<String> all() const;

 private:
  std::map<Window*, std::set<String>> m_types;
};

}  // namespace UI
