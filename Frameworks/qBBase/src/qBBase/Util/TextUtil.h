#pragma once

#include <string_view>
#include <vector>

#include "qBBase/Util/String.h"

namespace Util {

/// The pieces between the separators as `String::Split` cuts them, but none for an empty text.
std::vector<String> SplitString(char separator, const String& text);

/// Takes over a text of the operating system. A text that is empty, longer than 1,000,000 UTF-16 units or no
/// valid UTF-8 gives the null handle.
String CFStringToString(std::string_view text);

}  // namespace Util
