#pragma once

#include <cstdint>
#include <vector>

#include "qBBase/Util/String.h"

namespace Util {

/// Base64 with the standard alphabet and padding, without line breaks.
String Base64Encode(uint32_t length, const uint8_t* bytes);
/// An empty vector gives the null handle.
String Base64Encode(const std::vector<uint8_t>& bytes);

/// Replaces the content of `bytes`. Characters outside the alphabet, such as line breaks, are skipped; a last
/// group that lacks characters or padding is dropped.
void Base64Decode(const String& text, std::vector<uint8_t>& bytes);

}  // namespace Util
