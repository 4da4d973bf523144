#include "Platform/Files/ResolveLinks.h"

#include <cstdlib>
#include <memory>

namespace Platform {

std::string resolveLinks(const std::string& path) {
  const std::unique_ptr<char, decltype(&std::free)> resolved(realpath(path.c_str(), nullptr), &std::free);
  return resolved ? resolved.get() : path;
}

}  // namespace Platform
