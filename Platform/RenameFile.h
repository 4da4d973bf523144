#pragma once

#include <string>

namespace Platform {

/// Gives a file or a folder a new path unless something is there already. False on failure, with the reason
/// in `errno`. May be used on any thread.
bool renameWithoutReplacing(std::string const& from, std::string const& to);

}  // namespace Platform
