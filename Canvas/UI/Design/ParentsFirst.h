#pragma once

#include <algorithm>
#include <vector>

#include "Canvas/UI/Core/Window.h"

namespace UI {

/// The order in which to place several windows: a child's place depends on that of its parent, which may lay
/// its children out anew when it moves. Windows of the same depth stay in order.
inline std::vector<Window*> parentsFirst(std::vector<Window*> windows) {
  const auto depthOf = [](const Window* window) {
    unsigned depth = 0;
    while ((window = window->getParent())) ++depth;
    return depth;
  };
  std::stable_sort(windows.begin(), windows.end(),
                   [&](const Window* a, const Window* b) { return depthOf(a) < depthOf(b); });
  return windows;
}

}  // namespace UI
