#pragma once

#include <string>
#include <system_error>

namespace Platform {

/// Moves a file or a folder to the user's trash, from where the desktop can restore it. What lies on another
/// volume goes to the trash of that volume. On failure everything stays where it is. May be used on any
/// thread.
std::error_code moveToTrash(const std::string& path);

}  // namespace Platform
