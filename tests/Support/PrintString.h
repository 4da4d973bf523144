#pragma once

#include <ostream>

#include "qBBase/Util/String.h"

/// Lets failed expectations show the text.
inline void PrintTo(const String& text, std::ostream* out) {
  *out << '"' << text.CStr() << '"';
}
