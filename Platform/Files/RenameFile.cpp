#include "Platform/Files/RenameFile.h"

#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace Platform {

bool renameWithoutReplacing(const std::string& from, const std::string& to) {
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) return false;
  // Network file systems don't know that operation. They can link files, but not folders.
  if (link(from.c_str(), to.c_str()) == 0) return unlink(from.c_str()) == 0;
  if (errno == EEXIST) return false;
  struct stat status;
  if (lstat(to.c_str(), &status) == 0) errno = EEXIST;
  return errno == ENOENT && rename(from.c_str(), to.c_str()) == 0;
}

}  // namespace Platform
