#pragma once

#include <string>

namespace Platform {

/// Gives a file or a folder a new path unless something is there already. False on failure, with the reason
/// in `errno`. May be used on any thread.
bool renameWithoutReplacing(const std::string& from, const std::string& to);

}  // namespace Platform
