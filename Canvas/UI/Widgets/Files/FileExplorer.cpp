#include "Canvas/UI/Widgets/Files/FileExplorer.h"

#include <algorithm>
#include <filesystem>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>

#include "qBBase/Util/Dir.h"
#include "qBBase/Util/Exception.h"
#include "qBBase/Util/Path.h"

namespace UI {

namespace {

namespace Path = Util::Path;

constexpr unsigned kMostNumbers = 999;

/// The first of "name", "name 2", "name 3" and so on whose path is free. Absent when all are taken.
template <typename MakePath>
checked_value<String> findFreePath(const String& name, const MakePath& makePath) {
  for (unsigned number = 1; number <= kMostNumbers; ++number) {
    const String path = makePath(number == 1 ? name : name + " " + String::Number(number));
    if (FileExplorer::isPathFree(path)) return path;
  }
  return {};
}

// Natural order ---------------------------------------------------------------------------------------------

/// The number characters of Latin-1, whatever the text's encoding.
bool isDigit(char c) {
  constexpr std::string_view kOthers = "\xB2\xB3\xB9\xBC\xBD\xBE";
  return (c >= '0' && c <= '9') || kOthers.find(c) != std::string_view::npos;
}

/// Cuts the digits, or what isn't one, off the start of the text.
std::string_view takeRun(std::string_view& text) {
  const bool ofDigits = isDigit(text.front());
  const auto end = std::find_if(text.begin(), text.end(), [&](char c) { return isDigit(c) != ofDigits; });
  const std::string_view run = text.substr(0, static_cast<size_t>(end - text.begin()));
  text.remove_prefix(run.size());
  return run;
}

std::string_view withoutZeros(std::string_view digits) {
  return digits.substr(std::min(digits.find_first_not_of('0'), digits.size()));
}

// The comparisons answer less than 0 when `a` comes first, and 0 when both are equal.

int compareLengths(std::string_view a, std::string_view b) {
  return a.size() < b.size() ? -1 : a.size() > b.size();
}

/// As far as both go. Bytes from 0x80 on are negative.
int compareBytes(std::string_view a, std::string_view b, bool ignoreCase) {
  const auto order = [&](char c) {
    return static_cast<signed char>(ignoreCase && c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c);
  };
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
    if (const int difference = order(a[i]) - order(b[i])) return difference;
  }
  return 0;
}

int compareNumbers(std::string_view a, std::string_view b) {
  const std::string_view valueA = withoutZeros(a), valueB = withoutZeros(b);
  if (const int difference = compareLengths(valueA, valueB)) return difference;
  if (const int difference = compareBytes(valueA, valueB, false)) return difference;
  return compareLengths(a, b);
}

int compareRuns(std::string_view a, std::string_view b, bool ignoreCase) {
  const bool isNumberA = isDigit(a.front()), isNumberB = isDigit(b.front());
  if (isNumberA != isNumberB) return isNumberA ? -1 : 1;
  if (isNumberA) return compareNumbers(a, b);
  const int difference = compareBytes(a, b, ignoreCase);
  return difference ? difference : compareLengths(a, b);
}

bool isNaturallyLess(std::string_view a, std::string_view b, bool ignoreCase) {
  while (!a.empty() && !b.empty()) {
    if (const int difference = compareRuns(takeRun(a), takeRun(b), ignoreCase)) return difference < 0;
  }
  return a.empty() && !b.empty();
}

std::string_view fileNameOf(const String& path) {
  const std::string_view text = path.CStr();
  return text.substr(text.rfind('/') + 1);
}

}  // namespace

FileExplorer::FileExplorer() : m_root(true, this, 0, m_filters) {}

// Reading ---------------------------------------------------------------------------------------------------

/// Paths that differ in their case are two folders where the file system says so.
bool FileExplorer::isCurrentRoot(const String& folder) const {
  if (m_rootPath.IsEmpty() || !Path::IsSame(folder, m_rootPath)) return false;
  if (folder == m_rootPath || !Util::Dir(folder).Exists() || !Util::Dir(m_rootPath).Exists()) return true;
  std::error_code ignored;
  return std::filesystem::equivalent(folder.CStr(), m_rootPath.CStr(), ignored);
}

/// The path is kept in its normal form, as that of a new folder will be.
void FileExplorer::setRootPath(const String& folder) {
  const String expanded = Path::ExpandHome(folder);
  if (expanded.IsEmpty()) return;
  const String path = Path::Normalize(expanded);
  if (isCurrentRoot(path)) return;
  m_entryCount = 0;
  m_rootPath = path;
  m_root.clear();
  m_root.setPath(stripTrailingSlash(path), Path::GetDisplayName(path), foldersOnly, skipSubfolders);
}

String FileExplorer::getRootPath() const {
  return m_rootPath;
}

void FileExplorer::refresh(bool clearFirst) {
  m_entryCount = 0;
  if (clearFirst) m_root.clear();
  m_root.populate(foldersOnly, skipSubfolders);
}

void FileExplorer::refreshFiles(const checked_value<String>& folder) {
  m_entryCount = 0;
  m_root.refreshFiles(folder);
}

void FileExplorer::setFilters(const std::vector<String>& filters) {
  m_filters = filters;
  m_root.setFilters(filters);
}

void FileExplorer::sortFiles() {
  m_root.sortFiles();
}

void FileExplorer::sortFileList(std::vector<FileEntry>& files) const {
  if (m_fileSorter)
    m_fileSorter(files);
  else
    std::sort(files.begin(), files.end(), fileEntryLess);
}

// What is shown ---------------------------------------------------------------------------------------------

