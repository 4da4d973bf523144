#pragma once

#include <algorithm>

#include "Canvas/UI/Basics/KeyCodes.h"
#include "Canvas/UI/Core/InputEvents.h"
#include "qBBase/Util/checked_value.h"

namespace UI {

/// By how many steps a key turns a stepped control; none for keys that don't.
inline checked_value<int> stepsOfKey(unsigned key, bool shift, bool command) {
  const int factor = shift && !command ? 3 : 1;
  switch (key) {
    case kKeyPageUp:
      return 3 * factor;
    case kKeyPageDown:
      return -3 * factor;
    case kKeyUp:
    case kKeyRight:
      return factor;
    case kKeyDown:
    case kKeyLeft:
      return -factor;
    default:
      return {};
  }
}

/// The step that is `steps` away, cut to 0 and the last one.
inline unsigned stepFrom(unsigned current, int steps, unsigned last) {
  return static_cast<unsigned>(std::clamp(static_cast<int>(current) + steps, 0, static_cast<int>(last)));
}

}  // namespace UI
