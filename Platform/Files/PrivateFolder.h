#pragma once

#include <string>

namespace Platform {

/// Makes a folder, with those above it, that only this user can look into. False when it can't be made, or
/// when something else lies there: a link, another user's folder, or one that others may open. May be used on
/// any thread.
bool makePrivateFolder(const std::string& path);

}  // namespace Platform
