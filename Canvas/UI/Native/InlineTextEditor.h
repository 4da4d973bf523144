#pragma once

#include <cstdint>
#include <vector>

#include "Canvas/UI/Basics/Geometry.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/checked_value.h"

namespace UI {
class Frame;
}

namespace UI::Native {

/// See `UI::Native::PlatformSupport::runInlineTextEditor`. The flag serves other platforms.
bool RunInlineTextEditor(Frame* frame, const Point& center, String& text, const checked_value<int>& width,
                         const std::vector<char>& refused, bool flag, uint32_t alignment);

}  // namespace UI::Native
