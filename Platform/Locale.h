#pragma once

#include <string>
#include <vector>

/// What the user's locale settings say. Read from the environment; the process's own locale is never touched,
/// since it belongs to the host. May be used on any thread.
namespace Platform {

/// The first character of the user's decimal separator; '.' when there is none or it isn't ASCII.
char decimalSeparator();

/// The codes of the user's preferred languages without country or encoding ("de"), the favourite first. Empty
/// when the user has chosen none.
std::vector<std::string> preferredLanguages();

}  // namespace Platform
