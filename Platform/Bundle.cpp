#include "Platform/Bundle.h"

#include <dlfcn.h>
#include <link.h>

#include <filesystem>
#include <system_error>

namespace Platform {
namespace {

namespace fs = std::filesystem;

/// The only library in a folder; empty when there is none or more than one.
std::string onlyLibrary(const fs::path& folder) {
  std::string found;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    std::error_code ignored;
    if (entry->path().extension() != ".so" || !entry->is_regular_file(ignored)) continue;
    if (!found.empty()) return {};
    found = entry->path();
  }
  return found;
}

}  // namespace

std::string executablePath() {
  std::error_code error;
  return fs::read_symlink("/proc/self/exe", error);
}

std::string imagePath(const void* address) {
  Dl_info info;
  link_map* image = nullptr;
  if (!dladdr1(address, &info, reinterpret_cast<void**>(&image), RTLD_DL_LINKMAP) || !image) return {};
  if (!*image->l_name) return executablePath();  // the loader doesn't know the program's own name
  std::error_code error;
  return fs::canonical(image->l_name, error);
}

std::string enclosingPackage(const std::string& path) {
  std::error_code error;
  for (fs::path folder = fs::path(path).parent_path(); folder.has_relative_path();
       folder = folder.parent_path()) {
    if (fs::is_directory(folder / "Contents" / "Resources", error)) return folder;
  }
  return {};
}

std::string packageLibrary(const std::string& package) {
  std::string library = onlyLibrary(fs::path(package) / "Contents" / "Linux");
  return library.empty() ? onlyLibrary(package) : library;
}

}  // namespace Platform
