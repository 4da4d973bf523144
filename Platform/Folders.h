#pragma once

#include <string>

namespace Platform {

enum class Folder {
  kTemporary,
  kConfiguration,  ///< the user's settings
  kUserData,       ///< what programs keep for the user
  kSystemData,     ///< what programs keep for all users
  kLocalFonts,     ///< installed on this machine by hand
  kSystemFonts,    ///< installed with the system
  kUserFonts,
};

/// The absolute path of a standard folder, with '/' at its end. The folder need not exist. May be used on any
/// thread.
std::string folderPath(Folder folder);

/// Puts another path in the place of a standard folder, so that tests leave the user's files alone; an empty
/// path restores it.
void replaceFolder(Folder folder, const std::string& path);

}  // namespace Platform