void FileExplorer::buildRows(std::vector<Row>& rows) const {
  rows.clear();
  for (const Place& place : m_places) rows.push_back({true, 1, false, false, place.name, place.name, true});
  m_root.appendRows(rows, 0);
}

bool FileExplorer::toggleExpanded(const String& path) {
  return m_root.toggleExpanded(path);
}

bool FileExplorer::setExpanded(const String& path, bool expanded) {
  return m_root.setExpanded(path, expanded);
}

void FileExplorer::expandSubtree(const String& path, bool expand, std::vector<String>& changed) {
  m_root.expandSubtree(path, expand, changed);
}

void FileExplorer::getExpandedPaths(std::vector<String>& paths) const {
  paths.clear();
  m_root.collectExpandedPaths(paths);
}

void FileExplorer::setExpandedPaths(const std::vector<String>& paths) {
  m_root.restoreExpandedPaths({paths.begin(), paths.end()});
}

void FileExplorer::expandToShow(const std::vector<String>& filePaths) {
  m_root.expandToShow({filePaths.begin(), filePaths.end()});
}

void FileExplorer::addPlace(const String& name, std::shared_ptr<DIBits> selectedIcon,
                            std::shared_ptr<DIBits> icon) {
  m_places.push_back({name, std::move(selectedIcon), std::move(icon)});
}

bool FileExplorer::isPlace(const String& name) const {
  return name.IsEmpty() || std::any_of(m_places.begin(), m_places.end(),
                                       [&](const Place& place) { return place.name == name; });
}

bool FileExplorer::getPlaceIcons(const String& name, std::shared_ptr<DIBits>& selectedIcon,
                                 std::shared_ptr<DIBits>& icon) const {
  if (m_places.empty()) return false;
  auto place = std::find_if(m_places.begin(), m_places.end(),
                            [&](const Place& candidate) { return candidate.name == name; });
  if (place == m_places.end()) place = m_places.begin();
  selectedIcon = place->selectedIcon;
  icon = place->icon;
  return true;
}

// What there is ---------------------------------------------------------------------------------------------

unsigned FileExplorer::countFiles() const {
  return m_root.countFiles();
}

void FileExplorer::getTopFolderNames(std::vector<String>& names) const {
  names.clear();
  m_root.getChildFolderNames(names, false);
}

void FileExplorer::getFilePaths(std::vector<String>& paths, bool recursive) const {
  if (!recursive) paths.clear();
  m_root.getFilePaths(paths, recursive);
}

void FileExplorer::getFileNamesInFolder(const String& folderName, std::vector<String>& names) const {
  names.clear();
  if (const checked_value<unsigned> index = m_root.findChild(folderName))
    m_root.getChildren()[*index].getFileNames(names, false);
}

// Making new things -----------------------------------------------------------------------------------------

checked_value<String> FileExplorer::createFolder(const String& parentFolder,
                                                 const checked_value<String>& name) const {
  const String folderName = name.value_or("New Folder");
  if (Path::ExpandHome(parentFolder).IsEmpty() || !isFileName(folderName)) return {};
  Util::Dir folder(makeUniqueFolderPath(parentFolder, folderName));
  try {
    if (!folder.Create(false) && !folder.Exists()) return {};
  } catch (const Util::Exception::FileIO&) {
    return {};
  }
  return stripTrailingSlash(folder.GetPath());
}

String FileExplorer::makeUniqueFolderPath(const String& parentFolder, const String& name) {
  const String parent = Path::Normalize(Path::ExpandHome(parentFolder));
  return findFreePath(name, [&](const String& candidate) { return parent + candidate; })
             .value_or(parent + name) +
         "/";
}

String FileExplorer::makeUniqueFilePath(const String& folder, const String& baseName) const {
  const String extension = m_filters.empty() ? String() : m_filters.front();
  const String parent = Path::Normalize(Path::ExpandHome(folder));
  return findFreePath(baseName, [&](const String& name) { return parent + name + extension; })
      .value_or(parent + baseName);
}

bool FileExplorer::isPathFree(const String& path) {
  std::error_code ignored;
  return std::filesystem::symlink_status(path.CStr(), ignored).type() ==
         std::filesystem::file_type::not_found;
}

/// A backslash separates folders as well, for all operations on paths.
bool FileExplorer::isFileName(const String& name) {
  return !name.IsEmpty() && !(name == ".") && !(name == "..") && !name.Find('/') && !name.Find('\\');
}

// Texts -----------------------------------------------------------------------------------------------------

String FileExplorer::toReadableText(const String& name) {
  const bool isUTF8 = name.Unicode() != nullptr;
  std::string text = name.CStr();
  for (char& c : text) {
    const unsigned char byte = static_cast<unsigned char>(c);
    if (byte < ' ' || byte == 127) c = ' ';
    if (byte > 127 && !isUTF8) c = '?';
  }
  return String(std::move(text));
}

String FileExplorer::stripTrailingSlash(const String& text) {
  return text.EndsWith("/") ? text.Left(text.Length() - 1) : text;
}

String FileExplorer::stripExtension(const String& text) {
  const checked_value<unsigned> dot = text.ReverseFind('.');
  return dot ? text.Left(*dot) : text;
}

bool FileExplorer::naturalLess(const String& a, const String& b) {
  return isNaturallyLess(a.CStr(), b.CStr(), false);
}

bool FileExplorer::fileEntryLess(const FileEntry& a, const FileEntry& b) {
  return isNaturallyLess(fileNameOf(a.path), fileNameOf(b.path), true);
}

}  // namespace UI
