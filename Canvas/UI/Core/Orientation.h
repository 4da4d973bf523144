#pragma once

namespace UI {

enum Orientation : unsigned { kHorizontal = 0, kVertical = 1 };

}  // namespace UI
