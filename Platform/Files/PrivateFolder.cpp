#include "Platform/Files/PrivateFolder.h"

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <system_error>

namespace Platform {

bool makePrivateFolder(const std::string& path) {
  // With a '/' at its end the name would stand for what a link leads to.
  const std::string folder = path.substr(0, path.find_last_not_of('/') + 1);
  std::error_code ignored;
  std::filesystem::create_directories(std::filesystem::path(folder).parent_path(), ignored);
  mkdir(folder.c_str(), 0700);
  struct stat status;
  return lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
         (status.st_mode & 077) == 0;
}

}  // namespace Platform
