#pragma once

#include <cstddef>
#include <cstring>

#include "qBBase/Util/String.h"

/// Copies a text and its zero into a field of a host's record. A text that is too long is cut between two
/// characters; the bytes behind the zero stay as they are.
template <size_t size>
void setText(char (&field)[size], String text, unsigned limit = size) {
  text.Truncate(limit - 1);
  std::memcpy(field, text.CStr(), text.Length() + 1);
}
