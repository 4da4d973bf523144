#pragma once

#include <string>

/// Where running code lies on the disk. Every answer is an absolute path without '/' at its end, or empty.
/// May be used on any thread.
namespace Platform {

/// The program that this process runs.
std::string executablePath();

/// The library or program that holds the code at `address`.
std::string imagePath(const void* address);

/// The nearest folder above `path` that is a package, that is, one that holds "Contents/Resources/".
std::string enclosingPackage(const std::string& path);

/// The library of a package that is a folder with a single one in it, at the top or in "Contents/Linux/".
std::string packageLibrary(const std::string& package);

}  // namespace Platform
