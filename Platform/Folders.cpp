#include "Platform/Folders.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <map>
#include <mutex>

namespace Platform {
namespace {

struct Replacements {
  std::mutex lock;
  std::map<Folder, std::string> paths;
};

Replacements& replacements() {
  static auto* const instance = new Replacements;
  return *instance;
}

std::string withSeparator(std::string path) {
  if (!path.ends_with('/')) path += '/';
  return path;
}

std::string homeFolder() {
  const char* home = std::getenv("HOME");
  if (home && *home == '/') return withSeparator(home);
  passwd entry;
  passwd* found = nullptr;
  char buffer[4096];
  getpwuid_r(getuid(), &entry, buffer, sizeof(buffer), &found);
  return found && found->pw_dir ? withSeparator(found->pw_dir) : "/";
}

/// A folder that the environment may name; a relative path there is an error and is ignored.
std::string fromEnvironment(const char* name, const char* belowHome) {
  const char* value = std::getenv(name);
  return value && *value == '/' ? withSeparator(value) : homeFolder() + belowHome;
}

std::string standardPath(Folder folder) {
  switch (folder) {
    case Folder::kTemporary:
      return "/tmp/";
    case Folder::kConfiguration:
      return fromEnvironment("XDG_CONFIG_HOME", ".config/");
    case Folder::kUserData:
      return fromEnvironment("XDG_DATA_HOME", ".local/share/");
    case Folder::kSystemData:
      return "/usr/local/share/";
    case Folder::kLocalFonts:
      return "/usr/local/share/fonts/";
    case Folder::kSystemFonts:
      return "/usr/share/fonts/";
    case Folder::kUserFonts:
      return folderPath(Folder::kUserData) + "fonts/";
  }
  return "/";
}

}  // namespace

std::string folderPath(Folder folder) {
  {
    Replacements& replaced = replacements();
    std::lock_guard lock(replaced.lock);
    auto found = replaced.paths.find(folder);
    if (found != replaced.paths.end()) return found->second;
  }
  return standardPath(folder);
}

void replaceFolder(Folder folder, const std::string& path) {
  Replacements& replaced = replacements();
  std::lock_guard lock(replaced.lock);
  if (path.empty()) {
    replaced.paths.erase(folder);
  } else {
    replaced.paths[folder] = withSeparator(path);
  }
}

}  // namespace Platform
