#pragma once

#include <string>

namespace Platform {

/// What a path leads to when all links are followed; the path itself when nothing is there. Whoever replaces
/// a file replaces what this returns, so that a link stays a link. May be used on any thread.
std::string resolveLinks(const std::string& path);

}  // namespace Platform
