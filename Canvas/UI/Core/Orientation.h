#pragma once

#include "qBBase/Util/array_ref.h"

namespace UI {

enum Orientation : unsigned { kHorizontal = 0, kVertical = 1 };

inline array_ref<const char* const> ValueNames(Orientation) {
  static constexpr const char* kNames[] = {"Horizontal", "Vertical"};
  return kNames;
}

}  // namespace UI
