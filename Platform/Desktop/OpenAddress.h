#pragma once

#include <string>

namespace Platform {

/// Opens a web address or an absolute path with the program that the user has chosen for it. False when the
/// desktop has nothing that opens things. May be used on any thread.
bool openAddress(const std::string& address);

}  // namespace Platform
