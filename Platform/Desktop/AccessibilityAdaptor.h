#pragma once

#include <memory>

#include "Platform/Desktop/AccessibleElement.h"

namespace Platform {

/// Shows windows to the desktop's screen readers, over AT-SPI. Main thread only.
///
/// The first window makes it look for their bus, on a thread of its own, so nobody ever waits for that. Where
/// there is no such bus, or where the host shows a tree of its own, nothing happens: a process has only one.
class AccessibilityAdaptor {
 public:
  /// Of the role `Accessible::kWindowRole`, without a parent.
  static void addWindow(const std::shared_ptr<AccessibleElement>& window);
  static void removeWindow(const std::shared_ptr<AccessibleElement>& window);

  /// What all windows lie in.
  static std::shared_ptr<AccessibleElement> program();
};

}  // namespace Platform
