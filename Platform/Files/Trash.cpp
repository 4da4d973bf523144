#include "Platform/Files/Trash.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <filesystem>
#include <string_view>

#include "Platform/Descriptor.h"
#include "Platform/Files/RenameFile.h"
#include "Platform/Files/ResolveLinks.h"
#include "Platform/Folders.h"
#include "Platform/Text/PercentEncoding.h"

// A trash is a folder with the items in "files/" and, for each of them, the old path and the date in
// "info/<name>.trashinfo". Every desktop of the system reads it.

namespace Platform {
namespace {

namespace fs = std::filesystem;

std::error_code lastError() {
  return {errno, std::generic_category()};
}

constexpr std::string_view kInfoExtension = ".trashinfo";

struct Trash {
  fs::path folder;
  /// Old paths are written relative to this; empty for absolute ones.
  fs::path base;
};

fs::path volumeTop(fs::path folder, dev_t device) {
  struct stat status;
  while (folder.has_relative_path() && stat(folder.parent_path().c_str(), &status) == 0 &&
         status.st_dev == device) {
    folder = folder.parent_path();
  }
  return folder;
}

/// Another user may have put something of that name at the top of a shared volume: it must be the user's own
/// folder.
std::error_code makeOwnFolder(const fs::path& folder) {
  struct stat status;
  if (mkdir(folder.c_str(), 0700) != 0 && errno != EEXIST) return lastError();
  if (lstat(folder.c_str(), &status) != 0) return lastError();
  if (!S_ISDIR(status.st_mode) || status.st_uid != getuid())
    return std::make_error_code(std::errc::permission_denied);
  return {};
}

std::error_code findTrash(const fs::path& item, Trash& trash) {
  struct stat itemStatus, homeStatus;
  if (lstat(item.c_str(), &itemStatus) != 0) return lastError();
  std::error_code error;
  trash = {resolveLinks(folderPath(Folder::kUserData) + "Trash"), {}};
  fs::create_directories(trash.folder.parent_path(), error);
  if (!error) error = makeOwnFolder(trash.folder);
  if (!error && stat(trash.folder.c_str(), &homeStatus) == 0 && homeStatus.st_dev == itemStatus.st_dev)
    return {};

  trash.base = volumeTop(item.parent_path(), itemStatus.st_dev);
  trash.folder = trash.base / (".Trash-" + std::to_string(getuid()));
  return makeOwnFolder(trash.folder);
}

std::string describe(const fs::path& item, const fs::path& base) {
  const time_t now = time(nullptr);
  tm local;
  localtime_r(&now, &local);
  char date[32];
  strftime(date, sizeof(date), "%Y-%m-%dT%H:%M:%S", &local);
  const std::string oldPath = base.empty() ? item : item.lexically_relative(base);
  return "[Trash Info]\nPath=" + percentEncode(oldPath, isPlainInPath) + "\nDeletionDate=" + date + "\n";
}

/// "name", "name 2", "name 3" and so on, with the extension behind. Cut where the name of the information
/// would get too long; that keeps the whole old name.
fs::path numberedName(const fs::path& item, unsigned number) {
  constexpr size_t kLongest = NAME_MAX - kInfoExtension.size();
  constexpr size_t kLongestExtension = 32;
  const std::string extension = item.extension();
  const bool hasExtension = extension.size() <= kLongestExtension;
  std::string name = hasExtension ? item.stem() : item.filename();
  std::string end;
  if (number > 1) end.append(1, ' ').append(std::to_string(number));
  if (hasExtension) end += extension;
  if (name.size() + end.size() > kLongest) {
    const auto isInsideCharacter = [](char c) { return (c & 0xC0) == 0x80; };
    size_t length = kLongest - end.size();
    while (length > 0 && isInsideCharacter(name[length])) --length;
    name.resize(length);
  }
  return name + end;
}

/// Tries one name; `file_exists` when it is taken. The information is made first, as it reserves the name.
std::error_code moveAs(const fs::path& name, const fs::path& item, const Trash& trash) {
  const std::string info = trash.folder / "info" / (name.string() + std::string(kInfoExtension));
  Descriptor file(open(info.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
  if (!file) return lastError();
  std::error_code error;
  if (!file.write(describe(item, trash.base)) || !file.close() ||
      !renameWithoutReplacing(item, trash.folder / "files" / name)) {
    error = lastError();
    unlink(info.c_str());
  }
  return error;
}

}  // namespace

std::error_code moveToTrash(const std::string& path) {
  std::error_code error;
  // The folder is resolved, the last name is not: a link goes to the trash itself.
  fs::path item = fs::path(path).lexically_normal();
  if (!item.has_filename()) item = item.parent_path();
  const fs::path name = item.filename();
  if (name.empty() || name == "." || name == "..") return std::make_error_code(std::errc::invalid_argument);
  const fs::path folder = fs::canonical(fs::absolute(item).parent_path(), error);
  if (error) return error;
  item = folder / name;

  Trash trash;
  error = findTrash(item, trash);
  if (!error) error = makeOwnFolder(trash.folder / "files");
  if (!error) error = makeOwnFolder(trash.folder / "info");
  if (error) return error;
  constexpr unsigned kMostNames = 10000;
  for (unsigned number = 1; number <= kMostNames; ++number) {
    error = moveAs(numberedName(item, number), item, trash);
    if (error != std::errc::file_exists) break;
  }
  return error;
}

}  // namespace Platform
