#include "Canvas/UI/Widgets/Files/FileExplorerNode.h"

#include <algorithm>
#include <filesystem>
#include <system_error>
#include <utility>

#include "Canvas/UI/Widgets/Files/FileExplorer.h"
#include "qBBase/Util/Dir.h"
#include "qBBase/Util/Path.h"

namespace UI {

namespace {

/// The same as whether a list of the subfolders would have an entry, but it ends at the first.
bool holdsSubfolder(const String& folder) {
  namespace fs = std::filesystem;
  std::error_code error;
  for (fs::directory_iterator entry(folder.CStr(), error), end; !error && entry != end;
       entry.increment(error)) {
    std::error_code isBroken;
    const fs::file_status status = entry->status(isBroken);
    if (fs::exists(status) && !fs::is_regular_file(status) &&
        entry->path().native().find('\\') == std::string::npos) {
      return true;
    }
  }
  return false;
}

}  // namespace

FileExplorerNode::FileExplorerNode(bool isRoot, FileExplorer* owner, unsigned depth,
                                   std::vector<String> filters)
    : m_isRoot(isRoot), m_owner(owner), m_depth(depth), m_filters(std::move(filters)), m_expanded(isRoot) {}

// Reading ---------------------------------------------------------------------------------------------------

String FileExplorerNode::getFolder() const {
  return Util::Path::Normalize(*m_path);
}

void FileExplorerNode::setPath(const checked_value<String>& path, const String& name, bool foldersOnly,
                               bool skipSubfolders) {
  m_path = path;
  while (m_path && m_path->Find("\\\\")) m_path = m_path->Replace("\\\\", "\\");
  m_name = name;
  populate(foldersOnly, skipSubfolders);
}

void FileExplorerNode::populate(bool foldersOnly, bool skipSubfolders) {
  if (!m_path) return;
  const bool hasSubfolders = m_depth <= FileExplorer::kMaxDepth && !skipSubfolders;
  if (hasSubfolders && !readSubfolders(foldersOnly)) return;
  if (!foldersOnly) readFiles();
}

/// False when the reading has to end.
bool FileExplorerNode::readSubfolders(bool foldersOnly) {
  clear();
  std::vector<String> names;
  Util::Dir::ListFolders(getFolder(), names, String(), false);
  std::sort(names.begin(), names.end(), FileExplorer::naturalLess);
  for (const String& name : names) {
    if (!m_owner->countEntry()) return false;
    m_children.emplace_back(false, m_owner, m_depth + 1, m_filters);
    m_children.back().setPath(*m_path + "/" + name, name, foldersOnly, false);
  }
  return true;
}

void FileExplorerNode::readFiles() {
  m_files.clear();
  if (!m_path) return;
  std::vector<String> names;
  Util::Dir::ListFiles(getFolder(), names, String(), false, false);
  for (const String& name : names) {
    if (!m_owner->countEntry()) return;
    if (accepts(name)) m_files.push_back({*m_path + "/" + name, name});
  }
  m_owner->sortFileList(m_files);
}

bool FileExplorerNode::accepts(const String& fileName) const {
  if (m_filters.empty()) return true;
  const checked_value<unsigned> dot = fileName.ReverseFind('.');
  const String extension = dot ? fileName.Mid(*dot) : String(".");
  return std::find(m_filters.begin(), m_filters.end(), extension) != m_filters.end();
}

void FileExplorerNode::refreshFiles(const checked_value<String>& folder) {
  if (m_path && (!folder || *m_path == FileExplorer::stripTrailingSlash(*folder))) readFiles();
  for (FileExplorerNode& child : m_children) child.refreshFiles(folder);
}

void FileExplorerNode::sortFiles() {
  m_owner->sortFileList(m_files);
  for (FileExplorerNode& child : m_children) child.sortFiles();
}

void FileExplorerNode::clear() {
  m_children.clear();
  m_files.clear();
}

// What is open ----------------------------------------------------------------------------------------------

FileExplorerNode* FileExplorerNode::find(const String& path) {
  if (m_path && *m_path == path) return this;
  for (FileExplorerNode& child : m_children) {
    if (FileExplorerNode* const found = child.find(path)) return found;
  }
  return nullptr;
}

bool FileExplorerNode::toggleExpanded(const String& path) {
  FileExplorerNode* const node = find(path);
  if (node) node->m_expanded = !node->m_expanded;
  return node != nullptr;
}

bool FileExplorerNode::setExpanded(const String& path, bool expanded) {
  FileExplorerNode* const node = find(path);
  if (node) node->m_expanded = expanded;
  return node != nullptr;
}

void FileExplorerNode::expandSubtree(const String& path, bool expand, std::vector<String>& changed) {
  const String wanted = FileExplorer::stripTrailingSlash(Util::Path::ToNative(Util::Path::ExpandHome(path)));
  if (FileExplorerNode* const node = find(wanted)) node->setSubtreeExpanded(path, expand, changed);
}

void FileExplorerNode::setSubtreeExpanded(const String& path, bool expand, std::vector<String>& changed) {
  m_expanded = expand || m_isRoot;
  changed.push_back(path);
  for (FileExplorerNode& child : m_children) child.setSubtreeExpanded(*child.m_path, expand, changed);
}

void FileExplorerNode::collectExpandedPaths(std::vector<String>& paths) const {
  if (m_expanded && m_path) paths.push_back(*m_path);
  for (const FileExplorerNode& child : m_children) child.collectExpandedPaths(paths);
}

void FileExplorerNode::restoreExpandedPaths(const PathSet& paths) {
  m_expanded = m_isRoot || (m_path && paths.count(*m_path));
  for (FileExplorerNode& child : m_children) child.restoreExpandedPaths(paths);
}

bool FileExplorerNode::expandToShow(const PathSet& filePaths) {
  bool isFound = false;
  for (FileExplorerNode& child : m_children) isFound |= child.expandToShow(filePaths);
  isFound = isFound || std::any_of(m_files.begin(), m_files.end(),
                                   [&](const FileEntry& file) { return filePaths.count(file.path); });
  m_expanded = isFound || m_isRoot || !m_children.empty();
  return isFound;
}

// What it holds ---------------------------------------------------------------------------------------------

void FileExplorerNode::appendRows(std::vector<FileExplorerRow>& rows, unsigned depth) const {
  if (rows.size() > FileExplorer::kMostRows) return;
  if (!m_isRoot)
    rows.push_back({false, depth, true, m_expanded, m_name, *m_path, holdsSubfolder(getFolder())});
  if (!m_expanded) return;
  for (const FileExplorerNode& child : m_children) child.appendRows(rows, depth + 1);
  for (const FileEntry& file : m_files) {
    const String name = m_filters.empty() ? file.name : FileExplorer::stripExtension(file.name);
    rows.push_back({false, depth + 1, false, false, name, file.path, true});
  }
}

unsigned FileExplorerNode::countFiles() const {
  unsigned count = static_cast<unsigned>(m_files.size());
  for (const FileExplorerNode& child : m_children) count += child.countFiles();
  return count;
}

void FileExplorerNode::getChildFolderNames(std::vector<String>& names, bool recursive) const {
  for (const FileExplorerNode& child : m_children) {
    if (recursive) child.getChildFolderNames(names, true);
    names.push_back(child.m_name);
  }
}

void FileExplorerNode::getFileNames(std::vector<String>& names, bool recursive) const {
  if (recursive) {
    for (const FileExplorerNode& child : m_children) child.getFileNames(names, true);
  }
  for (const FileEntry& file : m_files) names.push_back(FileExplorer::stripExtension(file.name));
}

void FileExplorerNode::getFilePaths(std::vector<String>& paths, bool recursive) const {
  if (recursive) {
    for (const FileExplorerNode& child : m_children) child.getFilePaths(paths, true);
  }
  for (const FileEntry& file : m_files) paths.push_back(file.path);
}

String FileExplorerNode::getChildFolderName(unsigned index) const {
  return index < m_children.size() ? m_children[index].m_name : String();
}

String FileExplorerNode::getFileDisplayName(unsigned index) const {
  return index < m_files.size() ? FileExplorer::stripExtension(m_files[index].name) : String();
}

String FileExplorerNode::getFilePath(unsigned index) const {
  return index < m_files.size() ? m_files[index].path : String();
}

String FileExplorerNode::getChildFileDisplayName(unsigned folderIndex, unsigned fileIndex) const {
  return folderIndex < m_children.size() ? m_children[folderIndex].getFileDisplayName(fileIndex) : String();
}

unsigned FileExplorerNode::getChildFileCount(unsigned folderIndex) const {
  return folderIndex < m_children.size() ? static_cast<unsigned>(m_children[folderIndex].m_files.size()) : 0;
}

checked_value<unsigned> FileExplorerNode::findChild(const String& name) const {
  const auto found = std::find_if(m_children.begin(), m_children.end(),
                                  [&](const FileExplorerNode& child) { return child.m_name == name; });
  if (found == m_children.end()) return {};
  return static_cast<unsigned>(found - m_children.begin());
}

}  // namespace UI
