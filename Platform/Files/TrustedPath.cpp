#include "Platform/Files/TrustedPath.h"

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <system_error>

namespace Platform {
namespace {

namespace fs = std::filesystem;

bool othersCanChange(const fs::path& path) {
  struct stat status;
  if (stat(path.c_str(), &status) != 0) return true;
  if (status.st_uid != 0 && status.st_uid != geteuid()) return true;
  // In a sticky folder others can add files, but not replace this user's.
  if (S_ISDIR(status.st_mode) && (status.st_mode & S_ISVTX) != 0) return false;
  return (status.st_mode & (S_IWGRP | S_IWOTH)) != 0;
}

}  // namespace

std::string trustedPath(const std::string& path) {
  std::error_code error;
  const fs::path resolved = fs::canonical(path, error);
  if (error) return {};
  for (fs::path part = resolved;; part = part.parent_path()) {
    if (othersCanChange(part)) return {};
    if (!part.has_relative_path()) return resolved;
  }
}

}  // namespace Platform
