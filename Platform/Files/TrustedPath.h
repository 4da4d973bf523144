#pragma once

#include <string>

namespace Platform {

/// Where `path` leads when all links are followed, or empty when anybody but root and the user could change
/// what lies there: the file itself, or a folder above it. Code from elsewhere is loaded only from such
/// paths; load what this returns, not `path`. May be used on any thread.
std::string trustedPath(const std::string& path);

}  // namespace Platform
