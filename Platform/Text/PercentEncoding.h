#pragma once

#include <cstdint>
#include <string>
#include <string_view>

/// Bytes as text that gets through everywhere. May be used on any thread.
namespace Platform {

/// Two hexadecimal digits.
void appendHex(std::string& out, uint8_t byte);

/// Every byte that isn't plain becomes '%' and two hexadecimal digits, such as "%20" for a blank.
std::string percentEncode(std::string_view text, bool (*isPlain)(char));

/// Letters, digits and "/-_.~": in an address all else may mean something.
bool isPlainInPath(char c);

}  // namespace Platform
